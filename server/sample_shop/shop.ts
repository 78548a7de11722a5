import { type Context, Hono } from 'hono';

interface Product {
  id: string;
  category: '基础知识库' | '进阶课' | '陪伴营';
  title: string;
  description: string;
  price: number;
  originalPrice?: number;
  cover?: string;
  /** The paragraphs of its page. */
  text?: string[];
}

const IMAGES = [1, 2, 3].map((slot) => `/files/content/carousel%2F${slot}%2Fimage.png`);
const [SKY, HEXAGRAMS, COMPASS] = IMAGES;

/** Demonstration products while there is no shop: articles to read, and nothing to buy. */
const PRODUCTS: Product[] = [
  {
    id: 'calendar',
    category: '基础知识库',
    title: '干支与节气',
    description: '演示课程：年月日时如何记作四柱，节气为何是一个时刻。',
    price: 0,
    cover: SKY,
    text: [
      '十天干与十二地支依次相配，六十次一轮回，从甲子到癸亥。年、月、日、时各记一组干支，就是四柱。',
      '年柱在立春换，月柱在十二个“节”换，都与初一无关。节气是太阳走到黄道上某一度的那一刻，所以同一天出生的两个人，月柱可以不同。',
      '日柱六十天一轮回，从不间断；时柱两小时一换，子时从二十三点开始。',
    ],
  },
  {
    id: 'trigrams',
    category: '基础知识库',
    title: '八卦入门',
    description: '演示课程：三爻成卦，两卦相重，六十四卦的名字怎样读。',
    price: 0,
    cover: HEXAGRAMS,
    text: [
      '一长画为阳，两短画为阴。三画叠成一卦，共有八种：乾为天，兑为泽，离为火，震为雷，巽为风，坎为水，艮为山，坤为地。',
      '两卦相重得六十四卦，自下而上读：最下一画是初爻，最上一画是上爻。卦名先说上卦，再说下卦：上为水、下为山，叫作水山蹇。',
      '每卦有一句卦辞，每爻有一句爻辞，合起来便是《周易》的经文。',
    ],
  },
  {
    id: 'compass',
    category: '基础知识库',
    title: '罗经二十四山',
    description: '演示课程：八干四维十二支，磁北与真北相差多少。',
    price: 0,
    cover: COMPASS,
    text: [
      '罗经把一周分成二十四山，每山十五度：八干、四维、十二支。子在正北，午在正南，卯在正东，酉在正西。',
      '房屋背靠的一方为坐山，面对的一方为向。坐子向午，就是坐北朝南。',
      '磁针指向磁北，与地图上的真北相差一个磁偏角。北京偏西约七度半，已是半座山的宽度。',
    ],
  },
  {
    id: 'liuyao',
    category: '进阶课',
    title: '六爻断卦实例',
    description: '演示课程：用神、旺衰与动变，从一卦读到底。',
    price: 199,
    originalPrice: 299,
  },
  {
    id: 'bazi',
    category: '进阶课',
    title: '八字格局与用神',
    description: '演示课程：月令定格，岁运参看。',
    price: 299,
  },
  {
    id: 'qimen',
    category: '进阶课',
    title: '奇门遁甲排局',
    description: '演示课程：阴阳十八局，九星八门如何落宫。',
    price: 299,
    originalPrice: 399,
  },
  {
    id: 'ziwei',
    category: '进阶课',
    title: '紫微斗数十二宫',
    description: '演示课程：安星、四化与大限。',
    price: 0,
  },
  {
    id: 'camp-spring',
    category: '陪伴营',
    title: '易学二十一日',
    description: '演示课程：每日读一卦，从乾卦到噬嗑卦，共二十一卦。',
    price: 99,
    cover: HEXAGRAMS,
  },
  {
    id: 'camp-chart',
    category: '陪伴营',
    title: '从排盘到断语',
    description: '演示课程：每周一例，导师点评。',
    price: 399,
    originalPrice: 599,
    cover: SKY,
  },
];

const SHOP_CODE_OK = 200;

export function productRoutes() {
  const routes = new Hono();
  const list = (c: Context, category: string) =>
    c.json({
      code: SHOP_CODE_OK,
      data: PRODUCTS.filter((product) => product.category === category),
    });
  routes.get('/shop/products/category/:category', (c) => list(c, c.req.param('category')));
  routes.get('/shop/camp-products', (c) => list(c, '陪伴营'));
  return routes;
}

/** Serves the page of a product, as the web site of a shop would show it inside the application. */
export function productPage() {
  const routes = new Hono();
  routes.get('/product', (c) => {
    const wanted = c.req.query('id');
    const product = PRODUCTS.find(({ id }) => id === wanted);
    if (!product) return c.text('没有这个商品', 404);
    c.header(
      'Content-Security-Policy',
      "default-src 'none'; style-src 'unsafe-inline'; script-src 'self'; img-src 'self'; frame-ancestors 'self'",
    );
    return c.html(pageOf(product));
  });
  routes.get('/product.js', (c) =>
    c.text(PURCHASE_SCRIPT, 200, { 'Content-Type': 'text/javascript' }),
  );
  return routes;
}

/** Asks the surrounding application to open its purchase page. */
const PURCHASE_SCRIPT = `const button = document.querySelector('button');
button?.addEventListener('click', () => {
  const { name, price } = button.dataset;
  const params = { route: 'productPurchase', arguments: { productName: name, productPrice: Number(price) } };
  parent.postMessage(JSON.stringify({ action: 'navigate', params }), location.origin);
});
`;

const pageOf = ({
  title,
  description,
  price,
  category,
  cover,
  text = [],
}: Product) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  html { color-scheme: light dark; background: light-dark(#fff, #212121); color: light-dark(#1d1d1d, #fff); }
  body { max-width: 640px; margin: 0 auto; padding: 16px 20px 32px; font: 16px/1.8 system-ui, sans-serif; }
  aside { margin-bottom: 16px; padding: 8px 16px; border-radius: 12px; background: light-dark(#eef1fe, #2c3047); color: light-dark(#2b57e0, #93a9ff); font-size: 14px; }
  img { display: block; width: 100%; aspect-ratio: 16 / 9; border-radius: 16px; object-fit: cover; }
  h1 { margin: 20px 0 0; font-size: 26px; line-height: 1.4; }
  small { color: light-dark(#666, #9e9e9e); }
  strong { color: light-dark(#c62828, #ff6b6b); font-size: 24px; }
  button { display: block; width: 100%; height: 52px; margin-top: 24px; border: 0; border-radius: 12px; background: #3666fa; color: #fff; font: 600 16px system-ui, sans-serif; cursor: pointer; }
</style>
<aside>演示：这台服务器没有连接商店，不会收款。</aside>
${cover ? `<img src="${cover}" alt="">` : ''}
<h1>${title}</h1>
<small>${category}</small>
${(text.length ? text : [description]).map((paragraph) => `<p>${paragraph}</p>`).join('\n')}
<strong>${price ? `¥${price}` : '免费'}</strong>
${price ? `<button type="button" data-name="${title}" data-price="${price}">立即购买</button>\n<script src="/product.js"></script>` : ''}
</html>
`;
