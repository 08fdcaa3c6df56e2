import { emptyCoins } from '../../base/money/coins.ts'
import { remembered } from '../../base/remembered.ts'
import type { Purse } from '../../records/characters/purse.ts'
import {
  isCharacterVisible,
  isInParty,
  isNpcCharacter,
  isPlayerCharacter,
} from '../../rules/party/character-placement.ts'
import { canSeeCompanionFunds, controlsPartyCharacter } from '../../rules/party/companion-funds.ts'
import { areTogether } from '../../rules/party/group-members.ts'
import { partyFunds } from '../../rules/party/party-funds.ts'
import { isPartySplit, standpointOf } from '../../rules/party/party-groups.ts'
import { hiddenName } from '../../rules/party/public-name.ts'
import { isPartyMember } from '../../rules/services/presence.ts'
import { openPropertyOwners } from '../estates/open-properties.ts'
import { workingPurses } from '../estates/operations.ts'
import { shownExchanges } from '../goods/exchanges.ts'
import { ownFunds, shownHoldings } from '../goods/holdings.ts'
import { questCompanions } from '../quests/told-quests.ts'
import { ownPurses, ownStandpoints, seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { metNpcIds, shownBarter, shownConversations, shownTrades } from '../world/people.ts'
import { openSheets } from './open-sheets.ts'

/** The purses that players know of at all. */
export const visiblePurses = viewPart(
  (viewing) => [setting(viewing)],
  (table): ReadonlySet<string> =>
    new Set(table.purses.filter((purse) => isCharacterVisible(table, purse)).map(({ id }) => id)),
)

/** The party's companions whose money the viewer may count. */
export const companions = viewPart(
  (viewing) => [setting(viewing), seat(viewing)],
  (table, actor): ReadonlySet<string> =>
    new Set(table.purses.filter((purse) => canSeeCompanionFunds(table, purse, actor)).map(({ id }) => id)),
)

const playerCharacters = viewPart(
  (viewing) => [setting(viewing), visiblePurses(viewing), viewing.options],
  ({ purses }, visible, { directory }) =>
    directory
      ? purses.filter(({ id, kind, control }) => visible.has(id) && kind === 'character' && control !== 'npc')
      : undefined,
)

/** The party's characters by name, and others who are with the viewer, where the view is asked for them. */
export const partyCharacters = viewPart(
  (viewing) => [setting(viewing), playerCharacters(viewing), ownStandpoints(viewing)],
  (table, characters, own) => {
    const isNear = (standpoint = '') => own.some((mine) => areTogether(table, mine, standpoint))
    return characters
      ?.filter((purse) => isInParty(table, purse) || isNear(standpointOf(table, purse.id)))
      .map(({ id, name }) => ({ id, name }))
  },
)

/** The party's funds and the characters that players play, without whoever doesn't belong to it. */
export const partySide = viewPart(
  (viewing) => [setting(viewing), visiblePurses(viewing)],
  (table, visible) => {
    const characters = table.purses.filter((purse) => !purse.nonParty && isPlayerCharacter(table, purse))
    return [...partyFunds(table), ...characters].filter(({ id }) => visible.has(id))
  },
)

/** Those of them whose money the viewer may follow: whoever travels with the party counts all of its money. */
export const fellows = viewPart(
  (viewing) => [setting(viewing), seat(viewing), partySide(viewing)],
  (table, actor, party): ReadonlySet<string> =>
    new Set(
      controlsPartyCharacter(table, actor) ? party.filter((purse) => isInParty(table, purse)).map(({ id }) => id) : [],
    ),
)

/** The DM's characters in the groups of a divided party: everybody who is seen there has a name. */
const groupCompanions = viewPart(
  (viewing) => [setting(viewing), visiblePurses(viewing)],
  (table, visible) =>
    isPartySplit(table)
      ? table.purses.filter((purse) => visible.has(purse.id) && isNpcCharacter(table, purse) && isInParty(table, purse))
      : [],
)

/** The purses that anything in the view names. */
export const shownPurseIds = viewPart(
  (viewing) => [
    ownPurses(viewing),
    ownFunds(viewing),
    companions(viewing),
    groupCompanions(viewing),
    openSheets(viewing),
    playerCharacters(viewing),
    metNpcIds(viewing),
    shownExchanges(viewing),
    shownConversations(viewing),
    shownTrades(viewing),
    shownBarter(viewing),
    openPropertyOwners(viewing),
    workingPurses(viewing),
    shownHoldings(viewing),
    questCompanions(viewing),
  ],
  (
    own,
    funds,
    known,
    travelling,
    sheets,
    characters,
    npcs,
    exchanges,
    conversations,
    trades,
    barter,
    owners,
    workers,
    holdings,
    told,
  ) =>
    new Set([
      ...own,
      ...funds,
      ...known,
      ...travelling.map(({ id }) => id),
      ...sheets,
      ...(characters ?? []).map(({ id }) => id),
      ...npcs,
      ...exchanges.map(({ purseId }) => purseId),
      ...conversations.flatMap(({ npcId, purseId }) => [npcId, purseId]),
      ...trades.flatMap(({ left, right }) => [left.purseId, right.purseId]),
      ...(barter?.attempts ?? []).map(({ npcId }) => npcId),
      ...owners,
      ...workers,
      ...holdings.map(({ purseId }) => purseId),
      ...told,
    ]),
)

/** The sheet from before the DM opened editing is for the edit report only. */
export const withoutEditBaseline = remembered((purse: Purse): Purse => {
  if (!purse.editBaseline) return purse
  const { editBaseline: _, ...rest } = purse
  return rest
})

const shownPurse = viewPart(
  (viewing) => [ownPurses(viewing), visiblePurses(viewing), openSheets(viewing), companions(viewing)],
  (own, visible, sheets, known) =>
    remembered((purse: Purse): Purse => {
      const { id, name, kind, coins, nonParty, control, sheet, portrait, sheetRevision, attunementLimit } = purse
      if (own.has(id) && sheets.has(id)) return purse
      return {
        id,
        name: visible.has(id) ? name : hiddenName,
        kind,
        coins: own.has(id) || known.has(id) ? coins : emptyCoins(),
        ...(nonParty && { nonParty }),
        ...(control && { control }),
        ...((sheet ?? purse.hasSheet) &&
          isPartyMember(purse) &&
          visible.has(id) &&
          !sheets.has(id) && { hasSheet: true }),
        ...(sheets.has(id) && {
          ...(sheet && { sheet }),
          ...(portrait && { portrait }),
          ...(sheetRevision !== undefined && { sheetRevision }),
          ...(attunementLimit !== undefined && { attunementLimit }),
        }),
      }
    }),
)

/** The viewer's own purses whole; of others their names, and of their characters what may be read. */
export const shownPurses = viewPart(
  (viewing) => [viewing.table.purses, shownPurseIds(viewing), shownPurse(viewing)],
  (purses, shownIds, shown) => purses.filter(({ id }) => shownIds.has(id)).map(shown),
)
