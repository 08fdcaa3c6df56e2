/*
 * Makes random commands that split, edit, move and merge party groups, and that ask, vote and
 * decide about a character leaving for another map. Commands that change the layout carry a
 * fingerprint of the groups as they are now, and a move carries the group's present place.
 * Requests have to be open or pending before anybody can answer or withdraw them, so those makers
 * look up an id in the journal and leave it undefined when there is none. The maker of zone
 * requests stands in the list several times, between the votes and answers that depend on it.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { groupColours, mainGroupColour } from '../../records/party/party-group.ts'
import { findById } from '../../base/index-of-id.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { partyLayoutFingerprint } from '../../rules/party/group-members.ts'
import { activeGroups, currentGroupId, groupPlace, partyGroupIds } from '../../rules/party/party-groups.ts'
import { checkZoneTravel } from '../../rules/world/zone-travel.ts'
import type { Chance } from './chance.ts'
import { type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { ownPlaces } from './place-commands.ts'
import { someCharacters } from './some-characters.ts'

/** Whoever is nowhere in particular knows every place, and the party is nowhere while it is out on a map. */
const somePlace = (table: CampaignTable, chance: Chance) => {
  // Own places come first, then the current location, then the first one in the market. Null
  // remains only for a market without locations.
  const { currentLocationId, locations } = readMarket(table.journal.market)
  return chance.pick(ownPlaces(table))?.id ?? currentLocationId ?? locations[0]?.id ?? null
}

const freeColour = (table: CampaignTable, chance: Chance) => {
  // A colour counts as taken if the main group or any active group has it. When none is free, the
  // split goes out without a colour.
  const taken = new Set([mainGroupColour, ...activeGroups(table).map(({ colour }) => colour)])
  return chance.pick(groupColours.filter((colour) => !taken.has(colour)))
}

/**
 * Votes, answers and withdrawals all use this lookup, so they meet at the latest open request.
 */
const openZoneRequest = ({ journal }: CampaignTable) =>
  journal.world?.zoneRequests?.findLast(({ status }) => status === 'open')?.id

/** A character would like to go where the others aren't; mostly where it can ask for that. */
const someLeave = byPlayersAlone((table, chance) => {
  // Ana is tried two times in three, otherwise Ben. If the table lacks the chosen purse, a bare
  // record with Ana's id keeps the maker from failing.
  const purse = findById(table.purses, chance.below(3) ? 'ana' : 'ben') ?? { id: 'ana', name: 'Ana' }
  const maps = readWorld(table.journal.world).maps.filter(({ visible }) => visible)
  // The character is where its token lies. Only visible maps are searched, so one on a hidden map
  // starts from null.
  const from = maps.find(({ tokens = [] }) => tokens.some(({ entityId }) => entityId === purse.id))
  // What is kept are maps where going would split the party or join a group, and where the rule
  // neither allows it outright nor blocks it. Those are the moves that need asking for.
  const away = maps.filter((map) => {
    const check = checkZoneTravel(table, purse, map.id, from?.id)
    return (check.kind === 'split' || check.kind === 'join') && !check.rule.allow && check.rule.rule !== 'block'
  })
  // Four times in five the target is such a map. Otherwise, or when there is none, it is any
  // visible map, even the one that the character is on.
  const to = chance.pick(away.length > 0 && chance.below(5) ? away : maps)
  // The target's grid is sent as canonical text, which lets it be compared whatever the order of
  // its keys. The square is drawn from 12 by 12, without regard to the size of that grid.
  return {
    kind: 'zone-request',
    requestId: `leave-${chance.below(1_000_000)}`,
    purseId: purse.id,
    fromMapId: from?.id ?? null,
    toMapId: to?.id,
    grid: canonicalJson(to?.grid ?? null),
    at: { column: chance.below(12), row: chance.below(12) },
  }
})

const someVote = byPlayersAlone((table, chance) => ({
  kind: 'zone-vote',
  requestId: openZoneRequest(table),
  vote: chance.below(3) ? 'yes' : 'no',
}))

/**
 * Any of the four actions can fall on the open request, whatever the votes so far.
 */
const someAnswer: CommandMaker<'zone-request-resolve'> = (table, chance) => ({
  kind: 'zone-request-resolve',
  requestId: openZoneRequest(table),
  action: chance.pick(['approve', 'reject', 'decline', 'settle']),
})

/** The party splits, changes its groups and meets again. */
export const randomGroupCommands = [
  (table, chance) => ({
    kind: 'party-split',
    before: partyLayoutFingerprint(table),
    groups: [
      {
        id: `group-${chance.below(1_000_000)}`,
        name: `Scouts ${chance.below(9)}`,
        colour: freeColour(table, chance),
        locationId: somePlace(table, chance),
        memberIds: someCharacters(table.purses, 2, chance),
        hidden: chance.below(2) === 0,
      },
    ],
  }),
  (table, chance) => {
    const groupId = chance.pick(partyGroupIds(table)) ?? ''
    // The colour is read back from the group's badge, so that an edit changes only the name and
    // whether it is hidden.
    const { colour } = groupBadge(table, groupId)
    const hidden = chance.below(2) === 0
    const name = `Watch ${chance.below(9)}`
    return { kind: 'party-group-edit', before: partyLayoutFingerprint(table), groupId, name, colour, hidden }
  },
  (table, chance) => ({
    kind: 'party-group-assign',
    before: partyLayoutFingerprint(table),
    purseId: someCharacters(table.purses, 1, chance)[0],
    groupId: chance.pick(partyGroupIds(table)),
  }),
  (table, chance) => {
    // The first two groups are always in and each further one half of the time. With four groups,
    // a merge thus names two to four.
    const groupIds = partyGroupIds(table).filter((_, index) => index < 2 || chance.below(2))
    // They meet where one of the merging groups already is, never at a place from outside.
    const intoLocationId = groupPlace(table, chance.pick(groupIds)).locationId
    return { kind: 'party-merge', before: partyLayoutFingerprint(table), groupIds, intoLocationId }
  },
  (table, chance) => {
    const groupId = chance.pick(partyGroupIds(table))
    // The group's present location is sent as what was there before, next to the new one. A
    // position is put into canonical text, while a missing one is passed on as it is.
    const { locationId: before, position } = groupPlace(table, groupId)
    const beforePosition = position && canonicalJson(position)
    return { kind: 'party-location', groupId, before, beforePosition, locationId: somePlace(table, chance) }
  },
  (table, chance) => ({
    kind: 'party-group-request',
    requestId: `ask-${chance.below(1_000_000)}`,
    groupId: chance.below(5) ? currentGroupId(table, 'ana') : chance.pick(partyGroupIds(table)),
    purseId: 'ana',
    locationId: chance.pick(ownPlaces(table))?.id,
    message: chance.below(2) ? 'They wait for us there.' : undefined,
  }),
  ({ journal }, chance) => ({
    kind: 'party-group-request-withdraw',
    requestId: journal.world?.groupRequests?.find(({ status }) => status === 'pending' && chance.below(2) === 0)?.id,
  }),
  ({ journal }, chance) => ({
    kind: 'party-group-request-review',
    requestId: journal.world?.groupRequests?.findLast(({ status }) => status === 'pending')?.id,
    approve: chance.below(2) === 0,
    reason: { text: 'Not yet', showToPlayer: true },
  }),
  someLeave,
  someAnswer,
  someLeave,
  someVote,
  someLeave,
  someVote,
  someLeave,
  byPlayersAlone((table) => ({ kind: 'zone-request-withdraw', requestId: openZoneRequest(table) })),
  someLeave,
  someAnswer,
] as const satisfies readonly CommandMaker[]
