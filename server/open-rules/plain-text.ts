/** Markdown as it reads without its marks, line by line. */
export function plainText(markdown: string): string {
  return markdown
    .split(/\r\n?|\n/)
    .filter((line) => !/^\s*[|:-][\s|:-]*$/.test(line))
    .map(plainLine)
    .join('\n')
    .replaceAll(/\n{3,}/g, '\n\n')
    .trim()
}

function plainLine(line: string): string {
  return (
    line
      .trimEnd()
      .replace(/^\s*(?:#+|>)\s+/, '')
      .replace(/^\s*[*+-]\s+/, '• ')
      .replace(/^\s*\|(.*)\|$/, (_, cells: string) =>
        cells
          .split('|')
          .map((cell) => cell.trim())
          .join(' · '),
      )
      .replaceAll(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
      // A mark touches the words that it marks: "2 * 3" and "snake_case" have none.
      .replaceAll(/(?<!\\)\*+(?=\S)|(?<=[^\s\\])\*+|(?<!\w)_+(?=[^\s_])|(?<=[^\s_])_+(?!\w)|`+/g, '')
      .replaceAll(/\\([^\w\s])/g, '$1')
  )
}
