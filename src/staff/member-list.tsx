/*
 * Renders one page of members with the range shown and buttons for the pages before and after. It
 * holds no list of its own: members, total and offset come from the parent, and a page button only
 * asks for another offset. Once that offset arrives as a prop, the effect moves focus to the count
 * line.
 */
import { useEffect, useRef } from 'react'
import type { StaffMember } from '#contract/accounts/staff-operations.ts'
import { countOf } from '#model/base/text.ts'
import { formatDay, formatMoment } from '#platform/format-moment.ts'
import { Button } from '#ui/controls/button.tsx'

interface MemberListProps {
  members: readonly StaffMember[]
  /** How many match in all, and where this page begins among them. */
  total: number
  /**
   * Zero-based, and moved in steps of pageSize.
   */
  offset: number
  pageSize: number
  chosenId: string | undefined
  busy: boolean
  onOpen: (member: StaffMember) => void
  onPage: (offset: number) => void
}

/** One page of the members. */
export function MemberList({ members, total, offset, pageSize, chosenId, busy, onOpen, onPage }: MemberListProps) {
  // With 65 members, 30 to a page and offset 60, the line shows 61–65 and Next is disabled, since
  // 90 is not below 65. With no members it shows 0–0.
  const first = total === 0 ? 0 : offset + 1
  const count = useRef<HTMLParagraphElement>(null)
  // Starts at the current offset, so the first run of the effect finds no difference and doesn't
  // take focus when the list appears.
  const shown = useRef(offset)
  useEffect(() => {
    // Another page begins at its top, which may be screens above the button for it.
    if (shown.current !== offset) count.current?.focus()
    // Stored after the comparison; before it, the two would be equal and focus would never move.
    shown.current = offset
  }, [offset])
  return (
    <div>
      <p ref={count} tabIndex={-1} className="small hint">
        {countOf(total, 'member')} · Showing {first}–{Math.min(offset + pageSize, total)}
      </p>
      <ul className="staff-list">
        {members.map((member) => (
          <li key={member.id} className="staff-member" data-chosen={member.id === chosenId || undefined}>
            <div>
              <h3 className="staff-name">{member.name}</h3>
              {member.email && <p className="small hint">{member.email}</p>}
            </div>
            <p className="small">
              {member.role} · {member.status}
              {member.status === 'banned' &&
                (member.ban_until === null ? ' permanently' : ` until ${formatMoment(member.ban_until)}`)}
            </p>
            <div className="small hint">
              <p>Member since: {formatDay(member.member_since)}</p>
              <p>Last Online: {member.last_online === null ? 'Not recorded yet' : formatMoment(member.last_online)}</p>
            </div>
            <Button variant="secondary" disabled={busy} onClick={() => onOpen(member)}>
              Manage<span className="read-aloud"> {member.name}</span>
            </Button>
          </li>
        ))}
      </ul>
      <p className="flex justify-between pt-1">
        <Button variant="ghost" disabled={busy || offset === 0} onClick={() => onPage(offset - pageSize)}>
          Previous members
        </Button>
        <Button variant="ghost" disabled={busy || offset + pageSize >= total} onClick={() => onPage(offset + pageSize)}>
          Next members
        </Button>
      </p>
    </div>
  )
}
