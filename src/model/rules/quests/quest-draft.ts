import { findById } from '../../base/index-of-id.ts'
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
