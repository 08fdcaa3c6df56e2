/*
 * Turns map changes and pings into sentences. mapMoment reduces a map to what can be announced,
 * and mapChangeAnnouncements compares two such moments, so the caller has to keep the previous
 * one. Pings are described apart from that, by the nearest labelled point from labelledMapPoints.
 */
import type { MapPing } from '#contract/maps/map-ping.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { distance } from '#model/rules/maps/distance.ts'
import { seesNothing } from '#model/rules/maps/sight.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { isRedactedMapImage } from '#model/view/world/player-map-view.ts'
import { squareName } from '../tokens/token-look.ts'
import { pingName } from './ping-shapes.ts'

/*
 * What somebody hears who doesn't see the map.
 */

interface LabelledPoint extends MapPoint {
  label: string
}

/**
 * Tokens need the grid to get a point on the image; without one only markers count. Blank labels
 * are dropped, as a ping can't be described by them.
 */
export function labelledMapPoints({ markers, grid, tokens = [] }: MapRecord): LabelledPoint[] {
  const standing = grid ? tokens.map((token) => ({ ...tokenImagePoint(grid, token), label: token.label })) : []
  return [...markers, ...standing].filter(({ label }) => label.trim() !== '')
}

const compassWords = ['east', 'south-east', 'south', 'south-west', 'west', 'north-west', 'north', 'north-east']

/** Nearer than this, a ping means the thing itself. */
const near = 0.03

export function describePing(ping: Pick<MapPing, 'x' | 'y' | 'color'>, points: readonly LabelledPoint[]): string {
  const name = `${pingName(ping.color)} ping`
  const farTo = ({ x, y }: MapPoint) => distance(ping.x - x, ping.y - y)
  // Sorts a copy, since the points are readonly. With no points at all the ping is merely “on the
  // map”.
  const [nearest] = points.toSorted((a, b) => farTo(a) - farTo(b))
  if (!nearest) return `${name} on the map.`
  if (farTo(nearest) < near) return `${name} at ${nearest.label}.`
  // Counts eighths of a turn from the label to the ping, with y growing downwards. A ping equally
  // far left and above gives -3, and at(-3) counts from the end to “north-west”. Both -4 and 4
  // give “west”.
  const eighths = Math.round(Math.atan2(ping.y - nearest.y, ping.x - nearest.x) / (Math.PI / 4))
  return `${name} ${compassWords.at(eighths % 8)} of ${nearest.label}.`
}

/** What can be heard of a map and of what players look at. */
export interface MapMoment {
  mapId: string
  tokens: readonly Pick<MapToken, 'id' | 'label' | 'column' | 'row'>[]
  /** For players: the DM hears of it from what they press. */
  scene: Pick<MapRecord, 'id' | 'name'> | undefined
  /** The picture is still being drawn on the DM's device. */
  isAwaiting: boolean
}

export function mapMoment(map: MapRecord, table: CampaignTable, isDm: boolean): MapMoment {
  const { maps, tabletop } = readWorld(table.journal.world)
  return {
    mapId: map.id,
    tokens: map.tokens ?? [],
    scene: isDm ? undefined : findById(maps, tabletop?.activeMapId ?? ''),
    isAwaiting: isRedactedMapImage(map) && !seesNothing(map),
  }
}

const mostMoves = 3

/**
 * The first moment has nothing to compare with and stays silent. Moves and the end of waiting
 * count only on the same map, so switching maps isn't read as tokens moving.
 */
export function mapChangeAnnouncements(before: MapMoment | undefined, now: MapMoment): string[] {
  if (!before) return []
  const { scene, tokens, isAwaiting } = now
  const isSameMap = before.mapId === now.mapId
  const moved = tokens.filter((token) => {
    // The same array means that nothing moved, so each token is compared with itself and the
    // search is spared. A token that is new has no last place and isn't announced.
    const last = before.tokens === tokens ? token : findById(before.tokens, token.id)
    return isSameMap && last && (last.column !== token.column || last.row !== token.row)
  })
  const wasAwaiting = isSameMap && before.isAwaiting
  return [
    ...(scene && scene.id !== before.scene?.id ? [`The DM activated ${scene.name} for players.`] : []),
    ...moved.slice(0, mostMoves).map((token) => `${token.label} moved to ${squareName(token)}.`),
    ...(moved.length > mostMoves ? [`${countOf(moved.length - mostMoves, 'more token')} moved.`] : []),
    ...(isAwaiting && !wasAwaiting ? ["Waiting for the DM's device to update the map…"] : []),
    ...(wasAwaiting && !isAwaiting ? ['The map view updated.'] : []),
  ]
}
