import type { CSSProperties } from 'react'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { jobStages } from '#model/rules/estates/job-stages.ts'
import { iconFolder } from '#ui/icons/navigation-icons.ts'
import { workIcon } from './work-emblem.tsx'

/** How much of each stage is done, with the days that it takes. */
function stagesDone(job: Pick<PropertyJob, 'recipe' | 'stage' | 'progress' | 'status'>) {
  return jobStages(job).map(({ laborDays }, index) => {
    if (job.status === 'completed' || index < job.stage) return { laborDays, done: 1 }
    return { laborDays, done: index === job.stage ? Math.min(1, job.progress / 100 / laborDays) : 0 }
  })
}

/** What is built rises from the ground as the work goes on. */
export function RisingWork({ job }: { job: PropertyJob }) {
  const stages = stagesDone(job)
  const days = stages.reduce((sum, { laborDays }) => sum + laborDays, 0)
  const worked = stages.reduce((sum, { laborDays, done }) => sum + laborDays * done, 0)
  const mask = `url("${iconFolder}${workIcon(job.recipe.name, job.recipe.output?.name)}")`
  return (
    <span
      aria-hidden
      className="rising"
      style={{ '--at': percent(worked / days), maskImage: mask, WebkitMaskImage: mask } as CSSProperties}
    />
  )
}

/** The stages side by side, each as long as its days of work. */
export function WorkStages({ job }: { job: PropertyJob }) {
  return (
    <span aria-hidden className="work-stages">
      {stagesDone(job).map(({ laborDays, done }, index) => (
        <i key={index} style={{ '--days': laborDays, '--at': percent(done) } as CSSProperties} />
      ))}
    </span>
  )
}

function percent(share: number): string {
  return `${Math.round(share * 1000) / 10}%`
}
