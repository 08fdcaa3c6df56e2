/*
 * Fills a campaign's holdings, journal and ledger with a treasure pool in which shade, and with
 * `extra` also spy, claim and receive things beside ben. The same purse ids run through claims,
 * rolls, awards, totals and ledger rows, and `k2` ties the resolution to its favour and receipts.
 * It adds to the arrays it is given but replaces the loot claims.
 */
import { holding } from '../campaign.ts'
import type { Secret } from './secret.ts'

/** What characters whom players don't know of want and receive out of the treasure pool. */
export const secretClaimants: Secret = ({ holdings, ledger, journal }, { text, copper, extra }) => {
  const at = 5
  const orb = { holdingId: 'orb', name: 'Orb' }
  holdings.push(holding({ id: 'orb', name: 'Orb', purseId: 'fund', quantity: 3, pool: { at, source: 'dm' } }))
  const claim = { holdingId: 'orb', at, by: 'dm' as const }
  journal.lootClaims = {
    claims: [
      { ...claim, purseId: 'ben', choice: 'greed', commandId: 'k1' },
      { ...claim, purseId: 'shade', choice: extra ? 'need' : 'pass', commandId: text },
    ],
    rotation: { lastPurseId: 'shade' },
  }
  const marked = { ...orb, purseId: 'shade', choice: 'need' as const, previous: null, by: 'dm' as const }
  journal.events.push({
    id: 'p1',
    at,
    kind: 'management',
    summary: `${text} marked Need`,
    purseId: 'shade',
    lootClaim: marked,
  })

  const award = { quantity: 1, choice: 'dm' as const, holdingId: 'given' }
  // The 3 resolved and the 1 kept make up the pool's 4.
  const shared = { fundId: 'fund', poolQuantity: 4, quantity: 3, unitCopper: 5, tier: null, kept: 1 }
  // Shade alone, or both with `extra`; the lists below grow with it.
  const strangers = ['shade', 'spy'].slice(0, extra ? 2 : 1)
  const lot = {
    ...orb,
    ...shared,
    claims: strangers.map((purseId) => ({ purseId, choice: 'need' as const, at })),
    unmarked: ['ben', ...strangers],
    rolls: strangers.map((purseId) => ({ purseId, d100: [7] })),
    awards: ['ben', ...strangers].map((purseId) => ({ purseId, ...award })),
  }
  // The later `awards` wins over the one in `lot`, so ben receives nothing here, though he still
  // stands among the unmarked.
  const theirs = { ...lot, holdingId: 'gift', name: text, awards: strangers.map((purseId) => ({ purseId, ...award })) }
  journal.events.push({
    id: 'p2',
    at,
    kind: 'management',
    summary: `Treasure pool resolved: 2 items to ${strangers.length} characters`,
    purseId: 'fund',
    lootResolution: { id: 'k2', method: 'manual', lots: [lot, theirs], npc: true, rotationAfter: strangers.at(-1) },
    lootFavour: {
      id: 'k2',
      basis: 'campaign',
      totals: [{ purseId: 'ben', copper: 3 }, ...strangers.map((purseId) => ({ purseId, copper }))],
      lots: [{ holdingId: 'orb', purseIds: strangers }],
    },
  })
  const received = { id: 'k2', holdingId: 'given', role: 'award' as const, quantity: 1, unitCopper: 9 }
  // Both get a row whatever `extra` says; the purse id keeps the row ids apart, as in `k2-shade`.
  for (const purseId of ['shade', 'spy'])
    ledger.push({ id: `k2-${purseId}`, purseId, shopId: null, summary: text, copper: 0, at, loot: received })
}
