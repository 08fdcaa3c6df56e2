import { appearsOnce } from '../appears-once.ts'
import { commandFault } from '../run.ts'
import type { CommandFields, OnceOptions } from './action-input.ts'

/** The command's id stays the same until it succeeds. */
type Attempt = Required<OnceOptions>

const fallback = 'The treasure pool could not be saved.'
/** Some refusals say it themselves. */
const refused = (reason: string) => (reason.includes('Nothing moved') ? reason : `Nothing moved. ${reason}`)
const unmarked = (reason: string) =>
  `Claim not saved. ${reason}${reason.endsWith('Nothing changed.') ? '' : ' Nothing changed.'}`

/** What is done with the treasure pool. Each gives null, or says what went wrong, for the form to show in its place. */
export const treasureActions = {
  lootClaim: (claim: CommandFields<'loot-claim'>, { commandId }: Attempt) =>
    commandFault({ kind: 'loot-claim', id: commandId, ...claim }, { fallback, refused: unmarked }),

  lootPoolSet: (holdingId: string, pooled: boolean, { commandId }: Attempt) => {
    const text = pooled ? 'Put in the treasure pool.' : 'Taken out of the treasure pool. It stays in the party fund.'
    return commandFault({ kind: 'loot-pool-set', id: commandId, holdingId, pooled }, { text, fallback })
  },

  lootResolve: (resolution: CommandFields<'loot-resolve'>, { commandId }: Attempt) =>
    commandFault(
      { kind: 'loot-resolve', id: commandId, ...resolution },
      { text: `Treasure pool resolved. ${appearsOnce()}`, fallback, refused },
    ),

  lootReturn: (given: CommandFields<'loot-return'>, { commandId }: Attempt) => {
    const isPooled = given.to.pool && given.items.length > 0
    const text = `Returned to the party.${isPooled ? ' The items are in the treasure pool, unclaimed.' : ''}`
    return commandFault({ kind: 'loot-return', id: commandId, ...given }, { text, fallback, refused })
  },
}
