import { runInAction } from 'mobx';
import { isObject, type JsonObject } from '../../app/json';
import { log } from '../../app/log';
import { ApiException } from '../../app/net/api_response';
import { showStepError } from '../../app/net/error_text';
import { observe } from '../../app/observe';
import type { LeaveAnswer } from '../../app/shell/save_prompt';
import { Lifetime } from '../../app/ui/lifetime';
import { ToastService } from '../../app/ui/toast';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { BlockEditorState } from '../../documents/editor/block_editor_state';
import type { PostDocument } from '../../documents/post_document';
import { sizeProblem, titleProblem } from '../../documents/size_problem';
import { ContentService } from '../content/content_service';
import type { DraftInfo } from '../content/draft_info';
import { Revisions } from './revisions';
import { openDraft, revisionOf, type StoredDraft, storeDraft, type TargetPost } from './stored_draft';
import { unsavedPost, type Work } from './unsaved_post';
import { Uploads } from './uploads';

/** Questions to the user. */
export interface Questions {
  /** Whether to save what would be lost. */
  save(): Promise<LeaveAnswer>;
  /** Whether the oldest draft may go to make room; true when it has gone. */
  makeRoom(): Promise<boolean>;
  /** Whether to publish over a post that was changed elsewhere. */
  replace(): Promise<boolean>;
  /** Whether to publish a new post, since the changed one was deleted. */
  publishAnew(): Promise<boolean>;
}

const CATEGORY_TRIES = 3;
const CATEGORY_WAIT = 500;

/** A post from its first word until it is published. */
export class PostEditorState {
  editor!: BlockEditorState;
  draft?: StoredDraft;
  target?: TargetPost;
  uploads!: Uploads;
  busy = false;
  /** What was published, as others read it. */
  published?: PostDocument;
  /** Where it was published. */
  categoryId?: number;
  readonly life = new Lifetime();
  /** Counts the edits; those up to `savedEdits` are on the server. */
  private edits = 0;
  private savedEdits = 0;
  private revisions = new Revisions();
  /** That of a draft which is being made: sent again, it is still one draft. */
  private newest?: string;

  constructor(
    work: Work,
    private readonly questions: Questions,
    private readonly unsaved = unsavedPost(),
    isUnsaved = false,
  ) {
    this.take(work);
    if (isUnsaved) this.edits = 1;
    this.life.own(unsaved.end);
    observe(this);
  }

  start() {
    this.unsaved.follow(this.life, () => (this.isUnsaved() ? this.work : undefined));
  }

  /** Whether something would be lost. */
  isUnsaved(): boolean {
    if (this.published || this.edits === this.savedEdits) return false;
    const { title, isEmpty } = this.editor.document;
    return !!title.trim() || !isEmpty;
  }

  /** Whether the page may close; asks when something would be lost. */
  async confirmLeave(): Promise<boolean> {
    if (this.busy) return false;
    if (this.isUnsaved()) {
      const answer = await this.questions.save();
      if (!answer || (answer === 'save' && !(await this.save()))) return false;
    }
    await this.unsaved.forget();
    return true;
  }

  /** Saves a draft on the server, pictures and recordings with it. */
  save(): Promise<boolean> {
    return this.alone(async () => {
      const { edits, draft, target } = this;
      const { document } = this.editor;
      let saved = await this.store(this.uploads.sent(document), draft ?? { type: 'post' });
      runInAction(() => (this.draft = saved)); // also when a file doesn't get through: the next try saves over it
      if (this.uploads.waiting(document).length) {
        saved = await this.update(await this.uploads.bring(document, saved.id), saved);
        runInAction(() => (this.draft = saved));
      }
      this.savedEdits = edits;
      if (edits === this.edits) await this.unsaved.forget();
      if (target && !target.isPublished && target.id !== saved.id) await this.removeCopy(target.id);
      if (draft && saved.id !== draft.id) ToastService.info('草稿在别处已改动或删除，已另存为新草稿');
      else ToastService.success(draft ? '草稿已更新' : '草稿已保存');
    });
  }

  /** Goes on with a draft in place of the text that is open. */
  async open(info: DraftInfo): Promise<boolean> {
    if (!(await this.confirmLeave())) return false;
    return this.alone(async () => {
      const work = await openDraft(info);
      runInAction(() => this.take(work));
      this.savedEdits = this.edits;
      ToastService.success('草稿已加载');
    });
  }

  /** What keeps the text from being published. */
  get fault(): string | undefined {
    const { document, title } = this.editor;
    if (!title.trim()) return '请填写标题';
    return document.isEmpty ? '请填写内容' : titleProblem(title) || sizeProblem(document.blocks) || undefined;
  }

  /** Publishes at once, or at a given time. Broken off and tried again, it is still one post. */
  publish(categoryId?: number, at?: LocalDateTime): Promise<boolean> {
    return this.alone(async () => {
      if (!(await this.mayReplace())) return false;
      const { document } = this.editor;
      const target = await this.reserve(document);
      const uploaded = await explained('媒体文件上传失败', this.uploads.bring(document, target.id));
      const json = { ...uploaded.toJson(), revision: this.revisions.next() };
      await explained('文档格式不正确', ContentService.validateDocument(json));
      if (!target.isPublished) await this.update(uploaded, { type: 'post', id: target.id });
      if (at) await schedule(target.id, json, at, categoryId);
      else await ContentService.publish(target.id, json);
      const isFiled = !!at || !categoryId || (await setCategory(target.id, categoryId));
      if (!target.isPublished) await ContentService.deleteDraft(target.id, 'post').catch(log.warn);
      runInAction(() => Object.assign(this, { published: uploaded, categoryId }));
      await this.unsaved.forget();
      if (isFiled) ToastService.success(at ? '定时发布设置成功' : '发布成功');
      else ToastService.error('设置分类失败，但内容已成功发布。请稍后手动设置分类。');
    });
  }

  /** Asks when the post that the text changes was changed or deleted elsewhere. */
  private async mayReplace(): Promise<boolean> {
    const { target } = this;
    if (!target?.isPublished) return true;
    const revision = await revisionOf(ContentService.getPublished(target.id));
    if (revision === null) {
      if (!(await this.questions.publishAnew())) return false;
      runInAction(() => (this.target = undefined));
    } else if (!this.revisions.has(revision)) {
      if (!(await this.questions.replace())) return false;
      this.revisions.note(revision);
    }
    return true;
  }

  /** Gives a new post its id: that of a draft, which goes when the post is out. */
  private async reserve(document: PostDocument): Promise<TargetPost> {
    const { target } = this;
    if (target?.isPublished) return target;
    const copy = await this.store(this.uploads.sent(document), { type: 'post', id: target?.id });
    const reserved = { id: copy.id, isPublished: false };
    runInAction(() => {
      this.target = reserved;
      this.draft ??= copy;
    });
    await this.unsaved.keep(this.work);
    return reserved;
  }

  /** Saves a text over its draft, or as a new one when somebody else has saved over that since. */
  private async store(document: PostDocument, draft: Omit<StoredDraft, 'id'> & { id?: string }): Promise<StoredDraft> {
    const { id, type } = draft;
    const found = id ? await revisionOf(ContentService.getDraft(id, type)) : null;
    if (found !== null && this.revisions.has(found)) return this.update(document, { ...draft, id: id! });
    this.newest ??= this.revisions.next();
    const made = { ...draft, id: found === null ? id : undefined, revision: this.newest };
    const stored = await this.withRoom(() => storeDraft(document, made, this.target));
    this.newest = undefined;
    return stored;
  }

  private update = (document: PostDocument, draft: StoredDraft) =>
    storeDraft(document, { ...draft, revision: this.revisions.next() }, this.target);

  /** Removes what a publication that broke off has left of a text that stands in another draft. */
  private async removeCopy(id: string) {
    const found = await revisionOf(ContentService.getDraft(id, 'post')).catch(() => null);
    if (found && this.revisions.has(found)) await ContentService.deleteDraft(id, 'post').catch(log.warn);
  }

  private async withRoom<T>(save: () => Promise<T>): Promise<T> {
    try {
      return await save();
    } catch (error) {
      const isFull = error instanceof ApiException && error.code === 403;
      if (!isFull || !(await this.questions.makeRoom())) throw error;
      return save();
    }
  }

  /** One step at a time; a failure is told and leaves the text as it is. */
  private async alone(step: () => Promise<unknown>): Promise<boolean> {
    if (this.busy) return false;
    this.busy = true;
    try {
      return (await this.withAllFiles(step)) !== false;
    } catch (error) {
      log.warn('帖子没有保存或发布', error);
      showStepError(error);
      if (this.isUnsaved()) await this.unsaved.keep(this.work);
      return false;
    } finally {
      runInAction(() => (this.busy = false));
    }
  }

  /** Takes a step once more when the server has lost files that can go up again. */
  private async withAllFiles(step: () => Promise<unknown>) {
    try {
      return await step();
    } catch (error) {
      if (!(await this.uploads.recover(error, this.editor.document))) throw error;
      return step();
    }
  }

  private take({ document, draft, target, uploaded, known, newest }: Work) {
    this.editor = new BlockEditorState(document, this.noteEdit);
    this.draft = draft;
    this.target = target;
    this.uploads = new Uploads(uploaded);
    this.newest = newest;
    this.revisions = new Revisions(known);
    this.revisions.note(draft?.revision);
    this.revisions.note(target?.revision);
  }

  private noteEdit = () => {
    this.edits++;
  };

  private get work() {
    const { draft, target, uploads, editor, revisions, newest } = this;
    const uploaded = Object.fromEntries(uploads.moved);
    return { document: editor.document.toJson(), draft, target, uploaded, known: revisions.known, newest };
  }
}

/** Puts what was refused before the reason; a broken line speaks for itself. */
async function explained<T>(failure: string, step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    throw error instanceof ApiException ? new ApiException(error.code, `${failure}: ${error.message}`) : error;
  }
}

async function schedule(id: string, json: JsonObject, at: LocalDateTime, categoryId?: number) {
  try {
    await ContentService.schedule(id, json, at, categoryId);
  } catch (error) {
    const reply = error instanceof Error ? error.cause : undefined;
    if (isObject(reply) && reply.status === 501) throw new ApiException(501, '定时发布功能暂未实现，请使用立即发布');
    throw error;
  }
}

async function setCategory(id: string, categoryId: number): Promise<boolean> {
  for (let tries = 1; ; tries++) {
    try {
      await ContentService.setCategory(id, categoryId);
      return true;
    } catch (error) {
      log.warn('设置分类失败', error);
      if (tries === CATEGORY_TRIES) return false;
      await new Promise((resolve) => setTimeout(resolve, CATEGORY_WAIT));
    }
  }
}
