import type { IncomingMessage } from 'node:http';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Busboy, type BusboyHeaders } from '@fastify/busboy';
import { ApiError } from '../errors';

/** Each part takes some work, and thousands would keep other requests waiting. */
const MAX_PARTS = 20;

/** Slightly more than the largest file of a post. */
const MAX_FORM_BYTES = 21 * 1024 * 1024;
const TOO_LONG = '提交的内容过大';

/**
 * Reads the text fields of a form, and passes its file to `onFile` while it arrives. Rejects with
 * the first error: the form is invalid or has no file, the connection is lost, or `onFile` rejects
 * the file.
 */
export async function readMultipartForm(
  incoming: IncomingMessage,
  onFile: (file: Readable) => Promise<void>,
) {
  if (Number(incoming.headers['content-length']) > MAX_FORM_BYTES) {
    throw new ApiError(413, TOO_LONG);
  }
  const fields: Record<string, string> = {};
  const form = createFormParser(incoming).on('field', (name, text: string) => {
    fields[name] = text;
  });
  form.on('partsLimit', () => form.destroy(new ApiError(400, '请求格式不正确')));
  let size = 0; // not every form has a known length
  incoming.on('data', (chunk: Buffer) => {
    size += chunk.length;
    if (size > MAX_FORM_BYTES) form.destroy(new ApiError(413, TOO_LONG));
  });
  /** A form that arrived fully but ends early is invalid; otherwise the connection was lost. */
  const errorFor = (error: Error) =>
    incoming.complete ? new ApiError(400, '请求格式不正确') : error;
  await new Promise<void>((resolve, reject) => {
    let file: Readable | undefined;
    form.on('file', (_name, stream) => {
      file = stream;
      // Of the stream itself, which `onFile` may pass on like its own.
      const streamErrors = new Set<Error>();
      stream.on('error', (error) => streamErrors.add(error));
      onFile(stream).then(resolve, (error) =>
        reject(streamErrors.has(error) ? errorFor(error) : error),
      );
    });
    const onEnd = () => {
      if (!file) reject(new ApiError(400, '没有收到文件'));
    };
    const onError = (error: Error) => {
      if (file) file.destroy(error);
      else reject(errorFor(error));
    };
    // With a file, `onFile` reports the result; here it only learns that the connection was lost.
    pipeline(incoming, form).then(onEnd, onError);
  });
  return fields;
}

function createFormParser({ headers }: IncomingMessage) {
  try {
    // URL-encoded forms can't contain files, but could have millions of fields.
    if (!/^multipart\//i.test(headers['content-type'] ?? '')) throw new Error('no files');
    return new Busboy({
      headers: headers as BusboyHeaders,
      limits: { files: 1, fieldSize: 1000, parts: MAX_PARTS },
    });
  } catch {
    throw new ApiError(400, '请求格式不正确');
  }
}

/** Yields the chunks of a file. Throws if it has more than `maxBytes`. */
export async function* limitBytes(
  maxBytes: number,
  chunks: AsyncIterable<Buffer>,
  message: string,
) {
  let size = 0;
  for await (const chunk of chunks) {
    size += chunk.length;
    if (size > maxBytes) throw new ApiError(413, message);
    yield chunk;
  }
}
