/*
 * Builds random commands for shared treasure: putting holdings into the pool, claiming them,
 * dividing them, and returning things from those who left. The pool maker supplies the lots that
 * claims and divisions draw on. Divisions and returns also carry an `expect` value, computed last
 * from the choices already made, so those choices must not change after it.
 */
import { seenHash } from '../../base/as-seen.ts'
import { coinsToCopper, emptyCoins } from '../../base/money/coins.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'
import { partyFunds } from '../../rules/party/party-funds.ts'
import { favourTotals } from '../../rules/treasure/favour-totals.ts'
import { canReturnToParty, returnableItems, returnTerms } from '../../rules/treasure/loot-return.ts'
import { poolClaimants, poolLots } from '../../rules/treasure/pool-lots.ts'
import { type RequestedLot, resolutionExpect } from '../../rules/treasure/resolution/resolution-request.ts'
import type { CommandMaker } from './command-maker.ts'

/** The truth of an unidentified item is a test's own business, and what was previewed tells it. */
const isOpen = ({ unidentified }: { unidentified?: unknown }) => unidentified === undefined

const claim: CommandMaker<'loot-claim'> = (table, chance) => {
  const lot = chance.pick(poolLots(table))
  const purseId = chance.pick(table.purses)?.id
  const { claims } = readLootClaims(table.journal.lootClaims)
  // A claim belongs to one holding and one purse together, so both must match; otherwise there was
  // no earlier choice and `before` is null.
  const before = claims.find((one) => one.holdingId === lot?.id && one.purseId === purseId)?.choice ?? null
  return { kind: 'loot-claim', holdingId: lot?.id, purseId, choice: chance.pick(['need', 'greed', 'pass']), before }
}

/** What becomes of what the party found together. */
export const randomTreasureCommands = [
  ({ holdings }, chance) => {
    // Something outside the pool always goes in. Something inside comes out only on a draw of 0
    // out of four.
    const holding = chance.pick(holdings.filter((one) => one.purseId === 'fund'))
    // More goes in than is taken out, or there would be nothing to divide.
    return { kind: 'loot-pool-set', holdingId: holding?.id, pooled: !holding?.pool || chance.below(4) > 0 }
  },
  claim,
  claim,
  (table, chance) => {
    const method = chance.pick(['manual', 'random', 'round-robin'] as const) ?? 'manual'
    const recipients = chance.some(poolClaimants(table), 2)
    // By hand, each recipient gets one piece, so the lot's quantity is the number of awards: two
    // recipients make 2, whatever the lot holds. The other methods give the whole quantity and
    // name no awards.
    const lots = chance.some(poolLots(table).filter(isOpen), 2).map(({ id: holdingId, quantity }): RequestedLot => {
      if (method !== 'manual') return { holdingId, quantity }
      const awards = recipients.map(({ id }) => ({ purseId: id, quantity: 1 }))
      return { holdingId, quantity: awards.length, awards }
    })
    // Favour never accompanies a manual division. The totals are computed only for `expect`, while
    // the command itself carries just the basis.
    const favour = method !== 'manual' && chance.below(2) ? ({ basis: 'campaign' } as const) : undefined
    const totals = favour && { ...favour, totals: favourTotals(table, favour.basis, { presented: true }) }
    return {
      kind: 'loot-resolve',
      method,
      lots,
      ...(method === 'random' && { rolls: 'server' }),
      ...(favour && { favour }),
      expect: resolutionExpect(table, { method, lots }, totals),
    }
  },
  // Of whoever has left; sometimes more than they have, or of somebody who is still there.
  (table, chance) => {
    const gone = table.purses.filter((purse) => canReturnToParty(table, purse))
    // If nobody can return anything, any purse is taken, so the command also covers people who are
    // still there.
    const purse = chance.pick(gone.length > 0 ? gone : table.purses)
    const purseId = purse?.id ?? ''
    const fundId = chance.pick(partyFunds(table))?.id ?? ''
    const items = chance
      .some(returnableItems(table, purseId), 3)
      .map(({ id: holdingId, quantity }) => ({ holdingId, quantity: 1 + chance.below(quantity) }))
    // A draw of 0 means no copper. Otherwise the amount may exceed the purse by up to 49: with 200
    // copper it is 0 to 249.
    const copper = chance.below(3) && chance.below(coinsToCopper(purse?.coins ?? emptyCoins()) + 50)
    // The hash covers the terms for this purse and these items; copper and the receiving fund are
    // not passed in.
    const expect = seenHash(returnTerms(table, purseId, items))
    return { kind: 'loot-return', purseId, to: { fundId, pool: chance.below(2) === 0 }, items, copper, expect }
  },
] as const satisfies readonly CommandMaker[]
