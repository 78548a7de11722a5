import { observable } from 'mobx';

/** Posts that the user has deleted while the application is open; no list shows them any more. */
export const deletedPosts = observable.set<string>();
