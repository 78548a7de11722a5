import { runInAction } from 'mobx';
import { log } from '../app/log';
import { observe } from '../app/observe';
import { leaveForm } from '../app/shell/save_prompt';
import { UnsavedWork } from '../app/shell/unsaved';
import { storageFailureText } from '../app/stores/device_space';
import { Lifetime } from '../app/ui/lifetime';
import { showSaved } from '../app/ui/show_saved';
import { ToastService } from '../app/ui/toast';
import { type BirthRecordStore, birthRecords, EVERYBODY } from './birth_records';

const LONGEST_NAME = 10;

/** The groups as they are being edited, and as they were stored then. */
interface UnsavedGroups {
  groups: string[];
  known: string[];
}

/** Works on a copy of the groups; nothing is stored before `save`. The people keep the group they are in. */
export class GroupEditorState {
  groups: string[];
  saving = false;
  readonly life = new Lifetime();
  private readonly unsaved = new UnsavedWork<UnsavedGroups>('unsaved_groups');
  /** The stored groups that the copy began with. */
  private known: string[];

  constructor(private readonly store: BirthRecordStore = birthRecords) {
    this.groups = this.known = store.groups;
    this.life.own(this.unsaved.end);
    observe(this);
  }

  /** Goes on with what a closed window left. */
  async start() {
    const left = await this.unsaved.takeOver();
    if (left && !this.changed) this.goOn(left);
    this.unsaved.follow(this.life, () => (this.changed ? { groups: this.groups, known: this.known } : undefined));
  }

  private goOn({ groups, known }: UnsavedGroups) {
    this.groups = groups;
    this.known = known;
    ToastService.info('已恢复上次未保存的内容');
  }

  get changed(): boolean {
    return this.groups.join('\n') !== this.known.join('\n');
  }

  leave() {
    return leaveForm(this);
  }

  drop() {
    return this.unsaved.forget();
  }

  remove(group: string) {
    this.groups = this.groups.filter((name) => name !== group);
    const { length } = this.store.loadAll().filter(({ category }) => category === group);
    if (length) ToastService.info(`“${group}”中的 ${length} 人不会删除，可在“${EVERYBODY}”中找到`);
  }

  setGroups(groups: string[]) {
    this.groups = groups;
  }

  /** Adds a group, or yields the reason why the name can't be taken. */
  add(text: string): string | undefined {
    const name = text.trim();
    if (!name) return '请输入分组名称';
    if (name.length > LONGEST_NAME) return `分组名称最多${LONGEST_NAME}个字`;
    if (name === EVERYBODY || this.groups.includes(name)) return '该分组名称已存在';
    this.groups = [...this.groups, name];
    return undefined;
  }

  async save(): Promise<boolean> {
    this.saving = true;
    const names = this.joined;
    try {
      await this.store.saveGroups(names);
      runInAction(() => (this.groups = this.known = names));
      showSaved('分组信息已保存');
      return true;
    } catch (error) {
      log.warn('保存分组信息失败:', error);
      ToastService.error(storageFailureText(error, '保存失败，请重试'));
      return false;
    } finally {
      runInAction(() => (this.saving = false));
    }
  }

  /** The copy with what another window has added and removed meanwhile. */
  private get joined(): string[] {
    const stored = this.store.groups;
    const added = stored.filter((name) => !this.known.includes(name) && !this.groups.includes(name));
    return [...this.groups.filter((name) => stored.includes(name) || !this.known.includes(name)), ...added];
  }
}
