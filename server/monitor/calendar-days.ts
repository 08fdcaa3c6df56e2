import { TZDate } from '@date-fns/tz'
import { addDays } from 'date-fns/addDays'
import { format } from 'date-fns/format'

/** A calendar day of a time zone: 23 or 25 hours when clocks change. */
export interface CalendarDay {
  /** Such as 2026-12-24. */
  day: string
  startsAt: number
  /** When the next day starts. */
  endsAt: number
}

const dayFormat = 'yyyy-MM-dd'

/** The day of that name; undefined for one that no calendar has, such as 2026-02-30. */
export function calendarDay(day: string, timezone: string): CalendarDay | undefined {
  const [year = 0, month = 0, date = 0] = day.split('-').map(Number)
  const start = new TZDate(year, month - 1, date, timezone)
  if (Number.isNaN(start.getTime()) || format(start, dayFormat) !== day) return undefined
  // Where clocks change at midnight, a day begins at one: the next one's start isn't a day after it.
  return { day, startsAt: start.getTime(), endsAt: new TZDate(year, month - 1, date + 1, timezone).getTime() }
}

/** The name of the day in which a moment lies, or of one some days later. */
export function dayAt(time: number, timezone: string, later = 0): string {
  return format(addDays(new TZDate(time, timezone), later), dayFormat)
}

/** The moment at which clocks show a time of a day. */
export function momentOf(day: string, time: string, timezone: string): number {
  const [year = 0, month = 0, date = 0] = day.split('-').map(Number)
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  return new TZDate(year, month - 1, date, hours, minutes, timezone).getTime()
}

export function clockTime(time: number, timezone: string): string {
  return format(new TZDate(time, timezone), 'HH:mm')
}
