import { type ComponentType, lazy, Suspense } from 'react';
import { Loading } from '../ui/status';
import { Page } from './page';

/** A page whose code is fetched when it is first opened; until then it shows that it loads. */
export function latePage<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const View = lazy(async () => ({ default: await load() }));
  const loading = (
    <Page>
      <Loading />
    </Page>
  );
  return (props) => (
    <Suspense fallback={loading}>
      <View {...props} />
    </Suspense>
  );
}
