import { AsyncResource } from '../app/net/async_resource';
import { ContentService } from './content/content_service';

/** What posts are filed under, loaded once for all pages. */
export const categories = new AsyncResource(async () =>
  (await ContentService.getCategories()).filter(({ isActive }) => isActive),
);
