import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { mapTabletopSettings, type MapWall, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { secretPeopleFor } from '../party/secret-people.ts'
import { isFogRevealed } from './fog.ts'
import { slack } from './distance.ts'
import { feetBetweenPoints, gridToImage, segmentsTouch } from './geometry.ts'
import { tokenBox, tokenImagePoint } from './tokens.ts'

/*
 * What players see of a map, for the rules of the game. Players get nothing else of it than pictures, into which
 * `src/maps/sight/` draws the very same: whatever changes here changes there.
 */

/** Eyes on a map. */
export interface VisionSource {
  point: MapPoint
  rangeFeet: number
  darkvisionFeet: number
}

/** Whether a closed wall stands between two points; touching one counts. */
export function crossesWall(
  a: MapPoint,
  b: MapPoint,
  walls: readonly MapWall[],
  kind: 'blocksSight' | 'blocksMovement' = 'blocksSight',
): boolean {
  const [left, right] = [Math.min(a.x, b.x) - slack, Math.max(a.x, b.x) + slack]
  const [top, bottom] = [Math.min(a.y, b.y) - slack, Math.max(a.y, b.y) + slack]
  for (const wall of walls) {
    if (wall.open || !wall[kind]) continue
    const { a: from, b: to } = wall
    // Most walls lie far off: their boxes alone tell so.
    const isFar =
      (from.x < left && to.x < left) ||
      (from.x > right && to.x > right) ||
      (from.y < top && to.y < top) ||
      (from.y > bottom && to.y > bottom)
    if (!isFar && segmentsTouch(a, b, from, to)) return true
  }
  return false
}

/** Whether a player with these eyes sees a point. */
export function isPointVisible(
  point: MapPoint,
  settings: TabletopSettings,
  grid: MapGrid | undefined,
  sources: readonly VisionSource[],
): boolean {
  const { fog, vision, ambientLight, lights, walls } = settings
  if (!isFogRevealed(point, fog)) return false
  if (vision === 'off') return true
  if (!grid) return false
  const feetTo = (from: MapPoint) => feetBetweenPoints(grid, from, point, 'euclidean')
  let lit: boolean | undefined
  const isLit = () =>
    (lit ??=
      ambientLight ||
      lights.some(
        ({ at, radiusFeet, visible }) => visible && feetTo(at) <= radiusFeet && !crossesWall(at, point, walls),
      ))
  return sources.some(({ point: eye, rangeFeet, darkvisionFeet }) => {
    const feet = feetTo(eye)
    if (feet > Math.max(rangeFeet, darkvisionFeet)) return false
    if (crossesWall(eye, point, walls)) return false
    // Last: there may be hundreds of lights, and most points lie behind a wall.
    return feet <= darkvisionFeet || isLit()
  })
}

/**
 * Where a token is looked at: its middle. In a narrow door or corridor, a wall runs through a wide one, and whoever sees any
 * of its squares sees it.
 */
export function sightPoints(grid: MapGrid, token: MapToken, { walls }: TabletopSettings): MapPoint[] {
  const middle = tokenImagePoint(grid, token)
  const squares = squareMiddles(grid, token)
  return squares.some((square) => crossesWall(square, middle, walls)) ? squares : [middle]
}

function squareMiddles(grid: MapGrid, token: MapToken): MapPoint[] {
  const { left, top, size } = tokenBox(token)
  if (size <= 1) return [tokenImagePoint(grid, token)]
  return Array.from({ length: size ** 2 }, (_, index) =>
    gridToImage(grid, { x: left + 0.5 + (index % size), y: top + 0.5 + Math.floor(index / size) }),
  )
}

/**
 * From its middle. Where that lies on a wall, nothing would be seen: then from the square between two walls, since what is
 * wider than its corridor also covers a part of the next room, or from the one that it grew from.
 */
function eyePoint(grid: MapGrid, token: MapToken, { walls }: TabletopSettings): MapPoint {
  const middle = tokenImagePoint(grid, token)
  if (!crossesWall(middle, middle, walls)) return middle
  const steps = [
    { x: grid.width / grid.columns, y: 0 },
    { x: 0, y: grid.height / grid.rows },
  ]
  const isShut = ({ x, y }: MapPoint, step: MapPoint) => crossesWall({ x, y }, { x: x + step.x, y: y + step.y }, walls)
  const isBetweenWalls = (square: MapPoint) =>
    steps.some((step) => isShut(square, step) && isShut(square, { x: -step.x, y: -step.y }))
  const squares = squareMiddles(grid, token)
  return squares.find(isBetweenWalls) ?? squares[0] ?? middle
}

interface CharacterEyes extends VisionSource {
  purseId: string
}

/** All characters who see something of a map for their players. */
export function characterEyes(table: CampaignTable, map: MapRecord): CharacterEyes[] {
  const { grid, tokens = [] } = map
  if (!grid) return []
  const settings = mapTabletopSettings(map)
  return tokens.flatMap((token) => {
    const { kind, visibility, entityId: purseId, vision } = token
    if (kind !== 'character' || visibility !== 'party' || vision?.enabled === false || purseId === undefined) return []
    const purse = findById(table.purses, purseId)
    if (purse?.kind !== 'character' || !isCharacterVisible(table, purse)) return []
    const { rangeFeet = 60, darkvisionFeet = 0 } = vision ?? {}
    return [{ purseId, point: eyePoint(grid, token, settings), rangeFeet, darkvisionFeet }]
  })
}

/** Whose eyes count for somebody on a map, or for the whole party. */
export function visionSources(table: CampaignTable, map: MapRecord, actor: Rights, party = false): VisionSource[] {
  const isOwnOnly = !party && mapTabletopSettings(map).vision === 'individual'
  if (!party && isSharedInSecret(table, map, actor)) return []
  return characterEyes(table, map).filter(({ purseId }) => !isOwnOnly || actor.purseIds.includes(purseId))
}

/**
 * Whether what the party sees of a map together would tell somebody who isn't there of a group that keeps its ways to
 * itself. There is one picture for all, so that it is all or nothing.
 */
export function isSharedInSecret(table: CampaignTable, map: MapRecord, actor: Rights): boolean {
  if (mapTabletopSettings(map).vision !== 'party') return false
  const secret = secretPeopleFor(table, actor)
  const eyes = secret.size > 0 ? characterEyes(table, map) : []
  const isThere = eyes.some(({ purseId }) => actor.purseIds.includes(purseId))
  return !isThere && eyes.some(({ purseId }) => secret.has(purseId))
}

/** Whether a map is all dark to a player, as the player's own copy of it tells: it may lack those whose eyes count. */
export function seesNothing(map: MapRecord): boolean {
  return mapTabletopSettings(map).allFog === true
}

/** What tells of any point of a map whether somebody sees it. */
export function playerSightTest(table: CampaignTable, map: MapRecord, actor: Rights): (point: MapPoint) => boolean {
  if (actor.role === 'dm' || !map.tabletop) return () => true
  const settings = mapTabletopSettings(map)
  const sources = visionSources(table, map, actor)
  return (point) => isPointVisible(point, settings, map.grid, sources)
}
