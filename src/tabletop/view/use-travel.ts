import { useEffect, useEffectEvent, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { Journey } from '#model/records/party/journey.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import type { Seat } from '#storage/device/seat.ts'
import { fitPointsInView } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { shownJourney } from '../travel/journey-on-map.tsx'
import { type RoutePlanner, useRoutePlanner } from '../travel/use-route-planner.ts'
import { journeyIdOf } from '../workspace/maps-address.ts'
import type { Panels } from './use-panels.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface TravelInput {
  props: MapViewportProps
  seat: Seat
  camera: MapCameraControl
  ratio: number | undefined
  panels: Panels
}

export interface Travel {
  planner: RoutePlanner
  /** The journey that this seat hears of. */
  journey: Journey | undefined
  /** The journey that the DM reviews. */
  reviewId: string
  openReview: (journeyId: string) => void
  /** Brings a way out from under the panel that tells of it. */
  showPoints: (points: readonly MapPoint[]) => void
}

const wholePicture = [
  { x: 0, y: 0 },
  { x: 1, y: 1 },
]

/** The ways over this map: the one that is being drawn, and the one that is made. */
export function useTravel({ props, seat, camera, ratio, panels }: TravelInput): Travel {
  const { map, table, party, groupPins } = props
  const [own] = actorGroupIds(table, seat)
  const from = groupPins.find(({ id }) => id === own)?.point ?? party
  const planner = useRoutePlanner({ map, table, seat, camera, ratio, from })
  const [reviewId, setReviewId] = useState('')
  const isPhone = useMapToolLayout() === 'phone'

  const showPoints = (points: readonly MapPoint[]) => {
    if (!isPhone) return
    const view = camera.read()
    const { width, height } = view.viewport
    // There, a panel takes the lower half.
    const room = { left: 0, top: 0, right: width, bottom: height * 0.45 }
    const next = fitPointsInView(view, points.length > 0 ? points : wholePicture, room)
    if (next) camera.move(next)
  }
  return {
    planner,
    journey: shownJourney(table, seat),
    reviewId,
    openReview: (journeyId) => {
      planner.finish()
      setReviewId(journeyId)
      panels.show('review')
    },
    showPoints,
  }
}

/** Opens what an address asks for, once for each time that it is asked. */
export function usePlanRequest(
  { plan, onPlanOpened, table }: MapViewportProps,
  isDm: boolean,
  { planner, openReview }: Travel,
  startRoute: () => void,
  openJourney: () => void,
): void {
  const open = useEffectEvent((): void => {
    if (!plan) return
    onPlanOpened()
    const journeyId = journeyIdOf(plan)
    if (journeyId !== undefined && isDm) return openReview(journeyId)
    const isProposal = findById(journeysOf(table), journeyId ?? '')?.status === 'proposed'
    if (plan !== 'party' && !isProposal) return openJourney()
    if (!planner.isOpen) startRoute()
  })
  useEffect(() => open(), [plan])
}
