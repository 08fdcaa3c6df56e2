const entities: Readonly<Record<string, string>> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', "'": 'apos' }

/** Control signs and halves of characters: a drawing that has one of them can't be shown at all. */
const forbidden = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

export function escapeXml(value: unknown): string {
  return String(value)
    .replace(forbidden, '')
    .replace(/[&<>"']/g, (sign) => `&${entities[sign]};`)
}

/** Breaks a text into lines of so many characters; a word that is longer than a line is cut between characters. */
export function wrapText(text: string, width = 30): string[] {
  const lines: string[][] = []
  for (const word of text.split(/\s+/)) {
    const characters = Array.from(word.replace(forbidden, ''))
    for (let start = 0; start < characters.length; start += width) {
      const piece = characters.slice(start, start + width)
      const line = lines.at(-1)
      if (line && line.length + 1 + piece.length <= width) line.push(' ', ...piece)
      else lines.push(piece)
    }
  }
  return lines.length > 0 ? lines.map((line) => line.join('')) : ['Not recorded']
}
