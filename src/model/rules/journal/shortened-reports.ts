import { must, Refusal } from '../../base/refusal.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'

/*
 * Each ended session leaves the whole campaign as text. Hundreds of them are more than one text can hold, and differ
 * little from each other: past a certain length, a file tells each by what it has that the one before hadn't.
 */

/** Between two records of a list. */
const seam = '},{'

/** A way to cut a text into pieces and to put it together again. */
interface Cut {
  /** What a text begins with that is told so. */
  mark: string
  into: (text: string) => string[]
  join: (pieces: readonly string[]) => string
}

const atRecords: Cut = {
  mark: 'since the session before: ',
  into: (text) => text.split(seam),
  join: (pieces) => pieces.join(seam),
}

/** No record begins with a picture, so these seams are told from the text's own. */
const atPictures: Cut = {
  mark: 'since the session before, pictures apart: ',
  into: (text) => text.replaceAll(/"data:image\/[^"]*"/g, `${seam}$&${seam}`).split(seam),
  join: (pieces) => pieces.join(seam).replaceAll(/\},\{("data:image\/[^"]*")\},\{/g, '$1'),
}

/** Earlier versions told a portrait again whenever its character's money had moved. */
const cuts = [atPictures, atRecords]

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
    const pieces = atPictures.into(snapshot)
    const parts = partsSince(last.piecesOf(atPictures), pieces)
    last.pieces = pieces
    return { ...report, snapshot: atPictures.mark + JSON.stringify(parts) }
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

  /** A file tells all its texts in the same way. */
  piecesOf(cut: Cut): readonly string[] {
    this.#cut ??= cut.into(this.#text)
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
    const cut = cuts.find(({ mark }) => snapshot.startsWith(mark))
    const pieces = cut && readParts(snapshot.slice(cut.mark.length), last.piecesOf(cut))
    if (pieces) {
      for (const piece of pieces) left -= piece.length + workOfPiece
      must(left >= 0, tooLarge)
      last.pieces = pieces
      yield { ...report, snapshot: cut.join(pieces) }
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
