import { runInAction } from 'mobx';
import { assetUrl } from '../../app/asset_url';
import { lateCode } from '../../app/net/code';
import { Loaded } from '../../app/net/loaded';
import { WhenFetched } from '../../app/shell/late';
import { openPage } from '../../app/shell/open';
import { excerptOf, firstPicture } from '../content/excerpt';
import type { PostRecord } from '../content/post_record';
import type { PostEditorState } from './post_editor_state';
import { type EditedPost, unsavedPost } from './unsaved_post';

const editorCode = lateCode(async () => {
  const [{ startEditor }, { PostEditorPage }] = await Promise.all([
    import('./start_editor'),
    import('./post_editor_page'),
  ]);
  return { startEditor, PostEditorPage };
});

/** Goes on with the text that was open and unsaved when a window closed. */
export async function openUnsavedPost() {
  const unsaved = unsavedPost();
  const left = await unsaved.takeOver();
  if (left) await openEditor(left.target?.isPublished ? left.target : undefined, unsaved);
  else unsaved.end();
}

/** Lets the user write a new post, or change one of their own. True when it was published. */
export async function openPostEditor(post?: PostRecord): Promise<boolean> {
  const published = await openEditor(post);
  if (published && post) runInAction(() => Object.assign(post, changesIn(published)));
  return !!published;
}

/** Completes with the editor when its text was published. */
async function openEditor(post?: EditedPost, unsaved?: ReturnType<typeof unsavedPost>) {
  let isOpen = true;
  const editor = new Loaded(async () => {
    const started = await (await editorCode.get()).startEditor(post, unsaved);
    if (!isOpen) started.life.end(); // left before it was there
    return started;
  });
  const viewOf = (ready: PostEditorState) => {
    const { PostEditorPage } = editorCode.value!;
    return <PostEditorPage editor={ready} />;
  };
  const page = <WhenFetched of={editor}>{viewOf}</WhenFetched>;
  const onBack = () => editor.value?.confirmLeave() ?? true;
  const isPublished = (await openPage<true>(page, { needs: editor, onBack })) === true;
  isOpen = false;
  if (editor.value) editor.value.life.end();
  else unsaved?.end(); // it waits for the next time
  return isPublished ? editor.value : undefined;
}

/** What the lists show of a post, and what it is filed under when it is changed again. */
function changesIn({ published, categoryId }: PostEditorState): Partial<PostRecord> {
  const { title, blocks } = published!;
  const cover = assetUrl(firstPicture(blocks));
  return { title, summary: excerptOf(blocks), cover, ...(categoryId && { categoryId: `${categoryId}` }) };
}
