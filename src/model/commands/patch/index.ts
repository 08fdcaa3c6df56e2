import { patch } from './patch.ts'

/** Changes that no named command makes. */
export const patchCommands = [patch] as const
