import { must } from '../../base/refusal.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import type { PartyPosition } from '../../records/party/party-position.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import type { CommandContext } from '../command-context.ts'
import { withdrawJourneyTo } from '../travel/end-journeys.ts'
import { draftWorld } from './draft-group.ts'
import { assertLocation, isAboard } from './group-checks.ts'

/** Puts a group at a place, or at none in particular: no time passes, and it leaves the road. */
export function setGroupLocation(context: CommandContext, groupId: string, locationId: string | null): void {
  const { before, draft } = context
  must(
    !isAboard(before, groupId),
    `${groupBadge(before, groupId).name} is aboard a ship: it moves with the ship's voyage. Land the group first.`,
  )
  assertLocation(before, locationId)
  withdrawJourneyTo(context, groupId, locationId)
  const { journal } = draft
  if (groupId === mainGroupId) {
    if (journal.world) delete journal.world.partyPosition
    journal.market ??= emptyMarket()
    journal.market.currentLocationId = locationId
    return
  }
  const group = journal.world?.groups?.find(({ id }) => id === groupId)
  if (!group) return
  group.locationId = locationId
  delete group.position
}

/** Puts a group somewhere out on a map, where it is at no place; null takes it off the map. */
export function setGroupPosition(context: CommandContext, groupId: string, position: PartyPosition | null): void {
  const world = draftWorld(context)
  const { market } = context.draft.journal
  const group = world.groups?.find(({ id }) => id === groupId)
  if (group) {
    if (position) Object.assign(group, { position, locationId: null })
    else delete group.position
  } else if (position) {
    world.partyPosition = position
    if (market) market.currentLocationId = null
  } else {
    delete world.partyPosition
  }
}
