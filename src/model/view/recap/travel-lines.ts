/*
 * Turns a recap's activity events into travel sentences by the wording of their summaries, in the
 * order of the events. The first pattern that matches decides, and an event that matches none is
 * dropped, so a change to those summaries elsewhere silently removes lines here.
 */
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { RecapSource } from './recap-source.ts'

/** Who set out, who arrived, and where the party is now. */
export function recapTravelLines(source: RecapSource): string[] {
  return source.events.flatMap((event) => travelLine(event, source) ?? [])
}

function travelLine({ summary, propertyId }: ActivityEvent, { table, journal }: RecapSource): string | undefined {
  // The optional prefix is carried over: `Scouts: Departed: Oakford · 0% of the route` gives
  // `Scouts: Set out: Oakford.`
  const departed = /^(|.*: )Departed: (.+) · [\d.]+% of the route/s.exec(summary)
  if (departed) return `${departed[1]}Set out: ${departed[2]}.`
  const travelled = /^(|.*: )Travelled: (.+) · [\d.]+% of the route · arrived/s.exec(summary)
  if (travelled) return `${travelled[1]}Arrived: ${travelled[2]}.`
  const moved = /^Party location: (.+) \(journey arrived\)$/s.exec(summary)
  if (moved) return `The party moved in at ${moved[1]}.`
  if (/^Voyage (?:approved|active)/.test(summary))
    return `${table.holdings.find(({ id }) => id === propertyId)?.name ?? 'A ship'} set sail.`
  const landed = /^(.+) arrived at (.+); aboard characters and cargo retained\.$/s.exec(summary)
  if (!landed) return undefined
  // Ships name the place where they land; older entries have its id.
  const place = journal.market?.locations.find(({ id, name }) => name === landed[2] || id === landed[2])
  return `${landed[1]} arrived at ${place?.name ?? 'its destination'}.`
}
