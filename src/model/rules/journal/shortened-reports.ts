import { must, Refusal } from '../../base/refusal.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'

/*
 * Each ended session leaves the whole campaign as text. Hundreds of them are more than one text can hold, and differ
 * little from each other: past a certain length, a file tells each by what it has that the one before hadn't.
 */

const mark = 'since the session before: '

/** Between two records of a list. */
const seam = '},{'

/** A piece of its own, or some that stand in the text before, too. */
type Part = string | readonly [from: number, count: number]

const isWhole = ({ snapshot }: CampaignReport) => snapshot.startsWith('{')

/** Gives the reports of a file, one after the other, as it tells them; `most` characters are told in full. */
export function reportShortener(most = 10_000_000): (report: CampaignReport) => CampaignReport {
  const last = new LastText()
  let length = 0
  return (report) => {
    if (!isWhole(report)) return report
    const { snapshot } = report
    length += snapshot.length
    if (length <= most) {
      last.text = snapshot
      return report
    }
    const pieces = snapshot.split(seam)
    const parts = partsSince(last.pieces, pieces)
    last.pieces = pieces
    return { ...report, snapshot: mark + JSON.stringify(parts) }
  }
}

/** The text before, which is cut into its pieces only where the next one is told by them. */
class LastText {
  #cut: readonly string[] | undefined
  #text = ''

  set text(text: string) {
    this.#text = text
    this.#cut = undefined
  }

  get pieces(): readonly string[] {
    this.#cut ??= this.#text.split(seam)
    return this.#cut
  }

  set pieces(pieces: readonly string[]) {
    this.#cut = pieces
  }
}

function partsSince(before: readonly string[], pieces: readonly string[]): Part[] {
  const places = new Map(before.map((piece, index) => [piece, index]))
  const parts: Part[] = []
  for (let index = 0; index < pieces.length;) {
    const piece = pieces[index] ?? ''
    const from = places.get(piece)
    let count = 1
    if (from === undefined) parts.push(piece)
    else {
      while (index + count < pieces.length && pieces[index + count] === before[from + count]) count += 1
      parts.push([from, count])
    }
    index += count
  }
  return parts
}

/**
 * The reports of a file with their texts in full: one at a time, since all together may be more than a device holds. One
 * that is damaged stays as it is. A few words could stand for any length: beyond `most` characters it refuses.
 */
export function* wholeReports(reports: readonly CampaignReport[], most = Infinity): Generator<CampaignReport> {
  const last = new LastText()
  let left = most
  for (const report of reports) {
    const { snapshot } = report
    const pieces = snapshot.startsWith(mark) ? readParts(snapshot.slice(mark.length), last.pieces) : undefined
    if (pieces) {
      for (const piece of pieces) left -= piece.length + workOfPiece
      must(left >= 0, tooLarge)
      last.pieces = pieces
      yield { ...report, snapshot: pieces.join(seam) }
    } else {
      if (isWhole(report)) last.text = snapshot
      yield report
    }
  }
}

/** More than any campaign has records. */
const mostPieces = 3_000_000

/** A piece without a word takes as long as so many characters. */
const workOfPiece = 30

const tooLarge = 'The ended sessions of this campaign are too large.'

function readParts(text: string, before: readonly string[]): string[] | undefined {
  const pieces: string[] = []
  try {
    for (const part of JSON.parse(text) as Part[]) {
      const some = typeof part === 'string' ? [part] : before.slice(part[0], part[0] + part[1])
      must(pieces.length + some.length <= mostPieces, tooLarge)
      for (const piece of some) pieces.push(piece)
    }
    return pieces
  } catch (error) {
    if (error instanceof Refusal) throw error
    return undefined
  }
}
