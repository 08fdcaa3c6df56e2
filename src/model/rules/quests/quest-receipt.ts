import { deepFreeze } from '../../base/frozen.ts'
import { parseOrRefuse } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { type LedgerLine, ledgerLineSchema } from '../../records/ledger/ledger-line.ts'
import type { QuestRewardLink } from '../../records/quests/quest.ts'
import { extractOf } from '../journal/deferred-report.ts'
import { isStanding } from '../ledger/voided-line.ts'

export type ReceiptLink = Pick<QuestRewardLink, 'kind' | 'id'>

/** The lines that each linked receipt stands for, by its key. */
type QuestReceipts = ReadonlyMap<string, readonly LedgerLine[]>

export function receiptKey({ kind, id }: ReceiptLink): string {
  return `${kind}:${id}`
}

/** The award that a line belongs to; coins that were shared among the party tell it by their split. */
export function awardReceiptId({ award, split, transactionType }: LedgerLine): string | undefined {
  return award?.receiptId ?? (transactionType === 'adjustment' ? split?.id : undefined)
}

/**
 * Looks linked receipts up: in the present campaign, else in the sessions that ended. Those that are nowhere are left out,
 * as is what was taken back.
 */
export function findQuestReceipts(
  { ledger, journal }: Pick<CampaignTable, 'ledger' | 'journal'>,
  links: readonly ReceiptLink[],
): QuestReceipts {
  const found = new Map(receiptsIn({ ledger, events: journal.events }, links))
  for (const report of journal.reports ?? []) {
    const missing = links.filter((link) => !found.has(receiptKey(link)))
    if (missing.length === 0) break
    for (const [key, lines] of archivedReceipts(report, missing)) {
      const left = lines.filter((line) => isStanding(ledger, line))
      if (left.length > 0 && !found.has(key)) found.set(key, left)
    }
  }
  return found
}

export function findQuestReceipt(
  table: Pick<CampaignTable, 'ledger' | 'journal'>,
  link: ReceiptLink,
): readonly LedgerLine[] {
  return findQuestReceipts(table, [link]).get(receiptKey(link)) ?? []
}

interface Books {
  ledger: readonly LedgerLine[]
  events: readonly ActivityEvent[]
}

/** One pass for all links: every purchase makes a new ledger of thousands of lines to look them up in. */
function receiptsIn({ ledger, events }: Books, links: readonly ReceiptLink[]): QuestReceipts {
  if (links.length === 0) return new Map()
  const linesOf = (kind: ReceiptLink['kind']) =>
    new Map<string | undefined, LedgerLine[]>(links.flatMap((link) => (link.kind === kind ? [[link.id, []]] : [])))
  const found = {
    ledger: linesOf('ledger'),
    'encounter-award': linesOf('encounter-award'),
    'loot-resolution': linesOf('loot-resolution'),
  }
  for (const line of ledger) {
    found.ledger.get(line.id)?.push(line)
    found['encounter-award'].get(awardReceiptId(line))?.push(line)
  }
  for (const event of events)
    if (event.lootResolution) found['loot-resolution'].get(event.lootResolution.id)?.push(...resolutionLines(event))
  const lines = links.map((link) => {
    const all = found[link.kind].get(link.id) ?? []
    return [receiptKey(link), all.filter((line) => isStanding(ledger, line))] as const
  })
  return new Map(lines.filter(([, { length }]) => length > 0))
}

/** Who got something of the treasure pool; no money moves there. */
function resolutionLines({ id, at, lootResolution }: ActivityEvent): LedgerLine[] {
  const awards = lootResolution?.lots.flatMap((lot) => lot.awards) ?? []
  const line = {
    id,
    at,
    shopId: null,
    copper: 0,
    summary: 'Treasure-pool resolution',
  }
  return awards.map(({ purseId }) => ({ ...line, purseId }))
}

const knownReceipts = remembered((_report: CampaignReport) => new Map<string, readonly LedgerLine[]>())

/**
 * What an ended session holds of these receipts. An archived campaign is megabytes of text: it is read only when an id
 * stands in it, and once for each receipt.
 */
function archivedReceipts(report: CampaignReport, links: readonly ReceiptLink[]): QuestReceipts {
  const extract = extractOf(report)
  if (extract) return receiptsIn(extract, links)
  const known = knownReceipts(report)
  const unknown = links.filter((link) => !known.has(receiptKey(link)))
  const named = unknown.filter(({ id }) => report.snapshot.includes(JSON.stringify(id)))
  const read: QuestReceipts = named.length > 0 ? readReceipts(report, named) : new Map()
  for (const link of unknown) known.set(receiptKey(link), read.get(receiptKey(link)) ?? [])
  const lines = links.map((link) => [receiptKey(link), known.get(receiptKey(link)) ?? []] as const)
  return new Map(lines.filter(([, { length }]) => length > 0))
}

const ledgerLines = z.array(ledgerLineSchema)

function readReceipts({ snapshot }: CampaignReport, links: readonly ReceiptLink[]): QuestReceipts {
  try {
    const { ledger, journal } = JSON.parse(snapshot) as CampaignTable
    const found = [...receiptsIn({ ledger, events: journal.events }, links)]
    return deepFreeze(new Map(found.map(([key, lines]) => [key, parseOrRefuse(ledgerLines, lines)])))
  } catch {
    // A report that can't be read holds no receipts.
    return new Map()
  }
}
