import { runInAction } from 'mobx';
import { showStepError } from '../../app/net/error_text';
import { openPage } from '../../app/shell/open';
import type { PostRecord } from '../content/post_record';

/** Lets the user write a new post, or change one of their own. True when it was published. */
export async function openPostEditor(post?: PostRecord): Promise<boolean> {
  try {
    const [{ startEditor }, { PostEditorPage }] = await Promise.all([
      import('./start_editor'),
      import('./post_editor_page'),
    ]);
    const editor = await startEditor(post?.id);
    const page = <PostEditorPage editor={editor} category={post?.categoryId} />;
    const isPublished = (await openPage<true>(page, { onBack: editor.confirmLeave })) === true;
    if (isPublished && post) runInAction(() => (post.title = editor.editor.title));
    return isPublished;
  } catch (error) {
    showStepError(error);
    return false;
  }
}
