import type { Quest } from '../../records/quests/quest.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { canSeeQuest } from '../../rules/quests/quest-knowers.ts'
import { seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/**
 * The quests that the viewer was told of, without the people and objectives that stay hidden. Their places are told whoever
 * is there: one that went missing would tell where a hidden group has come to.
 */
export const toldQuests = viewPart(
  (viewing) => [viewing.table.journal.quests, setting(viewing), seat(viewing)],
  (section, table, actor) => {
    const visible = new Set(table.purses.filter((purse) => isCharacterVisible(table, purse)).map(({ id }) => id))
    const shownAudience = (audience: Quest['audience']): Quest['audience'] =>
      audience.kind === 'characters'
        ? { kind: 'characters', purseIds: audience.purseIds.filter((purseId) => visible.has(purseId)) }
        : audience
    const told = section?.quests.filter((quest) => canSeeQuest(table, quest, actor)) ?? []
    return told.map((quest): Quest => ({
      ...quest,
      audience: shownAudience(quest.audience),
      objectives: quest.objectives.filter((objective) => !objective.hidden),
    }))
  },
)

export const toldQuestIds = viewPart(
  (viewing) => [toldQuests(viewing)],
  (quests): ReadonlySet<string> => new Set(quests.map(({ id }) => id)),
)

/** Where the viewer's quests lead. */
export const questPlaces = viewPart(
  (viewing) => [toldQuests(viewing)],
  (quests) =>
    quests.flatMap((quest) => [
      ...quest.locationIds,
      ...quest.objectives.flatMap(({ locationId }) => locationId ?? []),
    ]),
)

/** Those who were told of the same quests one by one. */
export const questCompanions = viewPart(
  (viewing) => [toldQuests(viewing)],
  (quests) => quests.flatMap(({ audience }) => (audience.kind === 'characters' ? audience.purseIds : [])),
)
