/*
 * Records the start and end of play sessions, along with the downtime and party splits that are
 * settled at those moments. SessionForm waits for the campaign table, and FormWithTable works out
 * from it which session runs, which plan of days is pending and which splits are due. Sending the
 * form either opens the question about downtime or goes through begin, while ending goes through
 * end; both meet in record, which builds the command, and in finish, which reports it. Plans are
 * made first and approved afterwards, so a session that takes days with it needs two steps. All
 * presses that record something share recordedAt, which holds them off for a moment after the
 * buttons change.
 */
import { useId, useLayoutEffect, useRef, useState } from 'react'
import { countOf, cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { daysSinceLastEvening } from '#model/rules/finance/passed-days.ts'
import { preparedDays } from '#model/rules/finance/prepared-days.ts'
import { bringsSeason } from '#model/rules/trade/season/season-due.ts'
import { tellOutcome } from '#ledger/run.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { captureSeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useCommandForm } from '../use-command-form.ts'
import { TextLink } from '../links/text-link.tsx'
import { DaysInAll } from './days-in-all.tsx'
import { DowntimeQuestion } from './downtime-question.tsx'
import { editingEnds } from './editing-ends.ts'
import { planAgain, planDays } from './plan-days.ts'
import { sessionInfo } from './session-info.ts'
import { useSessionName } from './session-name.ts'
import { decideSplit, splitsAtSessionEnd, SplitRequests } from './split-requests.tsx'

interface SessionFormProps {
  onStart?: () => void
  onEnd?: () => void
  /** A link leads to another screen. */
  onLeave?: () => void
  /** Days are prepared and reviewed beside it: until there are some, they are the next step while an evening goes on. */
  isReviewed?: boolean
}

/** Starts and ends the evenings of play, and lets the days pass that lie between them. */
export function SessionForm(props: SessionFormProps) {
  const table = useTable()
  return table && <FormWithTable table={table} {...props} />
}

/** On the map of a fight, tokens stay: one whose loot is given would hold them the next evening, too. */
async function leaveLastFight(): Promise<void> {
  // Taken before the first await: loading the module may take a while, and makeRoom should get the
  // seat as it was when this was called.
  const begun = captureSeatContext()
  const { makeRoom } = await import('#ledger/encounters/make-room.ts')
  await makeRoom(begun)
}

/** As long as a double press may take. */
const pressPause = 700

/**
 * Much of what is shown is derived anew from the table on each render, so that changes by another
 * DM show through. State of its own is limited to the open question, the approval and the refused
 * splits.
 */
function FormWithTable({
  table,
  onStart,
  onEnd,
  onLeave,
  isReviewed = false,
}: SessionFormProps & { table: CampaignTable }) {
  const { journal } = table
  const { running, number } = sessionInfo(journal)
  // The field names the next session, even while one goes on. With Session 4 running, number is 4
  // and 5 is suggested; once it has ended, number itself is 5, so the suggestion stays the same.
  const { name, setName } = useSessionName(`Session ${running ? number + 1 : number}`)
  const { command, commandBatch } = useLedgerActions()
  const { joined, viewOnly } = useRoomState()
  const isPaused = joined && viewOnly
  const { isBusy, error, run, hush } = useCommandForm({ done: '', failed: 'Could not save' })
  const formId = useId()
  // Minus infinity lets the very first press through, since any time is more than the pause away
  // from it.
  const recordedAt = useRef(-Infinity)
  // Where somebody else begins meanwhile, the answer would end what they began.
  const current = running?.id ?? ''
  // Holds the id of the session that ran when the question was opened, with an empty string for
  // none. Undefined means that no question is open, so the two must not be mixed up.
  const [askedIn, setAskedIn] = useState<string>()
  const isAsking = askedIn === current
  // Or it would ask again once theirs has ended.
  if (askedIn !== undefined && !isAsking) setAskedIn(undefined)
  // Works through its cleanup, which React runs when the running session changes. The pause thus
  // also starts when somebody else begins or ends one, before the changed buttons are painted.
  useLayoutEffect(() => () => void (recordedAt.current = performance.now()), [current])
  // Keeps an id instead of a tick, so that an approval can't pass over to another plan that takes
  // the place of the one reviewed.
  const [approvedId, setApprovedId] = useState('')
  const [declined, setDeclined] = useState<readonly string[]>([])
  const pending = preparedDays(table)
  const isApproved = pending !== undefined && pending.id === approvedId
  // Without a running session there is no end at which a split could be decided.
  const splits = running ? splitsAtSessionEnd(table) : []
  // A campaign that never stored a preference is reminded. A stored preference of 0 days turns the
  // reminder off, which is why the switch below sends at least 1 when turned on.
  const { enabled: isReminded = true, days: usualDays = 0 } = journal.downtimePrompt ?? {}
  const passedDays = daysSinceLastEvening(journal).reduce((sum, { days }) => sum + days, 0)
  // The key takes in what a press would send: the running session, the name, the approval and the
  // refused splits. A changed answer therefore isn't sent under the key of the former one.
  const { commandId } = useCommandId([running?.id, name, approvedId, ...declined].join('|'))

  const record = (end: boolean): Promise<CommandOutcome> => {
    // Says which session the form saw running, or null for none, so that the command carries the
    // state it was decided on.
    const seen = { end, before: running?.id ?? null }
    // Ending keeps the running session's own name, because the text field already belongs to the
    // next one.
    const session = { kind: 'session', name: end && running ? running.name : name.trim(), ...seen } as const
    // Days go along with a start alone. Ending leaves a pending plan as it is, even when its box
    // is ticked.
    const downtime = !end && isApproved ? { downtimeId: pending.id } : {}
    // Both buttons work from the same key, yet ending and starting are two different commands and
    // need two ids.
    const id = end ? `${commandId}-end` : commandId
    if (splits.length === 0) return command({ ...session, ...downtime, id })
    const decisions = splits.map((request) => decideSplit(request, !declined.includes(request.id)))
    // The splits are decided ahead of the session's change and in one batch with it, under a
    // single id. Every split listed gets an answer: granted unless it was declined.
    return commandBatch(id, [...decisions, { ...session, ...downtime }])
  }
  const finish = (outcome: CommandOutcome, text: string) => {
    recordedAt.current = performance.now()
    tellOutcome(outcome, text)
    // Looks at the fight as it was when the button was pressed. Nobody waits for the map to be
    // cleared, and a failure there is dropped, since the session has been recorded by then.
    if (readWorld(journal.world).combat) void leaveLastFight().catch(() => undefined)
  }
  const begin = (prepare?: () => Promise<unknown>) =>
    run(
      async () => {
        // Players could look on, but not play.
        if (isPaused) await (await loadRoomTools()).resumePlay()
        // Runs before the session is recorded; if it throws, no session begins.
        await prepare?.()
        return record(false)
      },
      (outcome) => {
        // A plan from day 0 over 3 days gives day 3.
        const day = isApproved ? ` It is day ${pending.fromDay + pending.days} now.` : ''
        finish(outcome, `“${name.trim()}” has begun.${day}${isPaused ? ' Play resumed, with a new join link.' : ''}`)
        // Forgets the typed name, so that the field goes back to suggesting the one after this.
        setName(undefined)
        setAskedIn(undefined)
        onStart?.()
      },
    )

  const submit = () => {
    // The next button lies where the last one was: a double press, or one just after somebody else's, would end the session
    // that had begun.
    if (performance.now() - recordedAt.current < pressPause) return
    // A pending plan has settled the days already, and its button is disabled until the plan is
    // approved. Without a plan the question comes first, unless the reminder is off.
    if (!pending && isReminded) setAskedIn(current)
    else void begin()
  }
  const end = () => {
    if (performance.now() - recordedAt.current < pressPause) return
    void run(
      () => record(true),
      (outcome) => {
        finish(outcome, `Recorded session ended.${joined ? ' Room access is unchanged.' : ''}`)
        onEnd?.()
      },
    )
  }
  // Zero begins the session at once. Any other number just prepares a plan and closes the
  // question; the session then waits for that plan to be approved in the form.
  const answerDays = (days: number) => {
    // No further days aren't no days at all: the next evening asks again.
    if (days === 0) void begin(passedDays > 0 ? undefined : () => command({ kind: 'downtime-preference', days }))
    else
      void run(
        () => {
          // Cut because the prefix could push a long session name past 100 characters.
          const plan = { name: cutText(`Before ${name.trim()}`, 100), days, advanceSeason: bringsSeason(table, days) }
          return command(planDays(table, plan))
        },
        () => setAskedIn(undefined),
      )
  }

  // An error is shown in one place at a time: in the question while that is open, otherwise above
  // the buttons.
  return (
    <Form id={formId} className="grid gap-4" onSend={submit}>
      <TextField
        label="Name of the next session"
        hint="Players read it as play begins. The session counts only what is entered from then on."
        required
        maxLength={100}
        value={name}
        onChange={setName}
      />
      {pending ? (
        <>
          <section
            tabIndex={-1}
            className="slip downtime-review"
            data-tone="paper"
            aria-label="Downtime before this session"
          >
            {isReviewed ? (
              <p className="font-semibold">
                {pending.name} · {countOf(pending.days, 'day')}
              </p>
            ) : (
              <DaysInAll table={table} receipt={pending} />
            )}
            <TextLink href="/features/downtime#campaign-finance" onClick={onLeave}>
              Review downtime calculations
            </TextLink>
            {!isReviewed && (
              <div className="flex flex-wrap gap-2 pt-2">
                <Button
                  variant="outline"
                  disabled={isBusy}
                  onClick={() => void run(() => command(planAgain(table, pending)))}
                >
                  Recalculate downtime
                </Button>
                <Button
                  variant="ghost"
                  disabled={isBusy}
                  onClick={() => void run(() => command({ kind: 'downtime-cancel', downtimeId: pending.id }))}
                >
                  Cancel downtime
                </Button>
              </div>
            )}
          </section>
          <CheckboxRow
            label="I approve the downtime plan."
            checked={isApproved}
            disabled={isBusy}
            onChange={(isTicked) => setApprovedId(isTicked ? pending.id : '')}
          />
        </>
      ) : (
        !isReviewed && (
          <Disclosure variant="inline" summary="Campaign finances & downtime">
            <SwitchRow
              label="Remind me to set downtime before sessions"
              checked={isReminded}
              onChange={(isOn) =>
                void run(() => command({ kind: 'downtime-preference', days: isOn ? Math.max(1, usualDays) : 0 }))
              }
            />
          </Disclosure>
        )
      )}
      {splits.length > 0 && (
        <SplitRequests table={table} requests={splits} declined={declined} onChange={setDeclined} />
      )}
      {running && (
        <p className="small hint">
          Ending a session moves its messages and its ledger into the session’s archive.{editingEnds(table)}
        </p>
      )}
      {!isAsking && <ErrorLine>{error}</ErrorLine>}
      <div className="flex flex-wrap gap-2">
        <Button
          type="submit"
          // Most evenings end without another one.
          variant={running && !pending ? 'outline' : 'primary'}
          disabled={isBusy || !name.trim() || (pending && !isApproved)}
        >
          {pending ? 'Approve downtime & start session' : running ? 'End & start next' : 'Start session'}
        </Button>
        {running && (
          <Button variant={isReviewed ? 'ghost' : 'secondary'} disabled={isBusy} onClick={end}>
            End recorded session
          </Button>
        )}
      </div>
      {isAsking && (
        <DowntimeQuestion
          usual={usualDays}
          passed={passedDays}
          isBusy={isBusy}
          error={error}
          // What was worked out comes first in the form.
          returnFocus={['.downtime-review', '[type=submit]'].map((part) => `#${CSS.escape(formId)} ${part}`).join()}
          onAnswer={answerDays}
          onClose={() => {
            // Comes before closing, or an error already read in the question would turn up again
            // in the form.
            hush()
            setAskedIn(undefined)
          }}
        />
      )}
    </Form>
  )
}
