import { RECOMMENDED_ZIP_LIMITS } from '@aiden0z/pptx-renderer';
import { MAX_FILE_BYTES } from '#contracts/fields';

/** The renderer's own limit for one file of the package would refuse a lecture with a short film in it. */
export const ZIP_LIMITS = { ...RECOMMENDED_ZIP_LIMITS, maxEntryUncompressedBytes: MAX_FILE_BYTES };
