/*
 * Gives the arrival dialog and the review card one shared account of an arrival: labels, terms to
 * read and the two commands that settle it. All of it is derived from the table and the journey on
 * each render, except the tick for showing the map, which is state of the calling component.
 * Moving in runs the group's move first and then, if ticked, a second command that shows the
 * destination's map; a failure of the second doesn't undo the first.
 */
import { useState } from 'react'
import { capitalized } from '#model/base/text.ts'
import { toast } from '#platform/toasts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { defaultMapForPlace } from '#model/rules/maps/place-maps.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupPlaceCommand } from '#model/rules/party/group-move-command.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { journeyGroupId, journeyPlaceName } from '#model/rules/travel/journeys.ts'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { saveJourney } from './journey-changes.ts'

interface ArrivalProps {
  table: CampaignTable
  journey: Journey
}

/** A journey is over: the DM lets the travellers in, or ends it where they stand. */
export function useArrival({ table, journey }: ArrivalProps) {
  const [showsMap, setShowsMap] = useState(false)
  const groupId = journeyGroupId(journey)
  // A group other than the main one is called by its own name even when the party doesn't count as
  // split.
  const isSplit = isPartySplit(table) || groupId !== mainGroupId
  // Within a sentence.
  const who = isSplit ? groupBadge(table, groupId).name.replace(/^The /, 'the ') : 'the party'
  const { destinationLocationId } = journey
  const destination = journeyPlaceName(table, destinationLocationId)
  // The check for a destination matters: without it, a journey that ends at no place would match
  // shops that have no place either.
  const shops = table.shops.filter(
    ({ closed, locationId }) => !closed && destinationLocationId && locationId === destinationLocationId,
  )
  const world = readWorld(table.journal.world)
  // Just the visible maps are candidates. Without a map the tick box isn't offered and moveIn ends
  // after its first command.
  const map = destinationLocationId
    ? defaultMapForPlace(
        world.maps.filter(({ visible }) => visible),
        destinationLocationId,
      )
    : undefined

  const moveIn = async (): Promise<CommandOutcome> => {
    // If this command is rejected, the error goes to the caller and the map is left alone.
    const outcome = await runCommand({
      ...groupPlaceCommand(table, groupId, destinationLocationId ?? null),
      journeyId: journey.id,
    })
    if (!map || !showsMap) return outcome
    // Keeps the rest of the session, but with a new activation id and no camera, so that no view
    // set for an earlier map is carried over.
    const session = { ...tabletopSessionOf(world), activeMapId: map.id, activationId: randomId(), camera: null }
    // The state before is the one this render read, with null where no session was stored yet.
    const show: DeviceCommand = { kind: 'tabletop-session', before: world.tabletop ?? null, session }
    // The journey is over, and this question gone with it: what fails now is told elsewhere.
    return runCommand(show).catch((fault: unknown) => {
      // The toast sets its own full stop after the reason, so one at the end of the text is cut
      // off.
      const reason = failureText(fault, 'try Activate for players').replace(/\.$/, '')
      toast.error(
        `${capitalized(who)} moved to ${destination}, but ${map.name} could not be shown to players: ${reason}.`,
      )
      return outcome
    })
  }
  return {
    /** With a place at its end; without one, the travellers can only stay where they are. */
    hasPlace: Boolean(destinationLocationId),
    moveLabel: isSplit ? `Move ${who} here` : 'Move party here',
    moveIn,
    // Changes nothing but the status; the unchanged journey goes along as the state before.
    stop: () => runCommand(saveJourney(journey, { ...journey, status: 'stopped' })),
    reached: `${capitalized(who)} has reached ${destination || 'the end of its route'}.`,
    terms: (
      <>
        <ul className="grid gap-1.5 pl-5 list-disc">
          {destination && (
            <li>
              {isSplit ? `${capitalized(who)}'s place` : 'Party location'} becomes <strong>{destination}</strong> (as
              “Move party here” does).
            </li>
          )}
          {shops.length > 0 && (
            <li>Shops there follow their schedules: {shops.map(({ name }) => name).join(', ')} open today.</li>
          )}
          {destinationLocationId && <li>The journey is marked complete in the journal.</li>}
          <li>No time passes and nothing is charged: that was settled in the approved downtime.</li>
        </ul>
        {!destinationLocationId && (
          <p>This journey ends at a point on the map, not a place. Stop the journey to keep the party there.</p>
        )}
        {map && (
          <CheckboxRow
            label={`Also show ${destination} to players`}
            hint="Runs Activate for players afterwards; the result reports each step."
            checked={showsMap}
            onChange={setShowsMap}
          />
        )}
      </>
    ),
  }
}
