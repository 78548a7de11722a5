import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { showStepError, stepErrorText } from '../../app/net/error_text';
import { ToastService } from '../../app/ui/toast';
import { ContentService } from '../content/content_service';
import type { DraftInfo } from '../content/draft_info';
import { textOf } from '../content/read';

/** The drafts that the user keeps on the server, newest first. */
export class DraftsState {
  drafts: readonly DraftInfo[] = [];
  status: 'loading' | 'ready' | 'failed' = 'loading';
  failure = '';

  constructor() {
    makeAutoObservable(this, { drafts: observableRef }, { autoBind: true });
  }

  start() {
    return this.load();
  }

  async load() {
    this.status = 'loading';
    try {
      const drafts = await withTitles(await ContentService.getDrafts());
      runInAction(() => Object.assign(this, { drafts, status: 'ready' }));
    } catch (error) {
      runInAction(() => Object.assign(this, { failure: stepErrorText(error), status: 'failed' }));
    }
  }

  async remove({ id, type }: DraftInfo): Promise<boolean> {
    try {
      await ContentService.deleteDraft(id, type);
      runInAction(() => (this.drafts = this.drafts.filter((draft) => draft.id !== id)));
      ToastService.success('草稿已删除');
      return true;
    } catch (error) {
      showStepError(error);
      return false;
    }
  }
}

/** Some servers don't tell the titles in their list. */
const withTitles = (drafts: DraftInfo[]) =>
  Promise.all(
    drafts.map(async (draft) => {
      if (draft.title !== undefined) return draft;
      const json = await ContentService.getDraft(draft.id, draft.type).catch(() => undefined);
      return { ...draft, title: textOf(json?.title ?? undefined) };
    }),
  );

export const titleOf = ({ title }: DraftInfo) => title?.trim() || '无标题';
