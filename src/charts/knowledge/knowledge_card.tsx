import { useMemo, useState } from 'react';
import { Button } from '../../app/ui/button';
import { PostDocumentView } from '../../documents/document_view';
import { PostDocument } from '../../documents/post_document';
import { showKnowledgeBaseDialog } from './article_list';
import { knowledgeArticleById } from './articles';
import styles from './knowledge_card.module.css';

/** The 解读 tab of every chart: an article of the knowledge base, with a button for others. */
export function KnowledgeCard() {
  const [id, setId] = useState('knowledge_001');
  const article = useMemo(() => PostDocument.fromStored(knowledgeArticleById(id)), [id]);
  const choose = async () => {
    const selected = await showKnowledgeBaseDialog();
    if (selected) setId(selected);
  };
  return (
    <div className={styles.card}>
      <Button className={styles.choose} icon="book" variant="text" onClick={choose}>
        知识库
      </Button>
      <PostDocumentView document={article} />
    </div>
  );
}
