import { must } from '../../base/refusal.ts'
import { allDistinct } from '../../records/fields.ts'

/** Refuses a list in which the same value stands twice. */
export function assertDistinct(values: readonly unknown[], label: string): void {
  must(allDistinct(values), `Duplicate ${label} IDs.`)
}
