/** The device's own time zone, then all that the platform knows. */
export function timeZoneChoices(): string[] {
  const own = new Intl.DateTimeFormat().resolvedOptions().timeZone
  // Older browsers can't list them.
  const all = 'supportedValuesOf' in Intl ? Intl.supportedValuesOf('timeZone') : []
  return Array.from(new Set([own, ...all])).filter(Boolean)
}

export function timeZoneLabel(zone: string): string {
  return zone.replaceAll('_', ' ')
}

/** The day and time that people read in a zone; empty for one that this device doesn't know. */
export function localTimeInZone(zone: string, at: Date | number = Date.now()): string {
  return formatInZone(zone, at, { weekday: 'short', hour: 'numeric', minute: '2-digit' })
}

/** How far the day has come in a zone, in hours. */
export function hourInZone(zone: string, at: Date | number = Date.now()): number | undefined {
  const time = formatInZone(zone, at, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }, 'en')
  const [hour, minute] = time.split(':').map(Number)
  return hour === undefined || minute === undefined ? undefined : hour + minute / 60
}

function formatInZone(zone: string, at: Date | number, format: Intl.DateTimeFormatOptions, locale?: string): string {
  if (!zone) return ''
  try {
    return new Intl.DateTimeFormat(locale, { ...format, timeZone: zone }).format(at)
  } catch {
    return ''
  }
}
