import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { confirmDialog } from '../app/shell/dialogs';
import { useBackHandler } from '../app/shell/layers';
import { Page } from '../app/shell/page';
import { Button, IconButton } from '../app/ui/button';
import { Section } from '../app/ui/card';
import { SearchField } from '../app/ui/field';
import { EmptyState } from '../app/ui/status';
import { currentLayout, isWide as isWideLayout } from '../app/ui/use_layout';
import { PostGrid } from './feed/post_grid';
import styles from './search_page.module.css';
import { PostSearchPageState } from './search_state';

/** Searches posts. Shows the search history first. */
export const PostSearchPage = observer(function PostSearchPage() {
  const [state] = useState(() => new PostSearchPageState(isWideLayout(currentLayout())));
  const { results, keyword, isWide } = state;
  useBackHandler(state.leave);
  const form = (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        state.search();
      }}
    >
      <SearchField
        value={state.text}
        onChange={state.setText}
        placeholder={isWide ? '搜索内容、课程...' : '搜索'}
        autoFocus
      />
      <Button variant="primary" type="submit">
        搜索
      </Button>
    </form>
  );
  return (
    <Page {...(isWide ? { title: '搜索', header: form } : { name: '搜索', title: form })}>
      <div aria-live="polite" className={styles.results}>
        {results?.firstPage.value &&
          (results.posts.length > 0 ? (
            <p className={styles.count}>{state.countText}</p>
          ) : (
            <EmptyState
              icon="search"
              title={isWide ? `未找到与 "${keyword}" 相关的内容` : '暂无搜索结果'}
            />
          ))}
      </div>
      {results ? (
        <PostGrid key={keyword} feed={results} recordView={false} empty={false} />
      ) : (
        <SearchHistory state={state} />
      )}
    </Page>
  );
});

const SearchHistory = observer(function SearchHistory({ state }: { state: PostSearchPageState }) {
  const clear = async () => {
    const text = '确定要清空所有搜索历史吗？此操作不可恢复。';
    const isSure =
      state.isWide || (await confirmDialog({ title: '清空搜索历史', text, danger: true }));
    if (isSure) await state.clearHistory();
  };
  if (state.recentSearches.length === 0) {
    return (
      <EmptyState
        icon="search"
        title={state.isWide ? '输入关键词，开始搜索' : '搜索你感兴趣的内容'}
      />
    );
  }
  return (
    <Section
      title="搜索历史"
      actions={
        <Button variant="text" onClick={clear}>
          清空
        </Button>
      }
    >
      <ul className={styles.recentSearches}>
        {state.recentSearches.map((word) => (
          <li key={word}>
            <button type="button" onClick={() => state.search(word)}>
              {word}
            </button>
            <IconButton
              icon="close"
              size={16}
              label={`移除 ${word}`}
              onClick={() => state.removeFromHistory(word)}
            />
          </li>
        ))}
      </ul>
    </Section>
  );
});
