import { Exact } from '../../base/money/exact.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import type { RecipeStage } from '../../records/estates/property-recipe.ts'
import { jobStages } from './job-stages.ts'

/** What a part of the work costs, rounded down; the whole of it costs the whole price. */
export function laborCost({ laborCostCopper: copper, laborDays }: RecipeStage, progress: number): number {
  return Exact.of(copper)
    .times(progress)
    .over(laborDays * 100)
    .floor()
}

interface JobQuote {
  /** Absent while nobody works on it. */
  days?: number
  /** What contractors still get for it: what characters do themselves costs nothing. */
  copper: number
  materials: { materialKey: string; quantity: number }[]
}

/** What a project still takes when everybody who is planned for it comes every day. */
export function jobQuote(job: PropertyJob): JobQuote {
  const own = job.assignments.reduce((sum, { share }) => sum + share, 0)
  const daily = own + job.paidWorkers * 100
  const quote = { days: 0, copper: 0 }
  const needed = new Map<string, number>()
  for (const [place, stage] of jobStages(job).entries()) {
    if (place < job.stage) continue
    for (const { materialKey, quantity } of stage.materials)
      needed.set(materialKey, (needed.get(materialKey) ?? 0) + quantity)
    if (daily === 0) continue
    const [progress, paidProgress] = place === job.stage ? [job.progress, job.paidProgress] : [0, 0]
    const left = stage.laborDays * 100 - progress
    const fullDays = Math.floor(left / daily)
    const paid = fullDays * job.paidWorkers * 100 + Math.max(0, left - fullDays * daily - own)
    quote.days += Math.ceil(left / daily)
    quote.copper += laborCost(stage, paidProgress + paid) - laborCost(stage, paidProgress)
  }
  const materials = Array.from(needed, ([materialKey, quantity]) => ({ materialKey, quantity }))
  return daily > 0 ? { ...quote, materials } : { copper: 0, materials }
}
