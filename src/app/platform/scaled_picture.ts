const MAX_WIDTH = 1200;

/** A JPEG of at most 1200 pixels' width. Throws when the file is no picture that the browser knows. */
export async function scaledPicture(file: Blob) {
  const source = await createImageBitmap(file);
  const width = Math.min(source.width, MAX_WIDTH);
  const height = Math.round((source.height * width) / source.width);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#fff'; // behind transparent pictures
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(source, 0, 0, width, height);
  source.close();
  return { picture: await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 }), width, height };
}
