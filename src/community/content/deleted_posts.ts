import { observable } from 'mobx';

/** Posts that were deleted or not found since the application was opened. All lists hide them. */
export const deletedPosts = observable.set<string>();
