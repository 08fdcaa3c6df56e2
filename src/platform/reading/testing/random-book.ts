/*
 * Draws a PDF with headings and paragraphs in one to three columns and returns its bytes with the
 * words in reading order. One `Chance` made from the seed decides the layout and the text. The
 * drawing functions share a cursor, `column` and `y`: `room` moves it on to the next column or
 * page, and the writers lower `y` before they draw a line. Words are recorded when they are made,
 * so they must be made in the order in which they are read.
 */
import { PDFDocument, type PDFFont, type PDFPage, StandardFonts } from 'pdf-lib'
import { Chance } from '#model/testing/random/chance.ts'

const [pageWidth, pageHeight] = [612, 792]
const [top, bottom, side] = [720, 60, 54]

/** A book whose every word is another one, with all of them in the order in which they are read. */
export async function randomBook(seed: number, leastPages = 3) {
  const chance = new Chance(seed * 1_000_003)
  const document = await PDFDocument.create()
  const font = await document.embedFont(StandardFonts.TimesRoman)
  const bold = await document.embedFont(StandardFonts.TimesRomanBold)
  const columns = 1 + chance.below(3)
  const size = 9 + chance.below(3)
  const leading = size * 1.2
  const gutter = 17 + chance.below(10)
  // Two columns with a gutter of 20 are (612 - 108 - 20) / 2 = 242 wide.
  const width = (pageWidth - 2 * side - gutter * (columns - 1)) / columns
  const isIndented = chance.below(2) > 0
  const isCentred = chance.below(2) > 0
  const isJustified = chance.below(2) > 0
  const words: string[] = []
  const word = () => {
    const made = wordNumber(words.length)
    words.push(made)
    return made
  }

  let page: PDFPage | undefined
  let number = 0
  /** Where the columns of this page begin, below what stands across it. */
  let start = top
  let column = 0
  let y = 0
  const turn = () => {
    page = document.addPage([pageWidth, pageHeight])
    number += 1
    page.drawText('Chapter of Headers', { x: side, y: top + 30, size: 8, font })
    page.drawText(String(number), { x: pageWidth / 2, y: 30, size: 8, font })
    start = top
    column = 0
    y = top
  }
  turn()
  // Only makes sure that the height fits above the bottom margin; the caller still has to lower
  // `y` itself.
  const room = (height: number) => {
    if (y - height >= bottom) return
    if (column + 1 < columns) {
      column += 1
      y = start
    } else turn()
  }
  const left = () => side + column * (width + gutter)
  const write = (line: string, x: number, of: { size: number; font: PDFFont }, fill?: number) => {
    const parts = line.split(' ')
    if (fill === undefined || parts.length === 1) return page?.drawText(line, { x, y, ...of })
    const letters = parts.reduce((sum, part) => sum + of.font.widthOfTextAtSize(part, of.size), 0)
    // Justified words are drawn one by one. With 42 left over between 8 words, each gap is 6; the
    // limit of one letter size keeps a line of few words from being torn apart.
    const space = Math.min(of.size, (fill - letters) / (parts.length - 1))
    let at = x
    for (const part of parts) {
      page?.drawText(part, { x: at, y, ...of })
      at += of.font.widthOfTextAtSize(part, of.size) + space
    }
  }

  const heading = () => {
    // Even the largest heading uses three of these nine leadings, so text follows it in the same
    // column.
    room(9 * leading)
    // Only while the first column is being filled is the space to its right still empty. The later
    // columns then begin below the heading, at the new `start`.
    const isAcross = column === 0 && y > 300 && chance.below(3) === 0
    const large = { size: size * (isAcross ? 2 : 1.5), font: bold }
    y -= large.size * 1.5
    const made = isAcross || (columns < 3 && chance.below(2)) ? `${word()} ${word()}` : word()
    // The page may show a word in capitals, cut by a hyphen or with a full stop, but `words` keeps
    // it whole and in lower case.
    const title = chance.below(4) ? made.charAt(0).toUpperCase() + made.slice(1) : made.toUpperCase()
    const space = isAcross ? pageWidth - 2 * side : width
    write(title, left() + (isCentred ? (space - bold.widthOfTextAtSize(title, large.size)) / 2 : 0), large)
    y -= leading / 2
    if (isAcross) start = y
  }
  const paragraph = (hasCapital: boolean) => {
    const total = 20 + chance.below(80)
    const capital = hasCapital ? { size: 3.4 * size, lines: 3 } : undefined
    if (capital) room(4 * leading)
    let line = ''
    let lines = 0
    // Depends on `lines`, so it must be asked before `put` counts the line. At size 10, the three
    // lines beside a large capital move in by 34 * 0.8 = 27.2.
    const inset = () => {
      if (capital && lines < capital.lines) return capital.size * 0.8
      return isIndented && lines === 0 ? 12 : 0
    }
    const put = (isLast: boolean) => {
      // A last line never stands alone above a column.
      if (!isLast) room(leading)
      y -= leading
      const x = left() + inset()
      write(line, x, { size, font }, isJustified && !isLast ? width - inset() : undefined)
      lines += 1
      line = ''
    }
    for (let count = 0; count < total; count += 1) {
      let next = word()
      if (count === 0 && capital) {
        // The capital stands on the baseline of the third line, which is three leadings below the
        // current `y`. The rest of its word begins the first line.
        page?.drawText(next.charAt(0).toUpperCase(), { x: left(), y: y - 3 * leading, size: capital.size, font })
        next = next.slice(1)
      }
      if (count === total - 1) next += '.'
      else if (chance.below(60) === 0) {
        // Recorded after the word they follow; the number 12 isn't recorded.
        words.push('for', 'gp')
        next += ' for 12 gp'
      }
      const longer = line ? `${line} ${next}` : next
      if (font.widthOfTextAtSize(longer, size) <= width - inset()) line = longer
      else {
        // The word goes on in the next line, which may be in another column or on another page.
        const half = `${line} ${next.slice(0, 3)}-`
        // `debababa` is cut into `deb-` and `ababa`. If not even that fits, the whole word moves
        // down.
        if (font.widthOfTextAtSize(half, size) <= width - inset() && next.length > 6) {
          line = half
          put(false)
          line = next.slice(3)
        } else {
          put(false)
          line = next
        }
      }
    }
    put(true)
    if (!isIndented) y -= leading
  }

  // With fewer pages, nobody could tell a header from text.
  for (let sections = 4 + chance.below(12); sections > 0 || number < leastPages; sections -= 1) {
    heading()
    const paragraphs = 1 + chance.below(5)
    for (let index = 0; index < paragraphs; index += 1) paragraph(index === 0 && chance.below(3) === 0)
  }
  return { bytes: await document.save(), words }
}

const syllables = ['ba', 'de', 'fi', 'go', 'lu', 'ma', 'ne', 'ri', 'so', 'tu']

/** Another word for each number. */
function wordNumber(number: number): string {
  // Number 0 becomes 1000 and thus `debababa`. Each digit has its own syllable of two letters, so
  // different numbers can't give the same word.
  return Array.from(String(number + 1000), (digit) => syllables[Number(digit)]).join('')
}
