import { runInAction } from 'mobx';
import { useCallback, useEffect, useState } from 'react';
import { assetUrl } from '../../app/asset_url';
import { stepErrorText } from '../../app/net/error_text';
import { openPage } from '../../app/shell/open';
import { Page } from '../../app/shell/page';
import { LoadFailure, Loading } from '../../app/ui/status';
import { excerptOf, firstPicture } from '../content/excerpt';
import type { PostRecord } from '../content/post_record';
import type { PostEditorState } from './post_editor_state';

/** Lets the user write a new post, or change one of their own. True when it was published. */
export async function openPostEditor(post?: PostRecord): Promise<boolean> {
  let editor: PostEditorState | undefined;
  const page = <EditorPage post={post} onReady={(ready) => (editor = ready)} />;
  const isPublished = (await openPage<true>(page, { onBack: () => editor?.confirmLeave() ?? true })) === true;
  if (isPublished && post) runInAction(() => Object.assign(post, changesIn(editor!)));
  return isPublished;
}

/** What the lists show of a post, and what it is filed under when it is changed again. */
function changesIn({ published, categoryId }: PostEditorState): Partial<PostRecord> {
  const { title, blocks } = published!;
  const cover = assetUrl(firstPicture(blocks));
  return { title, summary: excerptOf(blocks), cover, ...(categoryId && { categoryId: `${categoryId}` }) };
}

interface EditorPageProps {
  post?: PostRecord;
  /** Back asks the editor as soon as there is one. */
  onReady: (editor: PostEditorState) => void;
}

function EditorPage({ post, onReady }: EditorPageProps) {
  const [ready, setReady] = useState<Awaited<ReturnType<typeof load>>>();
  const [failure, setFailure] = useState<string>();
  const start = useCallback(() => {
    let left = false;
    setFailure(undefined);
    load(post?.id).then(
      (loaded) => {
        if (left) return loaded.editor.life.end();
        onReady(loaded.editor);
        setReady(loaded);
      },
      (error) => setFailure(stepErrorText(error)),
    );
    return () => {
      left = true;
    };
  }, [post, onReady]);
  useEffect(start, [start]);
  if (ready) return <ready.View editor={ready.editor} category={post?.categoryId} />;
  return <Page>{failure ? <LoadFailure text={failure} onRetry={start} /> : <Loading />}</Page>;
}

async function load(postId?: string) {
  const [{ startEditor }, { PostEditorPage: View }] = await Promise.all([
    import('./start_editor'),
    import('./post_editor_page'),
  ]);
  return { editor: await startEditor(postId), View };
}
