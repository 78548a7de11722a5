import { runInAction } from 'mobx';
import { showErrorMessage } from '../../app/net/error_text';
import { confirmDialog, pickOption } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { truncate } from '../../app/truncate';
import { IconButton } from '../../app/ui/button';
import { ToastService } from '../../app/ui/toast';
import { ContentService } from '../content/content_service';
import { deletedPosts } from '../content/deleted_posts';
import type { PostRecord } from '../content/post_record';
import { openPost } from '../feed/open_post';
import { editPost } from './open_editor';

/** The menu for the author of an open post. */
export function OwnPostMenu({ post, onChanged }: { post: PostRecord; onChanged: () => void }) {
  const close = useClose();
  const open = async () => {
    const options = [
      { value: 'edit', label: '编辑' },
      { value: 'delete', label: '删除' },
    ];
    const action = await pickOption('我的帖子', options);
    if (action === 'edit') await edit();
    if (action === 'delete' && (await deletePost(post))) close();
  };
  const edit = async () => {
    const changed = await editPost(post);
    if (changed === post) return onChanged();
    if (!changed) return;
    close();
    await openPost(changed);
  };
  return <IconButton icon="more" label="更多" onClick={open} />;
}

async function deletePost({ id, title }: PostRecord): Promise<boolean> {
  const text = `确定要删除“${truncate(title) || '无标题'}”吗？评论也会一起删除，此操作无法撤销。`;
  if (!(await confirmDialog({ title: '删除帖子', text, confirmLabel: '删除', danger: true }))) {
    return false;
  }
  try {
    await ContentService.deletePost(id);
    runInAction(() => deletedPosts.add(id));
    ToastService.success('帖子已删除');
    return true;
  } catch (error) {
    showErrorMessage(error);
    return false;
  }
}
