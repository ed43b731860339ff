import { createHash } from 'node:crypto';

/** SHA-256, in lowercase hexadecimal. */
export const digest = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex');

export const digestJson = (value: unknown) => digest(JSON.stringify(value));
