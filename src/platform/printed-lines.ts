import { listMark } from '#model/base/text.ts'

/**
 * Some programs copy a sign of their own for the stroke where a word goes on in the next line. In "short- and long-term",
 * none does.
 */
const cutWord = /(?<=\p{L})[-\u2010\u00AD\uFFFE]\s*\n\s*(?=\p{Ll})(?!(?:and|or)\b)/gu
const pause = /[,;:.!?…—][)\]"'”’»]*$/
const sentenceEnd = /[:.!?…][)\]"'”’»]*$/
const sentenceEndInLine = /\p{L}{3}[.!?][)\]"'”’»]* +["'“‘«]?\p{Lu}/u

/** A printed column ends some of its lines in the middle of a word. */
export const withoutCutWords = (text: string) => text.replaceAll(cutWord, '')

/**
 * Text out of a printed column ends its lines where the column did. Lines that end where the next word had room were set by
 * hand, as in a list or a statblock, and stay. So do those of a verse: most end with a pause.
 */
export function withoutLineEnds(text: string): string {
  const whole = withoutCutWords(text)
  const [first = '', ...others] = text.split(/[^\S\n]*\n/)
  const width = Math.max(first.length, ...others.map(({ length }) => length))
  const ends = others.map((after, at) => {
    const before = others[at - 1] ?? first
    const isCut = !withoutCutWords(`${before}\n${after}`).includes('\n')
    const isApart = width < 30 || !before || !after || isCut || before.includes('\t') || after.search(listMark) === 0
    /** How much of the column the line would fill with the next word. */
    const fill = isApart ? 0 : (before.length + 1 + after.search(/\s|$/)) / width
    return { before, after, fill, isFull: fill > 0.93, goesOn: /^\p{Ll}/u.test(after) }
  })
  const count = (holds: (end: (typeof ends)[number]) => boolean) => ends.filter(holds).length
  const isVerse = 3 * count(({ before }) => pause.test(before)) >= 2 * ends.length
  // Who sets lines by hand, as in a song or a list of things to do, begins each thought with a new one.
  const isWrapped = sentenceEndInLine.test(text) && count(({ goesOn, isFull }) => goesOn && isFull) > 1
  if (isVerse || (whole === text && !isWrapped)) return whole
  const isProse = 2 * count(({ isFull }) => isFull) > ends.length
  const joins = ({ before, fill, isFull, goesOn }: (typeof ends)[number]) =>
    isProse ? fill > (sentenceEnd.test(before) ? 1 : goesOn ? 0.6 : 0.8) : goesOn && isFull
  return withoutCutWords(first + ends.map((end) => (joins(end) ? ' ' : '\n') + end.after).join(''))
}

/** Whoever copies a text to read aloud out of a book would have its column on every screen, and half words to search for. */
export function joinPrintedLines(): void {
  document.addEventListener('paste', (event) => {
    const { target: field, clipboardData, defaultPrevented } = event
    const copied = clipboardData?.getData('text/plain') ?? ''
    const text = withoutLineEnds(copied)
    if (defaultPrevented || text === copied || !(field instanceof HTMLTextAreaElement)) return
    const { selectionStart: from, selectionEnd, value } = field
    const behind = value.length - selectionEnd
    // First the browser pastes it as it was copied, which is what Ctrl+Z brings back. For a chapter, a command would take seconds.
    setTimeout(() => {
      if (field.value === value) return
      // A field that mends its text has moved the caret to the end.
      field.setSelectionRange(from, field.value.length - behind)
      document.execCommand('insertText', false, text)
    })
  })
}
