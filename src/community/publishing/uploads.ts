import { observable, runInAction } from 'mobx';
import { ApiException } from '../../app/net/api_response';
import { observe } from '../../app/observe';
import type { AudioBlock, ImageBlock, PostBlock } from '../../documents/blocks';
import { localMedia } from '../../documents/local_media';
import { PostDocument } from '../../documents/post_document';
import { uploadMedia } from './upload';

type MediaBlock = ImageBlock | AudioBlock;

/**
 * The pictures and recordings of one text on their way to the server. Each goes up once, however often a step breaks
 * off; the text in the editor keeps those of the device.
 */
export class Uploads {
  /** The number of files still to go, while they do. */
  left = 0;
  /** Addresses on the server by those on the device. */
  readonly done = observable.map<string, string>();

  constructor(done: Record<string, string> = {}) {
    this.done.replace(done);
    observe(this);
  }

  /** The document as others can read it. */
  async bring(document: PostDocument, documentId: string): Promise<PostDocument> {
    const waiting = document.blocks.filter((block) => this.isWaiting(block)) as MediaBlock[];
    try {
      for (const [i, block] of waiting.entries()) {
        runInAction(() => (this.left = waiting.length - i));
        if (!this.done.has(block.url)) await this.upload(block, documentId);
      }
    } finally {
      runInAction(() => (this.left = 0));
    }
    return new PostDocument(document.id, document.title, document.blocks.map(this.onServer));
  }

  private isWaiting = (block: PostBlock) =>
    'url' in block && localMedia.isLocal(block.url) && !this.done.has(block.url);

  private onServer = (block: PostBlock): PostBlock =>
    'url' in block ? { ...block, url: this.done.get(block.url) ?? block.url } : block;

  private async upload({ kind, url, ...block }: MediaBlock, documentId: string) {
    const name = kind === 'image' ? '图片' : '音频';
    const file = await localMedia.read(url);
    const title = 'caption' in block ? block.caption : 'alt' in block ? block.alt : '';
    if (!file) throw new ApiException(-1, `${name}文件不存在: ${title || url}`);
    const address = await uploadMedia(file, documentId, `${kind}_${block.id}`);
    runInAction(() => this.done.set(url, address));
  }
}
