/*
 * Shows one registered log with its retired spans, and lets it be retired after a confirmation or
 * reinstated at once. Both changes take the same way: an event is sent inside `journal.run`, the
 * logs are read again, the confirmation closes and the outcome is told. Whether the confirmation
 * is open is the parent's state, so a line only asks for it to change. Built-in logs get a note in
 * place of the button.
 */
import { useId, useState } from 'react'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import type { MonitorLog } from '#contract/accounts/monitor-journal.ts'
import { randomId } from '#contract/cryptography.ts'
import { sendsOnce } from '#ledger/repeated-requests.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { formatElapsed, formatMonitorTime } from '../monitor-text.ts'
import { type Journal, readLogs } from './use-journal.ts'

/**
 * Made once for the module, so the lines share it and it outlasts any of them being closed or
 * removed.
 */
const sendOnce = sendsOnce<SentTo<'owner/monitor/registry/retire'>>()

interface LogLineProps {
  journal: Journal
  log: MonitorLog
  /** Whether its retirement is being confirmed. */
  isRetiring: boolean
  /**
   * Asks the parent to open or close the confirmation. It is also called with false once a change
   * has gone through.
   */
  onRetiring: (isRetiring: boolean) => void
}

/** A registered log, and whether anybody still expects entries in it. */
export function LogLine({ journal, log, isRetiring, onRetiring }: LogLineProps) {
  const { id, name, description, mode, expectedMs, lastSuccessAt, builtin, revision, retired, retirements } = log
  const keepFocus = useKeptFocus(isRetiring || journal.isBusy)

  // The order matters. The logs are read only after the change was accepted, so the line gets the
  // new revision for its next change. If sending or reading throws, the steps after it don't run,
  // and the confirmation stays open with its reason.
  const changeLogRetirement = (change: 'retire' | 'reinstate', reason = '') =>
    journal.run(async () => {
      // A function, so that the event id is made when an event is needed and not on every call. A
      // log without a revision counts as 0. The log "tavern" at revision 2, retired without a
      // reason, sends that id, revision 2 and an empty reason.
      const event = () => ({ id, revision: revision ?? 0, reason, eventId: randomId() })
      // The key holds the change, the log and the reason, but neither the revision nor the event
      // id. Another reason therefore makes another request. The change is also the last part of
      // the operation's name.
      await sendOnce([change, id, reason], event, (sent) => accountRequest(`owner/monitor/registry/${change}`, sent))
      journal.keep(await readLogs())
      onRetiring(false)
      journal.tell(
        change === 'retire'
          ? `${name} retired. Its history stays in Monitoring logs and exports; daily reports list it under Retired logs instead of reporting missing data.`
          : `${name} reinstated. Daily coverage resumes now; the retired span is shown as retired, not as a gap.`,
      )
    })

  return (
    <Disclosure
      variant="inline"
      summary={`${name} · ${id}${retired ? ' · retired' : ''}`}
      bodyClassName="monitor-issue-more"
    >
      <p>{description}</p>
      <p className="small hint">
        {mode} · expected interval {expectedMs ? formatElapsed(expectedMs) : 'event driven'} · last successful check{' '}
        {formatMonitorTime(lastSuccessAt)}
      </p>
      {retired && (
        <p>
          <strong>Retired</strong> {formatMonitorTime(retired.retiredAt)} by {retired.retiredBy.name}
          {retired.reason ? `: ${retired.reason}` : '.'} No missing-data gaps are reported while retired; all stored
          entries stay in Monitoring logs and exports.
        </p>
      )}
      {retirements.length > 0 && (
        <ul className="small" aria-label={`Earlier retired spans of ${name}`}>
          {retirements.map(({ retiredAt, retiredBy, reinstatedAt, reinstatedBy }) => (
            <li key={retiredAt}>
              Retired {formatMonitorTime(retiredAt)} by {retiredBy.name} · reinstated {formatMonitorTime(reinstatedAt)}{' '}
              by {reinstatedBy?.name ?? 'owner'}
            </li>
          ))}
        </ul>
      )}
      {builtin ? (
        <p className="small hint">Built-in log maintained in code; it cannot be retired.</p>
      ) : (
        <>
          {isRetiring && (
            <Retirement
              name={name}
              isBusy={journal.isBusy}
              onRetire={(reason) => void changeLogRetirement('retire', reason)}
              onCancel={() => onRetiring(false)}
            />
          )}
          <Button
            variant="secondary"
            hidden={isRetiring}
            disabled={journal.isBusy}
            onClick={() => {
              // Reinstating needs neither confirmation nor reason, so it is sent straight away.
              if (retired) return void changeLogRetirement('reinstate')
              // Called while the button is still there to have the focus; opening the confirmation
              // hides it.
              keepFocus()
              onRetiring(true)
            }}
          >
            {retired ? `Reinstate ${name}` : `Retire ${name}…`}
          </Button>
        </>
      )}
    </Disclosure>
  )
}

interface RetirementProps {
  name: string
  isBusy: boolean
  /**
   * The reason is optional, so it may be empty.
   */
  onRetire: (reason: string) => void
  onCancel: () => void
}

/**
 * Asks before a log is retired. The reason lives in this component, which is removed when the
 * confirmation closes, so the next one starts without the old text.
 */
function Retirement({ name, isBusy, onRetire, onCancel }: RetirementProps) {
  // Unique to each form on the page, so the title and detail it is labelled by are its own.
  const id = useId()
  const [reason, setReason] = useState('')
  return (
    <Form
      className="monitor-retirement"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-detail`}
      onSend={() => onRetire(reason)}
    >
      <h4 id={`${id}-title`}>Retire {name}?</h4>
      <p id={`${id}-detail`} className="small">
        Nothing is deleted: every stored entry stays readable and exportable, and the change is recorded in this log's
        history. From now on daily reports stop reporting missing data for it and list it under Retired logs. You can
        reinstate it at any time.
      </p>
      <TextField
        label="Reason (optional)"
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the button that opened this is gone
        autoFocus
        maxLength={500}
        value={reason}
        onChange={setReason}
      />
      <p className="monitor-buttons">
        <Button type="submit" variant="danger" disabled={isBusy}>
          Retire log
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
      </p>
    </Form>
  )
}
