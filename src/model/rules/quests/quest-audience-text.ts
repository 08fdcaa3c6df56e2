/*
 * Puts a quest's audience into a phrase, with ids looked up among the table's purses and kept in
 * the audience's order.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { QuestAudience } from '../../records/quests/quest.ts'

/** Who knows of a quest, in words. */
export function questAudienceText({ purses }: Pick<CampaignTable, 'purses'>, audience: QuestAudience): string {
  if (audience.kind === 'none') return 'nobody (draft)'
  if (audience.kind === 'party') return 'the party'
  // An id that has no purse still takes its place in the list, as "a character".
  return audience.purseIds.map((id) => findById(purses, id)?.name ?? 'a character').join(', ')
}
