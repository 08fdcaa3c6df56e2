import { useEffect, useEffectEvent, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { isRefused, journeyGroupId, journeysOf } from '#model/rules/travel/journeys.ts'
import { useOwnStore } from '#platform/store.ts'
import type { Seat } from '#storage/device/seat.ts'
import { fitBesidePanel, type ViewportCamera } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { journeyIdOf } from '../travel/journey-words.ts'
import { type RoutePlanner, useRoutePlanner } from '../travel/use-route-planner.ts'
import { plannedShipId } from '../travel/voyage-route.ts'
import type { Panels } from './use-panels.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface TravelInput {
  props: MapViewportProps
  seat: Seat
  camera: MapCameraControl
  /** Before, the map lies anywhere. */
  isPlaced: boolean
  ratio: number | undefined
  panels: Panels
}

export interface Travel {
  planner: RoutePlanner
  /** The journey that this seat hears of. */
  journey: Journey | undefined
  /** The journey whose way is drawn on the map: the one that is reviewed, or else that one. */
  drawn: Journey | undefined
  /** Who shall travel, if somebody chose. */
  chosenGroup: string | undefined
  chooseGroup: (groupId: string) => void
  /** Draws the way of a journey, or a new one for a group. */
  startRoute: (asked?: Journey, groupId?: string) => void
  /** The journey that the DM reviews. */
  reviewId: string
  openReview: (journeyId: string) => void
}

/** The journey that somebody hears of on the maps: for the DM one that has arrived, or else that of the first group. */
function journeyOnMap(table: CampaignTable, seat: Seat): Journey | undefined {
  const groups = actorGroupIds(table, seat)
  const order = (journey: Journey) => groups.indexOf(journeyGroupId(journey))
  const journeys = journeysOf(table)
    .filter(({ status }) => status === 'planned' || status === 'active' || status === 'arrived')
    .toSorted((a, b) => order(a) - order(b))
  const arrived = seat.role === 'dm' ? journeys.find(({ status }) => status === 'arrived') : undefined
  return arrived ?? journeys[0]
}

/** The ways over this map: the one that is being drawn, and the one that is made. */
export function useTravel({ props, seat, camera, isPlaced, ratio, panels }: TravelInput): Travel {
  const { map, table, party, groupPins } = props
  const [chosenGroup, setChosenGroup] = useState<string>()
  // Where a party has divided, a group that isn't on this map has no place here: others may.
  const placeOf = (groupId: string | undefined) =>
    groupPins.find(({ id }) => id === groupId)?.point ?? (isPartySplit(table) ? undefined : party)
  const groups = actorGroupIds(table, seat)
  const startOf = (groupId: string | undefined) => placeOf(groups.find((id) => id === groupId) ?? groups[0])
  const isPhone = useMapToolLayout() === 'phone'
  const awaited = useOwnStore<readonly MapPoint[] | undefined>(() => undefined)
  const looked = useOwnStore<{ before: ViewportCamera; since: ViewportCamera } | undefined>(() => undefined)
  const show = (points: readonly MapPoint[]) => {
    // An address can ask for a way before its map is there.
    if (!isPlaced) return awaited.write(points)
    const view = camera.read()
    const next = fitBesidePanel(view, points, isPhone)
    if (!next) return
    const last = looked.read()
    looked.write({ before: last?.since === view.camera ? last.before : view.camera, since: next })
    camera.move(next)
  }
  const showAwaited = useEffectEvent(() => {
    const points = awaited.read()
    if (!isPlaced || !points) return
    awaited.write(undefined)
    show(points)
  })
  useEffect(() => showAwaited(), [isPlaced])
  const planner = useRoutePlanner({ map, table, seat, camera, ratio, from: startOf(chosenGroup), chosenGroup, show })
  const [reviewId, setReviewId] = useState('')
  const hasWayOpen = planner.isOpen || panels.open === 'review'
  const lookBack = useEffectEvent(() => {
    const last = looked.read()
    looked.write(undefined)
    // Whoever has looked elsewhere since stays there.
    if (last && camera.read().camera === last.since) camera.move(last.before)
  })
  useEffect(() => {
    if (!hasWayOpen) lookBack()
  }, [hasWayOpen])
  const journey = journeyOnMap(table, seat)
  const reviewed = panels.open === 'review' ? findById(journeysOf(table), reviewId) : undefined
  return {
    planner,
    journey,
    drawn: reviewed?.status === 'proposed' || reviewed?.status === 'planned' ? reviewed : journey,
    chosenGroup,
    chooseGroup: (groupId) => {
      setChosenGroup(groupId)
      planner.startFrom(placeOf(groupId))
    },
    startRoute: (asked, groupId = asked ? journeyGroupId(asked) : chosenGroup) => {
      setChosenGroup(groupId)
      planner.start(asked, { groupId, from: startOf(groupId) })
    },
    reviewId,
    openReview: (journeyId) => {
      planner.finish()
      setReviewId(journeyId)
      panels.show('review')
      const { mapId, points = [] } = findById(journeysOf(table), journeyId) ?? {}
      if (mapId === map.id) show(points)
    },
  }
}

/** Opens what an address asks for, once for each time that it is asked. */
export function usePlanRequest(
  { plan, onPlanOpened, table }: MapViewportProps,
  isDm: boolean,
  { planner, openReview }: Travel,
  { startRoute, startVoyage }: { startRoute: (from?: Journey) => void; startVoyage: (shipId: string) => void },
  { show, openSettings }: Pick<Panels, 'show' | 'openSettings'>,
): void {
  const open = useEffectEvent((): void => {
    if (!plan) return
    onPlanOpened()
    if (plan === 'fight') return show('initiative')
    if (plan === 'display') return openSettings('players')
    const shipId = plannedShipId(plan)
    if (shipId !== undefined) return startVoyage(shipId)
    const journeyId = journeyIdOf(plan)
    if (journeyId !== undefined && isDm) return openReview(journeyId)
    const journey = findById(journeysOf(table), journeyId ?? '')
    // A request can be changed, and one that was denied can be sent in another form.
    if (journey?.status === 'proposed' || (journey && isRefused(journey))) return startRoute(journey)
    if (plan !== 'party') return show('journey')
    if (!planner.isOpen) startRoute()
  })
  useEffect(() => open(), [plan])
}
