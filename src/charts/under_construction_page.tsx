import { Page } from '../app/shell/page';
import { EmptyState } from '../app/ui/status';

/** Stands for a method that others have and this version doesn't. */
export const UnderConstructionPage = () => (
  <Page>
    <EmptyState icon="compass" title="待开发，请关注后续版本" />
  </Page>
);
