/*
 * Runs the member workspace: searching, paging, opening one member, and applying an action after
 * confirmation. MemberList and MemberDetail render what this component holds and call back into
 * it. Reads of the list pass through readLatest, which drops overtaken answers, and then showPage,
 * which also renews the selected record. An action goes from the draft through confirmAction to
 * the service; only after success are the details closed and the page loaded again.
 */
import { Search } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { StaffMember, StaffMemberDetail } from '#contract/accounts/staff-operations.ts'
import { canActOnMember } from '#contract/staff-rights.ts'
import { failureText } from '#platform/failure-text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { useAction } from '#shell/use-action.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import {
  banEnd,
  draftFor,
  memberActionText,
  type MemberActionDraft,
  memberConflictHint,
  memberDraftChanged,
} from './member-action.ts'
import { MemberDetail } from './member-detail.tsx'
import { MemberList } from './member-list.tsx'
import './staff.css'

/**
 * Isn't sent with the query, so it has to agree with how many members the service returns per
 * page.
 */
const pageSize = 30
const sorry = 'Please try again.'

interface MemberManagementProps {
  /** Who looks after the others. */
  userId: string
  role: AccountRole
}

/** Finds members, and does what the staff may do about them. */
export function MemberManagement({ userId, role }: MemberManagementProps) {
  const [found, setFound] = useState<{ members: StaffMember[]; total: number }>()
  // Set together with found when an answer is shown, so the page on screen and its offset match
  // while another is loading.
  const [offset, setOffset] = useState(0)
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('all')
  // The record as last read, kept even when the member isn't on the page shown. Its revision goes
  // out with an action.
  const [selected, setSelected] = useState<StaffMember>()
  const [detail, setDetail] = useState<StaffMemberDetail>()
  /** How long the last ban was to last. */
  const [usualDays, setUsualDays] = useState<MemberActionDraft['days']>('7')
  const { isBusy: busy, fault: error, setFault: setError, carryOut } = useAction()
  const [notice, setNotice] = useState('')
  const returnFocus = useKeptFocus(busy || selected !== undefined)

  const mayAct = canActOnMember(userId, role, selected)
  // The form name contains the member's id, so a draft belongs to one member.
  const edit = useDraft<MemberActionDraft>({
    form: selected && `member-action/${selected.id}`,
    subject: 'moderation action and reason',
    blank: () => draftFor(selected?.role ?? 'member', usualDays),
    isSame: (a, b) => !memberDraftChanged(a, b),
    isOver: !mayAct,
  })
  const { draft, isDirty: unsaved } = edit

  // Takes the selected member from the updater function and not from the closure, so the callback
  // stays the same between renders and doesn't set off the first-load effect again. A member who
  // isn't on the new page keeps the record already held.
  const showPage = useCallback((page: { members: StaffMember[]; total: number }, from: number) => {
    setFound(page)
    setOffset(from)
    // A refresh brings the member's new revision into the draft that waits.
    setSelected((member) => page.members.find(({ id }) => id === member?.id) ?? member)
  }, [])
  const readings = useRef(0)
  /** Nothing, if something else was asked for meanwhile: the list shows that, whichever answer comes last. */
  const readLatest = useCallback(async (...question: Parameters<typeof readMembers>) => {
    // If reading 1 is still open when reading 2 starts, the counter stands at 2; the answer to 1
    // then finds 1 !== 2 and gives undefined.
    readings.current += 1
    const reading = readings.current
    const isLatest = () => reading === readings.current
    try {
      const page = await readMembers(...question)
      return isLatest() ? page : undefined
    } catch (fault) {
      // The failure of an overtaken reading is dropped too, or it would put an error over a newer
      // list.
      if (isLatest()) throw fault
      return undefined
    }
  }, [])
  // Relies on its dependencies keeping their identity; if one changed, the list would go back to
  // the unfiltered first page.
  useEffect(() => {
    readLatest('', 'all', 0).then(
      (page) => page && showPage(page, 0),
      (fault: unknown) => setError(failureText(fault, sorry)),
    )
  }, [readLatest, showPage, setError])

  // Passes failures on to its callers, which report them differently: turnPage catches them, a
  // search leaves them to carryOut.
  const load = async (from: number) => {
    const page = await readLatest(search, status, from)
    if (page) showPage(page, from)
  }
  const turnPage = (from: number) => load(from).catch((fault: unknown) => setError(failureText(fault, sorry)))

  // With nothing unsaved it yields true without asking.
  const confirmDiscard = async (body: string) =>
    !unsaved || askConfirm({ title: 'Discard the unsaved moderation action and reason?', body, tone: 'discard' })

  // The order matters: focus is noted before a dialog can take it, and the old draft is left while
  // its member is still selected. Opening the same member again asks nothing and keeps the draft,
  // but reads the detail anew.
  async function openMemberDetail(member: StaffMember) {
    if (busy) return
    const isOther = member.id !== selected?.id
    returnFocus()
    if (isOther && !(await confirmDiscard('You are about to manage another member.'))) return
    if (isOther) leaveDraft()
    setNotice('')
    setSelected(member)
    // Keeps the previous member's detail from standing under the new name, and blocks applying
    // until the new one has loaded.
    setDetail(undefined)
    await carryOut(async () => setDetail(await accountRequest('staff/member', { id: member.id })), sorry)
  }

  // The chosen days are carried over to the next draft; action and reason are dropped.
  function leaveDraft() {
    setUsualDays(draft.days)
    edit.discard()
  }

  function close() {
    leaveDraft()
    setSelected(undefined)
    setDetail(undefined)
  }

  async function closeDetails() {
    if (!(await confirmDiscard('Member details will close.'))) return
    // On a phone the details stand below a long list.
    document.querySelector('.staff-member[data-chosen]')?.scrollIntoView({ block: 'nearest' })
    close()
  }

  async function applyMemberAction() {
    if (!selected || busy || !detail || !mayAct || draft.reason.trim() === '') return
    // Read before the confirmation, which may move focus.
    const pressed = document.activeElement
    const { action, reason, days, newRole } = draft
    const { id, name, revision } = selected
    // Computed once, so the expiry confirmed is exactly the one sent, however long the dialog
    // stays open.
    const until = banEnd(days)
    if (!(await confirmAction(name, draft, until))) return
    setNotice('')
    const apply = async () => {
      // A rejection here skips the lines below, so the details and the draft stay.
      await accountRequest('staff/action', { id, revision, action, reason, role: newRole, until })
      close()
      setNotice('Member action saved.')
      // Caught on its own: the action is already saved, and carryOut would otherwise report a
      // failed refresh as a failed action.
      await load(offset).catch((fault: unknown) => {
        const why = failureText(fault, 'Use Search / refresh members to try again.')
        setError(`The action was saved, but the member list could not refresh. ${why}`)
      })
    }
    await carryOut(apply, sorry, pressed)
  }

  return (
    <section className="staff-part" aria-labelledby="staff-members-title">
      <header>
        <p className="caps hint">{role.toUpperCase()} WORKSPACE</p>
        <h2 id="staff-members-title" className="heading">
          Member management
        </h2>
        <p className="max-w-200 hint">
          Search current members, review profiles and history, and manage account access. Revocation disables access
          while retaining data. Temporary bans expire automatically. Account restrictions also apply to linked campaign
          seats; anonymous guest play remains available.
        </p>
      </header>
      <Outcome isBusy={busy} error={error}>
        {notice}
      </Outcome>
      {memberConflictHint(error) && <p className="small">{memberConflictHint(error)}</p>}
      <Form
        className="staff-search"
        onSend={() => {
          if (busy) return
          void carryOut(async () => {
            // Starts at the first page, since an old offset could lie beyond the new results.
            await load(0)
            // Whoever has to decide once more sees what was done meanwhile.
            if (selected) setDetail(await accountRequest('staff/member', { id: selected.id }))
          }, sorry)
        }}
      >
        <TextField label="Search members" type="search" maxLength={100} value={search} onChange={setSearch} />
        <SelectField
          label="Account status"
          options={{ all: 'All accounts', active: 'Active', banned: 'Banned', revoked: 'Revoked' }}
          value={status}
          onChange={setStatus}
        />
        <Button type="submit" disabled={busy}>
          <Search className="ico" aria-hidden />
          Search / refresh members
        </Button>
      </Form>
      <div className={selected ? 'staff-beside' : undefined}>
        {found && (
          <MemberList
            members={found.members}
            total={found.total}
            offset={offset}
            pageSize={pageSize}
            chosenId={selected?.id}
            busy={busy}
            onOpen={(member) => void openMemberDetail(member)}
            onPage={(from) => void turnPage(from)}
          />
        )}
        {selected && (
          <MemberDetail
            key={selected.id}
            member={selected}
            detail={detail}
            role={role}
            mayAct={mayAct}
            edit={edit}
            busy={busy}
            onApply={() => void applyMemberAction()}
            onClose={() => void closeDetails()}
          />
        )}
      </div>
    </section>
  )
}

/** Says what comes of an action, and asks whether it is to be done. */
function confirmAction(name: string, { action, days, newRole }: MemberActionDraft, until: number | null) {
  // The same text as the preview in ActionForm, so both describe the action alike.
  const { summary, effects } = memberActionText(action, name, days, newRole)
  // until is also set for other actions when days isn't 'permanent', so the action is checked as
  // well.
  const expiry = action === 'ban' && until !== null ? [`Scheduled expiry: ${formatMoment(until)}.`] : []
  const danger = ['ban', 'revoke', 'clear-profile'].includes(action) ? ({ tone: 'danger', copy: null } as const) : {}
  return askConfirm({
    title: 'Apply this member action?',
    body: [summary, '', ...effects, ...expiry, '', 'This action and reason are recorded in the moderation log.'].join(
      '\n',
    ),
    ...danger,
    confirmLabel: 'Apply member action',
  })
}

function readMembers(search: string, status: string, offset: number) {
  // The search text can contain characters such as & or #, so it is encoded: "a&b" goes out as
  // a%26b. status comes from the fixed choices of the select field.
  return accountRequest(`staff/members?q=${encodeURIComponent(search)}&status=${status}&offset=${offset}`)
}
