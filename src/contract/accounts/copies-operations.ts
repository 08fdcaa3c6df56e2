import type { Operations } from '../operation.ts'

/** The private copies of campaigns that an account keeps, and the files of their maps. */
export const copyOperations = {} satisfies Operations
