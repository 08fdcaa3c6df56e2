import type { Operations } from '../operation.ts'

/** How the service is, and what is written down about it. */
export const monitorOperations = {} satisfies Operations
