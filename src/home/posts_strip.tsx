import { useState } from 'react';
import { config } from '../app/config';
import { Card } from '../app/ui/card';
import { EmptyState } from '../app/ui/status';
import { CategoryTiles } from '../community/category_pages';
import { ContentService } from '../community/content/content_service';
import { PostFeed } from '../community/feed/post_feed';
import { PostGrid } from '../community/feed/post_grid';
import { Block } from './block';

const CATEGORIES = 9;
const POSTS = 50;

/** The community on the home page: its first categories and the posts of the featured account. */
export function HomeStrip() {
  const [feed] = useState(() => new PostFeed(loadFeatured));
  return (
    <>
      <Block title="分类" hint="探索丰富的内容分类">
        <Card>
          <CategoryTiles most={CATEGORIES} />
        </Card>
      </Block>
      <Block title="关注" hint="关注的人总想看">
        <PostGrid feed={feed} empty={<EmptyState title="暂无关注用户的最新帖子" />} />
      </Block>
    </>
  );
}

const loadFeatured = async () => ({
  ...(await ContentService.getPosts({ userId: config.featuredAccount, limit: POSTS })),
  hasMore: false,
});
