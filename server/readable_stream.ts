/** A body that is made piece by piece, as fast as it is read. */
export const toReadableStream = (chunks: AsyncGenerator<Uint8Array<ArrayBuffer>>) =>
  new ReadableStream<Uint8Array<ArrayBuffer>>({
    async pull(control) {
      const { done, value } = await chunks.next();
      if (done) control.close();
      else control.enqueue(value);
    },
    async cancel() {
      await chunks.return(undefined);
    },
  });
