const moment = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

/** The device's own date and time, as lists show it and searches find it. */
export const formatMoment = (at: number) => moment.format(at)
