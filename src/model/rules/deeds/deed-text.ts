const entities: Readonly<Record<string, string>> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', "'": 'apos' }

export function escapeXml(value: unknown): string {
  return String(value).replace(/[&<>"']/g, (sign) => `&${entities[sign]};`)
}

/** Breaks a text into lines; a word that is longer than a line is cut. */
export function wrapText(text: string, width = 30): string[] {
  const lines: string[] = []
  for (const word of text.split(/\s+/).filter(Boolean))
    for (let start = 0; start < word.length; start += width) {
      const piece = word.slice(start, start + width)
      const line = lines.at(-1)
      if (line !== undefined && line.length + 1 + piece.length <= width) lines[lines.length - 1] = `${line} ${piece}`
      else lines.push(piece)
    }
  return lines.length > 0 ? lines : ['Not recorded']
}
