import { Loaded } from '../app/net/loaded';
import { ContentService } from './content/content_service';

/** What posts are filed under, loaded once for all pages. */
export const categories = new Loaded(async () =>
  (await ContentService.getCategories()).filter(({ isActive }) => isActive),
);
