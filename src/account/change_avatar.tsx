import { useEffect, useState } from 'react';
import ReactCrop, {
  centerCrop,
  convertToPixelCrop,
  makeAspectCrop,
  type PercentCrop,
} from 'react-image-crop';
import 'react-image-crop/dist/ReactCrop.css';
import { errorText } from '../app/net/error_text';
import { UserService } from '../app/net/user_service';
import { isCanvasReadbackBlocked } from '../app/platform/scale_image';
import { confirmDialog } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { openPage } from '../app/shell/open';
import { Page } from '../app/shell/page';
import { refreshOwnProfile } from '../app/shell/session_flow';
import { Button } from '../app/ui/button';
import { Loading } from '../app/ui/status';
import { ToastService } from '../app/ui/toast';
import { type AvatarRules, avatarRules, drawCropped, toJpeg } from './avatar_image';
import styles from './change_avatar.module.css';

const MAX_SIDE = 2048;

/**
 * Lets the user crop an image and uploads it. Animated images that the back end accepts are
 * uploaded unchanged.
 */
export async function changeAvatar(file: File) {
  if (isCanvasReadbackBlocked()) {
    await uploadAvatar(file, file.name);
    return;
  }
  const rules = await loadAvatarRules();
  if (isGif(file) && rules.allowGif) {
    if (file.size <= rules.maxBytes) {
      ToastService.info('正在上传头像...');
      await uploadAvatar(file, file.name || 'avatar.gif');
      return;
    }
    const isFirstFrameWanted = await confirmDialog({
      title: 'GIF 超出大小限制',
      text: '是否改为上传静态首帧（推荐）？',
      confirmLabel: '静态首帧',
    });
    if (!isFirstFrameWanted) return;
  }
  await openPage(<AvatarCropPage file={file} rules={rules} />, { title: '裁剪头像' });
}

const isGif = ({ type, name }: File) => type.toLowerCase().includes('gif') || /\.gif$/i.test(name);

async function loadAvatarRules(): Promise<AvatarRules> {
  const response = await UserService.getAvatarRules().catch(() => undefined);
  return avatarRules(response?.data);
}

/** Returns the image upright and at most `MAX_SIDE` large, or undefined if it can't be read. */
async function decodeImage(file: File): Promise<HTMLCanvasElement | undefined> {
  const bitmap = await createImageBitmap(file).catch(() => undefined);
  if (!bitmap) return undefined;
  const { width, height } = bitmap;
  const canvas = drawCropped(bitmap, { x: 0, y: 0, width, height }, MAX_SIDE);
  bitmap.close();
  return canvas;
}

/** Returns whether the account has the new avatar. */
async function uploadAvatar(image: Blob, name: string): Promise<boolean> {
  try {
    const { data } = await UserService.uploadAvatar(image, name);
    if (!data?.object_key) {
      ToastService.error('上传成功但未返回头像路径');
      return false;
    }
    await refreshOwnProfile();
    ToastService.success('头像更新成功');
    return true;
  } catch (error) {
    ToastService.error(`上传失败：${errorText(error)}`);
    return false;
  }
}

const RESIZE = '用方向键改变裁剪范围';
const LABELS = {
  cropArea: '用方向键移动裁剪范围',
  nwDragHandle: RESIZE,
  nDragHandle: RESIZE,
  neDragHandle: RESIZE,
  eDragHandle: RESIZE,
  seDragHandle: RESIZE,
  sDragHandle: RESIZE,
  swDragHandle: RESIZE,
  wDragHandle: RESIZE,
};

function AvatarCropPage({ file, rules }: { file: File; rules: AvatarRules }) {
  const close = useClose();
  const [image, setImage] = useState<HTMLCanvasElement>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the file never changes
  useEffect(() => {
    void decodeImage(file).then((decoded) => {
      if (decoded) return setImage(decoded);
      ToastService.error('无法读取图片');
      close();
    });
  }, []);

  if (image) return <CropView image={image} rules={rules} />;
  return (
    <Page>
      <Loading text="正在读取图片..." />
    </Page>
  );
}

/** Stays open until the upload has succeeded, so that a lost connection loses nothing. */
function CropView({ image, rules }: { image: HTMLCanvasElement; rules: AvatarRules }) {
  const { width, height } = image;
  const close = useClose();
  const [crop, setCrop] = useState<PercentCrop>(() =>
    centerCrop(
      makeAspectCrop({ unit: '%', [width < height ? 'width' : 'height']: 90 }, 1, width, height),
      width,
      height,
    ),
  );
  const [source] = useState(() => image.toDataURL('image/jpeg'));
  const [busy, setBusy] = useState(false);

  const finish = async () => {
    setBusy(true);
    const pixelCrop = convertToPixelCrop(crop, width, height);
    const jpeg = await toJpeg(drawCropped(image, pixelCrop, rules.maxSide), rules.maxBytes);
    if (!jpeg) ToastService.error('裁剪失败');
    const isSaved = jpeg && (await uploadAvatar(jpeg, 'avatar.jpg'));
    setBusy(false);
    if (isSaved) close();
  };

  return (
    <Page
      scroll={false}
      actions={
        <Button variant="text" onClick={finish} busy={busy}>
          完成
        </Button>
      }
    >
      <div className={styles.area}>
        <ReactCrop
          aspect={1}
          circularCrop
          keepSelection
          minWidth={40}
          crop={crop}
          onChange={(_, percent) => setCrop(percent)}
          disabled={busy}
          ariaLabels={LABELS}
        >
          <img
            src={source}
            alt="头像原图"
            style={{ width: `min(100cqw, ${(width / height) * 100}cqh)` }}
          />
        </ReactCrop>
      </div>
    </Page>
  );
}
