import { findById } from '#model/base/index-of-id.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapWall } from '#model/records/world/tabletop-settings.ts'
import { distance } from '#model/rules/maps/distance.ts'
import { segmentDistance } from '#model/rules/maps/geometry.ts'
import { joinedTo, shortestWall } from '#model/rules/maps/drawn-wall.ts'
import { withWall } from '#model/rules/maps/openings.ts'
import { randomId } from '#contract/cryptography.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { shownSize } from '../camera/camera.ts'
import { DrawnLine } from './drawn-line.tsx'
import { onceInHaste, spanTool } from './pointed-tools.ts'
import { settingsChange } from './scene-changes.ts'
import { isDmTool, type SceneTool, type ToolDesk } from './scene-tool.ts'

const WallSettings = lazyPart(async () => (await import('./wall-settings.tsx')).WallSettings)

export const wallTool: SceneTool = {
  label: 'Wall / door',
  isFor: isDmTool,
  changesMap: true,
  ...spanTool((desk, a, b) => {
    if (distance(b.x - a.x, b.y - a.y) > shortestWall) addWall(desk, a, b)
    else tapWall(desk, b)
  }),
  Settings: WallSettings,
  Overlay: DrawnLine,
}

const tapWall = onceInHaste((desk, point) => {
  const wall = wallAt(desk, point)
  if (!wall) return
  if (isDoor(wall)) toggleWall(desk, wall)
  desk.leadTo(wall.id)
})

/** So near a wall, a hand means to meet it: 10 pixels, but no large part of a map that is shown small. */
const near = (shown: number) => Math.min(0.05, 10 / shown)

function addWall({ choices, change, scene, camera }: ToolDesk, from: MapPoint, to: MapPoint): void {
  const { wall: kind, blocksMovement } = choices.read()
  const { width, height } = shownSize(camera.read())
  const { a, b } = joinedTo(scene.walls, { a: from, b: to }, { x: near(width), y: near(height) })
  const wall: MapWall = { id: randomId(), a, b, kind, open: false, blocksSight: kind !== 'window', blocksMovement }
  change(
    settingsChange((settings) =>
      // Stored already, it may lie a little beside what was drawn.
      findById(settings.walls, wall.id) ? settings : { ...settings, walls: withWall(settings.walls, wall, randomId) },
    ),
  )
}

export function toggleWall({ change }: Pick<ToolDesk, 'change'>, { id, open }: MapWall): void {
  change(
    settingsChange((settings) => {
      const wall = findById(settings.walls, id)
      return wall ? { ...settings, walls: withWall(settings.walls, { ...wall, open: !open }, randomId) } : settings
    }),
  )
}

export const isDoor = ({ kind }: MapWall) => kind === 'door' || kind === 'secret-door'

export const middleOf = ({ a, b }: Pick<MapWall, 'a' | 'b'>): MapPoint => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** In pixels: as far as a finger strays. */
const reach = 22

/** What is tapped; with this tool in hand, a door's own button gives way to what is being drawn. */
function wallAt({ scene, camera }: ToolDesk, point: MapPoint): MapWall | undefined {
  const { width, height } = shownSize(camera.read())
  const shown = ({ x, y }: MapPoint) => ({ x: x * width, y: y * height })
  let [nearest, away]: [MapWall | undefined, number] = [undefined, reach]
  for (const wall of scene.walls) {
    const next = segmentDistance(shown(point), shown(wall.a), shown(wall.b))
    // A door may lie on a wall.
    if (next < away || (next === away && isDoor(wall))) [nearest, away] = [wall, next]
  }
  return nearest
}
