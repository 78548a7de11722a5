import { latePage } from '../../app/shell/late';
import { openPage } from '../../app/shell/open';
import type { PostRecord } from '../content/post_record';
import { postHistory } from '../history';

const PostPage = latePage(async () => (await import('../post/post_page')).PostPage);

/** Opens a post from any list, or from a folder; a like given there shows in the list and in the history, too. */
export async function openPost(post: PostRecord, folderId?: string) {
  void postHistory.note(post);
  await openPage(<PostPage post={post} folderId={folderId} />, { title: '帖子详情' });
  await postHistory.note(post);
}
