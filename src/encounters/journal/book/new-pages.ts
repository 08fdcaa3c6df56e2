import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { keepValue, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

const seenKey = () => ownersKey`coinreckon.journal-seen.v1.${getActiveCampaignId()}`

const writtenByPlayers = (entries: readonly JournalEntry[]) =>
  entries.filter(({ purseId, visibility }) => purseId !== '' && visibility === 'party')

/** The DM has seen all that is in the journal. */
export function notePagesSeen(entries: readonly JournalEntry[]): void {
  keepValue(seenKey(), JSON.stringify(writtenByPlayers(entries).map(({ id }) => id)))
}

/** What players wrote for everybody since the DM last had the journal open here; undefined where it never was. */
export function newPages(entries: readonly JournalEntry[]): JournalEntry[] | undefined {
  const seen = parseValue(readValue(seenKey()))
  return Array.isArray(seen) ? writtenByPlayers(entries).filter(({ id }) => !seen.includes(id)) : undefined
}
