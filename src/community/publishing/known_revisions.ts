import { observe } from '../../app/observe';
import { newBlockId } from '../../documents/blocks';

/** The revisions of drafts and posts that an editor has read or sent; all others come from other editors. */
export class KnownRevisions {
  constructor(public known: string[] = []) {
    observe(this);
  }

  /** Returns a new revision. It is known before it is sent, since the response may get lost. */
  next(): string {
    const revision = newBlockId();
    this.add(revision);
    return revision;
  }

  add(revision?: string) {
    if (revision !== undefined) this.known = [...this.known, revision];
  }

  /** Whether this editor knows a revision; true if the server has none. */
  has = (revision?: string) => revision === undefined || this.known.includes(revision);
}
