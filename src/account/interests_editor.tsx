import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { observe } from '../app/observe';
import { session } from '../app/stores/session_store';
import { IconButton } from '../app/ui/button';
import { TextField } from '../app/ui/field';
import { isComposing } from '../app/ui/is_composing';
import { scrollBehavior } from '../app/ui/reduced_motion';
import styles from './interests_editor.module.css';
import { ProfileEditorDialog } from './profile_editor_dialog';

/** A list of unique tags. */
export class TagListState {
  tags: string[];
  input = '';

  constructor(stored = '') {
    this.tags = stored
      .split(',')
      .map((tag) => tag.trim())
      .filter(Boolean);
    observe(this);
  }

  get text() {
    return this.tags.join(',');
  }

  /** A comma completes a tag, as Enter does. */
  setInput(text: string) {
    this.input = text;
    if (/[，,]/.test(text)) this.add();
  }

  add() {
    const typed = this.input.split(/[，,]/).map((tag) => tag.trim());
    this.tags = [...new Set([...this.tags, ...typed.filter(Boolean)])];
    this.input = '';
  }

  remove(tag: string) {
    this.tags = this.tags.filter((one) => one !== tag);
  }
}

export const InterestsEditor = observer(function InterestsEditor() {
  const [state] = useState(() => new TagListState(session.profile?.interests));
  const list = useScrollToLastItem(state.tags.length);
  const getChanges = () => {
    state.add(); // includes text that was not added yet
    return state.text === (session.profile?.interests ?? '')
      ? undefined
      : { interests: state.text };
  };
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || isComposing(event) || !state.input) return;
    event.preventDefault();
    state.add();
  };
  return (
    <ProfileEditorDialog label="喜好" getChanges={getChanges}>
      {(error) => (
        <>
          {state.tags.length ? (
            <ul ref={list} className={styles.tags}>
              {state.tags.map((tag) => (
                <li key={tag}>
                  {tag}
                  <IconButton
                    icon="close"
                    size={16}
                    label={`删除${tag}`}
                    onClick={() => state.remove(tag)}
                  />
                </li>
              ))}
            </ul>
          ) : (
            <p className={styles.empty}>暂无标签，请在下方输入并添加</p>
          )}
          <TextField
            aria-label="新标签"
            hint="输入标签后按回车或逗号添加"
            autoFocus
            value={state.input}
            onChange={state.setInput}
            onKeyDown={addOnEnter}
            error={error}
            after={<IconButton icon="add" label="添加" onClick={state.add} />}
          />
        </>
      )}
    </ProfileEditorDialog>
  );
});

/** Scrolls a list to its last item when one is added. */
function useScrollToLastItem(count: number) {
  const list = useRef<HTMLUListElement>(null);
  const previousCount = useRef(count);
  useEffect(() => {
    const lastItem = list.current?.lastElementChild;
    if (count > previousCount.current) {
      lastItem?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() });
    }
    previousCount.current = count;
  }, [count]);
  return list;
}
