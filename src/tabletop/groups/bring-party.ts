/*
 * Makes the offer to bring the rest of the party after its tokens, and carries it out when
 * pressed. `elsewhere` reads the snapshot and works out which groups, tokens and players are still
 * in another place; `bringPartyAlong` turns that into words and a button, and `bring` asks
 * `elsewhere` again on the press. It runs the commands together, then gives an Undo and a next
 * step that leads players to the map.
 */
import { randomId } from '#contract/cryptography.ts'
import { reportFailure, runCommands, tellOutcome } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { wayToPlayers } from '#maps/share-with-players.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import { type PartyElsewhere, partyElsewhere } from '#model/rules/maps/party-elsewhere.ts'
import { playersFollow } from '#model/rules/maps/party-move.ts'
import { takeBackTokens } from '#model/rules/maps/token-placements.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { travellersName } from '#model/rules/party/group-members.ts'
import { groupMoveCommand } from '#model/rules/party/group-move-command.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { activateScene } from '#model/rules/visibility/toggle-commands.ts'

/**
 * After characters were set down on a map: the way to have the party and its players there, too, and no longer anywhere
 * else; nothing where they are already. Of a party that was moved, only the tokens may still be elsewhere. `shared`
 * follows once players see the map.
 */
export function bringPartyAlong(mapId: string, isMoved = false, shared?: () => Promise<unknown>) {
  const now = elsewhere(mapId, isMoved)
  if (!now || isDone(now)) return undefined
  // Used only when no group has to move; moving the party outranks both of these labels.
  const labelOfRest = arePlayersAway(now) ? 'Bring players here' : 'Remove old tokens'
  return {
    reason: reasonText(now),
    label: now.groupIds.length > 0 ? 'Move party here' : labelOfRest,
    onClick: () => void reportFailure(() => bring(mapId, isMoved, shared)),
  }
}

/**
 * `isPartyHere` is left out because `elsewhere` uses it up in deciding `scene`.
 */
interface Elsewhere extends Omit<PartyElsewhere, 'isPartyHere'> {
  table: CampaignTable
  map: MapRecord
  /** Another map, to which players are called: after a fight, the one on which it was. */
  scene?: MapRecord | undefined
}

/**
 * Players aren't called to a hidden map. `scene` stays set for it all the same, so that `bring`
 * can offer the call for after it is shared.
 */
const arePlayersAway = ({ map, scene }: Elsewhere) => scene !== undefined && map.visible
const isDone = (now: Elsewhere) => now.commands.length === 0 && !arePlayersAway(now)

function elsewhere(mapId: string, isMoved: boolean): Elsewhere | undefined {
  const { table } = getSnapshot()
  const world = readWorld(table?.journal.world)
  const map = table && findById(world.maps, mapId)
  if (!map) return undefined
  const { isPartyHere, groupIds, maps, commands } = partyElsewhere(table, map)
  const { activeMapId } = tabletopSessionOf(world)
  // Players count as left behind only if the party is on this map and another one is active. A map
  // with foes alone, or with one scout ahead, therefore calls nobody.
  const scene = isPartyHere && activeMapId !== mapId ? findById(world.maps, activeMapId ?? '') : undefined
  if (!isMoved) return { table, map, groupIds, maps, commands, scene }
  // What only the DM sees may be prepared for later.
  const seen = maps.filter(({ visible }) => visible)
  // Only commands that remove tokens from visible maps stay. If one removes them from Haven, which
  // players see, and from Crypt, which they don't, just the part for Haven is left; a command with
  // no removal left is dropped.
  const removals = commands.flatMap((command) => {
    if (command.kind !== 'map-tokens-place') return []
    const remove = (command.remove ?? []).filter(({ mapId }) => findById(seen, mapId))
    return remove.length > 0 ? { ...command, remove } : []
  })
  // Without groups and `scene`, `bring` neither moves anyone nor calls players.
  return { table, map, groupIds: [], maps: seen, commands: removals }
}

function reasonText(now: Elsewhere): string {
  const players = arePlayersAway(now) && `Players are still called to ${now.scene?.name}.`
  return [partyText(now), players].filter(Boolean).join(' ')
}

function partyText({ table, groupIds, maps }: Elsewhere): string {
  // Without a group to move, at most tokens are left behind. If there are none of these either,
  // the text is empty and `reasonText` filters it out.
  const [groupId, ...others] = groupIds
  if (groupId === undefined)
    return maps.length > 0 ? `Their old tokens still stand on ${joinNames(maps.map(({ name }) => name))}.` : ''
  const place = groupPlaceLabel(table, groupId)
  const { locationId, position } = groupPlace(table, groupId)
  // A place is named only for a single group with a location and no `position`. Two groups, or one
  // with a `position`, are said to be elsewhere.
  const isSomewhere = others.length === 0 && locationId !== null && !position
  const [verb, where] = [others.length > 0 ? 'are' : 'is', isSomewhere ? `in ${place}` : 'elsewhere']
  // Leaves out a map named like the place, or the text would say that the party is in Haven, with
  // tokens on Haven.
  const names = maps.map(({ name }) => name).filter((name) => name !== place)
  const tokens = names.length > 0 ? `, with tokens on ${joinNames(names)}` : ''
  return `${joinNames(groupIds.map((id) => groupBadge(table, id).name))} ${verb} still ${where}${tokens}.`
}

/** By now, somebody may have moved them. */
async function bring(mapId: string, isMoved: boolean, shared?: () => Promise<unknown>): Promise<void> {
  const now = elsewhere(mapId, isMoved)
  if (!now || isDone(now)) return
  const { table, map, groupIds, commands, scene } = now
  // Gives one command, or none without a `scene`. When the map is shared later, the newest table
  // goes in; should that be undefined, the default takes over.
  const call = (latest = table) => (scene ? [playersFollow(latest, scene, map, randomId)] : [])
  // Empty for a hidden map, whose call is handed to `next` below instead.
  const called = arePlayersAway(now) ? call() : []
  const outcome = await runCommands([...commands, ...called])
  const goBack = () => {
    // Undo takes the groups' old places from `table`, as it was before the press, but builds its
    // commands on the newest state.
    const after = getSnapshot().table ?? table
    const tokens = commands.filter((command) => command.kind === 'map-tokens-place')
    const groups = groupIds.map((id) => groupMoveCommand(after, id, groupPlace(table, id)))
    // `called` has one entry at most, so the earlier scene is made active again only if this press
    // called players away from it.
    const scenes = called.map(() => activateScene(after.journal, scene?.id ?? null, randomId()))
    return runCommands([...groups, ...takeBackTokens(tokens), ...scenes])
  }
  const doneForRest = called.length > 0 ? `Players are called to ${map.name} now` : 'Old tokens removed'
  tellOutcome(outcome, groupIds.length > 0 ? `${travellersName(table, groupIds)} moved to ${map.name}` : doneForRest, {
    undo: () => void reportFailure(goBack),
    next: wayToPlayers(map, shared ?? (scene && (() => runCommands(call(getSnapshot().table))))),
  })
}
