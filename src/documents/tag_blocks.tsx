import { Icon, type IconName } from '../app/ui/icon';
import type { MentionBlock, TopicBlock } from './blocks';
import { parseHexColor } from './color';
import styles from './document.module.css';

export function TopicBlockView({ block: { topicName, colour } }: { block: TopicBlock }) {
  return (
    <Tag
      icon="hash"
      colour={parseHexColor(colour) ?? '#1479FF'}
      text={`# ${topicName.trim() || '话题'}`}
    />
  );
}

export function MentionBlockView({ block: { nickname } }: { block: MentionBlock }) {
  return <Tag icon="at" colour="#3666FA" text={`@${nickname.trim() || '用户'}`} />;
}

function Tag({ icon, colour, text }: { icon: IconName; colour: string; text: string }) {
  return (
    <div className={styles.tag} style={{ '--color': colour }}>
      <i>
        <Icon name={icon} size={16} />
      </i>
      <span>{text}</span>
    </div>
  );
}
