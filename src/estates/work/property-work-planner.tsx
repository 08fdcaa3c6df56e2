/*
 * Lists the projects of one holding as cards and puts the form for planning another below them.
 * Both work from the same operations state, so a recorded plan shows up as a new card once that
 * state holds it.
 */
import { Disclosure } from '#ui/controls/disclosure.tsx'
import type { PropertyPart } from '../operations/property-part.ts'
import { useSteadyOrder } from '../use-steady-order.ts'
import { PropertyJobCard } from './property-job-card.tsx'
import { WorkPlanForm } from './work-plan-form.tsx'
import './work.css'

/** What is built, mended, gathered and made at a property, and the plan of what comes next. */
export function PropertyWorkPlanner({ holding, site, state }: PropertyPart) {
  // Filtered before the order is taken, so projects of other properties get no place in it. A
  // project that the DM changes keeps its spot among the cards.
  const jobs = useSteadyOrder(state.jobs.filter(({ propertyId }) => propertyId === holding.id))
  return (
    <>
      <div className="work-records">
        {jobs.map((job) => (
          <PropertyJobCard key={job.id} job={job} />
        ))}
        <Disclosure variant="inline" summary="How hours become work">
          <p className="small hint">
            Building work, repairs, gathering and production use DM-reviewed recipes. Assignments share a character's
            usable hours per approved downtime day (16 by default). A 50% assignment uses half that allowance. Training
            days use a separate conversion (8 hours by default). Materials are reserved and consumed at each completed
            stage.
          </p>
        </Disclosure>
      </div>
      <WorkPlanForm holding={holding} site={site} state={state} />
    </>
  )
}
