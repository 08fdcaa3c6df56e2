import type { CampaignTable } from '../../records/campaign-table.ts'
import { isUnidentified } from '../items/told-holding.ts'
import { isStanding } from '../ledger/voided-line.ts'
import { awardReceiptId, type ReceiptLink } from '../quests/quest-receipt.ts'
import { noExtract, type SessionExtract } from './deferred-report.ts'

/**
 * Takes out of an ended session's text what is needed when the text isn't at hand; `links` are those of all quests. One
 * that can't be read tells nothing.
 */
export function extractSession(snapshot: string, links: readonly ReceiptLink[]): SessionExtract {
  try {
    return readExtract(snapshot, links)
  } catch {
    return noExtract
  }
}

function readExtract(snapshot: string, links: readonly ReceiptLink[]): SessionExtract {
  const { ledger, holdings, journal } = JSON.parse(snapshot) as CampaignTable
  const linked = (kind: ReceiptLink['kind']) =>
    new Set<string | undefined>(links.flatMap((link) => (link.kind === kind ? link.id : [])))
  const [lines, awards, pools] = [linked('ledger'), linked('encounter-award'), linked('loot-resolution')]
  return {
    ledger: ledger.filter(
      (line) => (lines.has(line.id) || awards.has(awardReceiptId(line))) && isStanding(ledger, line),
    ),
    events: journal.events.filter(({ lootResolution }) => pools.has(lootResolution?.id)),
    tradeLineIds: ledger.flatMap(({ id, trade }) => (trade ? id : [])),
    unidentifiedIds: holdings.flatMap((holding) => (isUnidentified(holding) ? holding.id : [])),
  }
}
