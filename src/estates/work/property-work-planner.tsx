import type { Holding } from '#model/records/items/holding.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { useSteadyOrder } from '../use-steady-order.ts'
import { PropertyJobCard } from './property-job-card.tsx'
import { WorkPlanForm } from './work-plan-form.tsx'
import './work.css'

interface PropertyWorkPlannerProps {
  holding: Holding
  site: PropertySite
  state: PropertyOperationsState
}

/** What is built, mended, gathered and made at a property, and the plan of what comes next. */
export function PropertyWorkPlanner({ holding, site, state }: PropertyWorkPlannerProps) {
  const jobs = useSteadyOrder(state.jobs.filter(({ propertyId }) => propertyId === holding.id))
  return (
    <>
      <div className="work-records">
        {jobs.map((job) => (
          <PropertyJobCard key={job.id} job={job} />
        ))}
        <Disclosure variant="inline" summary="How hours become work">
          <p className="small hint">
            The DM says what can be done at a property, and what it takes. A character has 16 hours for work each day,
            unless the DM changes that: at 50%, half of them go into this work. Materials are set aside for it, and used
            up as each stage is done.
          </p>
        </Disclosure>
      </div>
      <WorkPlanForm holding={holding} site={site} state={state} />
    </>
  )
}
