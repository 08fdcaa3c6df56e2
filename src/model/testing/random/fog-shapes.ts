/*
 * Draws random fog shapes for a map, with coordinates from 0 to 1 on both axes. Corners, outlines
 * and brush strokes are all made of the same random points.
 */
import type { FogShape } from '../../records/world/fog.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { Chance } from './chance.ts'

/** Often on the lines of a lattice, where shapes meet. */
function somePoint(chance: Chance): MapPoint {
  // Two times in three a coordinate is a twelfth: a draw of 3 gives 0.25. Adding one to the bound
  // lets 1 itself come up.
  const parts = chance.below(3) ? 12 : 10_000
  return { x: chance.below(parts + 1) / parts, y: chance.below(parts + 1) / parts }
}

const somePoints = (chance: Chance, least: number, most: number) =>
  Array.from({ length: least + chance.below(most - least + 1) }, () => somePoint(chance))

/** Something that the DM paints over a map. */
export function someFogShape(chance: Chance, id: string): FogShape {
  const shape = { id, reveal: chance.below(5) > 1 }
  // Rectangles are named three times and so make up half of the shapes.
  const kind = chance.pick(['rectangle', 'rectangle', 'rectangle', 'ellipse', 'polygon', 'brush'] as const) ?? 'brush'
  switch (kind) {
    case 'rectangle':
    case 'ellipse':
      return { ...shape, kind, a: somePoint(chance), b: somePoint(chance) }
    case 'polygon':
      return { ...shape, kind, points: somePoints(chance, 3, 6) }
    case 'brush':
      return { ...shape, kind, points: somePoints(chance, 1, 5), radius: 0.01 + chance.below(20) / 100 }
  }
}
