import { lootClaim } from './loot-claim.ts'
import { lootPoolSet } from './loot-pool-set.ts'
import { lootResolve } from './loot-resolve.ts'
import { lootReturn } from './loot-return.ts'

/** What becomes of things that the party found together. */
export const treasureCommands = [lootClaim, lootPoolSet, lootResolve, lootReturn] as const
