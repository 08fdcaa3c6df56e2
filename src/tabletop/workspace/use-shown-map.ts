import { useNavigate } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isOwnToken } from '#model/rules/maps/movement.ts'
import { effectiveMapType } from '#model/rules/maps/place-maps.ts'
import { mapOfCharacter } from '#model/rules/world/zone-travel.ts'
import { useChanged } from '#platform/use-changed.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import type { Seat } from '#storage/device/seat.ts'
import {
  readMapViewMemory,
  rememberActivation,
  rememberCamera,
  rememberOwnMap,
  type ViewScope,
} from '../camera/view-memory.ts'
import { askedBy, type MapsAddress } from './maps-address.ts'
import { usualMap } from './usual-map.ts'

export type MapKind = NonNullable<MapRecord['type']>

interface ShownMapInput {
  table: CampaignTable
  /** Those that this seat may open. */
  maps: readonly MapRecord[]
  seat: Seat
  scope: ViewScope
  address: MapsAddress
}

/** How somebody comes to a map. */
interface Way {
  /** Counts the ways that were taken, so that none is taken twice. */
  readonly count: number
  readonly mapId?: string
  readonly isBack?: boolean
  readonly view?: MapCamera | undefined
  readonly reference?: RecordReference
}

const mostSteps = 100

function ownMapOf(table: CampaignTable, maps: readonly MapRecord[], seat: Seat): string | undefined {
  if (seat.role === 'dm') return undefined
  return seat.purseIds.map((id) => mapOfCharacter(table, maps, id)?.id).find((id) => id !== undefined)
}

/** Which map is shown, and the ways to others. */
export function useShownMap({ table, maps, seat, scope, address }: ShownMapInput) {
  const navigate = useNavigate()
  const [memory] = useState(() => readMapViewMemory(scope))
  const [chosenId, setChosenId] = useState('')
  const [kind, setKind] = useState<MapKind>()
  const [shownId, setShownId] = useState('')
  const [trail, setTrail] = useState<readonly string[]>([])
  const [way, setWay] = useState<Way>({ count: 0 })
  const [isLost, setLost] = useState(false)
  const take = (next: Omit<Way, 'count'>) => setWay((last) => ({ ...next, count: last.count + 1 }))
  const [isLed, setLed] = useState(false)
  const choose = (mapId: string, byDm = false) => {
    setChosenId(mapId)
    setKind(undefined)
    setLed(byDm)
  }

  const { map: mapId, record, quest, place } = address
  const hasAim = Boolean(mapId || record || quest || place)
  const aim = JSON.stringify([mapId, record, quest, place])
  if (useChanged(aim, '')) {
    const asked = askedBy(table, maps, seat, address)
    setLost(asked.isLost)
    if (asked.mapId !== undefined) choose(asked.mapId)
    if (asked.spot) take({ mapId: asked.mapId, reference: asked.reference, view: { ...asked.spot, zoom: 1.5 } })
    // A way that a draft held up isn't taken later.
    else if (way.mapId !== asked.mapId) take({})
  }

  const { activeMapId, activationId = '', playerBrowsing } = tabletopSessionOf(readWorld(table.journal.world))
  const isSent = seat.role === 'player' && activeMapId !== null
  const ownMapId = ownMapOf(table, maps, seat)
  const { calledFrom = ownMapId } = memory
  const hasGoneOn = ownMapId !== undefined && ownMapId !== activeMapId && ownMapId !== calledFrom
  // A link leads where it says, unless the DM has called the players since they last looked, and so does a character who
  // has gone on since. A guest's page that was loaded anew doesn't know when that was.
  const knownCall = memory.activationId ?? (scope.ephemeral ? activationId : undefined)
  const [lastCall, setLastCall] = useState(hasAim || hasGoneOn ? knownCall : undefined)
  const isCalled = isSent && activationId !== lastCall
  if (isCalled) setLastCall(activationId)
  if (isCalled || (isSent && !playerBrowsing && chosenId !== activeMapId)) choose(activeMapId, true)
  useEffect(() => {
    if (isSent) rememberActivation(scope, activationId, ownMapId ?? '')
  }, [isSent, scope, activationId, ownMapId])

  const listed = kind ? maps.filter((each) => effectiveMapType(each, table) === kind) : maps
  // Whose character has come to another map since they last saw it goes there too, unless they have chosen one.
  const [seenOwnId, setSeenOwnId] = useState(memory.ownMapId)
  const newOwnId = ownMapId === seenOwnId ? undefined : ownMapId
  const candidates = [chosenId || (mapId ?? ''), newOwnId ?? '', shownId, memory.lastMapId ?? '']
  const known = candidates.map((id) => findById(listed, id)).find((each) => each !== undefined)
  const map = known ?? usualMap(table, listed)

  const currentId = map?.id ?? ''
  if (currentId && currentId !== shownId) {
    setShownId(currentId)
    if (way.isBack && way.mapId === currentId) setTrail(trail.slice(0, trail.lastIndexOf(currentId)))
    else if (shownId) setTrail([...trail, shownId].slice(-mostSteps))
  }
  useEffect(() => {
    if (currentId) rememberCamera(scope, currentId)
  }, [scope, currentId])
  const isOwnShown = currentId !== '' && currentId === ownMapId
  if (isOwnShown && currentId !== seenOwnId) setSeenOwnId(currentId)
  useEffect(() => {
    if (isOwnShown) rememberOwnMap(scope, currentId)
  }, [scope, currentId, isOwnShown])

  const select = (nextId: string, view?: MapCamera, isBack = false) => {
    const next = { mapId: nextId, view, isBack }
    if (nextId === mapId)
      return runWithContextGuard(() => {
        take(next)
        choose(nextId)
      })
    const go = () => {
      take(next)
      void navigate({ to: '/maps', search: { map: nextId } })
    }
    if (!currentId || mapId === currentId || record || quest || place) return go()
    // The browser's Back finds the map that is left, though no address named it, or the DM had called the player there.
    const here = { to: '/maps', search: { map: currentId }, replace: true, ignoreBlocker: true } as const
    return void navigate(here).then(go)
  }
  // After a reload, the way by which the player's token came is left.
  const cameFrom = map?.tokens?.find((token) => token.cameFrom && isOwnToken(token, seat))?.cameFrom
  const backId = [cameFrom ?? '', ...trail].findLast((id) => findById(listed, id))
  const request = way.mapId === undefined ? undefined : { mapId: way.mapId, nonce: String(way.count) }

  return {
    map,
    /** The DM brought the player's view there. */
    isLed,
    /** The maps of the chosen kind. */
    listed,
    kind,
    filter: (next: MapKind | undefined) => {
      setKind(next)
      setChosenId('')
    },
    select,
    back: backId === undefined ? undefined : () => select(backId, undefined, true),
    lastStep: trail.at(-1),
    entryCamera: request && way.view && { ...request, view: way.view },
    openRecord: request && way.reference && { ...request, reference: way.reference },
    isLost,
    setLost,
  }
}
