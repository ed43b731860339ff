import type { Answer, Channel, Checked } from '#contracts/bridge';

/** A handler gets its request already checked. What it throws, the student reads. */
export type Handlers = {
  [Name in Channel]: (request: Checked<Name>) => Answer<Name> | Promise<Answer<Name>>;
};
