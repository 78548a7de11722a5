import { Page } from '../app/shell/page';
import { EmptyState } from '../app/ui/status';

/** Placeholder for a method that isn't available in this version. */
export const UnderConstructionPage = () => (
  <Page>
    <EmptyState icon="compass" title="待开发，请关注后续版本" />
  </Page>
);
