/*
 * Shows journeys in three places: lines in the picture, handles above it and panels at the side.
 * All three read the same `travel`, whose planner, while open, takes the place of the journey's
 * own trail and chip. The panels also depend on `panels.open`, and the DM and the players get
 * different ones for the same journey.
 */
import { Suspense, useState } from 'react'
import { travelSettings } from '#model/records/party/travel-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { Seat } from '#storage/device/seat.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { SidePanel } from '../frame/side-panel.tsx'
import type { Panels } from './use-panels.ts'
import type { Travel } from './use-travel.ts'
import type { MapViewportProps } from './viewport-props.ts'

const JourneyChip = lazyPart(async () => (await import('../travel/journey-on-map.tsx')).JourneyChip, Nothing)
const JourneyTrail = lazyPart(async () => (await import('../travel/journey-on-map.tsx')).JourneyTrail, Nothing)
/**
 * The parts that are loaded without a second argument are rendered beneath the `Suspense` in
 * `TravelPanels`. The chip, the lines and the handles stand outside it and are given `Nothing`.
 */
const JourneyUnderWayPanel = lazyPart(async () => (await import('../travel/journey-cards.tsx')).JourneyUnderWayPanel)
const TravellingCard = lazyPart(async () => (await import('../travel/journey-cards.tsx')).TravellingCard)
const JourneyArrivalDialog = lazyPart(async () => (await import('../travel/arrival-dialog.tsx')).JourneyArrivalDialog)
const JourneyProposalForm = lazyPart(
  async () => (await import('../travel/journey-proposal-form.tsx')).JourneyProposalForm,
  '',
)
const JourneyRequests = lazyPart(async () => (await import('../travel/journey-requests.tsx')).JourneyRequests)
const JourneyReviewPanel = lazyPart(async () => (await import('../travel/journey-review-panel.tsx')).JourneyReviewPanel)
const RouteHandles = lazyPart(async () => (await import('../travel/route-on-map.tsx')).RouteHandles, Nothing)
const RouteLine = lazyPart(async () => (await import('../travel/route-on-map.tsx')).RouteLine, Nothing)
const RoutePanel = lazyPart(async () => (await import('../travel/route-panel.tsx')).RoutePanel)

interface TravelPartsProps {
  props: MapViewportProps
  seat: Seat
  travel: Travel
  panels: Panels
  /** Nothing else lies open at the right. */
  isClear: boolean
}

/** The lines of ways, for the `PictureLayer`. */
export function TravelLines({
  props,
  travel,
  camera,
}: Pick<TravelPartsProps, 'props' | 'travel'> & { camera: MapCameraControl }) {
  const { map, table } = props
  const { planner, drawn } = travel
  // The planner wins over a drawn journey, so the two lines never lie over each other. With
  // neither, nothing is rendered.
  return planner.isOpen ? (
    <RouteLine planner={planner} camera={camera} />
  ) : (
    drawn && <JourneyTrail table={table} journey={drawn} map={map} camera={camera} />
  )
}

/** What the way that is drawn is taken hold of by, for the `StandingLayer`. */
export function TravelHandles({
  props,
  travel,
  camera,
}: Pick<TravelPartsProps, 'props' | 'travel'> & { camera: MapCameraControl }) {
  const { planner } = travel
  const { map, table } = props
  // Only a way that is still being planned has handles; the trail of a journey can't be pulled.
  return planner.isOpen && <RouteHandles {...{ planner, camera, map, table }} />
}

/** The panels and questions of journeys. */
export function TravelPanels({ props, seat, travel, panels, isClear }: TravelPartsProps) {
  const { map, table } = props
  const { planner, journey, reviewId, openReview } = travel
  // The id of the journey whose arrival the DM has put off. It is kept in this component alone, so
  // the question comes again after a remount, and another journey's arrival is asked about
  // regardless.
  const [postponed, postpone] = useState('')
  const isDm = seat.role === 'dm'
  // An arrived journey still counts as on the way, so its chip and panel remain until it changes.
  // Take a DM's journey 'j1' with the status 'arrived': the dialog opens, 'not yet' stores 'j1'
  // and hides it, and `askArrival` in the journey's panel clears the id, which brings the dialog
  // back. The check for undefined also lets TypeScript treat `journey` as present wherever
  // `isOnTheWay` holds.
  const isOnTheWay = journey !== undefined && journey.status !== 'planned'
  // The chip is the way into the journey's panel, so it gives way while that panel or the planner
  // is open. The arrival dialog asks neither for `isClear` nor for `panels.open`: it can come up
  // over any panel.
  return (
    <>
      {isOnTheWay && panels.open !== 'journey' && !planner.isOpen && (
        <JourneyChip table={table} journey={journey} isDm={isDm} onOpen={() => panels.show('journey')} />
      )}
      <Suspense>
        {planner.isOpen && isClear && (
          <RoutePanel
            planner={planner}
            map={map}
            table={table}
            isDm={isDm}
            milesPerDay={travelSettings(readWorld(table.journal.world).travel).paces.normal}
            requests={<JourneyRequests table={table} seat={seat} />}
          >
            {/* While it loads, the panel around it would be hidden, and the field that somebody types in lose the focus. */}
            <JourneyProposalForm
              table={table}
              seat={seat}
              map={map}
              route={{ points: planner.route.waypoints, terrain: planner.terrain }}
              chosenGroup={travel.chosenGroup}
              chooseGroup={travel.chooseGroup}
              onSent={(sentId) => (sentId === undefined ? planner.keep() : openReview(sentId))}
            />
          </RoutePanel>
        )}
        {panels.open === 'journey' &&
          isOnTheWay &&
          (isDm ? (
            <JourneyUnderWayPanel
              table={table}
              journey={journey}
              close={panels.close}
              openReview={() => openReview(journey.id)}
              askArrival={() => postpone('')}
            />
          ) : (
            <SidePanel title="Journey" closeLabel="Close journey" onClose={panels.close}>
              <TravellingCard table={table} seat={seat} journey={journey} />
            </SidePanel>
          ))}
        {panels.open === 'review' && isDm && (
          <JourneyReviewPanel table={table} journeyId={reviewId} close={panels.close} />
        )}
        {isDm && journey?.status === 'arrived' && postponed !== journey.id && (
          <JourneyArrivalDialog
            table={table}
            journey={journey}
            notYet={() => postpone(journey.id)}
            onMoved={panels.close}
          />
        )}
      </Suspense>
    </>
  )
}
