/*
 * Puts the main party or a split-off group at a free position on a map, or takes it off again with
 * a null position. The terms make sure that neither its position nor its location has changed
 * since the sender looked. The run then refuses while downtime is pending, the group is aboard a
 * ship or a journey is under way, and leaves the change itself to `setGroupPosition`.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { partyPositionSchema } from '../../records/party/party-position.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { activeGroups, groupPlace } from '../../rules/party/party-groups.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { defineCommand } from '../define-command.ts'
import { isAboard } from '../groups/group-checks.ts'
import { setGroupPosition } from '../groups/set-group-location.ts'

/** The DM puts the party, or a group that split off, somewhere out on a map. */
export const partyMapPosition = defineCommand({
  kind: 'party-map-position',
  batchable: true,
  schema: z.object({
    before: partyPositionSchema.nullable(),
    beforeLocationId: id.nullable(),
    position: partyPositionSchema.nullable(),
    groupId: id.optional(),
  }),
  describe: () => 'Place the party on a map',
  terms(table, { before, beforeLocationId, groupId = mainGroupId }) {
    // A missing position becomes null here, since the sender says null for none and the two are
    // compared.
    const { locationId, position: place = null } = groupPlace(table, groupId)
    const name = findById(activeGroups(table), groupId)?.name ?? 'The party'
    return {
      [`${name} moved. Refresh before placing it.`]: [
        [place, locationId],
        [before, beforeLocationId],
      ],
    }
  },
  run(context, { position, groupId = mainGroupId }) {
    const { before } = context
    const isMain = groupId === mainGroupId
    // For the main party `group` stays undefined on purpose: the wording and the audience of the
    // event below depend on it.
    const group = isMain ? undefined : findById(activeGroups(before), groupId)
    must(isMain || group, 'This group no longer exists. Refresh before placing it.')
    const name = group?.name ?? 'The party'
    must(
      !hasPendingDowntime(before),
      `Approve or cancel pending downtime before moving ${isMain ? 'the party' : 'a group'}.`,
    )
    must(!isAboard(before, groupId), `${name} is aboard a ship. Land the group first.`)
    if (journeyUnderWay(before, groupId))
      refuse(`${name} is on a journey. Stop it on the road before moving ${isMain ? 'the party' : 'it'} freely.`)
    setGroupPosition(context, groupId, position)
    const told = position ? 'travel position updated' : 'free position cleared'
    const ofParty = position ? 'Party travel position updated' : 'Free party position cleared'
    // Where a hidden group is remains with the DM. The main party has no `group` here, so its
    // moves are told to the party.
    context.writeEvent({
      summary: group ? `${name}: ${told}` : ofParty,
      ...(group?.hidden ? { dmOnly: true } : { forParty: true }),
    })
  },
})
