/**
 * Writes timestamps in milliseconds as a day, or day and time, in the default locale.
 */
const day = { day: 'numeric', month: 'short', year: 'numeric' } as const

export const localDay = (at: number) => new Date(at).toLocaleDateString(undefined, day)

export const localTime = (at: number) =>
  new Date(at).toLocaleString(undefined, { ...day, hour: 'numeric', minute: '2-digit' })
