import { longSheetText } from '../../records/characters/character-sheet.ts'

/** Paper breaks lines where it ends; a sheet’s own file has them as somebody wrote them. */
export const inOneLine = (text: string) => text.replaceAll(/\s+/g, ' ').trim()

/** Notes, followed by those lines of a file that they lack: people bring the same sheet again at each level. */
export function notesWith(notes: string, text: string): string {
  const known = ` ${inOneLine(notes)} `
  const lines = text.split('\n').filter((line) => !line.trim() || !known.includes(` ${inOneLine(line)} `))
  const news = lines
    .join('\n')
    .replaceAll(/\n\s*\n/g, '\n\n')
    .trim()
  return news ? longSheetText([notes, news].filter(Boolean).join('\n\n')) : notes
}
