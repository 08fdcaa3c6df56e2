import { lazy, Suspense } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { WorkFold } from '../operations/work-fold.tsx'

const WorkshopTools = lazy(async () => ({ default: (await import('./workshop-tools.tsx')).WorkshopTools }))

/** The DM's rules for properties, before any of them runs. */
export function EstateWorkshop() {
  if (useSeat().role !== 'dm') return null
  return (
    <WorkFold
      icon="Settings"
      title="DM estate workshop"
      hint="Templates, work recipes, post offices and reviewed imports"
    >
      <Suspense fallback={<p role="status">Loading…</p>}>
        <WorkshopTools />
      </Suspense>
    </WorkFold>
  )
}
