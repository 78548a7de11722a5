import { runInAction } from 'mobx';
import { assetUrl } from '../../app/asset_url';
import { lateCode } from '../../app/net/code';
import { Loaded } from '../../app/net/loaded';
import { WhenFetched } from '../../app/shell/late';
import { openPage } from '../../app/shell/open';
import { excerptOf, firstPicture } from '../content/excerpt';
import type { PostRecord } from '../content/post_record';
import type { PostEditorState } from './post_editor_state';

const editorCode = lateCode(async () => {
  const [{ startEditor }, { PostEditorPage }] = await Promise.all([
    import('./start_editor'),
    import('./post_editor_page'),
  ]);
  return { startEditor, PostEditorPage };
});

/** Lets the user write a new post, or change one of their own. True when it was published. */
export async function openPostEditor(post?: PostRecord): Promise<boolean> {
  let isOpen = true;
  const editor = new Loaded(async () => {
    const started = await (await editorCode.get()).startEditor(post?.id);
    if (!isOpen) started.life.end(); // left before it was there
    return started;
  });
  const viewOf = (ready: PostEditorState) => {
    const { PostEditorPage } = editorCode.value!;
    return <PostEditorPage editor={ready} category={post?.categoryId} />;
  };
  const page = <WhenFetched of={editor}>{viewOf}</WhenFetched>;
  const onBack = () => editor.value?.confirmLeave() ?? true;
  const isPublished = (await openPage<true>(page, { needs: editor, onBack })) === true;
  isOpen = false;
  editor.value?.life.end();
  if (isPublished && post) runInAction(() => Object.assign(post, changesIn(editor.value!)));
  return isPublished;
}

/** What the lists show of a post, and what it is filed under when it is changed again. */
function changesIn({ published, categoryId }: PostEditorState): Partial<PostRecord> {
  const { title, blocks } = published!;
  const cover = assetUrl(firstPicture(blocks));
  return { title, summary: excerptOf(blocks), cover, ...(categoryId && { categoryId: `${categoryId}` }) };
}
