/*
 * Offers a button for each party group that isn't at the given place, carrying the command that
 * moves it there. With everybody there already, nothing is drawn.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { groupMoveCommand } from '#model/rules/party/group-move-command.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupPlace, isPartySplit, partyGroupIds } from '#model/rules/party/party-groups.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'

/** Whether a group stands at this very place. */
export function isGroupAt(table: CampaignTable, groupId: string, placeId: string): boolean {
  // A group with a position of its own is not at the place, even if its location still names it.
  const { position, locationId } = groupPlace(table, groupId)
  return !position && locationId === placeId
}

/** The DM's ways to bring those to a place who aren't there. */
export function MoveHereButtons({ table, locationId }: { table: CampaignTable; locationId: string }) {
  // An undivided party gets “Move party here”; a divided one gets the name of each group on its
  // button.
  const isSplit = isPartySplit(table)
  return partyGroupIds(table)
    .filter((groupId) => !isGroupAt(table, groupId, locationId))
    .map((groupId) => {
      return (
        <WorldActionButton key={groupId} input={groupMoveCommand(table, groupId, { locationId })}>
          {`Move ${isSplit ? groupBadge(table, groupId).name : 'party'} here`}
        </WorldActionButton>
      )
    })
}
