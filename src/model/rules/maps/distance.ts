/** How far two points may lie apart and still be one, as a share of the image. */
export const slack = 1e-9

/** Every device and the server must reach the same answer from the same numbers. Browsers round `Math.hypot` differently. */
export function distance(dx: number, dy: number): number {
  return Math.sqrt(dx * dx + dy * dy)
}
