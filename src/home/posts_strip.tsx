import { useState } from 'react';
import { config } from '../app/config';
import { Card } from '../app/ui/card';
import { EmptyState } from '../app/ui/status';
import { isWide, useLayout } from '../app/ui/use_layout';
import { openPerpetualCalendar } from '../calendar_pages/tools';
import { CategoryTiles } from '../community/category_pages';
import { ContentService } from '../community/content/content_service';
import { PostFeed } from '../community/feed/post_feed';
import { PostGrid } from '../community/feed/post_grid';
import { HomeBlock } from './home_block';

const CATEGORIES = 8;
const POSTS = 50;

const CALENDAR = {
  name: '万年历',
  icon: 'calendar',
  open: () => openPerpetualCalendar(),
} as const;

/** The community on the home page: its first categories and the posts of the featured account. */
export function HomeStrip() {
  const [feed] = useState(() => new PostFeed(loadFeatured));
  const wide = isWide(useLayout());
  return (
    <>
      <HomeBlock title={wide ? '探索分类' : '分类'} hint={wide ? '发现更多感兴趣的内容' : '探索丰富的内容分类'}>
        <Card>
          <CategoryTiles most={CATEGORIES} first={CALENDAR} />
        </Card>
      </HomeBlock>
      <HomeBlock title={wide ? '动态推荐' : '关注'} hint={wide ? '大家都在看什么' : '关注的人总想看'}>
        <PostGrid feed={feed} empty={<EmptyState title="暂无关注用户的最新帖子" />} />
      </HomeBlock>
    </>
  );
}

const loadFeatured = async () => ({
  ...(await ContentService.getPosts({ userId: config.featuredAccount, limit: POSTS })),
  hasMore: false,
});
