import type { IncomingMessage } from 'node:http';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Busboy, type BusboyHeaders } from '@fastify/busboy';
import { ApiError } from './backend/http';

/** Each costs some work, and thousands would keep others waiting. */
const MAX_PARTS = 20;

/** In bytes. The largest file of a post has a little less. */
const MAX_FORM_BYTES = 21 * 1024 * 1024;
const TOO_LONG = '提交的内容过大';

/**
 * The texts of a form, whose file is taken while it comes in. Fails with what goes wrong first: the form has no file or is
 * none, the line breaks, or `onFile` refuses the file.
 */
export async function readMultipartForm(incoming: IncomingMessage, onFile: (file: Readable) => Promise<void>) {
  if (Number(incoming.headers['content-length']) > MAX_FORM_BYTES) throw new ApiError(413, TOO_LONG);
  const fields: Record<string, string> = {};
  const form = createFormParser(incoming).on('field', (name, text: string) => {
    fields[name] = text;
  });
  form.on('partsLimit', () => form.destroy(new ApiError(400, '请求格式不正确')));
  let size = 0; // not every form says how long it will be
  incoming.on('data', (chunk: Buffer) => {
    size += chunk.length;
    if (size > MAX_FORM_BYTES) form.destroy(new ApiError(413, TOO_LONG));
  });
  /** A form that came whole and still breaks off is wrong; else the line broke. */
  const errorFor = (error: Error) => (incoming.complete ? new ApiError(400, '请求格式不正确') : error);
  await new Promise<void>((resolve, reject) => {
    let file: Readable | undefined;
    form.on('file', (_name, stream) => {
      file = stream;
      const streamErrors = new Set<Error>(); // of the stream itself, one of which `onFile` hands on like its own
      stream.on('error', (error) => streamErrors.add(error));
      onFile(stream).then(resolve, (error) => reject(streamErrors.has(error) ? errorFor(error) : error));
    });
    // Where there is a file, `onFile` says how it ended; here it only learns that the line broke.
    pipeline(incoming, form).then(
      () => file ?? reject(new ApiError(400, '没有收到文件')),
      (error) => (file ? file.destroy(error) : reject(errorFor(error))),
    );
  });
  return fields;
}

function createFormParser({ headers }: IncomingMessage) {
  try {
    // The other kind of form holds no files, but can hold millions of texts.
    if (!/^multipart\//i.test(headers['content-type'] ?? '')) throw new Error('no files');
    return new Busboy({ headers: headers as BusboyHeaders, limits: { files: 1, fieldSize: 1000, parts: MAX_PARTS } });
  } catch {
    throw new ApiError(400, '请求格式不正确');
  }
}

/** The pieces of a file; refuses one with more than so many bytes. */
export async function* limitBytes(maxBytes: number, chunks: AsyncIterable<Buffer>, message: string) {
  let size = 0;
  for await (const chunk of chunks) {
    size += chunk.length;
    if (size > maxBytes) throw new ApiError(413, message);
    yield chunk;
  }
}
