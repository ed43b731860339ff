// Protected PDFs that open without a password. What is appended to them must be encrypted like the rest.

import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { Failure } from '#contracts/failures';
import { asBytes, asDict, asNumber, type Dict, type Ref, unusual, type Value } from './values.ts';

interface Cipher {
  encrypt(owner: Ref, data: Uint8Array): Buffer;
  decrypt(owner: Ref, data: Uint8Array): Buffer;
}

export interface Encryption {
  strings: Cipher;
  streams: Cipher;
}

const unchanged = (_owner: Ref, data: Uint8Array) => Buffer.from(data.buffer, data.byteOffset, data.length);
const noCipher: Cipher = { encrypt: unchanged, decrypt: unchanged };
export const noEncryption: Encryption = { strings: noCipher, streams: noCipher };

/** What the format pads every password with, and so all there is of the empty one. */
const padding = Buffer.from('28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a', 'hex');

const digest = (algorithm: string, ...parts: Buffer[]) =>
  createHash(algorithm).update(Buffer.concat(parts)).digest();

/** Node's OpenSSL no longer offers it. */
function rc4(key: Uint8Array, data: Uint8Array) {
  const box = Uint8Array.from({ length: 256 }, (_, index) => index);
  let j = 0;
  const nextByte = (i: number, extra = 0) => {
    const first = box[i] ?? 0;
    j = (j + first + extra) & 255;
    const second = box[j] ?? 0;
    box[i] = second;
    box[j] = first;
    return box[(first + second) & 255] ?? 0;
  };
  for (let i = 0; i < 256; i++) nextByte(i, key[i % key.length]);
  j = 0;
  return Buffer.from(data.map((byte, index) => byte ^ nextByte((index + 1) & 255)));
}

function aes(way: 'encrypt' | 'decrypt', key: Uint8Array, iv: Uint8Array, data: Uint8Array, padded = true) {
  const algorithm = `aes-${key.length * 8}-cbc`;
  const cipher =
    way === 'encrypt' ? createCipheriv(algorithm, key, iv) : createDecipheriv(algorithm, key, iv);
  cipher.setAutoPadding(padded);
  return Buffer.concat([cipher.update(data), cipher.final()]);
}

/** The hash of the empty password in revisions 5 and 6. */
function passwordHash(salt: Buffer, revision: number) {
  let hash = digest('sha256', salt);
  for (let round = 0, last = 0; revision > 5 && (round < 64 || last > round - 32); round++) {
    const repeated = Buffer.alloc(hash.length * 64, hash);
    const mixed = aes('encrypt', hash.subarray(0, 16), hash.subarray(16, 32), repeated, false);
    const choice = mixed.subarray(0, 16).reduce((sum, byte) => sum + byte) % 3;
    hash = digest(`sha${256 + 128 * choice}`, mixed);
    last = mixed.readUInt8(mixed.length - 1);
  }
  return hash.subarray(0, 32);
}

function keyOfVersion5(settings: Dict) {
  const revision = asNumber(settings.get('R'));
  const user = asBytes(settings.get('U'));
  if (!passwordHash(user.subarray(32, 40), revision).equals(user.subarray(0, 32)))
    throw new Failure('pdfNeedsPassword');
  const wrapped = asBytes(settings.get('UE')).subarray(0, 32);
  return aes('decrypt', passwordHash(user.subarray(40, 48), revision), Buffer.alloc(16), wrapped, false);
}

function keyOfOlderVersions(settings: Dict, fileId: Buffer) {
  const revision = asNumber(settings.get('R'));
  const bits = settings.get('V') === 4 ? 128 : asNumber(settings.get('Length') ?? 40);
  const length = revision === 2 ? 5 : bits / 8;
  const rights = Buffer.alloc(4);
  rights.writeInt32LE(asNumber(settings.get('P')) | 0);
  const openMetadata = Buffer.alloc(revision > 3 && settings.get('EncryptMetadata') === false ? 4 : 0, 255);
  const owner = asBytes(settings.get('O')).subarray(0, 32);
  let key = digest('md5', padding, owner, rights, fileId, openMetadata).subarray(0, length);
  for (let round = 0; revision > 2 && round < 50; round++) key = digest('md5', key).subarray(0, length);

  let proof = revision === 2 ? padding : digest('md5', padding, fileId);
  for (let round = 0; round < (revision === 2 ? 1 : 20); round++) {
    const roundKey = key.map((byte) => byte ^ round);
    proof = rc4(roundKey, proof);
  }
  if (!proof.equals(asBytes(settings.get('U')).subarray(0, proof.length)))
    throw new Failure('pdfNeedsPassword');
  return key;
}

function cipherOf(method: Value, fileKey: Buffer): Cipher {
  const keyOf = ({ number, generation }: Ref) => {
    if (method === 'AESV3') return fileKey;
    const owner = Buffer.from([number, number >> 8, number >> 16, generation, generation >> 8]);
    const salt = Buffer.from(method === 'AESV2' ? 'sAlT' : '');
    return digest('md5', fileKey, owner, salt).subarray(0, fileKey.length + 5);
  };
  if (method === 'None') return noCipher;
  if (method === 'V2') {
    const crypt = (owner: Ref, data: Uint8Array) => rc4(keyOf(owner), data);
    return { encrypt: crypt, decrypt: crypt };
  }
  if (method !== 'AESV2' && method !== 'AESV3') unusual('unknown cipher');
  return {
    encrypt(owner, data) {
      const iv = randomBytes(16);
      return Buffer.concat([iv, aes('encrypt', keyOf(owner), iv, data)]);
    },
    decrypt: (owner, data) =>
      data.length > 16
        ? aes('decrypt', keyOf(owner), data.subarray(0, 16), data.subarray(16))
        : Buffer.alloc(0),
  };
}

/** `settings` is the file's encryption dictionary. */
export function openEncryption(settings: Dict, fileId: Buffer): Encryption {
  const version = asNumber(settings.get('V'));
  if (settings.get('Filter') !== 'Standard' || ![1, 2, 4, 5].includes(version)) unusual('unknown encryption');
  const methodOf = (use: 'StrF' | 'StmF') => {
    if (version < 4) return 'V2';
    const filter = settings.get(use) ?? 'Identity';
    if (filter === 'Identity') return 'None';
    return asDict(asDict(settings.get('CF')).get(String(filter))).get('CFM') ?? 'None';
  };
  // Then only attachments are protected, and their password is none of our business.
  if (methodOf('StrF') === 'None' && methodOf('StmF') === 'None') return noEncryption;
  const key = version === 5 ? keyOfVersion5(settings) : keyOfOlderVersions(settings, fileId);
  return { strings: cipherOf(methodOf('StrF'), key), streams: cipherOf(methodOf('StmF'), key) };
}
