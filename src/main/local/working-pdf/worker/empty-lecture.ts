import { noEncryption } from '../format/encryption.ts';
import { writeNewFile, writeObject } from '../format/update.ts';
import { dict, Ref } from '../format/values.ts';

const PAGES = 200;

/** Of many pages without content, so that the code that reads it comes up to speed. */
export function emptyLecture(): Buffer {
  const [root, list] = [new Ref(1), new Ref(2)];
  const pages = Array.from({ length: PAGES }, (_, index) => new Ref(3 + index));
  const page = dict({ Type: 'Page', Parent: list, MediaBox: [0, 0, 960, 540], Resources: dict({}) });
  return writeNewFile(root, [
    writeObject(root, dict({ Type: 'Catalog', Pages: list }), noEncryption),
    writeObject(list, dict({ Type: 'Pages', Kids: pages, Count: PAGES }), noEncryption),
    ...pages.map((ref) => writeObject(ref, page, noEncryption)),
  ]);
}
