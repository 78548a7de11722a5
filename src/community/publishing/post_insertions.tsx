import { newBlockId } from '../../documents/blocks';
import type { Insertions } from '../../documents/editor/insert_sheet';
import { pickMention } from './mention_picker';
import { pickRecordCard } from './post_record_card';
import { pickTopics } from './topic_picker';

/** What can be inserted into a post besides text, images and recordings. */
export const postInsertions: Insertions = {
  record: pickRecordCard,
  async mention() {
    const nickname = await pickMention();
    return nickname
      ? [{ id: newBlockId(), kind: 'mention', userId: `user_${Date.now()}`, nickname }]
      : [];
  },
  async topics() {
    const names = await pickTopics();
    return names.map((topicName) => {
      const id = newBlockId();
      return { id, kind: 'topic', topicId: `topic_${id}`, topicName };
    });
  },
};
