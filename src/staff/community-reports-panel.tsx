/*
 * Fetches the open community reports, gathers them by reported handle, and lets staff hide or show
 * a profile or dismiss its reports. The panel holds the state: the reports, the typed reasons and
 * one action status that both loading and deciding report to. ReportedProfile renders its props
 * and calls back. A decision goes out through act, which then loads the list again, so what is
 * shown comes from the service and is not patched locally.
 */
import { useCallback, useEffect, useState } from 'react'
import type { CommunityAction, CommunityReport } from '#contract/accounts/staff-operations.ts'
import { failureText } from '#platform/failure-text.ts'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import './staff.css'

/** The community profiles that members reported, for the staff to decide about. */
export function CommunityReportsPanel() {
  // Undefined until the first answer, which shows the loading line; an empty array is an answer
  // and shows that nothing is open.
  const [reports, setReports] = useState<CommunityReport[]>()
  const { isBusy: acting, fault: error, setFault: setError, carryOut } = useAction()
  /** By handle. */
  const edit = useDraft<Partial<Record<string, string>>>({
    form: 'community-reports',
    subject: 'reasons for community decisions',
    // A handle without an entry has no reason yet, so readers fall back to ''. Emptying a field
    // stores undefined, as for a handle never typed in.
    blank: () => ({}),
  })
  const reasons = edit.draft

  // Handles its own rejection, so the promise resolves even when the request fails. That keeps act
  // from reporting a decision as failed when just the reload after it went wrong.
  const load = useCallback(
    () =>
      accountRequest('staff/community-reports').then(
        (answer) => setReports(answer.reports),
        (fault: unknown) => setError(failureText(fault, 'Could not load community reports.')),
      ),
    [setError],
  )
  useEffect(() => void load(), [load])

  // readUntil is the created_at of the first report in the handle's group, so it depends on the
  // order the reports are in.
  async function act(handle: string, action: CommunityAction, readUntil?: number) {
    await carryOut(async () => {
      // Dismissing is possible without a reason, so this may be ''. Hiding and showing need more
      // than spaces.
      const reason = reasons[handle] ?? ''
      await accountRequest('staff/community-action', { handle, action, reason, read_until: readUntil })
      // Reached only once the request has succeeded; after a rejection the typed reason stays for
      // another try.
      edit.change({ [handle]: undefined })
      await load()
    }, 'Could not update that profile.')
  }

  return (
    <section className="staff-part" aria-labelledby="staff-reports-title">
      <header>
        <p className="caps hint">STAFF</p>
        <h2 id="staff-reports-title" className="heading">
          Community profile reports
        </h2>
      </header>
      <Outcome isBusy={acting} error={error} />
      {!reports && <p className="hint">Loading…</p>}
      {reports?.length === 0 && <p className="hint">No open reports.</p>}
      {reports && reports.length > 0 && (
        <ul className="staff-list">
          {[...groupBy(reports, ({ handle }) => handle)].map(([handle, about]) => (
            <ReportedProfile
              key={handle}
              handle={handle}
              reports={about}
              reason={reasons[handle] ?? ''}
              acting={acting}
              onReason={(reason) => edit.change({ [handle]: reason || undefined })}
              onAct={(action) => void act(handle, action, about[0]?.created_at)}
            />
          ))}
        </ul>
      )}
    </section>
  )
}

interface ReportedProfileProps {
  handle: string
  reports: readonly CommunityReport[]
  reason: string
  /** Any profile is being decided about. */
  acting: boolean
  onReason: (reason: string) => void
  onAct: (action: CommunityAction) => void
}

function ReportedProfile({ handle, reports, reason, acting, onReason, onAct }: ReportedProfileProps) {
  // The first report speaks for the whole group on name and hidden state, and the hidden state
  // decides whether the button sends 'show' or 'hide'. The defaults cover an empty group.
  const { name = '', community_hidden: isHidden = false } = reports[0] ?? {}
  return (
    <li className="staff-reported">
      <div>
        <p>
          <AppLink href={`/community/${handle}`} className="staff-name">
            {name} (@{handle})
          </AppLink>
          <span className="hint">
            {' '}
            · {countOf(reports.length, 'report')}
            {isHidden && ' · hidden'}
          </span>
        </p>
        <ul className="staff-complaints">
          {reports.map(({ id, reason: complaint, reporter, created_at }) => (
            <li key={id}>
              “{complaint}”{' '}
              <span className="hint small">
                — {reporter}, {formatMoment(created_at)}
              </span>
            </li>
          ))}
        </ul>
      </div>
      <div className="staff-decision">
        <TextField label="Reason (recorded in the moderation log)" maxLength={500} value={reason} onChange={onReason} />
        <Button
          variant="secondary"
          disabled={acting || reason.trim() === ''}
          onClick={() => onAct(isHidden ? 'show' : 'hide')}
        >
          {isHidden ? 'Show profile again' : 'Hide profile'}
        </Button>
        <Button variant="ghost" disabled={acting} onClick={() => onAct('dismiss')}>
          Dismiss reports
        </Button>
      </div>
    </li>
  )
}
