import { deepFreeze } from '#model/base/frozen.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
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
import { checkReportBaseline, readBaseline } from './report-baseline.ts'

/** Takes over what a player did elsewhere, once the DM has looked at it; tells how many ledger lines were new. */
export async function approveActivityReport(report: ActivityReport): Promise<number> {
  assertMayApprove()
  const database = campaignDatabaseName()
  const isApproved = await askConfirm({
    title: 'Approve this manual player report?',
    body: reviewText(report, await readCampaign()),
    confirmLabel: 'Approve report',
  })
  must(isApproved, 'Player report was not approved. No campaign data changed.')
  must(
    database === campaignDatabaseName() && readStoredSeat().role === 'dm',
    'Campaign changed during review. Reopen the report in the correct campaign.',
  )
  let added = 0
  await changeCampaign(async (table, transaction) => {
    const meta = transaction.objectStore('meta')
    const idsIn = async (record: string, name: string) => {
      const list: unknown = fieldsOf(await idbRequest<unknown>(meta.get(record)))?.[name]
      return Array.isArray(list) ? list.map(textOf).filter(Boolean) : []
    }
    const { reportId } = report
    const taken = await idsIn('reportSeen', 'ids')
    if (reportId !== undefined && taken.includes(reportId)) return table
    checkReportBaseline(readBaseline(report.base), table, report)
    const known = { gifts: await idsIn('localSeen', 'gifts'), sales: await idsIn('localSeen', 'sales') }
    const { table: merged, seen } = mergeActivityReport(table, report, known)
    const after = inIdOrder(deepFreeze(merged), table)
    assertCampaign(after, { before: table })
    added = after.ledger.length - table.ledger.length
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
      const held = table.purses.find((purse) => purse.id === id)
      const before = formatCopper(held ? coinsToCopper(held.coins) : 0)
      const inventory = goods(id) || 'empty'
      return `${nameOf(id, name)}: ${before} → ${formatCopper(coinsToCopper(coins))}\nInventory after import: ${inventory}`
    }),
    ...gifts.map(({ fromId, fromName, toId, toName, copper, holding }) => {
      const item = holding && `; ${holding.quantity} × ${holding.name} (${formatCopper(holding.unitCopper)} each)`
      const [giver, receiver] = [nameOf(fromId, fromName), nameOf(toId, toName)]
      return `Transfer from ${giver} to ${receiver}: ${formatCopper(copper)}${item ?? ''}`
    }),
    'Only approve funds and items authorized by your campaign.',
  ].join('\n\n')
}
