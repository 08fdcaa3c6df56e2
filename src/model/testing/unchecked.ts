import type { CommandInput } from '../engine/vocabulary.ts'

/** A command that nobody vouches for: something in it may be wrong or missing. All others are typed. */
export const unchecked = (command: unknown): CommandInput => command as CommandInput
