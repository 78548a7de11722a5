import { openPage } from '../app/shell/open';
import { CustomerServicePage } from './information/customer_service';
import { ProductPurchasePage } from './shop/purchase';
import type { WebRoutes } from './web/web_bridge';
import { InAppWebPage } from './web/web_page';

/** Pages of the application that a web page may open. */
const ROUTES: WebRoutes = {
  customerService: () => <CustomerServicePage />,
  productPurchase: ({ productName, productImage, productPrice }) => (
    <ProductPurchasePage
      name={optional(productName, 'string')}
      image={optional(productImage, 'string')}
      price={optional(productPrice, 'number')}
    />
  ),
};

interface Kinds {
  string: string;
  number: number;
}

function optional<K extends keyof Kinds>(value: unknown, kind: K): Kinds[K] | undefined {
  if (value !== undefined && value !== null && typeof value !== kind) throw new Error('参数格式不正确');
  return (value ?? undefined) as Kinds[K] | undefined;
}

/** Opens a web page inside the application. */
export const openWebPage = (url: string, title: string) =>
  openPage(<InAppWebPage url={url} title={title} routes={ROUTES} />, { title });
