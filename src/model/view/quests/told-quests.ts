import { readMarket } from '../../records/places/market-state.ts'
import type { Quest } from '../../records/quests/quest.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { activeGroups, groupPlace } from '../../rules/party/party-groups.ts'
import { canSeeQuest } from '../../rules/quests/quest-knowers.ts'
import { ownStandpoints, seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** The places of groups that keep their ways to themselves, unless the viewer is there too. */
const hiddenPlaces = viewPart(
  (viewing) => [setting(viewing), ownStandpoints(viewing)],
  (table, own): ReadonlySet<string> => {
    const { currentLocationId } = readMarket(table.journal.market)
    const known = new Set([currentLocationId, ...own.map((groupId) => groupPlace(table, groupId).locationId)])
    const elsewhere = activeGroups(table).filter(({ id, hidden }) => hidden && !own.includes(id))
    return new Set(elsewhere.flatMap(({ locationId }) => (locationId && !known.has(locationId) ? locationId : [])))
  },
)

/** The quests that the viewer was told of, without the people, objectives and places that stay hidden. */
export const toldQuests = viewPart(
  (viewing) => [viewing.table.journal.quests, setting(viewing), seat(viewing), hiddenPlaces(viewing)],
  (section, table, actor, hidden) => {
    const isKnown = (locationId: string | undefined) => locationId !== undefined && !hidden.has(locationId)
    const visible = new Set(table.purses.filter((purse) => isCharacterVisible(table, purse)).map(({ id }) => id))
    const shownAudience = (audience: Quest['audience']): Quest['audience'] =>
      audience.kind === 'characters'
        ? { kind: 'characters', purseIds: audience.purseIds.filter((purseId) => visible.has(purseId)) }
        : audience
    const told = section?.quests.filter((quest) => canSeeQuest(table, quest, actor)) ?? []
    return told.map((quest): Quest => ({
      ...quest,
      audience: shownAudience(quest.audience),
      locationIds: quest.locationIds.filter(isKnown),
      objectives: quest.objectives
        .filter((objective) => !objective.hidden)
        .map(({ locationId, ...objective }) => ({ ...objective, ...(isKnown(locationId) && { locationId }) })),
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
