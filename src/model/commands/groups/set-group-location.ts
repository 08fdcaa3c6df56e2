import { must } from '../../base/refusal.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import type { CommandContext } from '../command-context.ts'
import { assertLocation, isAboard } from './group-checks.ts'

/** Puts a group at a place, or at none in particular: no time passes, and it leaves the road. */
export function setGroupLocation({ before, draft }: CommandContext, groupId: string, locationId: string | null): void {
  must(
    !isAboard(before, groupId),
    `${groupBadge(before, groupId).name} is aboard a ship: it moves with the ship's voyage. Land the group first.`,
  )
  assertLocation(before, locationId)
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
