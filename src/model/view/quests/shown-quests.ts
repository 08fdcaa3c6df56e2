/*
 * Cuts the quests that the viewer was told of down to the details that the viewer may know.
 * `toldQuests` has already picked the quests and taken out hidden objectives; `questList` then
 * checks markers, areas, log lines, links, givers and rewards. The parts for links, rewards and
 * areas each give a function with the viewer's knowledge bound in, and its `undefined` or `false`
 * means that the detail is left out.
 */
import { findById } from '../../base/index-of-id.ts'
import type { Quest, QuestArea, QuestRenownReward, QuestRewardLink } from '../../records/quests/quest.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { playerSightTest } from '../../rules/maps/sight.ts'
import { controlsPartyCharacter } from '../../rules/party/companion-funds.ts'
import { pinFinder } from '../../rules/quests/quest-map.ts'
import { findQuestReceipts, receiptKey } from '../../rules/quests/quest-receipt.ts'
import { receiptLinkLabel } from '../../rules/quests/receipt-link-label.ts'
import { unknownFactions } from '../goods/factions.ts'
import { shownLine } from '../history/ledger.ts'
import { fellows } from '../people/purses.ts'
import { ownPurses, seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { toldQuests } from './told-quests.ts'
import { shownMaps } from '../world/connected-maps.ts'
import { metNpcIds } from '../world/people.ts'

const receipts = viewPart(
  (viewing) => {
    const { ledger, journal } = viewing.table
    return [toldQuests(viewing), ledger, journal.events, journal.reports]
  },
  (quests, ledger, events, reports) => {
    // The lookup runs on the table's ledger, not yet filtered by purse. Its result may hold lines
    // that the viewer must not read, and `shownLink` sorts those out.
    const links = quests.flatMap(({ rewardLinks }) => rewardLinks)
    return findQuestReceipts({ ledger, journal: { sessions: [], requests: [], events, reports } }, links)
  },
)

/** A receipt with what the viewer may know of it: the label tells what those got whose money is no secret. */
const shownLink = viewPart(
  (viewing) => [
    receipts(viewing),
    setting(viewing),
    seat(viewing),
    ownPurses(viewing),
    fellows(viewing),
    shownLine(viewing),
    viewing.options,
  ],
  (found, table, actor, own, party, shown, { tabletopProjected = false }) =>
    (link: QuestRewardLink): QuestRewardLink | undefined => {
      const { kind, id, at } = link
      const lines = found.get(receiptKey(link)) ?? []
      // A player's copy lacks others' lines. It has no time of linking either, and tells already what this seat may know.
      if (at === undefined && (tabletopProjected || lines.length === 0)) return link
      // Whoever travels with the party saw the treasure being divided.
      const isOpen = kind === 'loot-resolution' && controlsPartyCharacter(table, actor)
      // Of three lines, one for an own purse, one for a fellow's and one for a stranger's, the
      // first two stay. If `isOpen` holds, all three do.
      const open = lines.filter(({ purseId }) => isOpen || own.has(purseId) || party.has(purseId))
      // The link is built anew without `at`, and a missing `at` is what the check above goes by in
      // a copy for players. With no open line the link is dropped.
      return open.length > 0 ? { kind, id, label: receiptLinkLabel(kind, open.map(shown)) } : undefined
    },
)

/** The factions that players know. */
const knownFactions = viewPart(
  (viewing) => [viewing.table.journal.factions, unknownFactions(viewing)],
  (factions, unknown): ReadonlySet<string> =>
    new Set(factions?.flatMap(({ id, deleted }) => (deleted || unknown.has(id) ? [] : id))),
)

/** What the viewer's characters earn in renown. */
const shownReward = viewPart(
  (viewing) => [knownFactions(viewing), ownPurses(viewing), setting(viewing), seat(viewing)],
  (factions, own, table, actor) =>
    (reward: QuestRenownReward): QuestRenownReward | undefined => {
      const { factionId, target } = reward
      if (!factions.has(factionId)) return undefined
      if (target.kind === 'party') return controlsPartyCharacter(table, actor) ? reward : undefined
      // A reward for `ana` and `ben` names only `ana` to a viewer who owns just that purse, and is
      // left out for one who owns neither.
      const purseIds = target.purseIds.filter((purseId) => own.has(purseId))
      return purseIds.length > 0 ? { ...reward, target: { kind: 'characters', purseIds } } : undefined
    },
)

/** Whether the viewer sees a point of a map. What fog or the dark hides there, no quest may tell. */
const isSeen = viewPart(
  (viewing) => [readWorld(viewing.table.journal.world).maps, setting(viewing), seat(viewing), viewing.options],
  (maps, table, actor, { tabletopProjected = false }) =>
    ({ mapId, x, y }: QuestArea): boolean => {
      const map = findById(maps, mapId)
      // A map that isn't found counts as unseen. With `tabletopProjected` no sight test is made.
      return map !== undefined && (tabletopProjected || playerSightTest(table, map, actor)({ x, y }))
    },
)

const questList = viewPart(
  (viewing) => [
    toldQuests(viewing),
    shownMaps(viewing),
    isSeen(viewing),
    metNpcIds(viewing),
    knownFactions(viewing),
    shownLink(viewing),
    shownReward(viewing),
  ],
  (quests, maps, sees, met, factions, linkOf, rewardOf) => {
    const hasPin = pinFinder(maps)
    return quests.map((quest): Quest => {
      // The givers and the renown are taken out of `rest` so that only the conditions below can
      // bring them back; left in, they would reach every viewer of the quest.
      const { giverNpcId, giverFactionId, renownRewards = [], renownAppliedAt, ...rest } = quest
      const { objectives, renownSkipped = [] } = quest
      // Hidden objectives are gone from this list already, so an area or log line tied to one
      // counts as unknown. Without an objective id it counts as known.
      const isKnown = (objectiveId: string | undefined) => !objectiveId || findById(objectives, objectiveId)
      // `renownSkipped` holds places in the full list, so skipping and filtering share one pass.
      // With `[0]` the first reward falls out; filtering beforehand would shift the places and
      // skip the wrong one.
      const rewards = renownRewards.flatMap((reward, place) =>
        renownSkipped.includes(place) ? [] : (rewardOf(reward) ?? []),
      )
      // `rest` comes first because the filtered lists must replace its own. The time when renown
      // was applied is told only along with at least one reward, and the quest's own revision is
      // replaced by 0.
      return {
        ...rest,
        objectives: objectives.map(({ marker, ...objective }) => ({
          ...objective,
          ...(marker && hasPin(marker) && { marker }),
        })),
        markers: quest.markers.filter(hasPin),
        areas: quest.areas.filter((area) => findById(maps, area.mapId) && isKnown(area.objectiveId) && sees(area)),
        log: quest.log.filter(({ shared, objectiveId }) => shared && isKnown(objectiveId)),
        rewardLinks: quest.rewardLinks.flatMap((link) => linkOf(link) ?? []),
        ...(giverNpcId && met.has(giverNpcId) && { giverNpcId }),
        ...(giverFactionId && factions.has(giverFactionId) && { giverFactionId }),
        ...(rewards.length > 0 && { renownRewards: rewards, ...(renownAppliedAt && { renownAppliedAt }) }),
        revision: 0,
      }
    })
  },
)

/** What the viewer knows of the quests that the DM told of. */
export const shownQuests = viewPart(
  (viewing) => [questList(viewing)],
  (quests) => ({ quests }),
)
