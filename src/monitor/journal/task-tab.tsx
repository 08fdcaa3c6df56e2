/*
 * Shows the development task from the monitor's status and publishes updates to it through a form.
 * The status flows down as props: `Task` prints it, and `TaskForm` takes its defaults from it
 * while the task is active. On sending, the form's fields become an event with a revision and an
 * id, which goes out through `sendOnce`. After that the journal is told and refreshed; nothing
 * here changes the shown task directly.
 */
import { useState } from 'react'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import type { DevelopmentStatus, DevelopmentTask, TaskState } from '#contract/accounts/monitor-journal.ts'
import { randomId } from '#contract/cryptography.ts'
import { sendsOnce } from '#ledger/repeated-requests.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { serverNow } from '#platform/server-clock.ts'
import { formatElapsed, formatMonitorTime } from '../monitor-text.ts'
import { EvidenceLinks } from '../outside-link.tsx'
import { JournalForm, MinutesInput, minutesIn } from './journal-form.tsx'
import type { Journal } from './use-journal.ts'

/**
 * Lives outside the components, so it outlasts a closed form or a change of tab.
 */
const sendOnce = sendsOnce<SentTo<'owner/monitor/task'>>()

/**
 * `satisfies` refuses a word that is no `TaskState`, but doesn't notice when a state is absent
 * from this list. The order is the one offered in the select field.
 */
const states = [
  'queued',
  'active',
  'testing',
  'deploying',
  'paused',
  'blocked',
  'completed',
  'failed',
  'idle',
] as const satisfies readonly TaskState[]

interface TaskTabProps {
  journal: Journal
  status: DevelopmentStatus | undefined
}

/**
 * Without a status or a task the summary is left out, but the form stays, so that a first task can
 * be published.
 */
export function TaskTab({ journal, status }: TaskTabProps) {
  const task = status?.task
  return (
    <section id="monitor-task" className="monitor-tab" aria-labelledby="monitor-task-title">
      <h3 id="monitor-task-title" className="subheading">
        Development task
      </h3>
      {task && <Task task={task} />}
      <Disclosure variant="inline" summary="Publish task start, progress, pause or handoff">
        <TaskForm journal={journal} task={task} />
      </Disclosure>
    </section>
  )
}

function Task({ task }: { task: DevelopmentTask }) {
  const { id, revision, objective, startedAt, completedAt, timings, unobservedMs, blocker, nextAction, links } = task
  // A kind with no recorded time counts as zero and reads "0h 0m 0s".
  const span = (kind: keyof typeof timings) => formatElapsed(timings[kind] ?? 0)
  return (
    <>
      <p>{objective}</p>
      <p className="small">
        Task ID <code>{id}</code> · revision {revision} · started {formatMonitorTime(startedAt)} · completed{' '}
        {formatMonitorTime(completedAt)}
      </p>
      <p className="small">
        Recorded active {span('active')} · testing {span('testing')} · deployment {span('deploying')} · pauses{' '}
        {span('paused')} · blockers {span('blocked')}
      </p>
      <p className="small hint">
        Unobserved time {formatElapsed(unobservedMs)}. Recorded active time uses heartbeat-bounded spans; elapsed wall
        time is not measured effort.
      </p>
      <p>
        {blocker ? `Blocker: ${blocker}` : 'No blocker recorded.'} Next: {nextAction || 'No next action recorded.'}
      </p>
      <EvidenceLinks links={links} />
    </>
  )
}

function TaskForm({ journal, task }: { journal: Journal; task: DevelopmentTask | undefined }) {
  // A task that is no longer active doesn't fill the form: the fields start blank or with their
  // defaults, and a new identifier is proposed.
  const current = task?.active ? task : undefined

  // A failed request throws out of here before the success message and the refresh, so neither
  // happens for an event that wasn't accepted.
  async function publishTaskEvent(field: (name: string) => string) {
    const id = field('id')
    const expected = minutesIn(field('expected'))
    // Holds just what was typed or chosen. The state is looked up in `states` to get its exact
    // type, and an unknown one becomes 'active'.
    const words = {
      id,
      title: field('title'),
      objective: field('objective'),
      phase: field('phase'),
      state: states.find((state) => state === field('state')) ?? 'active',
      progress: field('progress'),
      blocker: field('blocker'),
      nextAction: field('nextAction'),
    }
    // Carries the revision of the known task only if the identifier matches it. With task `a` at
    // revision 7, sending `a` gives 7 and sending `b` gives 0. This compares with `task`, not
    // `current`, so an inactive task can be taken up again by its identifier. A duration of zero
    // or less leaves no expected end.
    const event = () => ({
      ...words,
      revision: id === task?.id ? task.revision : 0,
      eventId: randomId(),
      expectedUntil: expected > 0 ? serverNow() + expected : null,
    })
    // The first argument leaves out `eventId` and `expectedUntil`, because both differ each time
    // `event` is called, even for the same words. The duration is passed instead of the moment it
    // leads to.
    await sendOnce([words, expected], event, (sent) => accountRequest('owner/monitor/task', sent))
    journal.tell('Task event saved with its persistent timing history.')
    journal.refresh()
  }

  // `version` changes with the task's id or revision, for instance from "a 3" to "a 4", and stays
  // the same when a refresh brings the same revision.
  return (
    <JournalForm
      journal={journal}
      subject="development task"
      submitLabel="Publish task update"
      version={`${task?.id} ${task?.revision}`}
      onSend={publishTaskEvent}
    >
      <TaskId current={current?.id} />
      <TextField label="Title" name="title" required maxLength={160} defaultValue={current?.title} />
      <LongTextField
        label="Plain-English objective"
        name="objective"
        required
        maxLength={600}
        defaultValue={current?.objective}
      />
      <TextField label="Phase" name="phase" maxLength={160} defaultValue={current?.phase ?? 'Planning'} />
      <SelectField label="State" name="state" defaultValue={current?.state ?? 'active'} options={states} />
      <LongTextField
        label="Latest meaningful progress"
        name="progress"
        maxLength={1000}
        defaultValue={current?.progress}
      />
      <LongTextField label="Known blocker" name="blocker" maxLength={600} defaultValue={current?.blocker} />
      <LongTextField label="Next action" name="nextAction" maxLength={600} defaultValue={current?.nextAction} />
      <FormField label="Expected stage duration (minutes, optional)">
        <MinutesInput name="expected" />
      </FormField>
    </JournalForm>
  )
}

function TaskId({ current }: { current: string | undefined }) {
  // The initializer runs once for each mount, so the proposed identifier stays the same while the
  // form renders again. Computed in the render itself, it would change with the clock.
  const [newId] = useState(() => `update-${Date.now()}`)
  return <TextField label="Task identifier" name="id" required maxLength={120} defaultValue={current ?? newId} />
}
