/*
 * Draws the areas, walls and lights of a scene as SVG over the map's picture. PictureDrawing hands
 * its size to each shape, which turns stored fractions into lengths on it. Areas need a grid, and
 * walls and lights are kept for the DM. What a list points at is read from its store in Pointed
 * alone, so moving along the list doesn't draw the other shapes anew.
 */
import { clsx } from 'clsx'
import { memo } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapLight, MapWall, TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { type Store, useStored } from '#platform/store.ts'
import type { Size } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { PictureDrawing } from '../camera/picture-drawing.tsx'
import { AreaShape, footOn } from './area-shape.tsx'

interface SceneDrawingProps {
  scene: TabletopSettings
  grid: MapGrid | undefined
  camera: MapCameraControl
  isDm: boolean
  /** What a list points at. */
  pointed: Store<string>
  /** What the tool in hand is about stands out. */
  tool: string
}

/** What the map is played with: areas for everybody, walls and lights for the DM. */
export const SceneDrawing = memo(function SceneDrawing(props: SceneDrawingProps) {
  const { scene, grid, camera, isDm, tool } = props
  const { walls, lights, templates } = scene
  // Emptied here rather than skipped further down, so that areas without a grid don't count as
  // something to draw.
  const areas = grid ? templates : []
  if (areas.length + (isDm ? walls.length + lights.length : 0) === 0) return null
  return (
    <PictureDrawing camera={camera}>
      {(picture) => (
        <>
          {grid && areas.map((area) => <AreaShape key={area.id} area={area} grid={grid} picture={picture} />)}
          {isDm && <Walls walls={walls} picture={picture} isQuiet={tool !== 'wall'} />}
          {isDm &&
            lights.map((light) => (
              <LightShape key={light.id} light={light} grid={tool === 'light' ? grid : undefined} picture={picture} />
            ))}
          {isDm && <Pointed {...props} picture={picture} />}
        </>
      )}
    </PictureDrawing>
  )
})

/**
 * On a picture of 1000 by 800, a wall from 0.5, 0.25 to 0.75, 0.5 becomes "M500 200L750 400". Each
 * piece begins with its own M, so joined pieces stay separate lines.
 */
const lineOf = ({ a, b }: MapWall, { width, height }: Size) =>
  `M${a.x * width} ${a.y * height}L${b.x * width} ${b.y * height}`

/** One path for all that look the same, however many there are. */
const Walls = memo(function Walls({
  walls,
  picture,
  isQuiet,
}: {
  walls: readonly MapWall[]
  picture: Size
  isQuiet: boolean
}) {
  // The class names are the key: open doors and closed ones form two groups, while forty plain
  // walls share one.
  const looks = groupBy(walls, ({ kind, open }) => clsx(`map-wall--${kind}`, open && 'is-open'))
  return (
    <g className={clsx('map-walls', isQuiet && 'is-quiet')}>
      {Array.from(looks, ([look, alike]) => {
        const lines = alike.map((wall) => lineOf(wall, picture)).join('')
        return (
          <g key={look} className={look}>
            <path className="map-wall-edge" d={lines} />
            <path className="map-wall" d={lines} />
          </g>
        )
      })}
    </g>
  )
})

interface LightProps {
  light: Pick<MapLight, 'at' | 'radiusFeet' | 'color' | 'visible'>
  /** With it, how far the light reaches is drawn. */
  grid: MapGrid | undefined
  picture: Size
}

export function LightShape({ light: { at, radiusFeet, color, visible }, grid, picture }: LightProps) {
  // A foot may measure differently across and down the picture, hence an ellipse: 20 feet at 5
  // across and 4 down reach 100 by 80. Without a grid only the flame is drawn.
  const foot = grid && footOn(grid, picture)
  const middle = { cx: at.x * picture.width, cy: at.y * picture.height }
  return (
    <g className={clsx('map-light', !visible && 'is-out')} style={{ color }}>
      {foot && (
        <ellipse {...middle} rx={radiusFeet * foot.across} ry={radiusFeet * foot.down} className="map-light-reach" />
      )}
      <circle {...middle} className="map-light-flame" />
    </g>
  )
}

/** A wall or a light, while its row in a list is looked at. */
function Pointed({ scene, pointed, picture }: SceneDrawingProps & { picture: Size }) {
  // An id that belongs to neither a wall nor a light, such as one just removed, draws nothing.
  const id = useStored(pointed)
  const wall = scene.walls.find((each) => each.id === id)
  const light = scene.lights.find((each) => each.id === id)
  if (wall) return <path className="map-pointed" d={lineOf(wall, picture)} />
  if (!light) return null
  const { x, y } = light.at
  // The h0 is a line of no length, which SVG shows as a dot if the stroke has round or square
  // caps.
  return <path className="map-pointed" d={`M${x * picture.width} ${y * picture.height}h0`} />
}
