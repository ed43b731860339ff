import { listen } from './events.ts';
import { Resource } from './resource.ts';

/** A resource that follows every change of courses, folders and documents. */
export function libraryResource<Value>(fetch: () => Promise<Value>): Resource<Value> {
  const resource = new Resource(fetch);
  listen('desktop:library-changed', resource.invalidate);
  return resource;
}
