/*
 * Puts one renown reward into a single line, looking up the faction and the receiving characters
 * by id in the campaign's table.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { QuestRenownReward } from '#model/records/quests/quest.ts'
import { signedChangeText } from '#model/rules/factions/party-standing.ts'

/** "The Guild +40 renown · the party". */
export function renownRewardText(
  { purses, journal }: CampaignTable,
  { factionId, delta, target }: QuestRenownReward,
  ownIds: readonly string[] = [],
): string {
  // The reader's own ids are asked first; an id found in neither place is told as 'a character'.
  const nameOf = (id: string) => (ownIds.includes(id) ? 'you' : (findById(purses, id)?.name ?? 'a character'))
  const who = target.kind === 'party' ? 'the party' : target.purseIds.map(nameOf).join(', ')
  const faction = findById(journal.factions ?? [], factionId)?.name ?? 'A faction'
  return `${faction} ${signedChangeText(delta)} renown · ${who}`
}
