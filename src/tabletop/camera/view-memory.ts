import { isRecord } from '#model/base/is-record.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import { keepValue, type KeptKey, parseValue, readValue } from '#platform/device-values.ts'
import type { SeatContext } from '#storage/device/room/seat-context.ts'
import type { Seat } from '#storage/device/seat.ts'
import { mapViewKey } from '#storage/device/whose.ts'
import { maxScale, minScale } from './camera.ts'

/*
 * Where a viewer looked last, on each map. It belongs to one viewer on one device and is no part of the campaign.
 */

/** Whose memory of views this is. */
export interface ViewScope {
  /** Another one for each account, campaign, room, role and set of characters. */
  readonly key: KeptKey
  /** A guest's memory ends with the page. */
  readonly ephemeral: boolean
  /** How the keys of a DM begin and end, wherever the campaign is: in a room, in another one, or on the device alone. */
  readonly anywhere?: readonly [start: string, end: string]
}

export interface RememberedCamera extends MapCamera {
  /** How wide the whole picture was at scale 1, in pixels: a viewport of another size then shows the same part. */
  readonly basis?: number | undefined
  /** The view that was asked for last on this map: it isn't shown again. */
  readonly nonce?: string | undefined
}

interface MapViewMemory {
  readonly lastMapId?: string
  /** The last one on which this viewer saw their own character. */
  readonly ownMapId?: string
  /** The last time that the DM sent this viewer to a scene. */
  readonly activationId?: string
  /** The map on which their character stood then; empty on none. */
  readonly calledFrom?: string
  /** By map, the one written last at the end. */
  readonly cameras: Readonly<Partial<Record<string, RememberedCamera>>>
}

const mostCameras = 200
const mostIdLength = 150

export function viewScopeOf(context: SeatContext, { role, purseIds }: Pick<Seat, 'role' | 'purseIds'>): ViewScope {
  const { accountId, campaignId, databaseName, code, seatId, sessionId, ephemeral } = context
  const viewer = [accountId, campaignId, databaseName, code, role, purseIds.toSorted()]
  // Two guests at one device share nothing.
  const parts = ephemeral ? [...viewer, seatId, sessionId] : viewer
  if (ephemeral || role !== 'dm') return { key: mapViewKey(parts), ephemeral }
  const anywhere = [mapViewKey(viewer.slice(0, 3)).slice(0, -1), JSON.stringify(viewer.slice(4)).slice(1)] as const
  return { key: mapViewKey(parts), ephemeral, anywhere }
}

/** By key, what was written last; `unsaved` while the browser refuses to keep it. */
const latest = new Map<string, { memory: MapViewMemory; unsaved: boolean }>()

export function readMapViewMemory({ key, ephemeral }: ViewScope): MapViewMemory {
  const last = latest.get(key)
  if (last?.unsaved || ephemeral) return last?.memory ?? { cameras: {} }
  const text = readValue(key)
  const stored = parseValue(text)
  // A text that can't be read any more is no reason to forget what this page knows.
  if (text !== null && stored === undefined) return last?.memory ?? { cameras: {} }
  const { lastMapId, ownMapId, activationId, calledFrom, cameras } = isRecord(stored) ? stored : {}
  const known = Object.entries(isRecord(cameras) ? cameras : {}).filter(
    (entry): entry is [string, RememberedCamera] => entry[0].length <= mostIdLength && isRememberedCamera(entry[1]),
  )
  return {
    ...(typeof lastMapId === 'string' && { lastMapId: lastMapId.slice(0, mostIdLength) }),
    ...(typeof ownMapId === 'string' && { ownMapId }),
    ...(typeof activationId === 'string' && { activationId }),
    ...(typeof calledFrom === 'string' && { calledFrom }),
    cameras: camerasOf(known),
  }
}

/** Makes a map the last one, and remembers how it is looked at now. */
export function rememberCamera(scope: ViewScope, mapId: string, camera?: RememberedCamera): void {
  const { cameras, ...memory } = readMapViewMemory(scope)
  const isSound = camera !== undefined && isRememberedCamera(camera)
  const others = Object.entries(cameras).filter(
    (entry): entry is [string, RememberedCamera] => !isSound || entry[0] !== mapId,
  )
  keep(scope, { ...memory, lastMapId: mapId, cameras: camerasOf(isSound ? [...others, [mapId, camera]] : others) })
}

export function rememberActivation(scope: ViewScope, activationId: string, calledFrom: string): void {
  const memory = readMapViewMemory(scope)
  if (memory.activationId !== activationId) keep(scope, { ...memory, activationId, calledFrom })
}

export function rememberOwnMap(scope: ViewScope, ownMapId: string): void {
  keep(scope, { ...readMapViewMemory(scope), ownMapId })
}

function keep(scope: ViewScope, memory: MapViewMemory): void {
  const isKept = scope.ephemeral || keepValue(scope.key, JSON.stringify(memory))
  latest.set(scope.key, { memory, unsaved: !isKept })
}

function camerasOf(entries: readonly (readonly [string, RememberedCamera])[]): MapViewMemory['cameras'] {
  return Object.fromEntries(entries.slice(-mostCameras))
}

function isRememberedCamera(value: unknown): value is RememberedCamera {
  if (!isRecord(value)) return false
  const { x, y, zoom, basis, nonce } = value
  return (
    isWithin(x, -5, 5) &&
    isWithin(y, -5, 5) &&
    isWithin(zoom, minScale, maxScale) &&
    (basis === undefined || isWithin(basis, 1, 100_000)) &&
    (nonce === undefined || typeof nonce === 'string')
  )
}

function isWithin(value: unknown, least: number, most: number): boolean {
  return typeof value === 'number' && value >= least && value <= most
}
