import { isObject, objectOf } from '../../app/json';
import { ApiClient } from '../../app/net/api_client';
import { ApiException } from '../../app/net/api_response';
import { whicheverEnds } from '../../app/net/breaking_off';
import { unreachable } from '../../app/net/error_text';
import { ask, TOLD } from '../content/ask';
import { textOf } from '../content/read';

const MEGABYTE = 1024 * 1024;
/** From here on a file goes up by itself, not in a form. */
const LARGE = 5 * MEGABYTE;
const LARGEST = 20 * MEGABYTE;
const LONGEST_WAIT = 10 * 60_000;

const TOO_LARGE = '文件过大，请选择小于20MB的文件';

/** Refuses files that together are more than the server still takes today, before any of them is sent. */
export async function demandRoom(files: Pick<Blob, 'size'>[], signal?: AbortSignal) {
  const { body } = await ApiClient.shared.send({ method: 'GET', path: '/content/uploads', signal });
  const left = isObject(body) ? body.bytes_left : undefined; // not every server has a limit
  const size = files.reduce((sum, file) => sum + file.size, 0);
  if (typeof left !== 'number' || size <= left) return;
  const [all, room] = [size, Math.max(0, left)].map((bytes) => `${(bytes / MEGABYTE).toFixed(1)} MB`);
  throw new ApiException(429, `图片和音频共 ${all}，今天还能上传 ${room}，请明天再试`);
}

/** Brings a picture or recording to the server, for a draft or post of the user; gives its address there. */
export async function uploadMedia(
  file: Blob,
  documentId: string,
  placeholder: string,
  signal?: AbortSignal,
): Promise<string> {
  if (file.size > LARGEST) throw new ApiException(413, TOO_LARGE);
  const base = `/content/post/${documentId}/assets`;
  return (file.size < LARGE ? uploadInForm : uploadAlone)(file, base, placeholder, signal);
}

async function uploadInForm(file: Blob, path: string, placeholder: string, signal?: AbortSignal) {
  const body = formOf({ placeholder });
  body.append('file', file, placeholder);
  const request = { method: 'POST', path, body, signal, longestWait: LONGEST_WAIT } as const;
  return addressIn(await ask('上传', request, { 400: TOLD, 413: TOO_LARGE, 429: TOLD }));
}

async function uploadAlone(file: Blob, path: string, placeholder: string, signal?: AbortSignal) {
  const form = formOf({ filename: placeholder, placeholder });
  const place = objectOf(await ask('上传', { method: 'POST', path: `${path}/presigned`, body: form, signal }));
  await put(file, sameOrigin(textOf(place.upload_url) ?? ''), signal);
  const body = { object_key: place.object_key, placeholder };
  return addressIn(await ask('上传', { method: 'POST', path: `${path}/complete`, body, signal }, { 400: TOLD }));
}

async function put(file: Blob, address: string, signal?: AbortSignal) {
  const headers = { 'Content-Type': file.type || 'application/octet-stream' };
  const wait = AbortSignal.timeout(LONGEST_WAIT);
  const end = signal ? whicheverEnds(wait, signal) : wait;
  const reply = await fetch(address, { method: 'PUT', headers, body: file, signal: end }).catch(unreachable);
  if (reply.ok) return;
  const { status } = reply;
  const answer: unknown = await reply.json().catch(() => undefined);
  const told = isObject(answer) ? textOf(answer.message) : undefined;
  throw new ApiException(status, told || (status === 413 ? TOO_LARGE : `直传失败: ${status}`));
}

/** The page speaks to its own server only, which hands on what is meant for the store of another one. */
function sameOrigin(address: string): string {
  const { origin, pathname, search } = new URL(address, location.href);
  return (origin === location.origin ? '' : '/upload') + pathname + search;
}

function formOf(fields: Record<string, string>) {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return form;
}

function addressIn(answer: unknown): string {
  const { url, object_key: key } = objectOf(answer);
  const address = textOf(url) || textOf(key);
  if (!address) throw new ApiException(-1, '上传失败');
  return address;
}
