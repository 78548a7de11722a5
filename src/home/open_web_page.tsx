import { openPage } from '../app/shell/open';
import { CustomerServicePage } from './information/customer_service';
import { ProductPurchasePage } from './shop/purchase';
import type { WebRoutes } from './web/web_bridge';
import { InAppWebPage } from './web/web_page';

/** Pages of the application that an embedded web page may open. */
const ROUTES: WebRoutes = {
  customerService: () => <CustomerServicePage />,
  productPurchase: ({ productName, productImage, productPrice }) => (
    <ProductPurchasePage
      name={validateOptional(productName, 'string')}
      image={validateOptional(productImage, 'string')}
      price={validateOptional(productPrice, 'number')}
    />
  ),
};

interface ParameterTypes {
  string: string;
  number: number;
}

function validateOptional<K extends keyof ParameterTypes>(
  value: unknown,
  type: K,
): ParameterTypes[K] | undefined {
  if (value !== undefined && value !== null && typeof value !== type) {
    throw new Error('参数格式不正确');
  }
  return (value ?? undefined) as ParameterTypes[K] | undefined;
}

/** Opens a web page embedded in the application. */
export const openWebPage = (url: string, title: string) =>
  openPage(<InAppWebPage url={url} title={title} routes={ROUTES} />, { title });
