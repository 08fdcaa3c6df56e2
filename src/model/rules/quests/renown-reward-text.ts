import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { QuestRenownReward } from '../../records/quests/quest.ts'
import { signedChangeText } from '../factions/party-standing.ts'

/** "The Guild +40 renown · the party". */
export function renownRewardText(
  { purses, journal }: CampaignTable,
  { factionId, delta, target }: QuestRenownReward,
  ownIds: readonly string[] = [],
): string {
  // The reader's own ids are checked before the purses, so they read as `you`; without `ownIds`,
  // everybody is named.
  const nameOf = (id: string) => (ownIds.includes(id) ? 'you' : (findById(purses, id)?.name ?? 'a character'))
  const who = target.kind === 'party' ? 'the party' : target.purseIds.map(nameOf).join(', ')
  const faction = findById(journal.factions ?? [], factionId)?.name ?? 'A faction'
  return `${faction} ${signedChangeText(delta)} renown · ${who}`
}
