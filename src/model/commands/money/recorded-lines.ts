import { findById } from '../../base/index-of-id.ts'
import { attempt } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { type LedgerLine, ledgerLineSchema } from '../../records/ledger/ledger-line.ts'
import { extractOf } from '../../rules/journal/deferred-report.ts'
import { refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { isVoidLine, voidedLineId } from '../../rules/ledger/voided-line.ts'
import type { CommandContext } from '../command-context.ts'

interface Search {
  /** Texts of which an archive has one if it has such a line. */
  marks: string[]
  matches: (line: LedgerLine) => boolean
}

const field = (name: string, value: string) => `"${name}":${JSON.stringify(value)}`

/** What the ledger and the ended sessions say of movements: either may have lines that the other lacks. */
export class RecordedLines {
  readonly #ledger: readonly LedgerLine[]
  readonly #reports: readonly CampaignReport[]

  constructor({ before, options }: Pick<CommandContext, 'before' | 'options'>) {
    this.#ledger = before.ledger
    const reports = before.journal.reports ?? []
    // A room's device hasn't all of it, and the room decides. The server has those texts at hand that can tell.
    const isOpen = (report: CampaignReport) => options.source !== 'server' || extractOf(report) === undefined
    this.#reports = options.preview ? [] : reports.filter(isOpen)
  }

  /** The line with this id; where a session has it otherwise, nobody can tell which is right. */
  find(id: string): LedgerLine | undefined {
    const search = withId(id)
    const line = findById(this.#ledger, id) ?? this.#findArchived(search)
    const text = JSON.stringify(line)
    for (const report of line ? this.#since(line.at) : []) {
      // Nearly always the very same text: that takes no reading.
      const others = report.snapshot.includes(text) ? [] : archivedLines(report, search)
      if (others.some((other) => !sameParts(other, line)))
        refuseReversal('The current ledger and an archive disagree about this receipt.')
    }
    return line
  }

  isVoided({ id, at }: Pick<LedgerLine, 'id' | 'at'>): boolean {
    const matches = (line: LedgerLine) => voidedLineId(line) === id
    const marks = [field('reversalOf', id), JSON.stringify(`(void:${id})`).slice(1, -1)]
    return (
      this.#ledger.some(matches) ||
      this.#since(at).some((report) => archivedLines(report, { marks, matches }).length > 0)
    )
  }

  /** The movements that belong to a market receipt. */
  ofReceipt(receiptId: string): LedgerLine[] {
    const matches = (line: LedgerLine) => line.trade?.receiptId === receiptId && !isVoidLine(line)
    const ids = this.#ledger.filter(matches).map(({ id }) => id)
    if (ids.length === 0) {
      const search = { marks: [field('receiptId', receiptId)], matches }
      const lines = this.#reports.flatMap((report) => readable(report, search))
      ids.push(...new Set(lines.map(({ id }) => id)))
    }
    return ids.flatMap((id) => this.find(id) ?? [])
  }

  #findArchived(search: Search): LedgerLine | undefined {
    for (const report of this.#reports) {
      const [line] = readable(report, search)
      if (line) return line
    }
    return undefined
  }

  #since(at: number): CampaignReport[] {
    return this.#reports.filter((report) => report.at >= at)
  }
}

/** The lines that an ended session has with an id; none where it can't be read, which helps nobody to find one. */
export function archivedLinesWithId(report: CampaignReport, id: string): readonly LedgerLine[] {
  return readable(report, withId(id))
}

function withId(id: string): Search {
  return { marks: [field('id', id)], matches: (line) => line.id === id }
}

function readable(report: CampaignReport, search: Search): readonly LedgerLine[] {
  const lines = attempt(() => archivedLines(report, search))
  return typeof lines === 'string' ? [] : lines
}

const linesSchema = z.array(ledgerLineSchema)

/**
 * What an ended session has of such lines. It is megabytes of text, read only where a mark stands in it. One that can't
 * be read must not pass for empty: what was paid back there would be paid back again.
 */
function archivedLines({ snapshot, error }: CampaignReport, { marks, matches }: Search): LedgerLine[] {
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
