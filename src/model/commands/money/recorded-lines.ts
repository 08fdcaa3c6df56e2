import { findById } from '../../base/index-of-id.ts'
import { attempt } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { type LedgerLine, ledgerLineSchema } from '../../records/ledger/ledger-line.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { placeOfText } from '../../rules/journal/deferred-report.ts'
import { refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { isVoidLine, voidedLineId } from '../../rules/ledger/voided-line.ts'
import type { CommandContext } from '../command-context.ts'

interface Search {
  /** Texts of which an archive has one if it has such a line. */
  marks: string[]
  matches: (line: LedgerLine) => boolean
}

const inText = (text: string) => JSON.stringify(text).slice(1, -1)
const field = (name: string, value: string) => `"${name}":"${inText(value)}"`
const withId = (id: string): Search => ({ marks: [field('id', id)], matches: (line) => line.id === id })

/**
 * What the ledger and the ended sessions say of movements. A room that closes begins a new ledger: older lines, and those
 * that took them back, stand only in its sessions.
 */
export class RecordedLines {
  readonly #ledger: readonly LedgerLine[]
  readonly #reports: readonly CampaignReport[]

  constructor({ before, options }: Pick<CommandContext, 'before' | 'options'>) {
    this.#ledger = before.ledger
    // A room's device has few of them, and the room decides.
    this.#reports = options.preview ? [] : (before.journal.reports ?? [])
  }

  /** The line with this id; where a session has it otherwise, nobody can tell which is right. */
  find(id: string): LedgerLine | undefined {
    const search = withId(id)
    const line = findById(this.#ledger, id) ?? this.#reports.flatMap((report) => readable(report, search))[0]
    const text = JSON.stringify(line)
    for (const report of line ? this.#since(line) : []) {
      // Nearly always the very same text: that takes no reading.
      const others = report.snapshot.includes(text) ? [] : archivedLines(report, search)
      if (others.some((other) => !sameParts(other, line)))
        refuseReversal('The current ledger and an archive disagree about this receipt.')
    }
    return line
  }

  isVoided(movement: Pick<LedgerLine, 'id' | 'at'>): boolean {
    const { id } = movement
    const matches = (line: LedgerLine) => voidedLineId(line) === id
    const marks = [field('reversalOf', id), inText(`(void:${id})`)]
    return (
      this.#ledger.some(matches) ||
      this.#since(movement).some((report) => archivedLines(report, { marks, matches }).length > 0)
    )
  }

  /** The movements that belong to a market receipt. */
  ofReceipt(receipt: Pick<TradeReceipt, 'id'>): LedgerLine[] {
    const matches = (line: LedgerLine) => line.trade?.receiptId === receipt.id && !isVoidLine(line)
    const current = this.#ledger.filter(matches)
    const search = { marks: [field('receiptId', receipt.id)], matches }
    const lines = current.length > 0 ? current : this.#reports.flatMap((report) => readable(report, search))
    return [...new Set(lines.map(({ id }) => id))].flatMap((id) => this.find(id) ?? [])
  }

  /**
   * Sessions that ended before a movement can't tell of it. Times alone don't say which those are: each is of the clock of
   * another device. The first session that has the movement does, with all that ended after it.
   */
  #since({ id, at }: Pick<LedgerLine, 'id' | 'at'>): CampaignReport[] {
    const isHere = findById(this.#ledger, id) !== undefined
    const first = isHere ? -1 : this.#reports.findIndex((report) => readable(report, withId(id)).length > 0)
    return this.#reports.filter((report, index) => report.at >= at || (first >= 0 && index >= first))
  }
}

/** The lines that an ended session has with an id; none where it can't be read, which helps nobody to find one. */
export function archivedLinesWithId(report: CampaignReport, id: string): readonly LedgerLine[] {
  return readable(report, withId(id))
}

function readable(report: CampaignReport, search: Search): readonly LedgerLine[] {
  const lines = attempt(() => archivedLines(report, search))
  return typeof lines === 'string' ? [] : lines
}

/**
 * What an ended session has of such lines. One that can't be read must not pass for empty: what was paid back there
 * would be paid back again.
 */
function archivedLines(report: CampaignReport, { marks, matches }: Search): LedgerLine[] {
  if (placeOfText(report) === undefined) return readLines(report, marks, matches)
  const { lines } = linesElsewhere.get(report) ?? { lines: 'unreadable' }
  return typeof lines === 'string' ? refuseReversal() : lines.filter(matches)
}

/** The text is megabytes: it is read only where a mark stands in it. */
function readLines(
  { snapshot, error }: Pick<CampaignReport, 'snapshot' | 'error'>,
  marks: readonly string[],
  matches: (line: LedgerLine) => boolean,
): LedgerLine[] {
  if (error !== undefined || !snapshot.startsWith('{') || !snapshot.endsWith('}')) refuseReversal()
  if (!marks.some((mark) => snapshot.includes(mark))) return []
  try {
    const lines = (JSON.parse(snapshot) as CampaignTable).ledger.filter(matches)
    if (linesSchema.safeParse(lines).success) return lines
  } catch {
    // The same refusal as for lines that are none.
  }
  return refuseReversal()
}

const linesSchema = z.array(ledgerLineSchema)

/** What is known of sessions whose text is kept elsewhere: all lines of these movements. */
const linesElsewhere = new WeakMap<CampaignReport, { ids: ReadonlySet<string>; lines: LedgerLine[] | 'unreadable' }>()

/** The movements that a command asks ended sessions for. */
export interface SoughtLines {
  /** Theirs, or those of their market receipts. */
  ids: readonly string[]
  since: number
}

/** The sessions whose text has to be read before such a command. */
export function unreadSessions({ journal }: CampaignTable, { ids, since }: SoughtLines): CampaignReport[] {
  const isRead = (report: CampaignReport) => ids.every((id) => linesElsewhere.get(report)?.ids.has(id))
  return (journal.reports ?? []).filter(
    (report) => report.at >= since && placeOfText(report) !== undefined && !isRead(report),
  )
}

/** Learns from a session's text what it has of these movements. */
export function learnLines(report: CampaignReport, snapshot: string, { ids }: SoughtLines): void {
  const isAbout = (line: LedgerLine) => {
    const voided = voidedLineId(line)
    return ids.some((id) => line.id.includes(id) || voided?.includes(id) || line.trade?.receiptId === id)
  }
  const { ids: known = [], lines = [] } = linesElsewhere.get(report) ?? {}
  const found = attempt(() => readLines({ ...report, snapshot }, ids.map(inText), isAbout))
  linesElsewhere.set(report, {
    ids: new Set([...known, ...ids]),
    // Whatever else is asked of it, a text that couldn't be read once stays unread.
    lines: typeof found === 'string' || lines === 'unreadable' ? 'unreadable' : [...lines, ...found],
  })
}
