import type { Operations } from '../operation.ts'

/** What staff may do about members, and what only the site’s owner may. */
export const staffOperations = {} satisfies Operations
