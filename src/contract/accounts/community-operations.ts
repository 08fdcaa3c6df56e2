import type { Operations } from '../operation.ts'

/** Members who look for a table, or for players. */
export const communityOperations = {} satisfies Operations
