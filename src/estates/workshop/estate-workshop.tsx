/*
 * Frames the DM's workshop and loads its tools separately, showing a waiting message inside the
 * section until they arrive.
 */
import { Suspense } from 'react'
import { lazyPart } from '#ui/lazy-part.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useAddressed } from '#ui/use-addressed.ts'

const WorkshopTools = lazyPart(async () => (await import('./workshop-tools.tsx')).WorkshopTools)

/** The DM's rules for properties, before any of them runs. */
export function EstateWorkshop() {
  // Uses the same id as the section below; the two have to change together.
  useAddressed('estate-workshop')
  return (
    <section id="estate-workshop" aria-label="DM estate workshop" className="workshop">
      <Suspense fallback={<Waits />}>
        <WorkshopTools />
      </Suspense>
    </section>
  )
}
