import { lazy, Suspense } from 'react';
import { openPage } from '../../app/shell/open';
import { Page } from '../../app/ui/page';
import { Loading } from '../../app/ui/status';
import type { PostRecord } from '../content/post_record';

const PostPage = lazy(async () => ({ default: (await import('../post/post_page')).PostPage }));

/** Opens a post from any list, or from a folder; a like given there shows in the list, too. */
export function openPost(post: PostRecord, folderId?: string) {
  const loading = (
    <Page>
      <Loading />
    </Page>
  );
  return openPage(
    <Suspense fallback={loading}>
      <PostPage post={post} folderId={folderId} />
    </Suspense>,
    { title: '帖子详情' },
  );
}
