/*
 * Compares what a player's device started from with the DM's campaign of today, and refuses a
 * report where the two differ in something it would write. readBaseline turns the stored value
 * into lists of records, which checkReportBaseline then holds against the table. Both only check
 * and throw at the first fault, so they belong before any write.
 */
import { sameCanonical } from '#model/base/canonical-json.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { byCodeUnit } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { fieldsOf } from '#model/records/lists/stored-list.ts'
import type { ActivityReport } from './activity-report.ts'

/** What a player's device had when it took its copy of the campaign. */
interface ReportBaseline extends Pick<CampaignTable, 'purses' | 'holdings'> {
  stock: readonly { id: string; quantity: number | null }[]
  listings: readonly { id: string; quantity: number | null }[]
}

export function readBaseline(base: unknown): ReportBaseline {
  if (base === undefined)
    refuse(
      'This report uses an older format without conflict protection. Export a backup, then ask the DM for a fresh player link. Reconcile older activity manually.',
    )
  // A baseline without listings gets an empty list; purses, holdings and stock have no default and
  // fail the check below when missing.
  const { purses, holdings, stock, listings } = { listings: [], ...fieldsOf(base) } as unknown as ReportBaseline
  must(
    [purses, holdings, stock, listings].every((list) => Array.isArray(list) && list.every(fieldsOf)),
    'Invalid report baseline.',
  )
  return { purses, holdings, stock, listings }
}

/** Refuses a report where the DM's campaign moved on in what the report would write. */
export function checkReportBaseline(
  base: ReportBaseline,
  table: CampaignTable,
  report: Pick<ActivityReport, 'purses' | 'stock' | 'sales'>,
): void {
  for (const { id, name } of report.purses) {
    // The two fallbacks differ on purpose: a purse missing on both sides would otherwise compare
    // as equal and pass.
    const isSame = sameCanonical(accountOf(base, id) ?? null, accountOf(table, id) ?? 'gone')
    must(
      isSame,
      `Conflict: ${name}'s funds or account changed since this player copy was created. Review with the player before importing.`,
    )
    must(
      sameCanonical(goodsOf(base, id), goodsOf(table, id)),
      `Conflict: ${name}'s inventory changed. No report changes were imported.`,
    )
  }
  for (const { id, quantity } of report.stock) {
    const before = find(base.stock, id) ?? refuse('Report references unknown stock.')
    // Stock that the player left alone is skipped, so the DM may have changed it meanwhile. For a
    // line going from 3 to 2, the DM's table must still say 3.
    if (before.quantity === quantity) continue
    must(
      find(table.stock, id)?.quantity === before.quantity,
      'Conflict: shop stock changed since this player copy. Review purchases with the player.',
    )
    // A counted line may only go down, and may not turn into null. A line that was null before
    // passes.
    must(
      before.quantity === null || (quantity !== null && quantity < before.quantity),
      'A player report cannot increase shop stock.',
    )
  }
  // Adds up the sales of each listing first: two sales of 2 each fit a listing of 3, but their sum
  // of 4 is refused.
  const sold = new Map<string, number>()
  for (const { listingId, quantity } of report.sales ?? []) sold.set(listingId, (sold.get(listingId) ?? 0) + quantity)
  for (const [id, quantity] of sold) {
    const [before, now] = [find(base.listings, id), find(table.listings, id)]
    const isThere = before && now && before.quantity === now.quantity
    must(
      isThere && (now.quantity === null || now.quantity >= quantity),
      'Conflict: market listing stock changed. No report changes were imported.',
    )
  }
}

const find = <T extends { id: string }>(list: readonly T[], id: string) => list.find((record) => record.id === id)

/** What was rolled for a character changes nothing of it. */
function accountOf({ purses }: Pick<CampaignTable, 'purses'>, id: string) {
  const purse = find(purses, id)
  // A missing purse stays undefined, which lets the caller put in its fallbacks.
  return purse && { ...purse, rolls: undefined }
}

function goodsOf({ holdings }: Pick<CampaignTable, 'holdings'>, owner: string) {
  // Sorted by id, so the same goods in another order are no conflict.
  return holdings.filter(({ purseId }) => purseId === owner).toSorted((a, b) => byCodeUnit(a.id, b.id))
}
