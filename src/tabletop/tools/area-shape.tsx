import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { AreaTemplate } from '#model/records/world/tabletop-settings.ts'
import type { Size } from '../camera/camera.ts'
import './area-shape.css'

type Area = Pick<AreaTemplate, 'kind' | 'origin' | 'distanceFeet' | 'widthFeet' | 'direction' | 'angle'>

/** How many pixels of the picture a foot has, across and down. */
export const footOn = ({ width, height, columns, rows, feetPerTile }: MapGrid, picture: Size) => ({
  across: (picture.width * width) / columns / feetPerTile,
  down: (picture.height * height) / rows / feetPerTile,
})

/** The area of a spell or a trap, in feet around its origin. */
export function AreaShape({ area, grid, picture }: { area: Area; grid: MapGrid; picture: Size }) {
  const { origin, direction } = area
  const { across, down } = footOn(grid, picture)
  const place = `translate(${origin.x * picture.width} ${origin.y * picture.height}) scale(${across} ${down}) rotate(${direction})`
  return (
    <g transform={place}>
      <path className="map-area-edge" d={areaPath(area)} />
      <path className="map-area" d={areaPath(area)} />
    </g>
  )
}

function areaPath({ kind, distanceFeet: r, widthFeet: w, angle }: Area): string {
  switch (kind) {
    case 'circle':
      return `M${r} 0A${r} ${r} 0 1 1 ${-r} 0A${r} ${r} 0 1 1 ${r} 0Z`
    case 'cone': {
      // An arc that ends where it begins would be none.
      const half = (Math.min(angle, 359.99) / 360) * Math.PI
      const [x, y] = [r * Math.cos(half), r * Math.sin(half)]
      return `M0 0L${x} ${-y}A${r} ${r} 0 ${angle > 180 ? 1 : 0} 1 ${x} ${y}Z`
    }
    default: {
      const start = kind === 'rectangle' ? -r / 2 : 0
      return `M${start} ${-w / 2}h${r}v${w}h${-r}Z`
    }
  }
}
