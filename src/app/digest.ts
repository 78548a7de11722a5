import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** The same short name for the same text, on every device. It keeps no secret. */
export const digestOf = (text: string) => bytesToHex(md5(utf8ToBytes(text)));
