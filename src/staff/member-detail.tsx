/*
 * Renders one member's details with the moderation history and, where the viewer may act, the form
 * for an action. It keeps no state: the draft, the busy flag and the loaded detail come from the
 * parent, and applying or closing is handed back to it. ActionForm takes the same props and
 * rebuilds its preview from the draft on each render, so the text follows the choices at once.
 */
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { StaffMember, StaffMemberDetail } from '#contract/accounts/staff-operations.ts'
import { assignableRoles, banDurations, memberActions } from '#contract/staff-rights.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import type { Draft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { type Choice, SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { banEnd, memberActionText, type MemberActionDraft } from './member-action.ts'

interface MemberDetailProps {
  member: StaffMember
  /** None until it has loaded. */
  detail: StaffMemberDetail | undefined
  /** The viewer's. */
  role: AccountRole
  /**
   * When false, a sentence takes the place of ActionForm, so there is nothing to submit.
   */
  mayAct: boolean
  /**
   * Owned by the parent, so it outlasts a refresh of the member or of detail.
   */
  edit: Draft<MemberActionDraft>
  busy: boolean
  onApply: () => void
  onClose: () => void
}

/** Who a member is, what was done about them, and what can be done now. */
export function MemberDetail(props: MemberDetailProps) {
  const { member, detail, mayAct, busy, onClose } = props
  // Without a loaded detail or a profile in it, the image and the mail link are left out.
  const { portrait = '', introduction, contact_email: contact } = detail?.profile ?? {}
  return (
    <article className="sheet staff-detail" data-tone="paper" aria-labelledby="staff-member-title">
      <h3 id="staff-member-title" ref={takeFocus} tabIndex={-1} className="subheading">
        Manage {member.name}
      </h3>
      {detail && (
        <div className="staff-profile">
          {portrait && <img src={portrait} alt={`${member.name}'s profile`} />}
          <p className="say">{introduction || 'No introduction yet.'}</p>
          {contact && (
            <a className="link" href={`mailto:${contact}`}>
              Messaging email: {contact}
            </a>
          )}
        </div>
      )}
      {mayAct ? <ActionForm {...props} /> : <p>This account is protected from actions by your role.</p>}
      <div>
        <h4 className="caps hint">Moderation history</h4>
        {detail?.history?.length ? (
          <ol className="staff-history small">
            {detail.history.map(({ action, created_at, actor, reason }, index) => (
              <li key={index}>
                <b>{action}</b> · {formatMoment(created_at)} · {actor || 'Former staff'}
                <br />
                {reason}
              </li>
            ))}
          </ol>
        ) : (
          <p className="small">
            {detail && !detail.history ? 'What was decided about you is for the others.' : 'No recorded actions.'}
          </p>
        )}
      </div>
      <Button variant="secondary" disabled={busy} onClick={onClose}>
        Close member details
      </Button>
    </article>
  )
}

/** The list may be long, and on a phone it stands above. */
function takeFocus(title: HTMLElement | null) {
  // Being a module-level function, this ref keeps its identity, so React calls it when the title
  // mounts and with null when it unmounts. An inline function would run after each render and pull
  // focus out of the reason field while somebody types. Another member gets a new key from the
  // parent, hence a new title and focus again.
  title?.focus()
}

function ActionForm({ member, detail, role, edit, busy, onApply }: MemberDetailProps) {
  const { action, reason, days, newRole } = edit.draft
  const { summary, effects } = memberActionText(action, member.name, days, newRole)
  // Worked out anew at each render, so this time moves on while the form stands open. The time
  // that is sent is computed when the form is applied.
  const expiry = action === 'ban' ? banEnd(days) : null
  // The fieldset locks the controls inside it while busy. Submitting also needs a loaded detail
  // and a reason that is more than spaces, conditions that applyMemberAction checks again.
  return (
    <Form onSend={onApply}>
      <fieldset disabled={busy} className="grid gap-3 min-w-0">
        <SelectField label="Member action" options={offeredTo(role, memberActions)} {...edit.field('action')} />
        {action === 'ban' && (
          <SelectField label="Ban duration" options={offeredTo(role, banDurations)} {...edit.field('days')} />
        )}
        {action === 'role' && <SelectField label="Staff role" options={assignableRoles} {...edit.field('newRole')} />}
        <div className="staff-preview small">
          <h4 className="caps hint">Before you apply this action</h4>
          <p>
            <strong>{summary}</strong>
          </p>
          <ul>
            {effects.map((effect) => (
              <li key={effect}>{effect}</li>
            ))}
          </ul>
          {expiry !== null && (
            <p>
              Approximate expiry if applied now: {formatMoment(expiry)}. The confirmation shows the scheduled expiry.
            </p>
          )}
          <p>A reason is required. The action and reason are recorded in moderation history.</p>
        </div>
        <LongTextField
          label="Reason"
          required
          maxLength={1000}
          rows={3}
          aria-label="Moderation reason"
          {...edit.field('reason')}
        />
        <DraftNotice of={edit} />
        {edit.isDirty && (
          <p className="small">Unsaved moderation action and reason. Refreshing members keeps this draft.</p>
        )}
        <Button type="submit" disabled={!detail || reason.trim() === ''}>
          Apply member action
        </Button>
      </fieldset>
    </Form>
  )
}

type Offers<Name extends string> = Readonly<Record<Name, { label: string; roles: readonly AccountRole[] }>>

/**
 * Keeps the entries whose roles include the viewer's. Their order is that of Object.entries:
 * integer-like keys such as '1' and '7' come first in ascending order, however they were written
 * down.
 */
function offeredTo<Name extends string>(role: AccountRole, offers: Offers<Name>): Choice<Name>[] {
  // Object.entries types its keys as plain strings; the cast brings back Name.
  const entries = Object.entries(offers) as [Name, Offers<Name>[Name]][]
  return entries.filter(([, { roles }]) => roles.includes(role)).map(([value, { label }]) => ({ value, label }))
}
