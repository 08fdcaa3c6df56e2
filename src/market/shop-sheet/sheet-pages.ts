import { escapePdfText, wrapSheetText } from './sheet-text.ts'

/** In points, from the lower left corner of a page of 612 × 792. */
export const sheetLeft = 54
export const sheetRight = 558
export const sheetWidth = sheetRight - sheetLeft
/** From a line’s left end to the edge of the paper. */
export const paperRoom = 612 - sheetLeft

const top = 736
/** Below it, a line of stock goes to the next page. */
const stockBottom = 64
/** The lowest baseline that is clear of the footer. */
const lowestBaseline = 56

const ink = '0.110 0.098 0.078 rg'
const mutedInk = '0.360 0.333 0.290 rg'

interface SheetStyle {
  size: number
  isBold?: boolean
  isMuted?: boolean
}

interface SheetPage {
  /** What is drawn, in the order of drawing. */
  operators: string[]
  /** The top of what comes next. */
  y: number
}

const blankPage = (): SheetPage => ({ operators: ['0.957 0.937 0.894 rg', '0 0 612 792 re', 'f', ink], y: top })

/** The pages of one sheet, drawn from top to bottom. What finds no room goes on on the next page. */
export class SheetPages {
  readonly #title: string
  #page = blankPage()
  readonly #pages = [this.#page]
  /** Where the present page began. */
  #start = top

  /** Pages after the first one are headed with the title. */
  constructor(title: string) {
    this.#title = title
  }

  skip(height: number): void {
    this.#page.y -= height
  }

  /** Writes lines below each other. */
  write(lines: readonly string[], style: SheetStyle): void {
    for (const line of lines) {
      this.#makeRoom(style.size)
      const baseline = this.#page.y - style.size
      if (style.isMuted) this.#page.operators.push(mutedInk, textAt(line, style, String(sheetLeft), baseline), ink)
      else this.#page.operators.push(ink, textAt(line, style, sheetLeft.toFixed(2), baseline))
      this.skip(style.size + 4)
    }
  }

  /** Writes pieces of text beside each other, each at its own place. */
  writeRow(pieces: readonly { text: string; x: number }[], size: number): void {
    this.#makeRoom(size)
    for (const { text, x } of pieces)
      this.#page.operators.push(ink, textAt(text, { size }, x.toFixed(2), this.#page.y - size))
    this.skip(size + 4)
  }

  heavyRule(): void {
    this.#rule('0.184 0.435 0.384 RG', '1.25 w')
    this.skip(2)
  }

  lightRule(): void {
    this.#rule('0.780 0.745 0.675 RG', '0.6 w')
  }

  /** Begins another page where something would be cut in two; what is longer than a page begins on one of its own. */
  keepTogether(height: number): void {
    if (this.#page.y - height < stockBottom && this.#page.y < this.#start) this.#continue()
  }

  /** The finished pages, with the date and their numbers at the foot. */
  finish(date: string): string[] {
    const count = this.#pages.length
    return this.#pages.map(({ operators }, index) => {
      const footer = count === 1 ? date : `${date}   ${index + 1} / ${count}`
      return [...operators, mutedInk, `BT /F1 9 Tf 1 0 0 1 54 36 Tm (${escapePdfText(footer)}) Tj ET`].join('\n')
    })
  }

  #rule(colour: string, width: string): void {
    const y = this.#page.y.toFixed(2)
    this.#page.operators.push(colour, width, `${sheetLeft} ${y} m ${sheetRight} ${y} l S`)
  }

  #makeRoom(size: number): void {
    if (this.#page.y - size < lowestBaseline) this.#continue()
  }

  #continue(): void {
    this.#page = blankPage()
    this.#pages.push(this.#page)
    const [title = ''] = wrapSheetText(this.#title, sheetWidth, 11, paperRoom, true)
    this.write([title], { size: 11, isBold: true })
    this.skip(4)
    this.heavyRule()
    this.skip(8)
    this.#start = this.#page.y
  }
}

function textAt(text: string, { size, isBold }: SheetStyle, x: string, baseline: number): string {
  return `BT /${isBold ? 'F2' : 'F1'} ${size} Tf 1 0 0 1 ${x} ${baseline.toFixed(2)} Tm (${escapePdfText(text)}) Tj ET`
}
