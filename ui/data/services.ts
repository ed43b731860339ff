import type { ServiceId, Services } from '#contracts/services';
import { getLocale } from '#messages/text';
import { mivexLocal } from './bridge.ts';

type Input<Data> = undefined extends Data ? [input?: { data?: Data }] : [input: { data: Data }];

/** A caller of one local service. What the service expects to go wrong comes back as `{ error }`. */
// @__NO_SIDE_EFFECTS__
export function callLocalService<Id extends ServiceId>(id: Id) {
  return (...[input]: Input<Services[Id]['data']>) =>
    mivexLocal().service({ id, data: input?.data, locale: getLocale() }) as Promise<Services[Id]['answer']>;
}
