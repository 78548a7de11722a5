import { log } from '../app/log';
import { preferences } from '../app/stores/preferences';
import { LocalDateTime } from '../calendar_core/core/local_date_time';

interface GuaCiEntry {
  number: number;
  name: string;
  guaCi: string;
}

const FIRST: GuaCiEntry = { number: 1, name: '乾', guaCi: '元亨利贞。' };

/** The hexagram of the day: drawn by the first call of a day, the same for the rest of it. */
export async function loadDailyGua(): Promise<GuaCiEntry> {
  try {
    const { default: table } = await import('../charts/common/rules/data/guaci.json');
    const { year, month, day } = LocalDateTime.nowOnDevice();
    const today = `${year}-${month}-${day}`;
    const drawn = preferences.getInt('daily_gua_last_index') ?? -1;
    if (preferences.getText('daily_gua_last_date') === today && table[drawn]) return table[drawn];
    const index = Math.floor(Math.random() * table.length);
    await Promise.all([preferences.set('daily_gua_last_date', today), preferences.set('daily_gua_last_index', index)]);
    return table[index];
  } catch (error) {
    log.warn('获取今日卦辞失败:', error);
    return FIRST;
  }
}
