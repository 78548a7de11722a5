import { AsyncResource } from '../app/net/async_resource';
import { ContentService } from './content/content_service';

/** The active categories of posts, shared by all pages. */
export const categories = new AsyncResource(async () =>
  (await ContentService.getCategories()).filter(({ isActive }) => isActive),
);
