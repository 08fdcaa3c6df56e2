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
  return text.replace(/[\\()]|[^ -~]/gu, (character) => {
    if ('\\()'.includes(character)) return `\\${character}`
    const latin = /[\u00A0-\u00FF]/.test(character) ? character.charCodeAt(0) : undefined
    const code = winAnsiExtraCodes.get(character) ?? latin
    return code === undefined ? '' : `\\${code.toString(8)}`
  })
}

/** The letters of Helvetica by their width, in thousandths of the font’s size. An accent changes nothing. */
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

function letterWidth(letter: string): number {
  const known = letterWidths.get(letter)
  if (known !== undefined) return known
  const width = letterWidths.get(letter.normalize('NFD').charAt(0)) ?? 0.556
  letterWidths.set(letter, width)
  return width
}

/** How wide a text is in print. Bold letters are a little wider, each by about as much. */
export function printedWidth(text: string, size: number, isBold = false): number {
  let width = isBold ? 0.06 * text.length : 0
  for (const letter of text) width += letterWidth(letter)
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
