/**
 * Formats epoch milliseconds in the runtime's default locale and time zone: localDay the date
 * alone, localTime with the time.
 */
const day: Intl.DateTimeFormatOptions = { dateStyle: 'medium' }
const minute: Intl.DateTimeFormatOptions = { dateStyle: 'medium', timeStyle: 'short' }

export const localDay = (time: number): string => new Date(time).toLocaleString(undefined, day)
export const localTime = (time: number): string => new Date(time).toLocaleString(undefined, minute)
