const SAVED_AT = '2024-01-01T00:00:00.000';

/** Returns a person of the library, in the format of the preferences. */
export const storedPerson = (name: string, birthDate: string, overrides = {}) =>
  JSON.stringify({
    id: name,
    name,
    gender: '男',
    birthDate,
    category: '家人',
    notes: '',
    createdAt: SAVED_AT,
    updatedAt: SAVED_AT,
    ...overrides,
  });

/** Returns a saved chart in the format of the preferences: 八宅, unless `overrides` changes it. */
export const storedChart = (matter: string, overrides = {}) =>
  JSON.stringify({
    id: matter,
    shuShuType: 'BaZhai',
    guaZhu: '安宁',
    qiGuaShiXiang: matter,
    notes: null,
    paiPanParams: { orientation: '坐北朝南', gender: '男', year: 1990 },
    qiGuaTime: SAVED_AT,
    savedTime: SAVED_AT,
    ...overrides,
  });
