import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LootFavour } from '../../records/treasure/loot-favour.ts'
import { redactForTable } from '../items/redact-unidentified.ts'
import { lootPeriodIndex } from './fairness/loot-periods.ts'
import { unreadTallies } from './fairness/loot-tally.ts'

/** By purse, how much loot somebody has received so far, in copper; who isn't there received none. */
export type FavourTotals = ReadonlyMap<string, number>

/**
 * What decides who is behind. `presented`: with unidentified items at the value that players were told, since the
 * outcome would give away the truth.
 */
export function favourTotals(
  table: CampaignTable,
  basis: LootFavour['basis'],
  { presented = false }: { presented?: boolean } = {},
): FavourTotals {
  const session = table.journal.sessions
    .toSorted((a, b) => a.startedAt - b.startedAt)
    .find(({ endedAt }) => endedAt === undefined)
  if (basis === 'session' && !session)
    refuse('No session is running. Favour whoever is behind using campaign-to-date totals instead.')
  if (unreadTallies(table).length > 0)
    refuse('An archived session was not read with this campaign. Nothing was changed; try again.')
  const told = presented ? { ...table, ledger: redactForTable(table, table.ledger) } : table
  const totals = new Map<string, number>()
  for (const { purseId, period, coins, items } of lootPeriodIndex(told).receipts) {
    if (basis === 'session' && period !== session?.id) continue
    totals.set(purseId, (totals.get(purseId) ?? 0) + coins + items)
  }
  return totals
}
