import { endOf } from './page-columns.ts'
import { cleanText, type PageLine, rightToLeft } from './page-lines.ts'
import { isPageNumber } from './page-order.ts'

/** A paragraph, or a heading. */
export interface TextBlock {
  text: string
  page: number
  heading: boolean
}

/** Where a line ends in Japanese or Chinese, which have no blanks between their words. */
const withoutBlanks = /(?<=[\p{scx=Hani}\p{scx=Hira}\p{scx=Kana}])\n(?=[\p{scx=Hani}\p{scx=Hira}\p{scx=Kana}])/gu

/** Puts the lines of one page, as they are read, together to paragraphs. */
export function linesToBlocks(lines: readonly PageLine[], bodySize: number): TextBlock[] {
  const headings = headingLines(lines, bodySize)
  const blocks: TextBlock[] = []
  let paragraph = ''
  let inParagraph: PageLine[] = []
  let previous: PageLine | undefined
  let headingSize = 0
  let isInRow = false
  const close = () => {
    const text = cleanText(
      isSetByHand(inParagraph) ? paragraph : paragraph.replaceAll(withoutBlanks, '').replaceAll('\n', ' '),
    )
    if (previous && text) blocks.push({ text, page: previous.page, heading: false })
    previous = undefined
    inParagraph = []
  }
  for (const line of lines) {
    if (headings.has(line)) {
      close()
      const last = blocks.at(-1)
      // A chapter's title may stand right above that of its first section.
      const isSameTitle = Math.max(headingSize, line.size) < 1.3 * Math.min(headingSize, line.size)
      headingSize = line.size
      const joined = last?.heading && isSameTitle ? cleanText(`${last.text} ${line.text}`) : ''
      if (last && joined && joined.length <= longestHeading) last.text = headingCase(joined)
      else blocks.push({ text: headingCase(cleanText(line.text)), page: line.page, heading: true })
      continue
    }
    const isAlone = standsAlone(line)
    const wasInRow: boolean = isInRow
    isInRow = Boolean(previous && isLevel(previous, line) && (wasInRow || isCellBeside(previous, line)))
    const isNextRow = wasInRow && !isInRow && !/^\p{Ll}/u.test(line.text)
    if (previous && isWordCut(previous, line)) paragraph = paragraph.slice(0, -1) + line.text
    else if (previous && !isAlone && !standsAlone(previous) && !isNextRow && isSameParagraph(previous, line))
      paragraph += (isLevel(previous, line) ? ' ' : '\n') + line.text
    else {
      close()
      paragraph = line.text
    }
    // In the next column, lines end elsewhere.
    if (previous && line.y > previous.y + 4) inParagraph = []
    inParagraph.push(line)
    previous = line
  }
  close()
  return blocks
}

/** Names a price, or is a point of a list. */
function standsAlone(line: Pick<PageLine, 'text' | 'tableRow'>): boolean {
  return isNoTitle(line) || /^\d+[.)]\s/.test(line.text)
}

/** The rooms of an adventure are numbered, too: "7. Undercroft" may be one. */
function isNoTitle({ text, tableRow }: Pick<PageLine, 'text' | 'tableRow'>): boolean {
  return Boolean(tableRow) || /\d[\d,.]*\s*[csegp]p\b|^[•*]\s/i.test(text)
}

function isWordCut(previous: PageLine, line: PageLine): boolean {
  const drop = previous.y - line.y
  return endsInWord(previous.text, line.text) && (drop < -4 || (drop > 0 && drop < 28))
}

function endsInWord(before: string, after: string): boolean {
  return /[a-z]-$/i.test(before) && /^[a-z]/.test(after)
}

/** Whether a sentence that ends a column or a page goes on in the next one. Entries of an index end in a number. */
function isSameSentence(before: string, after: string): boolean {
  return /^\p{Ll}/u.test(after) && !/(?:[.!?…][)\]"'”’»]*|\d)$/.test(before)
}

/** A paragraph with its rest from the next page, if that is what begins there. */
export function joinedParagraph(before: string, after: string): string | undefined {
  if (endsInWord(before, after)) return before.slice(0, -1) + after
  const isAlone = [before, after].some((text) => standsAlone({ text }))
  return !isAlone && isSameSentence(before, after) ? `${before} ${after}` : undefined
}

/**
 * Whether lines mostly end where the next word had room, as in a riddle or a list: these are no sentences that went on
 * below. The lines of a verse may be equally long, with the last one, but each ends with a pause.
 */
function isSetByHand(lines: readonly PageLine[]): boolean {
  const widths = lines.map(({ width }) => width)
  const isEven = lines.length > 2 && Math.min(...widths) > 0.75 * Math.max(...widths)
  if (isEven && lines.slice(0, -1).every(({ text }) => /[,;:.!?…—][)\]"'”’»]*$/.test(text))) return true
  const edge = Math.max(...lines.map(endOf))
  const hadRoom = lines.slice(1).flatMap((next, index) => {
    const line = lines[index]
    if (!line || isLevel(line, next)) return []
    const word = `${next.text} `.indexOf(' ') + 1
    return endOf(line) + (next.width * word) / next.text.length < edge
  })
  return hadRoom.length > 0 && hadRoom.filter(Boolean).length >= hadRoom.length / 2
}

function isLevel(previous: PageLine, line: PageLine): boolean {
  return Math.abs(previous.y - line.y) <= 2 && line.x >= previous.x
}

/** No sentence has such a gap. */
function isCellBeside(previous: PageLine, line: PageLine): boolean {
  return Boolean(previous.tableRow) || line.x - endOf(previous) > 2 * line.size
}

function isSameParagraph(previous: PageLine, line: PageLine): boolean {
  const drop = previous.y - line.y
  if (isLevel(previous, line)) return true
  if (drop < -4) return isSameSentence(previous.text, line.text)
  const indent = rightToLeft.test(line.text) ? endOf(previous) - endOf(line) : line.x - previous.x
  const isIndented = indent > 6 && line.size <= 1.2 * previous.size
  return !isIndented && drop <= 1.7 * Math.max(previous.size, line.size)
}

const longestHeading = 90

/** The lines of a page that belong to headings. What goes on for longer in the same letters opens a chapter's text. */
export function headingLines(lines: readonly PageLine[], bodySize: number): ReadonlySet<PageLine> {
  const headings = new Set<PageLine>()
  let run: PageLine[] = []
  const close = () => {
    const length = run.reduce((sum, { text }) => sum + text.length + 1, -1)
    if (length <= longestHeading) for (const line of run) if (isHeadingLine(line, bodySize)) headings.add(line)
    run = []
  }
  for (const line of lines) {
    const last = run.at(-1)
    const isSameRun =
      last &&
      Math.abs(last.size - line.size) < 0.05 * last.size &&
      last.y - line.y <= 1.7 * Math.max(last.size, line.size)
    if (!isSameRun) close()
    if (isLarge(line, bodySize) || isHeadingLine(line, bodySize)) run.push(line)
    else close()
  }
  close()
  return headings
}

function isLarge({ size }: PageLine, bodySize: number): boolean {
  return size >= 1.18 * bodySize
}

function isHeadingLine(line: PageLine, bodySize: number): boolean {
  const { text } = line
  if (isNoTitle(line)) return false
  if (text.length < 2 || text.length > longestHeading || isPageNumber(text)) return false
  if (text.length > 40 && /[.?!]$/.test(text)) return false
  if (isLarge(line, bodySize)) return true
  const letters = text.replace(/[^a-z]/gi, '')
  return text.length <= 60 && letters.length > 3 && letters === letters.toUpperCase()
}

/** Titles are often set in letters of their own, which the text layer gives as a jumble of small and large ones. */
export function headingCase(text: string): string {
  const capitalised = (of: string) =>
    of.replace(/(?<![\p{L}\p{N}_]|\p{L}['’])\p{Ll}/gu, (letter) => letter.toUpperCase())
  const even = /[a-z][A-Z]|[A-Z]{2}[a-z]/.test(text) ? capitalised(text.toLowerCase()) : text
  const [letters, capitals] = [/[a-z]/gi, /[A-Z]/g].map((kind) => even.match(kind)?.length ?? 0)
  if (Number(letters) > 3 && Number(capitals) <= 1) return capitalised(even.toLowerCase())
  return /(?<![\p{L}\p{N}_]|\p{L}['’])[a-z]{4}/u.test(even) ? capitalised(even) : even
}
