import { confirmDialog } from '../app/shell/dialogs';

/** Asks about a year that may not be typed to its end: 198. A year of 0 is unknown. */
export async function areYearsMeant(...years: number[]): Promise<boolean> {
  const doubtful = years.find((year) => year > 0 && year < 1000);
  if (!doubtful) return true;
  return confirmDialog({ title: `年份是公元${doubtful}年吗？`, text: '年份可能没有写完', yes: '是', no: '修改' });
}
