import { formatCopper } from '../../base/money/money-text.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { toldLine, toldSummary } from '../../rules/ledger/told-summary.ts'
import type { ArchiveReading } from './archive-reading.ts'

interface Row {
  at: number
  session: string
  /** A gap stands for an ended session that doesn't read. */
  record: 'ledger' | 'event' | 'gap'
  /** Whose running total a line adds to. */
  purseId?: string
  purse?: string | undefined
  counterparty?: string | undefined
  summary: string
  type: string
  copper?: number
  id: string
  groupId?: string | undefined
  dmOnly?: boolean | undefined
}

type Named = readonly { id: string; name: string }[]

export interface CsvReader {
  dm: boolean
  /** As they are called now: an ended session can name some that it doesn't hold. */
  purses: Named
  shops: Named
}

export type CsvSource = Pick<CampaignTable, 'purses' | 'shops' | 'ledger'> & {
  journal: Pick<CampaignTable['journal'], 'events' | 'sessions'>
}

const columns: Record<string, (row: Row, total: number | undefined) => string | number | undefined> = {
  'Date and time': ({ at }) => localTime(at),
  Session: ({ session }) => session,
  Record: ({ record }) => record,
  'Purse or account': ({ purse }) => purse,
  Counterparty: ({ counterparty }) => counterparty,
  Summary: ({ summary }) => summary,
  Type: ({ type }) => type,
  'Amount (cp)': ({ copper }) => copper,
  Amount: ({ copper }) => (copper === undefined ? '' : formatCopper(copper)),
  'Purse total in this file (cp)': (_, total) => total,
  'Receipt ID': ({ id }) => id,
  'Group ID': ({ groupId }) => groupId,
  'DM only': ({ dmOnly }) => (dmOnly ? 'yes' : ''),
}

/**
 * The whole money history of a campaign as one table for spreadsheets. It is given the ended sessions one by one, the
 * oldest first, as whoever exports may read them, and then the campaign as it is.
 */
export class LedgerCsv {
  #rows: Row[] = []
  #lineIds = new Set<string>()
  #eventIds = new Set<string>()
  #reader: CsvReader

  constructor(reader: CsvReader) {
    this.#reader = reader
  }

  addArchive({ id, at, name }: Pick<CampaignReport, 'id' | 'at' | 'name'>, reading: ArchiveReading): void {
    if (reading.available) this.add(reading.snapshot, name)
    else if (reading.deferred)
      refuse(
        "Part of this campaign's history is not loaded, so the export would be incomplete. Nothing was downloaded. Check the connection and try again.",
      )
    else
      this.#rows.push({
        at,
        session: name,
        record: 'gap',
        summary:
          'This archived session cannot be read, so its lines are not in this file. Keep its original backup for recovery.',
        type: 'unreadable archive',
        id,
      })
  }

  /** What an earlier source told already belongs there: ended sessions and the campaign may tell the same. */
  add({ purses, shops, ledger, journal }: CsvSource, reportName = ''): void {
    const purseNames = namesIn(this.#reader.purses, purses)
    const shopNames = namesIn(this.#reader.shops, shops)
    // What has the time of two came between them, and belongs to the next.
    const sessionAt = (at: number) =>
      journal.sessions.findLast(({ startedAt, endedAt = Infinity }) => startedAt <= at && at <= endedAt)?.name ??
      reportName
    for (const line of ledger) {
      const { id, at, purseId, shopId, copper } = line
      if (!isNew(this.#lineIds, id)) continue
      this.#rows.push({
        at,
        session: sessionAt(at),
        record: 'ledger',
        purseId,
        purse: purseNames.get(purseId),
        counterparty: shopNames.get(shopId ?? ''),
        summary: toldLine(line),
        type: lineType(line),
        copper,
        id,
        groupId: lineGroup(line),
      })
    }
    for (const { id, at, purseId = '', summary, kind, split, dmOnly } of journal.events) {
      if (!isNew(this.#eventIds, id)) continue
      this.#rows.push({
        at,
        session: sessionAt(at),
        record: 'event',
        purse: purseNames.get(purseId),
        summary: toldSummary(summary),
        type: kind,
        id,
        groupId: split?.id,
        dmOnly: this.#reader.dm && dmOnly,
      })
    }
  }

  /** The file, and how many records it has. */
  finish(): { text: string; count: number } {
    const totals = new Map<string, number>()
    const lines = this.#rows
      .toSorted((a, b) => a.at - b.at)
      .map((row) => {
        let total: number | undefined
        if (row.purseId !== undefined) {
          total = (totals.get(row.purseId) ?? 0) + (row.copper ?? 0)
          totals.set(row.purseId, total)
        }
        return Object.values(columns).map((field) => csvField(field(row, total)))
      })
    const all = [Object.keys(columns).map(csvField), ...lines]
    // Without its mark at the beginning, spreadsheets take the text for an older encoding.
    return { text: `\uFEFF${all.map((fields) => `${fields.join(',')}\r\n`).join('')}`, count: lines.length }
  }
}

const namesIn = (...lists: Named[]) => new Map(lists.flat().map(({ id, name }) => [id, name]))

function isNew(known: Set<string>, id: string): boolean {
  if (known.has(id)) return false
  known.add(id)
  return true
}

function lineType({ transactionType, split, loot, award }: LedgerLine): string {
  if (transactionType) return transactionType
  if (split) return 'split'
  if (loot) return 'treasure pool'
  return award ? 'award' : 'transaction'
}

const lineGroup = ({ split, trade, loot, award, reversalOf }: LedgerLine) =>
  split?.id ?? trade?.receiptId ?? loot?.id ?? award?.receiptId ?? reversalOf

/**
 * A spreadsheet takes a text that begins like a formula for one, and runs it. The signs that keep a line in its order on
 * screens would hide its names from who looks for them there.
 */
function csvField(value: string | number | undefined): string {
  if (typeof value !== 'string') return String(value ?? '')
  const plain = value.replaceAll(/[\u2067\u2069]/g, '')
  const text = /^[=+\-@\t\r]/.test(plain) ? `'${plain}` : plain
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

function localTime(at: number): string {
  const time = new Date(at)
  const two = (part: number) => String(part).padStart(2, '0')
  const day = [String(time.getFullYear()).padStart(4, '0'), two(time.getMonth() + 1), two(time.getDate())].join('-')
  return `${day} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(':')}`
}
