/*
 * Gathers the claims on pool lots into a single row for the DM. Claims name the wanted holdings,
 * these narrow the lots, and the lots narrow the claims again, so that count and time cover only
 * what is still in the pool.
 */
import { countOf } from '../../base/text.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'
import { lotClaims, poolLots } from '../treasure/pool-lots.ts'
import type { ReviewRule } from './review-rule.ts'

/** One row for all that somebody wants in the treasure pool. */
export const poolReview: ReviewRule<'pool'> = {
  kind: 'pool',
  type: 'pool',
  waiting: (table) => {
    const claims = readLootClaims(table.journal.lootClaims)
    // Three claims on two holdings, none of them a pass, give two ids here.
    const wanted = new Set(claims.claims.filter(({ choice }) => choice !== 'pass').map(({ holdingId }) => holdingId))
    if (wanted.size === 0) return []
    const lots = poolLots(table).filter(
      ({ id }) => wanted.has(id) && lotClaims(table, id, claims).some(({ choice }) => choice !== 'pass'),
    )
    if (lots.length === 0) return []
    const ids = new Set(lots.map(({ id }) => id))
    // Not empty at this point, since each lot's id came from such a claim. With none, `Math.min`
    // would give Infinity.
    const waiting = claims.claims.filter(({ holdingId, choice }) => choice !== 'pass' && ids.has(holdingId))
    return [
      {
        key: 'pool:pool',
        kind: 'pool',
        type: 'pool',
        id: 'pool',
        who: 'The party',
        what: `${countOf(lots.length, 'treasure pool item has', 'treasure pool items have')} claims to resolve`,
        about: `Claims on ${countOf(lots.length, 'treasure pool item')}`,
        at: Math.min(...waiting.map(({ at }) => at)),
        // The DM marked all of it for the characters.
        ...(waiting.every(({ by }) => by === 'dm') && { isOwn: true }),
        count: lots.length,
      },
    ]
  },
  outcome: () => 'resolved',
}
