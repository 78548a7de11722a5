import { DialogCard, DialogRows } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openDialog } from '../../app/shell/open';
import { Row } from '../../app/ui/card';
import { knowledgeEntries } from './articles';

/** Lets the user choose an article. Resolves to its id, or to undefined. */
export const showKnowledgeBaseDialog = () =>
  openDialog<string>(<KnowledgeBaseList />, { label: '知识库' });

function KnowledgeBaseList() {
  const close = useClose();
  return (
    <DialogCard title="知识库" closable width={560}>
      <DialogRows>
        {knowledgeEntries.map(({ id, title, summary }) => (
          <Row key={id} icon="book" label={title} hint={summary} onClick={() => close(id)} />
        ))}
      </DialogRows>
    </DialogCard>
  );
}
