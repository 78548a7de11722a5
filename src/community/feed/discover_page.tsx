import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef } from 'react';
import { IconButton } from '../../app/ui/button';
import { useMouseScroll } from '../../app/ui/mouse_scroll';
import { Pager } from '../../app/ui/pager';
import { TaiJiRefreshView } from '../../app/ui/pull_to_refresh';
import { scrollBehavior } from '../../app/ui/reduced_motion';
import { scrollToTop } from '../../app/ui/scroll_parent';
import { tabListProps, tabProps } from '../../app/ui/tabs';
import { isWide, useLayout } from '../../app/ui/use_layout';
import { useRetryOnReturn } from '../../app/ui/use_retry_online';
import styles from './discover_page.module.css';
import type { DiscoverFeedState } from './discover_state';
import { PostGrid } from './post_grid';
import { pickTabOrder } from './tab_order';

/** The feed 发现: a tab with posts for each category. */
export const DiscoverFeedPage = observer(function DiscoverFeedPage({
  state,
}: {
  state: DiscoverFeedState;
}) {
  const wide = isWide(useLayout());
  const pages = useRef<HTMLDivElement>(null);
  useRetryOnReturn(state.start); // the fallback tabs all show the same posts
  // biome-ignore lint/correctness/useExhaustiveDependencies: lists scroll to the top when they are refreshed
  useEffect(() => {
    for (const list of pages.current!.querySelectorAll(`.${styles.scroller} > *`)) {
      scrollToTop(list);
    }
  }, [state.refreshCount]);
  const reorder = async () => {
    const tabs = await pickTabOrder(state.tabs);
    if (tabs) await state.reorder(tabs);
  };
  return (
    <div className={styles.discover}>
      <div className={styles.head}>
        <CategoryTabs state={state} />
        {state.canReorder && (
          <IconButton icon="menu" label="调整标签顺序" size={20} onClick={reorder} />
        )}
        {wide && (
          <IconButton icon="refresh" label="刷新" size={20} onClick={() => state.feed.refresh()} />
        )}
      </div>
      <div ref={pages} className={styles.pages}>
        <Pager shown={state.selectedIndex} onPageChange={state.select} swipeable={!wide}>
          {state.tabs.map((tab) => {
            const feed = state.feedOf(tab);
            return (
              <PullToRefreshPage key={tab.id} onRefresh={feed.refresh}>
                <PostGrid feed={feed} />
              </PullToRefreshPage>
            );
          })}
        </Pager>
      </div>
    </div>
  );
});

/** A page of a pager with pull-to-refresh. */
export const PullToRefreshPage = ({
  onRefresh,
  children,
}: {
  onRefresh: () => Promise<unknown>;
  children: ReactNode;
}) => (
  <div className={styles.scroller}>
    <TaiJiRefreshView onRefresh={onRefresh}>
      <div className={styles.posts}>{children}</div>
    </TaiJiRefreshView>
  </div>
);

const CategoryTabs = observer(function CategoryTabs({ state }: { state: DiscoverFeedState }) {
  const strip = useRef<HTMLDivElement>(null);
  const { tabs, selectedIndex } = state;
  useMouseScroll(strip);
  useEffect(() => {
    const tab = strip.current!.children[selectedIndex] as HTMLElement | undefined;
    const { clientWidth, offsetLeft } = strip.current!;
    const left = tab ? tab.offsetLeft - offsetLeft - (clientWidth - tab.clientWidth) / 2 : 0;
    strip.current!.scrollTo({ left, behavior: scrollBehavior() });
  }, [selectedIndex]);
  return (
    <div ref={strip} {...tabListProps('分类')} className={styles.tabs}>
      {tabs.map(({ id, name }, i) => (
        <button key={id} {...tabProps(i === selectedIndex)} onClick={() => state.select(i)}>
          {name}
        </button>
      ))}
    </div>
  );
});
