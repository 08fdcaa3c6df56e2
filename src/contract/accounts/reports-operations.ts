import type { Operations } from '../operation.ts'

/** Ended sessions, and what members report as broken. */
export const reportOperations = {} satisfies Operations
