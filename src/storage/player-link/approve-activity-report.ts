/*
 * Takes a player's report into the DM's campaign once the DM has confirmed it.
 * `approveActivityReport` checks the room and the seat, shows the text from `reviewText` and then
 * works inside one campaign change: it skips a report taken before, compares the campaign with the
 * report's baseline, merges, checks the result and notes the ids. The baseline is what the
 * player's device had when it took its copy. A difference between it and the present campaign
 * shows that the DM's side has moved on in the meantime.
 */
import { sameCanonical } from '#model/base/canonical-json.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { byCodeUnit } from '#model/base/text.ts'
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { fieldsOf, textOf } from '#model/records/lists/stored-list.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { readStoredSeat } from '../device/seat.ts'
import { campaignDatabaseName } from '../state/active-campaign.ts'
import { assertOutsideRoom } from '../state/room-link.ts'
import type { ActivityReport } from './activity-report.ts'
import { mergeActivityReport } from './merge-activity-report.ts'

/** Takes over what a player did elsewhere, once the DM has looked at it; tells how many ledger lines were new. */
export async function approveActivityReport(report: ActivityReport): Promise<number> {
  assertMayApprove()
  // Kept from before the dialog, because another campaign may be open by the time it is answered.
  const database = campaignDatabaseName()
  const isApproved = await askConfirm({
    title: 'Approve this manual player report?',
    body: reviewText(report, await readCampaign()),
    confirmLabel: 'Approve report',
  })
  must(isApproved, 'Player report was not approved. No campaign data changed.')
  // The answer holds only for the campaign that was reviewed, so its name and the seat are read
  // again after the wait.
  must(
    database === campaignDatabaseName() && readStoredSeat().role === 'dm',
    'Campaign changed during review. Reopen the report in the correct campaign.',
  )
  let added = 0
  // `table` is the campaign at the time of writing, which may differ from the one shown in the
  // dialog; that is why the baseline is compared in here. Await nothing but requests of this
  // transaction before the puts: IndexedDB commits a transaction by itself once it has no requests
  // left.
  await changeCampaign(async (table, transaction) => {
    const meta = transaction.objectStore('meta')
    // Reads one list of ids from a record in `meta`. A missing record, or a field that is no list,
    // counts as empty.
    const idsIn = async (record: string, name: string) => {
      const list: unknown = fieldsOf(await idbRequest<unknown>(meta.get(record)))?.[name]
      return Array.isArray(list) ? list.map(textOf).filter(Boolean) : []
    }
    const { reportId } = report
    const taken = await idsIn('reportSeen', 'ids')
    // Returns the same table and leaves `added` at 0, so that approving a report twice does no
    // harm.
    if (reportId !== undefined && taken.includes(reportId)) return table
    checkReportBaseline(readBaseline(report.base), table, report)
    const known = { gifts: await idsIn('localSeen', 'gifts'), sales: await idsIn('localSeen', 'sales') }
    const { table: merged, seen } = mergeActivityReport(table, report, known)
    const after = inIdOrder(deepFreeze(merged), table)
    // Comes before both puts: when the merged campaign is refused, no id has been noted and the
    // report can be tried again.
    assertCampaign(after, { before: table })
    // Counts ledger lines alone. From 40 lines to 43 gives 3, and a report that only brings gifts
    // gives 0.
    added = after.ledger.length - table.ledger.length
    // Noted through the transaction of this change. Without these ids, another report with the
    // same gifts or sales would hand them over again.
    meta.put({ id: 'localSeen', ...seen })
    if (reportId !== undefined) meta.put({ id: 'reportSeen', ids: [...taken, reportId] })
    return after
  })
  return added
}

function assertMayApprove(): void {
  assertOutsideRoom()
  must(readStoredSeat().role === 'dm', 'Only the DM can approve a player activity report.')
}

/** Purses go by the names that the DM knows them by: a report could pass one purse off as another. */
function reviewText({ purses, holdings, gifts = [] }: ActivityReport, table: CampaignTable): string {
  const nameOf = (id: string, given: string) => table.purses.find((purse) => purse.id === id)?.name ?? given
  const goods = (purseId: string) =>
    holdings
      .filter((holding) => holding.purseId === purseId)
      .map(({ quantity, name, unitCopper }) => `${quantity} × ${name} (${formatCopper(unitCopper)} each)`)
      .join('; ')
  return [
    'These changes are not server-verified.',
    ...purses.map(({ id, name, coins }) => {
      // A purse that the campaign doesn't have is shown as starting from 0.
      const held = table.purses.find((purse) => purse.id === id)
      const before = formatCopper(held ? coinsToCopper(held.coins) : 0)
      const inventory = goods(id) || 'empty'
      return `${nameOf(id, name)}: ${before} → ${formatCopper(coinsToCopper(coins))}\nInventory after import: ${inventory}`
    }),
    ...gifts.map(({ fromId, fromName, toId, toName, copper, holding }) => {
      // A gift of coins alone has no holding; its line then ends after the sum.
      const item = holding && `; ${holding.quantity} × ${holding.name} (${formatCopper(holding.unitCopper)} each)`
      const [giver, receiver] = [nameOf(fromId, fromName), nameOf(toId, toName)]
      return `Transfer from ${giver} to ${receiver}: ${formatCopper(copper)}${item ?? ''}`
    }),
    'Only approve funds and items authorized by your campaign.',
  ].join('\n\n')
}

/** What a player's device had when it took its copy of the campaign. */
interface ReportBaseline extends Pick<CampaignTable, 'purses' | 'holdings'> {
  stock: readonly { id: string; quantity: number | null }[]
  listings: readonly { id: string; quantity: number | null }[]
}

function readBaseline(base: unknown): ReportBaseline {
  // Only a missing baseline gets this text. One that is there but malformed is refused as invalid
  // further down.
  if (base === undefined)
    refuse(
      'This report uses an older format without conflict protection. Export a backup, then ask the DM for a fresh player link. Reconcile older activity manually.',
    )
  // `listings` begins as an empty list, so a baseline without it can still be read, while the
  // other three lists are required. A report with sales is then refused later, because its listing
  // isn't found in the baseline.
  const { purses, holdings, stock, listings } = { listings: [], ...fieldsOf(base) } as unknown as ReportBaseline
  must(
    [purses, holdings, stock, listings].every((list) => Array.isArray(list) && list.every(fieldsOf)),
    'Invalid report baseline.',
  )
  return { purses, holdings, stock, listings }
}

/** Refuses a report where the DM's campaign moved on in what the report would write. */
function checkReportBaseline(
  base: ReportBaseline,
  table: CampaignTable,
  report: Pick<ActivityReport, 'purses' | 'stock' | 'sales'>,
): void {
  for (const { id, name } of report.purses) {
    // The two fallbacks differ, so that a purse missing on both sides counts as a conflict and not
    // as equal.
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
    // A quantity the player left alone passes without a look at the table, so changes by the DM to
    // other goods don't block the report. With 8 in the baseline and 5 in the report, the table
    // must still have 8; a report of 9 is refused as an increase.
    if (before.quantity === quantity) continue
    must(
      find(table.stock, id)?.quantity === before.quantity,
      'Conflict: shop stock changed since this player copy. Review purchases with the player.',
    )
    must(
      before.quantity === null || (quantity !== null && quantity < before.quantity),
      'A player report cannot increase shop stock.',
    )
  }
  // Added up per listing before the comparison: two sales of 3 would each fit a listing of 5, but
  // together they need 6.
  const sold = new Map<string, number>()
  for (const { listingId, quantity } of report.sales ?? []) sold.set(listingId, (sold.get(listingId) ?? 0) + quantity)
  for (const [id, quantity] of sold) {
    const [before, now] = [find(base.listings, id), find(table.listings, id)]
    // The listing must be on both sides with the same quantity. Two nulls are equal, and a null
    // quantity covers a sale of any size.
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
  return purse && { ...purse, rolls: undefined }
}

function goodsOf({ holdings }: Pick<CampaignTable, 'holdings'>, owner: string) {
  // Sorted by id, so that the same goods stored in another order don't count as a conflict.
  return holdings.filter(({ purseId }) => purseId === owner).toSorted((a, b) => byCodeUnit(a.id, b.id))
}
