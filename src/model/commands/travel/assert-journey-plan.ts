/*
 * Weighs a proposed journey against the table as it stood before the command and refuses at the
 * first rule it breaks. The checks run from map and route to places, pace, forced march, payer and
 * mounts, so a plan that breaks several rules is told just the earliest. A preview ends before the
 * payer check.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Journey } from '../../records/party/journey.ts'
import { travelSettings } from '../../records/party/travel-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { measureJourneyRoute } from '../../rules/maps/measure.ts'
import { mapOpenToActor } from '../../rules/maps/movement.ts'
import { placeAnchors } from '../../rules/places/location-anchor.ts'
import type { CommandContext } from '../command-context.ts'

/** Refuses a plan that nobody could travel by: its way, its pace and who pays for it. */
export function assertJourneyPlan({ before, actor, options }: CommandContext, journey: Journey): void {
  const { mapId = '', originLocationId, destinationLocationId, pace, forcedMarchHours, costs } = journey
  const { maps, travel } = readWorld(before.journal.world)
  const map = findById(maps, mapId)
  if (!map || !mapOpenToActor(before, map, actor)) return refuse('Choose a map you can open for this journey.')
  // The measurement is dropped; the call counts for the refusals it can throw.
  measureJourneyRoute(map, journey)
  const isAnchored = (locationId: string | null | undefined) =>
    !locationId || placeAnchors(map).some((anchor) => anchor.locationId === locationId)
  must(isAnchored(destinationLocationId), 'The destination must be anchored on this map, or a free point.')
  must(isAnchored(originLocationId), 'The starting place must be anchored on this map.')

  const { paces, forcedMarch } = travelSettings(travel)
  // A custom pace skips the comparison with the settings. A preset must still equal them: normal
  // at 24 is refused once normal is 20.
  if (pace.preset === 'custom') must(actor.role === 'dm', 'Only the DM can set a custom pace.')
  else
    must(
      pace.milesPerDay === paces[pace.preset],
      "The pace no longer matches the campaign's travel settings. Choose it again.",
    )
  // With forced march off the limit is 0, so 0 hours pass and 1 is refused.
  must(
    forcedMarchHours <= (forcedMarch.allowed ? forcedMarch.maxExtraHours : 0),
    'Forced march is not allowed for that many hours.',
  )
  // A player's copy lacks the purses and animals of others.
  if (options.preview) return
  must(
    !(costs.rations || costs.mounts) || findById(before.purses, costs.payerId ?? ''),
    "Choose who pays for the journey's costs.",
  )
  // A holding at quantity 0 counts as gone; an empty list passes.
  must(
    costs.mountHoldingIds.every((id) => (findById(before.holdings, id)?.quantity ?? 0) > 0),
    'A chosen mount is no longer held.',
  )
}
