import { makeAutoObservable, runInAction } from 'mobx';
import { stepErrorText } from '../../app/net/error_text';
import { Once } from '../../app/net/once';
import { ToastService } from '../../app/ui/toast';
import { ContentService } from '../content/content_service';
import type { FavoriteFolder } from '../content/favorite_folder';

/** The user's folders of favourite posts. */
export class FavoriteFolders {
  folders: FavoriteFolder[] = [];
  status: 'loading' | 'ready' | 'failed' = 'loading';
  failure = '';
  readonly once = new Once();

  constructor() {
    makeAutoObservable(this, { once: false }, { autoBind: true });
  }

  start() {
    return this.load();
  }

  async load() {
    if (this.status === 'failed') this.status = 'loading';
    try {
      const folders = await ContentService.getFolders();
      runInAction(() => Object.assign(this, { folders, status: 'ready' }));
    } catch (error) {
      runInAction(() => Object.assign(this, { failure: stepErrorText(error), status: 'failed' }));
    }
  }

  create(name: string, description: string): Promise<boolean> {
    return this.once.run('create', async () => {
      await ContentService.createFolder(name.trim(), description.trim());
      ToastService.success('创建成功');
      await this.load();
    });
  }

  remove({ id }: FavoriteFolder): Promise<boolean> {
    return this.once.run(`remove ${id}`, async () => {
      await ContentService.deleteFolder(id);
      ToastService.success('删除成功');
      await this.load();
    });
  }
}
