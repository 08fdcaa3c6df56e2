import type { DicePlan } from './dice-plan.ts'
import { combinePercentile } from './percentile.ts'

/** What the faces that lie there mean: of percentile dice, all the tens come first, then all the units. */
export function recombineRolled(plan: Pick<DicePlan, 'results'>, faces: readonly number[]): readonly number[] {
  if (plan.results[0]?.sides !== 100) return faces
  const half = Math.floor(faces.length / 2)
  return faces.slice(0, half).map((tens, index) => combinePercentile(tens, faces[half + index] ?? 0))
}

export function landedOnRecorded(plan: Pick<DicePlan, 'results'>, faces: readonly number[]): boolean {
  const shown = recombineRolled(plan, faces)
  return shown.length === plan.results.length && plan.results.every(({ value }, index) => value === shown[index])
}
