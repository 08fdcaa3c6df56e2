import type { Operations } from '../operation.ts'

/** What is done with the shared campaigns of an account’s library. */
export const libraryOperations = {} satisfies Operations
