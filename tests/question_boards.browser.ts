import { testChartLayouts } from './helpers/layout_checks';

testChartLayouts([
  { method: '奇门遁甲', owner: '乙女士', visibleFirst: ['腾蛇', '阳遁一局', '值符:', '值使:'] },
  { method: '奇门遁甲', owner: '乙女士', choice: ['排盘类型', '飞盘'] },
  { method: '大六壬', owner: '乙女士', visibleFirst: ['官', '勾', '本命', '行年', '月将'] },
  {
    method: '六爻',
    matter: '问合同能不能在春节之前签下来，款项什么时候到账',
    choice: ['起卦方式', '时间'],
    visibleFirst: ['泽天夬', '泽风大过', '节气', '卦身', '世身'],
  },
  { method: '梅花易数', choice: ['起卦方式', '时间'], visibleFirst: ['本', '泽天夬', '策', '轨'] },
  { method: '玄空飞星', visibleFirst: ['午向', '子山', '2024年12月26日'] },
  { method: '八宅', owner: '乙女士', visibleFirst: ['东南', '西北', '命卦：', '宅卦：'] },
  { method: '小六壬', visibleFirst: ['天宫', '小吉', '天人', '体用'] },
  { method: '小六壬', choice: ['流派选择', '江氏'], visibleFirst: ['留连', '小吉'] },
]);
