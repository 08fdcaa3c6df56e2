/*
 * Takes the ids of purses, people and locations that a command removed out of every quest: its
 * audience, its giver, its locations and objectives, and its renown rewards. The three sets come
 * from comparing the tables before and after, and if all are empty the same table comes back.
 * Optional references are deleted, while lists are filtered.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Quest } from '../../records/quests/quest.ts'
import { goneFrom } from '../../base/gone-from.ts'

/** Quests don't speak of people and places that this command took away: one that does could never be saved again. */
export function forgetInQuests(after: CampaignTable, { before }: CommandRun): CampaignTable {
  if (!after.journal.quests?.quests.length) return after
  const purses = goneFrom(before.purses, after.purses)
  const npcs = goneFrom(before.journal.world?.npcs, after.journal.world?.npcs)
  const places = goneFrom(before.journal.market?.locations, after.journal.market?.locations)
  if (purses.size + npcs.size + places.size === 0) return after
  const draft = createDraft(after) as TableDraft
  for (const quest of draft.journal.quests?.quests ?? []) {
    if (purses.size > 0) forgetCharacters(quest, purses)
    if (quest.giverNpcId && npcs.has(quest.giverNpcId)) delete quest.giverNpcId
    if (quest.locationIds.some((id) => places.has(id)))
      quest.locationIds = quest.locationIds.filter((id) => !places.has(id))
    for (const objective of quest.objectives)
      if (objective.locationId && places.has(objective.locationId)) delete objective.locationId
  }
  return finishDraft(draft) as CampaignTable
}

/** Who was told, and who would be rewarded. A reward that was paid stays as history. */
function forgetCharacters(quest: Quest, gone: ReadonlySet<string>): void {
  const { audience, renownRewards, renownAppliedAt } = quest
  if (audience.kind === 'characters' && audience.purseIds.some((id) => gone.has(id))) {
    const purseIds = audience.purseIds.filter((id) => !gone.has(id))
    // An audience of characters never ends up with an empty list: if a is gone, a and b become b
    // alone, but a alone becomes `none`.
    quest.audience = purseIds.length > 0 ? { kind: 'characters', purseIds } : { kind: 'none' }
  }
  if (!renownRewards || renownAppliedAt !== undefined) return
  // A reward for the party stands whoever is gone; one for characters needs at least one who is
  // left.
  const isReached = ({ target }: (typeof renownRewards)[number]) =>
    target.kind === 'party' || target.purseIds.some((id) => !gone.has(id))
  // Rewards that reach nobody go first, so the trimming below can't leave a target without purses.
  if (!renownRewards.every(isReached)) quest.renownRewards = renownRewards.filter(isReached)
  // Read from the quest again, because the line above may have given it a new list.
  for (const { target } of quest.renownRewards ?? [])
    if (target.kind === 'characters' && target.purseIds.some((id) => gone.has(id)))
      target.purseIds = target.purseIds.filter((id) => !gone.has(id))
  // With no reward left the field itself goes, not just its entries.
  if (quest.renownRewards?.length === 0) delete quest.renownRewards
}
