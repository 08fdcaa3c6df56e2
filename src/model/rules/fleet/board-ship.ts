import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { AboardEntry, BoardingRequest } from '../../records/fleet/boarding.ts'
import { emptyFleet, type FleetState, readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { mainGroupId, type PartyGroup } from '../../records/party/party-group.ts'
import { isLocationWithin } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { characterPlacement } from '../party/character-placement.ts'
import { groupMembers, groupShipId, isLedWithout } from '../party/group-members.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'
import { activeGroupId, activeGroups, groupIsWithin, groupPlace, partyGroupIds } from '../party/party-groups.ts'
import { storePlacement } from '../party/store-placement.ts'
import { journeyGroupId, journeysOf, journeyUnderWay } from '../travel/journeys.ts'
import type { FleetWork } from './move-ship.ts'
import { shipHolding } from './ship-records.ts'
import { isAtShip } from './ship-presence.ts'

type BoardingWork = Pick<FleetWork, 'table' | 'draft'>
type Action = BoardingRequest['action']

/** One character goes aboard, and leaves the party for that long, or comes ashore and back to it. */
export function boardCharacter(work: BoardingWork, vessel: Vessel, purseId: string, action: Action): void {
  const { table } = work
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character' || isExchangeTreasury(table, purseId)) return refuse('Choose an existing character.')
  const { shipId, groupId, ...placement } = characterPlacement(table, purse)
  must(!placement.downtime, "Cancel this character's downtime before boarding or leaving.")
  must(
    !placement.inParty || shipId === undefined,
    `${purse.name} is aboard with their group. Land the whole group, or move them to another group first.`,
  )
  const { ship, locationId } = moored(table, vessel)
  const fleet = draftFleet(work)
  if (action === 'board') {
    must(shipId === undefined, 'Disembark from the current ship first.')
    must(isAtShip(table, ship, purseId), 'The character must be at the ship to board.')
    must(countAboard(table, vessel) < vessel.stats.passengers, 'The ship has no passenger capacity.')
    storePlacement(work, { ...placement, inParty: false, locationId })
    fleet.aboard.push({
      purseId,
      propertyId: ship.id,
      returnInParty: placement.inParty,
      ...(placement.inParty && groupId !== undefined && { returnGroupId: groupId }),
    })
    return approveDone(fleet)
  }
  const entry = readFleet(table.journal.fleet).aboard.find((one) => one.purseId === purseId)
  if (entry?.propertyId !== ship.id) return refuse('This character is not aboard this ship.')
  const group = landingGroup(table, entry, locationId)
  if (group !== undefined && !groupIsWithin(table, group, locationId)) moveGroup(work, group, locationId)
  storePlacement(work, { ...placement, inParty: group !== undefined, locationId, groupId: group })
  leaveShip(work, purseId)
}

/** The group that stands ashore just there. */
export function groupThere(table: CampaignTable, locationId: string): string | undefined {
  return partyGroupIds(table).find(
    (groupId) => groupPlace(table, groupId).locationId === locationId && isAshore(table, groupId),
  )
}

/**
 * The group that somebody joins who comes back to the party at a place. A main group that is all aboard ships follows them
 * there: where it boarded, nobody is.
 */
export function groupToJoin(work: BoardingWork, purseId: string, locationId: string): string | undefined {
  const { table } = work
  const there = groupThere(table, locationId)
  const isAboard = readFleet(table.journal.fleet).aboard.some(
    (entry) => entry.returnInParty && activeGroupId(table, entry.returnGroupId) === mainGroupId,
  )
  const follows = isAboard && there === undefined && mayFollow(table, mainGroupId, purseId)
  if (follows && !groupIsWithin(table, mainGroupId, locationId)) moveGroup(work, mainGroupId, locationId)
  return there
}

/** Whether a group goes wherever somebody is: others neither lead it nor travel with it. */
const mayFollow = (table: CampaignTable, groupId: string, purseId: string) =>
  !isLedWithout(table, groupId, purseId) && !journeyUnderWay(table, groupId)

const isAshore = (table: CampaignTable, groupId: string) => groupShipId(table, groupId) === undefined

/**
 * Whom somebody joins who comes ashore: their own group where it stands there or in a part of that town, such as the quay
 * from which they boarded, else another one there, or the own one if everybody left it, which follows.
 */
export function landingGroup(
  table: CampaignTable,
  { purseId, returnInParty, returnGroupId }: AboardEntry,
  locationId: string,
): string | undefined {
  if (!returnInParty) return undefined
  const own = activeGroupId(table, returnGroupId)
  if (isAshore(table, own) && groupIsWithin(table, own, locationId)) return own
  return groupThere(table, locationId) ?? (mayFollow(table, own, purseId) ? own : undefined)
}

function moveGroup({ draft: { journal } }: BoardingWork, groupId: string, locationId: string): void {
  const group = journal.world?.groups?.find(({ id }) => id === groupId)
  if (group) {
    group.locationId = locationId
    delete group.position
  } else {
    if (journal.market) journal.market.currentLocationId = locationId
    delete journal.world?.partyPosition
  }
}

/** Whoever the DM puts somewhere else is aboard no longer. */
export function leaveShip({ table, draft }: BoardingWork, purseId: string): void {
  const { fleet } = draft.journal
  if (!fleet || !readFleet(table.journal.fleet).aboard.some((entry) => entry.purseId === purseId)) return
  fleet.aboard = fleet.aboard.filter((entry) => entry.purseId !== purseId)
  approveDone(fleet)
}

/** Whoever is where they asked to go needs no answer any more: it would refuse, and they could ask for nothing else. */
function approveDone({ boarding, aboard }: FleetState): void {
  for (const request of boarding) {
    const isAboard = aboard.some((one) => one.purseId === request.purseId && one.propertyId === request.propertyId)
    if (request.status === 'pending' && isAboard === (request.action === 'board')) request.status = 'approved'
  }
}

/** A whole group goes aboard or ashore, and stays a group of the party. Says what happened. */
export function boardGroup(work: BoardingWork, vessel: Vessel, groupId: string, action: Action): string {
  const { table, draft } = work
  const group =
    findById(activeGroups(table), groupId) ?? refuse('Choose a group other than the main group (split it off first).')
  const { ship, locationId } = moored(table, vessel)
  const members = groupMembers(table, groupId)
  const fleet = draftFleet(work)
  if (action === 'board') {
    assertMayBoard(table, vessel, group, locationId)
    for (const purse of members) {
      const placement = characterPlacement(table, purse)
      must(placement.shipId === undefined, `${purse.name} is already aboard a ship.`)
      must(!placement.downtime, `${purse.name} is on downtime.`)
      storePlacement(work, { ...placement, locationId })
      fleet.aboard.push({ purseId: purse.id, propertyId: ship.id, returnInParty: true, returnGroupId: groupId })
    }
  } else {
    must(groupShipId(table, groupId) === ship.id, `${group.name} isn't aboard ${ship.name}.`)
    const landed = new Set(members.map(({ id }) => id))
    fleet.aboard = fleet.aboard.filter(({ purseId }) => !landed.has(purseId))
  }
  approveDone(fleet)
  const moved = draft.journal.world?.groups?.find(({ id }) => id === groupId)
  if (moved) {
    moved.locationId = locationId
    delete moved.position
  }
  return action === 'board'
    ? `${group.name} boarded ${ship.name} as a group and stays in the party.`
    : `${group.name} landed from ${ship.name}.`
}

function assertMayBoard(table: CampaignTable, vessel: Vessel, group: PartyGroup, shipLocationId: string): void {
  const { id, name, position, locationId } = group
  must(groupShipId(table, id) === undefined, `${name} is already aboard a ship.`)
  must(
    !position && isLocationWithin(readMarket(table.journal.market), locationId, shipLocationId),
    `${name} must be at the ship to board.`,
  )
  const isBound = journeysOf(table).some(
    (journey) => journeyGroupId(journey) === id && ['planned', 'active', 'arrived'].includes(journey.status),
  )
  must(!isBound, `${name} has a journey planned or under way. Finish or stop it first.`)
  must(
    countAboard(table, vessel) + groupMembers(table, id).length <= vessel.stats.passengers,
    "The ship hasn't enough passenger capacity for the whole group.",
  )
}

/** The ship and its port: nobody comes aboard or leaves at sea. */
function moored(table: CampaignTable, { mode, propertyId }: Vessel) {
  must(mode !== 'sailing', 'A sailing ship must arrive or be teleported before boarding or disembarking.')
  const ship = shipHolding(table, propertyId)
  return { ship, locationId: ship.locationId ?? refuse('The ship needs a known location.') }
}

function countAboard(table: CampaignTable, { propertyId }: Vessel): number {
  return readFleet(table.journal.fleet).aboard.filter((entry) => entry.propertyId === propertyId).length
}

function draftFleet({ draft }: BoardingWork): FleetState {
  return (draft.journal.fleet ??= emptyFleet())
}
