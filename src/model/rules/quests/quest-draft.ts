import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Quest, QuestBody } from '../../records/quests/quest.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isQuestShared } from './quest-lists.ts'
import { pinFinder } from './quest-map.ts'

/** What the DM wrote in a quest, to be edited. People, places and pins that are gone by now would keep it from being saved. */
export function questDraftFromQuest({ journal }: Pick<CampaignTable, 'journal'>, quest: Quest): QuestBody {
  const { npcs, maps } = readWorld(journal.world)
  const { locations } = readMarket(journal.market)
  const isPlace = (id: string | undefined) => id !== undefined && findById(locations, id) !== undefined
  const isPin = pinFinder(maps)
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

/** As it will be stored: objectives without words are left out, but those that players know keep the ones they had. */
export function tidyQuestBody(body: QuestBody, quest?: Quest): QuestBody {
  const known = quest && isQuestShared(quest) ? quest.objectives.filter(({ hidden }) => !hidden) : []
  const objectives = body.objectives.flatMap((objective) => {
    const text = objective.text.trim() || findById(known, objective.id)?.text
    return text ? { ...objective, text } : []
  })
  const areas = body.areas.filter(({ objectiveId }) => !objectiveId || findById(objectives, objectiveId))
  return { ...body, title: body.title.trim(), areas, objectives }
}
