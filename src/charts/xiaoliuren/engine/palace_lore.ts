import { elementColour } from '../../common/element_colour';
import type { Palace } from './palaces';

export interface PalaceLore {
  /** That of the element; 留连 of the 道家 school, earth like 空亡, has one of its own. */
  color: string;
  message: string;
}

export interface DaojiaPalaceLore extends PalaceLore {
  shenSha: string;
  shiErGong: string;
  ganZhi: string;
  baGua: string;
  liuDao1: string;
  liuDao2: string;
}

export const daojiaPalaceLore: Record<Palace, DaojiaPalaceLore> = {
  大安: {
    color: elementColour('木'),
    shenSha: '青龙',
    shiErGong: '事业/命宫',
    ganZhi: '甲丁/寅卯',
    baGua: '震/巽',
    liuDao1: '人天权',
    liuDao2: '修天艺',
    message:
      '大安在东方，为四象中的青龙，卦属震，五行属木。这是一条睡着的龙：安稳大吉，却静而不动。得大安，诸事平顺，守成、定居、养身都好；只是它缺少推动之力，事情多停在原处，不会自己往前走。若求变动、远行、速成，要看他宫能否相助，也要自己先动起来。',
  },
  留连: {
    color: 'var(--caution)',
    shenSha: '腾蛇',
    shiErGong: '田宅/奴仆',
    ganZhi: '丁己/辰巳',
    baGua: '坤/艮',
    liuDao1: '修天奸',
    liuDao2: '佛天福',
    message:
      '留连为四方土，居巽、坤、乾、艮四隅，在月为丑、辰、未、戌。木火金水各主一方，土只寄在四季之末，所以它守着四角，而不插在每两宫之间。六宫之中唯有留连带着不定：夜里占得不好，事情仍可能有变。它主迟缓、停滞、拖延、暗昧、纠缠，也主暂时停留。问事多半未了，宜耐心等候，不宜强求。',
  },
  速喜: {
    color: elementColour('火'),
    shenSha: '朱雀',
    shiErGong: '感情/夫妻',
    ganZhi: '丙辛/午未',
    baGua: '离',
    liuDao1: '佛天贵',
    liuDao2: '畜天破',
    message:
      '速喜在南方，卦属离，五行属火，为朱雀。火来得快，去得也快，所以喜事、消息、机会说到就到，却不长久。考试、面谈、谈判这类短时可成的事，得速喜多能如愿；长久的经营和约定，则要防热闹一阵便冷下来。得此宫贵在当机立断，不可拖延，一拖喜气就散了。',
  },
  赤口: {
    color: elementColour('金'),
    shenSha: '白虎',
    shiErGong: '疾厄/兄弟',
    ganZhi: '庚癸/申酉',
    baGua: '乾/兑',
    liuDao1: '畜天刃',
    liuDao2: '仙天寿',
    message:
      '赤口在西方，卦属兑，五行属金，为白虎，而且是伤人之虎。主惊恐、凶险、口舌、争执、官司与伤损。有些事上它比空亡更凶：空亡不过落空，赤口却会真的受损，出行怕意外，经商怕破财和纠纷。得此宫宜慎言、退让、缓行，有争端及早收手。',
  },
  小吉: {
    color: elementColour('水'),
    shenSha: '玄武',
    shiErGong: '驿马/子女',
    ganZhi: '壬甲/戌亥',
    baGua: '坎',
    liuDao1: '仙天文',
    liuDao2: '鬼天驿',
    message:
      '小吉在北方，卦属坎，五行属水，为玄武。它像一条溪流：方向是顺的，水势却不大。得小吉，事情可成，多有和气与助力；只是力量偏弱，进展较慢，中途还会绕弯，需要自己多下功夫。求财得小利，谋大事宜分步来做，耐心积累，细水也能长流。',
  },
  空亡: {
    color: elementColour('土'),
    shenSha: '勾陈',
    shiErGong: '福德/父母',
    ganZhi: '戊乙/子丑',
    baGua: '坤/艮',
    liuDao1: '鬼天厄',
    liuDao2: '人天孤',
    message:
      '空亡在中央，五行属土，为勾陈，是太极当中空的一点，不在四时之内。占得空亡，先按不吉来看：所求落空，所等不来，所失难寻，计划多无着落。问病得空亡，旧说分三种情形，只作占断参考，身体不适仍应及时就医：\n1. 病重难治，多应在十日之内。\n2. 并非脏腑实病，约五个月后自会好转。\n3. 心神所致的癔症。',
  },
};

export const jiangshiPalaceLore: Record<Palace, PalaceLore> = {
  大安: {
    color: elementColour('木'),
    message:
      '大安有静止、安稳、稳定、吉祥之含义。属阳，为震卦，为长男，五行属木；在身体为四肢、肝、胆；数为一、四、七；天象为雷、为云；场所为家宅、房屋、树木。占事落在大安，一般为吉；但它也有静止之意，表示事情停在原处，没有动静。',
  },
  留连: {
    color: elementColour('水'),
    message:
      '留连，也叫留恋。有暗昧、拖延、反复、犹豫之含义。属阴，为坎卦，为中男，五行属水；在身体为胃、肾、血液；数为二、五、八；天象为雨；场所为低洼潮湿之地。占事落在留连，事情多反复拖延，迟迟不能确定。',
  },
  速喜: {
    color: elementColour('火'),
    message:
      '速喜有快速、迅速、喜庆、时机已到的意思。属阳，为离卦，为中女，五行属火；在身体为头、心脏和心脑血管；数为三、六、九；天象为晴；场所为市场、商店、饭店等热闹之处。占事落在速喜，一般为吉，最宜短期之事；来得快，去得也快，要抓紧时机。',
  },
  赤口: {
    color: elementColour('金'),
    message:
      '赤口有坎坷、惊恐、凶险、是非之含义。属阴，为乾、兑二卦，为少女、老翁，五行属金；在身体为肺、气管和呼吸；数为一、四、七；天象为寒、为霜；场所为墙角、山岗、崎岖之地。占事落在赤口，一般为凶兆，要防口舌、惊吓与损伤。',
  },
  小吉: {
    color: elementColour('木'),
    message:
      '小吉有和合、和睦、和谐、美满、顺当、吉利之含义。属阳，为巽卦，为长女，五行属木；在身体为肝、胆、皮肤、手、手指、指甲；数为二、五、八；天象为风；场所为道路、花园、平坦之地。占事落在小吉，一般为吉，多能和气办成。',
  },
  空亡: {
    color: elementColour('土'),
    message:
      '空亡有忧虑、无结果、消失、死亡、没有、空虚、没把握、落空、不吉之含义。属阴，为艮、坤二卦，为少男、老妇，五行属土；在身体为脾、腹、小腹、生殖器官；数为三、六、九；天象为雾；场所为干涸的坑洼、空旷平地。占事落在空亡，一般不吉，所求多无结果。',
  },
};

export const JIUGONG_EXPLANATION =
  '九宫法是道家小六壬当中的隐秘高级技法，相当于小六壬穿九宫，用于针对某个极复杂的事件、涉及人事关较多的事件、关于战争或商业操盘方面的、关于风水勘察方面的、关于布阵布局方面的等等这一类的事件。每宫按后天方位各有一卦，就是该宫六神的使者；君、臣、佐各有自己的使者，中宫之君没有卦位，借体卦为使者。';
