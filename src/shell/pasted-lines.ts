import type { ClipboardEvent } from 'react'
import { listMark } from '#model/base/text.ts'
import { withoutCutWords } from '#platform/printed-lines.ts'

/** Stands beside such a name: nobody expects that a field for one thing takes all of them. */
export const listHint = 'You can paste a whole list.'

/** Sentences are no names. */
const longestName = 80

type Field = HTMLInputElement | HTMLTextAreaElement

/**
 * A line that begins small goes on with the one before, unless the whole list is written so. Word marks a list within a list
 * with an "o".
 */
const linesOfList = (text: string) =>
  withoutCutWords(text)
    .replaceAll(/^\s*o(?=\t)/gm, '•')
    .replaceAll(/^\s*\p{Ll}/u.test(text) ? /\r/g : /\s*\n\s*(?=\p{Ll})/gu, ' ')
    .replaceAll(listMark, '')
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean)

/**
 * The lines of a list that is pasted over all of a field that takes one; a field by itself would run them together. Nothing
 * for one line, for a text with longer ones, or between what is typed already.
 */
export function pastedLines(event: ClipboardEvent<Field>, longest: number): string[] | undefined {
  const { value, selectionStart, selectionEnd } = event.currentTarget
  const lines = linesOfList(event.clipboardData.getData('text/plain'))
  const isOver = selectionStart === 0 && selectionEnd === value.length
  return isOver && lines.length > 1 && lines.every(({ length }) => length <= longest) ? lines : undefined
}

/** Those whom a pasted list names, without its title, and what a spreadsheet tells of them. */
export function pastedNames(event: ClipboardEvent<Field>): string[] | undefined {
  const names = pastedLines(event, 1000)
    ?.filter((line) => !line.endsWith(':'))
    .map((line) => line.split('\t').find((cell) => /\p{L}/u.test(cell)) ?? line)
  return names && names.length > 1 && names.every(({ length }) => length <= longestName) ? names : undefined
}
