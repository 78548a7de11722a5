/** The scales on which stars and energies are reckoned. */
export const TIME_SCALES = [
  { value: 'year', label: '流年' },
  { value: 'month', label: '流月' },
  { value: 'day', label: '流日' },
  { value: 'hour', label: '流时' },
] as const;
