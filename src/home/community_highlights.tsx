import { useState } from 'react';
import { config } from '../app/config';
import { Card } from '../app/ui/card';
import { EmptyState } from '../app/ui/status';
import { isWide, useLayout } from '../app/ui/use_layout';
import { openPerpetualCalendar } from '../calendar_pages/tools';
import { CategoryTiles } from '../community/category_tiles';
import { ContentService } from '../community/content/content_service';
import { PostFeed } from '../community/feed/post_feed';
import { PostGrid } from '../community/feed/post_grid';
import { HomePageSection } from './home_page_section';

const MAX_CATEGORIES = 8;
const MAX_POSTS = 50;

const CALENDAR = {
  name: '万年历',
  icon: 'calendar',
  open: () => openPerpetualCalendar(),
} as const;

/** The home page's community section: the first categories and the featured account's posts. */
export function CommunityHighlights() {
  const [feed] = useState(() => new PostFeed(loadFeatured));
  const wide = isWide(useLayout());
  return (
    <>
      <HomePageSection
        title={wide ? '探索分类' : '分类'}
        subtitle={wide ? '发现更多感兴趣的内容' : '探索丰富的内容分类'}
      >
        <Card>
          <CategoryTiles limit={MAX_CATEGORIES} first={CALENDAR} />
        </Card>
      </HomePageSection>
      <HomePageSection
        title={wide ? '动态推荐' : '关注'}
        subtitle={wide ? '大家都在看什么' : '关注的人总想看'}
      >
        <PostGrid feed={feed} empty={<EmptyState title="暂无关注用户的最新帖子" />} />
      </HomePageSection>
    </>
  );
}

const loadFeatured = async () => ({
  ...(await ContentService.getPosts({ userId: config.featuredAccount, limit: MAX_POSTS })),
  hasMore: false,
});
