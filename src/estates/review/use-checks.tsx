import { useState } from 'react'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { jobStages } from '#model/rules/estates/job-stages.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'

/** The tools and checks that work asks for, approved with it unless the DM says no: without them, nothing would be done. */
export function useChecks(job: PropertyJob | undefined) {
  const [isTicked, setTicked] = useState(true)
  const asked = job && !job.approvedChecks && jobStages(job)[job.stage]?.requirement
  return {
    checks: asked && (
      <CheckboxRow label={`Approve the checks, too: ${asked}`} checked={isTicked} onChange={setTicked} />
    ),
    approvedChecks: asked ? isTicked : (job?.approvedChecks ?? false),
  }
}
