/** What Windows’ Latin letters have between 128 and 159, as far as price lists use it. */
export const winAnsiExtraCodes: ReadonlyMap<string, number> = new Map([
  ['€', 128],
  ['‚', 130],
  ['ƒ', 131],
  ['„', 132],
  ['…', 133],
  ['†', 134],
  ['‡', 135],
  ['ˆ', 136],
  ['‰', 137],
  ['‘', 145],
  ['’', 146],
  ['“', 147],
  ['”', 148],
  ['•', 149],
  ['–', 150],
  ['—', 151],
])

/** The inside of a string in a PDF, in plain ASCII. What the standard fonts can't show is left out. */
export function escapePdfText(text: string): string {
  return Array.from(text, (character) => {
    const code = winAnsiExtraCodes.get(character) ?? character.codePointAt(0) ?? 0
    if (/[\\()]/.test(character)) return `\\${character}`
    if (code >= 32 && code <= 126) return character
    const isWritable = winAnsiExtraCodes.has(character) || (code >= 160 && code <= 255)
    return isWritable ? `\\${code.toString(8)}` : ''
  }).join('')
}

/** The letters of Helvetica by their width in thousandths of the font’s size; accents change nothing. */
const letterWidths = new Map(
  Object.entries({
    222: 'ijl‘’‚',
    278: ' !,./:;I[\\]ft\u00A0·',
    333: '()-`r“”„',
    500: 'Jckvsxyz',
    584: '+<=>~×÷±¬',
    611: 'FTZß',
    667: '&ABEKPSVXYÞ',
    722: 'CDHNRUwÐ',
    778: 'GOQØ',
    834: 'Mm¼½¾',
    944: 'Wæ',
    1015: '@%Æ…—‰',
  }).flatMap(([width, letters]) => Array.from(letters, (letter) => [letter, Number(width) / 1000] as const)),
)

/** How wide a text really is, or a little less than that. */
export function printedWidth(text: string, size: number, isBold = false): number {
  let width = 0
  for (const letter of text.normalize('NFD'))
    if (!/\p{Mn}/u.test(letter)) width += (letterWidths.get(letter) ?? 0.556) + (isBold ? 0.06 : 0)
  return width * size
}

/** The width that a text is given on the sheet: half an em for each character. */
export function estimatedWidth(text: string, size: number): number {
  return text.length * size * 0.5
}

/**
 * Breaks a text into lines by its estimated width. Capitals are wider than that: a line also ends before its letters
 * would leave the `room` that there really is.
 */
export function wrapSheetText(text: string, width: number, size: number, room = Infinity, isBold = false): string[] {
  const most = Math.max(8, Math.floor(width / (size * 0.5)))
  const fits = (line: string) => line.length <= most && (line.length < 2 || printedWidth(line, size, isBold) <= room)
  const lines: string[] = []
  let line = ''
  for (let word of text.split(/\s+/).filter(Boolean)) {
    if (line && fits(`${line} ${word}`)) {
      line += ` ${word}`
      continue
    }
    if (line) lines.push(line)
    while (!fits(word)) {
      let end = Math.min(most, word.length)
      while (!fits(word.slice(0, end))) end -= 1
      lines.push(word.slice(0, end))
      word = word.slice(end)
    }
    line = word
  }
  return [...lines, line]
}
