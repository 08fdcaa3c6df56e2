/*
 * Shows the task of the snapshot with its phase, progress and warning, or says that none is
 * active. The elapsed time is worked out anew at each render from the `now` that is passed in, and
 * stands still once the task has a completion time.
 */
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { Changing } from '../changing.tsx'
import { formatElapsed, formatMonitorTime } from '../monitor-text.ts'

interface DevelopmentTaskStatusProps {
  data: OwnerMonitorSnapshot
  /**
   * There is no timer in here: the clock moves when the caller passes a later time. Started at
   * 1000, with 61000 now, gives 60000 ms.
   */
  now: number
}

/** What is being worked on at this moment, with its clock. */
export function DevelopmentTaskStatus({ data: { developmentStatus }, now }: DevelopmentTaskStatusProps) {
  // A warning is shown on its own account, even without a task.
  const { label, task, warning } = developmentStatus ?? {}
  return (
    <section className="monitor-task" aria-label="Current development task">
      <h3 className="subheading">
        <Changing value={task && `${task.id} ${task.state}`}>{label || 'No development task active'}</Changing>
      </h3>
      {task && (
        <>
          <p>
            {task.phase} · {task.state} ·{' '}
            <span role="timer" aria-label="Total task elapsed time" className="figure">
              {formatElapsed((task.completedAt ?? now) - task.startedAt)} total elapsed
            </span>
          </p>
          <p>
            <Changing value={task.progressAt}>{task.progress || task.objective}</Changing>
          </p>
          <p className="small hint">
            Progress {formatMonitorTime(task.progressAt)} · telemetry {formatMonitorTime(task.heartbeatAt)}
          </p>
        </>
      )}
      {warning && (
        <p role="status" className="monitor-warning">
          ⚠ {warning.message} {warning.blocker} {warning.nextAction}
        </p>
      )}
    </section>
  )
}
