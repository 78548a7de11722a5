import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** Returns a short hash of a text, the same on every device. Not suitable for secrets. */
export const md5Of = (text: string) => bytesToHex(md5(utf8ToBytes(text)));
