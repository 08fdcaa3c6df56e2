/** What Windows’ Latin letters have between 128 and 159; five of these codes are free. */
export const winAnsiExtraCodes: ReadonlyMap<string, number> = new Map(
  Array.from(
    new TextDecoder('windows-1252').decode(Uint8Array.from({ length: 32 }, (_, index) => 128 + index)),
    (letter, index) => [letter, 128 + index] as const,
  ).filter(([letter]) => letter > '\u00FF'),
)

/** Letters that Unicode doesn’t take apart, each before its plain form. */
const plainForms = new Map(
  `ŁL łl ĐD đd ĦH ħh ŦT ŧt ıi −- ‐- ‒- ―- ⁄/ ′' ″" ≤<= ≥>= ≠!= ≈~ ←<- →->`
    .split(' ')
    .map((pair) => [pair.charAt(0), pair.slice(1)]),
)

function plainLetter(letter: string): string {
  if (winAnsiExtraCodes.has(letter)) return letter
  const parts = plainForms.get(letter) ?? letter.normalize('NFKD').replace(/[\p{M}\p{Cc}\p{Cf}]/gu, '')
  const plain = Array.from(parts, (part) => plainForms.get(part) ?? part).join('')
  return /^[ -~\u00A1-\u00FF]*$/.test(plain) ? plain : '?'
}

/** A text in the letters that the standard fonts have. Its length and width are those of what is printed. */
export function printableText(text: string): string {
  return text
    .normalize('NFC')
    .replace(/[^\S ]+/g, ' ')
    .replace(/[^ -~\u00A1-\u00AC\u00AE-\u00FF]/gu, plainLetter)
}

/** Whether the standard fonts lack some of a text’s letters: “Ром” is “???” in print, and “meč” is “mec”. */
export function lacksLetters(text: string): boolean {
  const letters = text.normalize('NFC').replaceAll(/[^\p{L}\p{So}]/gu, '')
  return printableText(letters) !== letters
}

/** The inside of a string in a PDF, in plain ASCII. */
export function escapePdfText(text: string): string {
  return printableText(text).replace(/[\\()]|[^ -~]/g, (letter) =>
    '\\()'.includes(letter)
      ? `\\${letter}`
      : `\\${(winAnsiExtraCodes.get(letter) ?? letter.charCodeAt(0)).toString(8)}`,
  )
}

/** The letters of Helvetica by their width, in thousandths of the font’s size. An accent changes nothing. */
const letterWidths = new Map(
  Object.entries({
    222: 'ijl‘’‚',
    278: ' !,./:;I[\\]ft·',
    333: '()-`r“”„ˆ˜‹›',
    500: 'Jckvsxyz',
    584: '+<=>~×÷±¬',
    611: 'FTZß',
    667: '&ABEKPSVXYÞ',
    722: 'CDHNRUwÐ',
    778: 'GOQØ',
    834: 'Mm¼½¾',
    944: 'Wæœ',
    1015: '@%ÆŒ…—‰™',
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

/**
 * Breaks a text into lines, with half an em for each character. Capitals are wider than that: a line also ends before
 * its letters would leave the `room` that there really is.
 */
export function wrapSheetText(text: string, width: number, size: number, room = Infinity, isBold = false): string[] {
  const most = Math.max(8, Math.floor(width / (size * 0.5)))
  const fits = (line: string) => line.length <= most && (line.length < 2 || printedWidth(line, size, isBold) <= room)
  const lines: string[] = []
  let line = ''
  for (let word of printableText(text).split(' ').filter(Boolean)) {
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
