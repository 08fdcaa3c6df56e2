import { cutText } from '../../base/text.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Quest } from '../../records/quests/quest.ts'
import { isCharacterVisible, isInParty, isPlayerCharacter } from '../party/character-placement.ts'

/** Whoever learns what the party learns. Those who are away still belong to it, unless the DM took them out. */
function isPartyQuestMember(table: CampaignTable, purse: Purse): boolean {
  return (
    isPlayerCharacter(table, purse) && isCharacterVisible(table, purse) && (isInParty(table, purse) || !purse.nonParty)
  )
}

/** The characters that a quest reaches; of a draft those that it would reach as the party's. */
export function questAudienceCharacters(table: CampaignTable, { audience }: Pick<Quest, 'audience'>): Purse[] {
  if (audience.kind !== 'characters') return table.purses.filter((purse) => isPartyQuestMember(table, purse))
  return table.purses.filter(
    (purse) =>
      audience.purseIds.includes(purse.id) && isPlayerCharacter(table, purse) && isCharacterVisible(table, purse),
  )
}

/** Whether somebody may read a quest. */
export function canSeeQuest(table: CampaignTable, quest: Pick<Quest, 'audience'>, actor: Rights): boolean {
  if (actor.role === 'dm') return true
  if (quest.audience.kind === 'none') return false
  return questAudienceCharacters(table, quest).some(({ id }) => actor.purseIds.includes(id))
}

/** What a reward is said to be for where not all who get it know the quest. */
export const unknownQuestReason = 'Quest reward'

/** What characters read a quest's reward to be for. Whoever never learned of it reads no more than that it was one. */
export function questReason(
  table: CampaignTable,
  quest: Pick<Quest, 'audience' | 'title'>,
  characterIds: readonly string[],
): string {
  const allKnow = characterIds.every((id) => canSeeQuest(table, quest, { role: 'player', purseIds: [id] }))
  return allKnow ? cutText(`Quest: ${quest.title}`, 200) : unknownQuestReason
}
