import { observable, runInAction } from 'mobx';
import { assetUrl } from '../../app/asset_url';
import { isObject } from '../../app/json';
import { ApiException } from '../../app/net/api_response';
import { throwNetworkError } from '../../app/net/error_text';
import { observe } from '../../app/observe';
import { localMedia } from '../../app/stores/local_media';
import type { AudioBlock, ImageBlock, PostBlock } from '../../documents/blocks';
import { publicMediaUrl } from '../../documents/media_url';
import { PostDocument } from '../../documents/post_document';
import type { WritingService } from '../content/writing_service';

type MediaBlock = ImageBlock | AudioBlock;

/**
 * Uploads the images and recordings of a document. Each is uploaded only once, even if an operation
 * is repeated; the document in the editor keeps its URLs.
 */
export class MediaUploader {
  /** The number of files left to upload. */
  remaining = 0;
  /** The new URLs of files by those in the document. */
  readonly uploadedUrls = observable.map<string, string>();

  constructor(
    uploadedUrls: Record<string, string> = {},
    private readonly server: WritingService,
  ) {
    this.uploadedUrls.replace(uploadedUrls);
    observe(this);
  }

  get progress(): string | undefined {
    return this.remaining ? `剩余 ${this.remaining} 个文件` : undefined;
  }

  /** Uploads all files that exist only on this device. Returns the document with public URLs. */
  async uploadAll(document: PostDocument, documentId: string): Promise<PostDocument> {
    const pending = this.pendingMedia(document);
    if (!pending.length) return this.withUploadedUrls(document);
    this.remaining = pending.length;
    try {
      const sizes: { size: number }[] = [];
      // Not all in memory at once.
      for (const block of pending) sizes.push({ size: (await this.readFile(block)).size });
      await this.server.requireUploadQuota(sizes);
      for (const [i, block] of pending.entries()) {
        runInAction(() => (this.remaining = pending.length - i));
        if (this.isPending(block)) await this.upload(block, documentId); // a file may occur twice
      }
    } finally {
      runInAction(() => (this.remaining = 0));
    }
    return this.withUploadedUrls(document);
  }

  /** Returns the blocks whose files exist only on this device. */
  pendingMedia = ({ blocks }: PostDocument) =>
    blocks.filter((block) => this.isPending(block)) as MediaBlock[];

  /** Returns the document with the new URLs of all uploaded files. */
  withUploadedUrls({ id, title, blocks }: PostDocument): PostDocument {
    const withCurrentUrl = (block: PostBlock) =>
      'url' in block ? { ...block, url: this.currentUrl(block) } : block;
    return new PostDocument(id, title, blocks.map(withCurrentUrl));
  }

  /**
   * Handles the rejection of a document whose files were deleted with another draft or post.
   * Returns whether to retry: files that this device or the browser's cache still has are then
   * uploaded again.
   */
  async restoreMissingFiles(error: unknown, { blocks }: PostDocument): Promise<boolean> {
    const missing =
      error instanceof ApiException && isObject(error.body) ? error.body.missing : undefined;
    if (!Array.isArray(missing)) return false;
    for (const block of blocks) {
      if (!('url' in block) || !missing.includes(this.currentUrl(block))) continue;
      const url = localMedia.isLocal(block.url)
        ? block.url
        : await localMedia.add(await fetchFromCache(block));
      runInAction(() => this.uploadedUrls.set(block.url, url));
    }
    return true;
  }

  private currentUrl = ({ url }: MediaBlock) => this.uploadedUrls.get(url) ?? url;

  private isPending = (block: PostBlock) =>
    'url' in block && localMedia.isLocal(this.currentUrl(block));

  /** A file that was just selected may not be stored yet. */
  private async readFile(block: MediaBlock): Promise<Blob> {
    const file = await this.server.abortable(localMedia.read(this.currentUrl(block)));
    if (!file) {
      throw new ApiException(-1, `${kindOf(block)}文件不存在: ${titleOf(block) || block.url}`);
    }
    return file;
  }

  private async upload(block: MediaBlock, documentId: string) {
    const file = await this.readFile(block);
    const url = await withFileName(
      block,
      this.server.uploadMedia(file, documentId, `${block.kind}_${block.id}`),
    );
    runInAction(() => this.uploadedUrls.set(block.url, url));
  }
}

/**
 * Returns an error message if readers couldn't load an image or recording, such as one that a phone
 * hasn't uploaded.
 */
export function missingFileError(blocks: readonly PostBlock[]): string | undefined {
  for (const [i, block] of blocks.entries()) {
    if (!('url' in block) || localMedia.isLocal(block.url) || publicMediaUrl(block.url)) continue;
    return `第 ${i + 1} 段的${kindOf(block)}文件不存在，请删除后重新插入`;
  }
}

/** Adds the file's name to an upload error. */
async function withFileName<T>(block: MediaBlock, upload: Promise<T>): Promise<T> {
  try {
    return await upload;
  } catch (error) {
    if (!(error instanceof ApiException) || error.code === 401) throw error;
    throw new ApiException(
      error.code,
      `${kindOf(block)}“${titleOf(block)}”：${error.message}`,
      error.body,
    );
  }
}

/** Browsers cache the images that they have shown. */
async function fetchFromCache(block: MediaBlock): Promise<Blob> {
  const response = await fetch(assetUrl(block.url) ?? '', { cache: 'force-cache' }).catch(
    throwNetworkError,
  );
  if (response.ok) return response.blob();
  throw new ApiException(
    response.status,
    `${kindOf(block)}“${titleOf(block)}”已不在服务器上，请删除后重新插入`,
  );
}

const kindOf = ({ kind }: MediaBlock) => (kind === 'image' ? '图片' : '音频');
const titleOf = (block: MediaBlock) => (block.kind === 'image' ? block.alt : block.caption) ?? '';
