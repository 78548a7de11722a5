import type { JsonObject } from '../../app/json';
import { log } from '../../app/log';
import { heldNames, hold } from '../../app/platform/held_things';
import { preferences } from '../../app/stores/preferences';
import { session } from '../../app/stores/session_store';
import { newBlockId } from '../../documents/blocks';
import type { PostDocument } from '../../documents/post_document';
import type { StoredDraft, TargetPost } from './stored_draft';

const KEY = 'unsaved_posts';

/** All that an editor needs to go on with a text. */
export interface Work {
  document: PostDocument;
  /** The draft that it is saved in. */
  draft?: StoredDraft;
  /** The post that it becomes, or changes. */
  target?: TargetPost;
  /** Addresses on the server by those on the device. */
  uploaded?: Record<string, string>;
}

type KeptWork = Omit<Work, 'document'> & { id: string; userId?: string; document: JsonObject };

/** The copy on this device of what one editor holds and no server has yet: a closed window loses nothing. */
export class WorkKeeper {
  private writing: Promise<unknown> = Promise.resolve();
  /** Whose text it is, also after their session has ended in the middle of it. */
  private readonly userId = session.userId;
  /** Tells other windows that this text is no longer being written. */
  readonly end: () => void;

  constructor(private readonly id = newBlockId()) {
    this.end = hold(nameOf(id));
  }

  /** False when the device has no room. */
  async keep({ document, ...work }: Work): Promise<boolean> {
    const kept: KeptWork = { ...work, id: this.id, userId: this.userId, document: document.toJson() };
    try {
      this.writing = preferences.changeList(KEY, (list) => [...list.filter(this.isOther), JSON.stringify(kept)]);
      await this.writing;
      return true;
    } catch (error) {
      log.warn('未保存的帖子无法留在设备上', error);
      return false;
    }
  }

  async forget() {
    await this.writing.catch(() => {});
    const kept = preferences.getTextList(KEY) ?? [];
    if (kept.every(this.isOther)) return;
    try {
      await preferences.changeList(KEY, (list) => list.filter(this.isOther));
    } catch (error) {
      log.warn('已保存的帖子仍留在设备上', error);
      // A full device takes no shorter list either, but it still deletes.
      if (!kept.some(this.isOther)) await preferences.remove(KEY).catch(log.warn);
    }
  }

  private isOther = (text: string) => read(text)?.id !== this.id;
}

/** What this user was writing when a window closed: a new text, or the changes to one post. */
export async function findKeptWork(postId?: string): Promise<KeptWork | undefined> {
  const all = (preferences.getTextList(KEY) ?? []).map(read);
  const own = all.filter((work): work is KeptWork => {
    const post = work?.target?.isPublished ? work.target.id : undefined;
    return !!work && work.userId === session.userId && post === postId;
  });
  const held = own.length ? await heldNames() : [];
  return own.findLast(({ id }) => !held.includes(nameOf(id)));
}

const nameOf = (id: string) => `unsaved post ${id}`;

function read(text: string): KeptWork | undefined {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
