import { cleanText, type PageLine } from './page-lines.ts'
import { isPageNumber } from './page-order.ts'

/** A paragraph, or a heading. */
export interface TextBlock {
  text: string
  page: number
  heading: boolean
}

/** Puts the lines of one page, as they are read, together to paragraphs. */
export function linesToBlocks(lines: readonly PageLine[], bodySize: number): TextBlock[] {
  const blocks: TextBlock[] = []
  let paragraph = ''
  let previous: PageLine | undefined
  const close = () => {
    const text = cleanText(paragraph)
    if (previous && text) blocks.push({ text, page: previous.page, heading: false })
    previous = undefined
  }
  for (const line of lines) {
    const isAlone = standsAlone(line)
    if (!isAlone && isHeadingLine(line.text, line.size, bodySize)) {
      close()
      const last = blocks.at(-1)
      if (last?.heading) last.text = headingCase(cleanText(`${last.text} ${line.text}`))
      else blocks.push({ text: headingCase(cleanText(line.text)), page: line.page, heading: true })
      continue
    }
    if (previous && isWordCut(previous, line)) paragraph = paragraph.slice(0, -1) + line.text
    else if (previous && !isAlone && !standsAlone(previous) && isSameParagraph(previous, line))
      paragraph += ` ${line.text}`
    else {
      close()
      paragraph = line.text
    }
    previous = line
  }
  close()
  return blocks
}

/** Names a price, or is a point of a list. */
function standsAlone({ text, tableRow }: PageLine): boolean {
  return Boolean(tableRow) || /\d[\d,.]*\s*[csegp]p\b|^(?:[•*]|\d+[.)])\s/i.test(text)
}

function isWordCut(previous: PageLine, line: PageLine): boolean {
  const drop = previous.y - line.y
  return /[a-z]-$/i.test(previous.text) && /^[a-z]/.test(line.text) && drop > 0 && drop < 28
}

function isSameParagraph(previous: PageLine, line: PageLine): boolean {
  const drop = previous.y - line.y
  if (Math.abs(drop) <= 2 && line.x >= previous.x) return true
  const isIndented = line.x > previous.x + 6 && line.size <= 1.2 * previous.size
  return drop >= -4 && !isIndented && drop <= 1.7 * Math.max(previous.size, line.size)
}

export function isHeadingLine(text: string, size: number, bodySize: number): boolean {
  if (text.length < 2 || text.length > 90 || isPageNumber(text)) return false
  if (text.length > 40 && /[.?!]$/.test(text)) return false
  if (size >= 1.18 * bodySize) return true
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
