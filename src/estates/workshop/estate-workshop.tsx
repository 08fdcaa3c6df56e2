import { lazy, Suspense } from 'react'
import { Waits } from '#ui/messages/waits.tsx'
import { useAddressed } from '#ui/use-addressed.ts'

const WorkshopTools = lazy(async () => ({ default: (await import('./workshop-tools.tsx')).WorkshopTools }))

/** The DM's rules for properties, before any of them runs. */
export function EstateWorkshop() {
  useAddressed('estate-workshop')
  return (
    <section id="estate-workshop" aria-label="DM estate workshop" className="workshop">
      <Suspense fallback={<Waits />}>
        <WorkshopTools />
      </Suspense>
    </section>
  )
}
