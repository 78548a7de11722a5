const SAVED = '2024-01-01T00:00:00.000';

/** Somebody in the library of people, as a device keeps them. */
export const storedPerson = (name: string, birthDate: string, more = {}) =>
  JSON.stringify({
    ...{ id: name, name, gender: '男', birthDate, category: '家人', notes: '' },
    ...{ createdAt: SAVED, updatedAt: SAVED, ...more },
  });

/** A saved chart, of a house unless more says otherwise. */
export const storedChart = (matter: string, more = {}) =>
  JSON.stringify({
    ...{ id: matter, shuShuType: 'BaZhai', guaZhu: '安宁', qiGuaShiXiang: matter, notes: null },
    paiPanParams: { orientation: '坐北朝南', gender: '男', year: 1990 },
    ...{ qiGuaTime: SAVED, savedTime: SAVED, ...more },
  });
