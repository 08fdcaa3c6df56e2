import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'

/** What only tells that something was done: lines, and how often and when a record changed. */
const traces = /^(?:events|revision|coveredRevision|at|editedAt|updatedAt)$/

const isNothing = (value: unknown) =>
  value === undefined || value === 0 || (typeof value === 'object' && value !== null && Object.keys(value).length === 0)

/** What a copy says, in no order, and without traces and what is empty. */
function substance(value: unknown): unknown {
  if (Array.isArray(value)) return value.map((each) => canonicalJson(substance(each))).toSorted()
  if (typeof value !== 'object' || value === null) return value
  const fields = Object.entries(value).flatMap(([name, field]) => {
    const said = traces.test(name) ? undefined : substance(field)
    return isNothing(said) ? [] : [[name, said] as const]
  })
  return Object.fromEntries(fields)
}

/** Whether two copies say the same: then nothing may tell them apart. */
export const sameSubstance = (one: CampaignTable, other: CampaignTable) =>
  one === other || canonicalJson(substance(one)) === canonicalJson(substance(other))
