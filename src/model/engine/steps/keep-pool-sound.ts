import { listChange } from '../../base/list-change.ts'
import { must } from '../../base/refusal.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readLootClaims } from '../../records/treasure/loot-claims.ts'

/**
 * What lies in the treasure pool stays there, whatever else a command does with goods; and nobody claims what is no
 * longer in it. Only changed goods are looked at: what an earlier version left behind must not lock a game.
 */
export function keepPoolSound(after: CampaignTable, { before, options }: CommandRun): CampaignTable {
  const { holdings, purses, journal } = after
  for (const { pool, purseId, kind, deed, custody, reservedFor, equipped } of listChange(before.holdings, holdings)
    .added)
    must(
      !pool ||
        (kind === 'item' &&
          !(deed || custody || reservedFor || equipped) &&
          purses.some((purse) => purse.id === purseId && purse.kind === 'party')),
      'This item is in the treasure pool. The DM resolves it from Review Inbox, or takes it out of the pool first.',
    )

  const stored = journal.lootClaims
  const isSame = before.holdings === holdings && before.purses === purses && before.journal.lootClaims === stored
  if (!stored || isSame) return after
  const pooled = new Set(holdings.filter(({ pool }) => pool).map(({ id }) => id))
  const owners = new Set(purses.map(({ id }) => id))
  const { claims, ...rest } = readLootClaims(stored)
  // A player's copy lacks characters who still have their claims.
  const open = claims.filter(
    ({ holdingId, purseId }) => pooled.has(holdingId) && (options.preview === true || owners.has(purseId)),
  )
  if (open.length === claims.length) return after
  return { ...after, journal: { ...journal, lootClaims: { ...rest, claims: open } } }
}
