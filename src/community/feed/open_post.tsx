import { lazy, Suspense } from 'react';
import { openPage } from '../../app/shell/open';
import { Page } from '../../app/ui/page';
import { Loading } from '../../app/ui/status';
import type { PostRecord } from '../content/post_record';

const PostDetailPage = lazy(async () => ({ default: (await import('../post/post_page')).PostDetailPage }));

/** Opens a post from any list; a like given there shows in the list, too. */
export function openPost(post: PostRecord) {
  const loading = (
    <Page>
      <Loading />
    </Page>
  );
  return openPage(
    <Suspense fallback={loading}>
      <PostDetailPage post={post} />
    </Suspense>,
    { title: post.title || '帖子' },
  );
}
