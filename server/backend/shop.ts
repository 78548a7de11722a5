import { type Context, Hono } from 'hono';

interface Product {
  id: string;
  category: '基础知识库' | '进阶课' | '陪伴营';
  title: string;
  description: string;
  price: number;
  originalPrice?: number;
}

/** What the shop sells as long as there is none: nothing can be bought. */
const PRODUCTS: Product[] = [
  {
    id: 'calendar',
    category: '基础知识库',
    title: '干支与节气',
    description: '演示课程：年月日时如何记作四柱，节气为何是一个时刻。',
    price: 0,
  },
  {
    id: 'trigrams',
    category: '基础知识库',
    title: '八卦入门',
    description: '演示课程：三爻成卦，两卦相重，六十四卦的名字怎样读。',
    price: 0,
  },
  {
    id: 'compass',
    category: '基础知识库',
    title: '罗盘二十四山',
    description: '演示课程：八干四维十二支，磁北与真北相差多少。',
    price: 0,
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
    description: '演示课程：每日一卦一读，三周走完上经。',
    price: 99,
  },
  {
    id: 'camp-chart',
    category: '陪伴营',
    title: '从排盘到断语',
    description: '演示课程：每周一例，导师点评。',
    price: 399,
    originalPrice: 599,
  },
];

const CODE_OF_SHOP = 200;

export function shopRoutes() {
  const routes = new Hono();
  const list = (c: Context, category: string) =>
    c.json({ code: CODE_OF_SHOP, data: PRODUCTS.filter((product) => product.category === category) });
  routes.get('/shop/products/category/:category', (c) => list(c, c.req.param('category')));
  routes.get('/shop/camp-products', (c) => list(c, '陪伴营'));
  return routes;
}

/** The page of a product, as the web site of a shop would show it inside the application. */
export function productPage() {
  const routes = new Hono();
  routes.get('/product', (c) => {
    const product = PRODUCTS.find(({ id }) => id === c.req.query('id'));
    if (!product) return c.text('没有这个商品', 404);
    c.header(
      'Content-Security-Policy',
      "default-src 'none'; style-src 'unsafe-inline'; script-src 'self'; frame-ancestors 'self'",
    );
    return c.html(pageOf(product));
  });
  routes.get('/product.js', (c) => c.text(BUY, 200, { 'Content-Type': 'text/javascript' }));
  return routes;
}

/** Asks the application around the page to open its own page for buying. */
const BUY = `const button = document.querySelector('button');
button?.addEventListener('click', () => {
  const { name, price } = button.dataset;
  const params = { route: 'productPurchase', arguments: { productName: name, productPrice: Number(price) } };
  parent.postMessage(JSON.stringify({ action: 'navigate', params }), location.origin);
});
`;

const pageOf = ({ title, description, price, category }: Product) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  html { background: #fff; color: #1d1d1d; }
  body { max-width: 560px; margin: 0 auto; padding: 24px; font: 16px/1.7 system-ui, sans-serif; }
  p:first-child { padding: 8px 16px; border-radius: 12px; background: #3666fa22; font-size: 14px; }
  h1 { margin: 24px 0 0; font: 700 28px/1.4 serif; }
  strong { font-size: 24px; }
  button { display: block; width: 100%; height: 52px; margin-top: 24px; border: 0; border-radius: 12px; background: #3666fa; color: #fff; font: 600 16px system-ui, sans-serif; cursor: pointer; }
</style>
<p>演示页面：这台服务器没有连接商店，课程没有内容，也不会收款。</p>
<h1>${title}</h1>
<small>${category}</small>
<p>${description}</p>
<strong>${price ? `¥${price}` : '免费'}</strong>
${price ? `<button type="button" data-name="${title}" data-price="${price}">立即购买</button>\n<script src="/product.js"></script>` : ''}
</html>
`;
