import { observable } from 'mobx';

/** Posts that were deleted, or found to be gone, while the application is open; no list shows them any more. */
export const deletedPosts = observable.set<string>();
