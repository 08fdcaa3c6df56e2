import { findById } from '../../base/index-of-id.ts'
import { mergeChanges } from '../../base/merge-changes.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Quest, QuestBody, QuestMarker } from '../../records/quests/quest.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { mapPointOf } from './quest-map.ts'

/** What the DM wrote in a quest, to be edited. People, places and pins that are gone by now would keep it from being saved. */
export function questDraftFromQuest({ journal }: Pick<CampaignTable, 'journal'>, quest: Quest): QuestBody {
  const { npcs, maps } = readWorld(journal.world)
  const { locations } = readMarket(journal.market)
  const isPlace = (id: string | undefined) => id !== undefined && findById(locations, id) !== undefined
  const isPin = ({ mapId, markerId }: QuestMarker) => {
    const map = findById(maps, mapId)
    return map !== undefined && mapPointOf(map, markerId) !== undefined
  }
  const { title, main, summary, giverNpcId, rewardText, dmNotes } = quest
  return {
    title,
    ...(main && { main }),
    summary,
    ...(giverNpcId && findById(npcs, giverNpcId) && { giverNpcId }),
    locationIds: quest.locationIds.filter(isPlace),
    markers: quest.markers.filter(isPin),
    areas: quest.areas.filter(
      ({ mapId, objectiveId }) => findById(maps, mapId) && (!objectiveId || findById(quest.objectives, objectiveId)),
    ),
    objectives: quest.objectives.map(({ id, text, hidden, optional, locationId, marker }) => ({
      id,
      text,
      ...(hidden && { hidden }),
      ...(optional && { optional }),
      ...(isPlace(locationId) && { locationId }),
      ...(marker && isPin(marker) && { marker }),
    })),
    ...(rewardText && { rewardText }),
    ...(dmNotes && { dmNotes }),
  }
}

/** As it will be stored. */
export function tidyQuestBody(body: QuestBody): QuestBody {
  const objectives = body.objectives.map((objective) => ({ ...objective, text: objective.text.trim() }))
  return { ...body, title: body.title.trim(), objectives }
}

/**
 * What was edited here, written into what the quest became meanwhile (a three-way merge). Where both changed the same
 * field it gives nothing, unless it is told whose words count.
 */
export function mergedQuestBody(
  base: QuestBody,
  mine: QuestBody,
  theirs: QuestBody,
  prefer?: 'mine' | 'theirs',
): QuestBody | undefined {
  let isClear = true
  const merged = mergeChanges(base, mine, theirs, (own, other) => {
    if (!prefer) isClear = false
    return prefer === 'theirs' ? other : own
  })
  return isClear ? merged : undefined
}
