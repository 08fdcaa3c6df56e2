const day = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })
const moment = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })
const momentThisYear = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
const wholeDay = new Intl.DateTimeFormat(undefined, { dateStyle: 'full' })
const dayInFigures = new Intl.DateTimeFormat()
/** Sweden writes 2026-11-07. */
const dayOfFiles = new Intl.DateTimeFormat('sv')

/** A date, as every screen shows it. */
export const formatDay = (at: number | string) => format(day, at)

/** The device's own date and time, as every screen shows it: most lists are of this year, and needn't say so on each line. */
export const formatMoment = (at: number | string) =>
  format(new Date(at).getFullYear() === new Date().getFullYear() ? momentThisYear : moment, at)

/** What a search finds a time by: people remember the day of the week, and write the month in full, or in figures. */
export const momentWords = (at: number | string) =>
  [moment, wholeDay, dayInFigures, dayOfFiles].map((form) => format(form, at)).join(' ')

/** An impossible time of an old file must not take its whole screen down. */
function format(form: Intl.DateTimeFormat, at: number | string): string {
  const date = new Date(at)
  const text = Number.isNaN(date.getTime()) ? String(date) : form.format(date)
  // Between English words, the day of a Hebrew or Persian date would stand behind its time.
  return /[\p{Script=Hebrew}\p{Script=Arabic}]/u.test(text) ? `\u2067${text}\u2069` : text
}
