import { runInAction } from 'mobx';
import { observe } from '../app/observe';
import { ToastService } from '../app/ui/toast';
import { type BirthRecordStore, birthRecords, EVERYBODY } from './birth_records';

const LONGEST_NAME = 10;

/** Works on a copy of the groups; nothing is stored before `save`. The people keep the group they are in. */
export class GroupEditorState {
  groups: string[];
  saving = false;

  constructor(private readonly store: BirthRecordStore = birthRecords) {
    this.groups = store.groups;
    observe(this);
  }

  remove(group: string) {
    this.groups = this.groups.filter((name) => name !== group);
  }

  /** Moves a group so many places down, or up. */
  move(group: string, by: number) {
    const at = this.groups.indexOf(group);
    if (!this.groups[at + by]) return;
    const groups = this.groups.filter((name) => name !== group);
    groups.splice(at + by, 0, group);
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
    const done = await this.store.saveGroups([...this.groups]);
    runInAction(() => (this.saving = false));
    if (done) ToastService.success('分组信息已保存');
    else ToastService.error('保存失败，请重试');
    return done;
  }
}
