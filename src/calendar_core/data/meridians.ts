export interface Meridian {
  /** The double hour that the meridian rules. */
  branch: string;
  name: string;
  hours: string;
  description: string;
  tip: string;
}

/** 子午流注: the meridian that rules each double hour, from 子 on. */
export const meridians: readonly Meridian[] = [
  {
    branch: '子',
    name: '胆经',
    hours: '23:00~01:00',
    description: '子时胆经当令，此时深夜适宜静养，帮助调节身心。',
    tip: '建议深度睡眠，避免熬夜。胆气生发，有助于肝胆排毒。',
  },
  {
    branch: '丑',
    name: '肝经',
    hours: '01:00~03:00',
    description: '丑时肝经当令，夜深人静，有助于疏肝解郁。',
    tip: '此时应熟睡，肝脏得以充分修复造血。避免饮酒伤肝。',
  },
  {
    branch: '寅',
    name: '肺经',
    hours: '03:00~05:00',
    description: '寅时肺经当令，此时气血生发，适宜养肺润燥。',
    tip: '深度睡眠中肺气宣发，哮喘患者应注意保暖。',
  },
  {
    branch: '卯',
    name: '大肠经',
    hours: '05:00~07:00',
    description: '卯时大肠经当令，清晨时分利于排毒。',
    tip: '起床后喝温水，促进肠道蠕动，养成规律排便习惯。',
  },
  {
    branch: '辰',
    name: '胃经',
    hours: '07:00~09:00',
    description: '辰时胃经当令，此时适合进食并调理脾胃。',
    tip: '早餐是一天最重要的一餐，宜温热易消化食物。',
  },
  {
    branch: '巳',
    name: '脾经',
    hours: '09:00~11:00',
    description: '巳时脾经当令，有助于消化吸收与气血生化。',
    tip: '上午学习工作效率最高，适当活动促进脾胃运化。',
  },
  {
    branch: '午',
    name: '心经',
    hours: '11:00~13:00',
    description: '午时心经当令，正午阳气最盛，心火旺盛。',
    tip: '午餐后适当午休15~30分钟，养心安神，下午精力充沛。',
  },
  {
    branch: '未',
    name: '小肠经',
    hours: '13:00~15:00',
    description: '未时小肠经当令，午后适合调理肠胃功能。',
    tip: '小肠泌别清浊，此时多喝水有助于营养吸收。',
  },
  {
    branch: '申',
    name: '膀胱经',
    hours: '15:00~17:00',
    description: '申时膀胱经当令，有助于水液代谢与排毒。',
    tip: '下午多喝水，有助于膀胱排毒，此时记忆力强适合学习。',
  },
  {
    branch: '酉',
    name: '肾经',
    hours: '17:00~19:00',
    description: '酉时肾经当令，傍晚时分注意休息保护肾气。',
    tip: '此时肾经旺盛，适合散步慢跑，避免剧烈运动伤肾。',
  },
  {
    branch: '戌',
    name: '心包经',
    hours: '19:00~21:00',
    description: '戌时心包经当令，此时宜调节情志，保持内心平静。',
    tip: '饭后散步，保持愉快心情，避免剧烈情绪波动。',
  },
  {
    branch: '亥',
    name: '三焦经',
    hours: '21:00~23:00',
    description: '亥时三焦经当令，夜晚适合排除体内湿气与毒素。',
    tip: '准备入睡，三焦通百脉，睡前泡脚有助于气血运行。',
  },
];
