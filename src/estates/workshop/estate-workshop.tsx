import { lazy, Suspense } from 'react'
import { useAddressed } from '#ui/use-addressed.ts'

const WorkshopTools = lazy(async () => ({ default: (await import('./workshop-tools.tsx')).WorkshopTools }))

/** The DM's rules for properties, before any of them runs. */
export function EstateWorkshop() {
  useAddressed('estate-workshop')
  return (
    <section id="estate-workshop" aria-label="DM estate workshop" className="workshop">
      <Suspense fallback={<p role="status">Loading…</p>}>
        <WorkshopTools />
      </Suspense>
    </section>
  )
}
