import { confirmDialog } from '../../app/shell/dialogs';
import { promptToSave } from '../../app/shell/save_prompt';
import { localMedia } from '../../app/stores/local_media';
import { ToastService } from '../../app/ui/toast';
import { PostDocument } from '../../documents/post_document';
import { ContentService } from '../content/content_service';
import { DraftsState, titleOf } from './drafts_state';
import { type EditorPrompts, PostEditorPageState } from './post_editor_state';
import { createUnsavedPostBackup, type EditedPost, isForPost } from './unsaved_post';

/** Creates an editor for a new or published post. Restores what was unsaved when a tab closed. */
export async function startEditor(
  post?: EditedPost,
  unsaved = createUnsavedPostBackup(),
): Promise<PostEditorPageState> {
  const restored = await unsaved.restore(isForPost(post?.id));
  if (restored) {
    const missing = await localMedia.countMissing(JSON.stringify(restored.document)).catch(() => 0);
    const warning = `已恢复上次未保存的内容，其中 ${missing} 个图片或音频没有来得及保存，请重新插入`;
    if (missing) ToastService.show(warning, { type: 'warning', duration: 'long' });
    else ToastService.info('已恢复上次未保存的内容');
    const snapshot = { ...restored, document: PostDocument.fromStored(restored.document) };
    return new PostEditorPageState(snapshot, prompts, unsaved);
  }
  if (!post) return new PostEditorPageState({ document: PostDocument.empty() }, prompts, unsaved);
  const { id, categoryId } = post;
  const { document, revision } = await ContentService.getPublishedPost(id);
  const target = { id, isPublished: true, revision, categoryId };
  return new PostEditorPageState({ document, target }, prompts, unsaved);
}

const prompts: EditorPrompts = {
  save: () => promptToSave('是否保存当前内容为草稿？', '保存草稿'),
  async deleteOldestDraft() {
    const state = new DraftsState();
    await state.drafts.load();
    const oldest = state.drafts.value?.at(-1);
    if (!oldest) return false;
    const text = `草稿数量已达上限。删除最旧的草稿“${titleOf(oldest)}”，为这一篇腾出位置？`;
    const agreed = await confirmDialog({
      title: '草稿箱已满',
      text,
      confirmLabel: '删除',
      danger: true,
    });
    return agreed && state.remove(oldest);
  },
  confirmOverwrite: () =>
    confirmDialog({
      title: '帖子已在别处修改',
      text: '发布后，这里的内容会替换那边的修改。',
      confirmLabel: '仍然发布',
    }),
  confirmRepublish: () =>
    confirmDialog({
      title: '原帖已删除',
      text: '要把这里的内容发布为新帖子吗？',
      confirmLabel: '发布为新帖子',
    }),
};
