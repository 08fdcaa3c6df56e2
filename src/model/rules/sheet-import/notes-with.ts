import { longSheetText } from '../../records/characters/character-sheet.ts'

/** Paper breaks lines where it ends; a sheet’s own file has them as somebody wrote them. */
export const inOneLine = (text: string) => text.replaceAll(/\s+/g, ' ').trim()

/** Notes, followed by those lines of a file that they lack: people bring the same sheet again at each level. */
export function notesWith(notes: string, text: string): string {
  const known = ` ${inOneLine(notes)} `
  const written = notes.split('\n').map(inOneLine)
  // A language or a feat of one word may stand in any sentence.
  const isKnown = (line: string) => (line.includes(' ') ? known.includes(` ${line} `) : written.includes(line))
  const lines = text.split('\n').filter((line) => !line.trim() || !isKnown(inOneLine(line)))
  const news = lines
    .join('\n')
    .replaceAll(/\n\s*\n/g, '\n\n')
    .trim()
  return news ? longSheetText([notes, news].filter(Boolean).join('\n\n')) : notes
}
