import { findField, type JsonObject } from '../app/json';
import { parseFlexibleBool } from '../app/stores/user_profile';

/** Limits that the back end sets for avatars. */
export interface AvatarRules {
  maxBytes: number;
  maxSide: number;
  allowGif: boolean;
}

export function avatarRules(json: JsonObject = {}): AvatarRules {
  const first = (...keys: string[]) => findField(json, keys, (value) => value);
  return {
    maxBytes: parseInteger(first('max_bytes', 'max_size_bytes', 'maxSizeBytes')) ?? 2_097_152,
    maxSide:
      parseInteger(first('max_side', 'max_dimension', 'maxDimension', 'maxWidth', 'maxHeight')) ??
      4096,
    allowGif:
      parseFlexibleBool(first('allow_gif', 'allowAnimated', 'animated', 'supportsGif')) ?? false,
  };
}

function parseInteger(value: unknown): number | undefined {
  if (typeof value === 'string') return /^\d+$/.test(value) ? Number(value) : undefined;
  return typeof value === 'number' ? Math.trunc(value) : undefined;
}

/** Scales a size down so that its longer side is at most `side`. */
export function fitWithin(
  width: number,
  height: number,
  side: number,
): [width: number, height: number] {
  const scale = Math.min(1, side / Math.max(width, height));
  return [Math.round(width * scale), Math.round(height * scale)];
}

export interface CropArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Draws part of an image on white, since JPEG would turn transparent pixels black. */
export function drawCropped(
  image: CanvasImageSource,
  area: CropArea,
  side: number,
): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = fitWithin(area.width, area.height, side);
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(
    image,
    area.x,
    area.y,
    area.width,
    area.height,
    0,
    0,
    canvas.width,
    canvas.height,
  );
  return canvas;
}

/**
 * Encodes as JPEG, in the best of three qualities that fits. If none does, the back end decides.
 */
export async function toJpeg(canvas: HTMLCanvasElement, maxBytes: number): Promise<Blob | null> {
  let jpeg: Blob | null = null;
  for (const quality of [0.9, 0.8, 0.7]) {
    jpeg = await new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
    if (jpeg && jpeg.size <= maxBytes) break;
  }
  return jpeg;
}
