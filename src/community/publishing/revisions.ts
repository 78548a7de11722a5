import { observe } from '../../app/observe';
import { newBlockId } from '../../documents/blocks';

/** The revisions of drafts and posts that one editor has read or sent; any other on the server is somebody else's. */
export class Revisions {
  constructor(public known: string[] = []) {
    observe(this);
  }

  /** For what is about to be sent. It counts at once, since the answer may get lost. */
  next(): string {
    const revision = newBlockId();
    this.note(revision);
    return revision;
  }

  note(revision?: string) {
    if (revision !== undefined) this.known = [...this.known, revision];
  }

  /** Whether nobody else has saved since, as far as the server keeps revisions. */
  has = (revision?: string) => revision === undefined || this.known.includes(revision);
}
