import { AsyncResource, AwaitResource } from '../../app/net/async_resource';
import { openPage } from '../../app/shell/open';
import { Page } from '../../app/shell/page';
import { Button } from '../../app/ui/button';
import { isWide, useLayout } from '../../app/ui/use_layout';
import { useScreen } from '../../app/ui/use_screen';
import { HomePageSection } from '../home_page_section';
import styles from './courses_tab.module.css';
import { CourseTile, ProductRow } from './product_cards';
import { fetchProductsByCategory, isFree, type ShopProduct } from './shop';

const PREVIEW_COUNT = 2;

/** The tab 课程 of the home page, with the courses of the shop. */
export function CoursesTab() {
  const courses = useScreen(
    () =>
      new AsyncResource(() => Promise.all(['基础知识库', '进阶课'].map(fetchProductsByCategory))),
  );
  return (
    <AwaitResource resource={courses}>{(lists) => <CourseLists lists={lists} />}</AwaitResource>
  );
}

function CourseLists({ lists: [basics, advanced] }: { lists: ShopProduct[][] }) {
  const wide = isWide(useLayout());
  const hasMore = !wide && basics.length > PREVIEW_COUNT;
  return (
    <div className={styles.courses}>
      <HomePageSection
        title="知识库"
        subtitle="系统学习易学基础"
        actions={
          hasMore && (
            <Button
              variant="text"
              onClick={() => openPage(<AllCourses products={basics} />, { title: '全部知识库' })}
            >
              查看全部
            </Button>
          )
        }
      >
        {basics.length ? (
          <ProductList
            products={hasMore ? basics.slice(0, PREVIEW_COUNT) : basics}
            showsAction={wide}
          />
        ) : (
          <p className={styles.none}>{wide ? '暂无知识库内容' : '暂无数据'}</p>
        )}
      </HomePageSection>
      <HomePageSection title="进阶课" subtitle={wide ? '会员专享深度课程' : '会员专享'}>
        {advanced.length ? (
          <ul className={styles.tiles}>
            {advanced.map((product) => (
              <li key={product.id}>
                <CourseTile product={product} />
              </li>
            ))}
          </ul>
        ) : (
          <p className={styles.none}>暂无进阶课程</p>
        )}
      </HomePageSection>
    </div>
  );
}

interface ProductListProps {
  products: readonly ShopProduct[];
  /** Whether each row has an action label. */
  showsAction?: boolean;
}

const ProductList = ({ products, showsAction }: ProductListProps) => (
  <ul className={styles.list}>
    {products.map((product) => (
      <li key={product.id}>
        <ProductRow
          product={product}
          icon="book"
          actionLabel={showsAction ? (isFree(product) ? '免费获取' : '立即购买') : undefined}
        />
      </li>
    ))}
  </ul>
);

const AllCourses = ({ products }: { products: readonly ShopProduct[] }) => (
  <Page>
    <ProductList products={products} />
  </Page>
);
