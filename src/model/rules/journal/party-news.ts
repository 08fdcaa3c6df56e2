import type { ActivityEvent } from '../../records/journal/activity-event.ts'

/** How news of the party began, or went on after a group's name, before events said themselves that they are news. */
const earlierNews =
  /^(?:Party (?:location|travel)|Free party|The party (?:split|regrouped)|Groups merged|Black market (?:available|hidden)|(?:Encounter map opened|Returned from encounter map)$)|: (?:moved to |location cleared|travel position updated|free position cleared)/

/**
 * Whether players read an event that is about none of their characters. What the DM does may be about something that they
 * don't see, so it is told only where its command says that it is for the party.
 */
export function isPartyNews({ forParty, kind, earnedBy, factionId, summary }: ActivityEvent): boolean {
  const isNews = kind === 'session' || kind === 'prices' || (earnedBy ?? factionId) !== undefined
  return forParty ?? (isNews || earlierNews.test(summary))
}
