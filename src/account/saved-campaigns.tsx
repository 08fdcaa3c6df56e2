/*
 * Lists the account's campaigns that are not archived and lets each be resumed on this device. The
 * list is drawn from the library passed in, but resuming reloads it first and acts on the fresh
 * entry. Before a room is joined, the user may be asked twice: about leaving the current context,
 * and about a more recent campaign of the same name.
 */
import { useRoomState } from '#ledger/use-room-state.ts'
import type { AccountLibrary, LibraryMember } from '#contract/accounts/account-operations.ts'
import { must } from '#model/base/refusal.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { hostingLimitText } from '#rooms/account-service/hosting-limit.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { resumeLabel, resumeMember } from '#rooms/resume-member.ts'
import { roomLabels } from '#rooms/status/room-status.ts'
import { confirmContextChange } from '#shell/drafts/context-guard.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { DeviceRecoveryCopies } from './recovery/device-recovery-copies.tsx'
import type { Account } from './use-account.ts'

interface SavedCampaignsProps {
  library: AccountLibrary
  account: Account
}

/** The shared campaigns in which the account has a seat, to be taken up on this device. */
export function SavedCampaigns({ library: { user, members, hosting }, account }: SavedCampaignsProps) {
  // Archived memberships are left out of the list and of the empty check, so an account that has
  // only archived ones sees the invitation to share.
  const shown = members.filter(({ archived }) => !archived)
  return (
    <section id="account-campaigns" className="grid gap-3">
      <div className="section-head">
        <div>
          <p className="caps hint">HOSTED AND JOINED</p>
          <h2 className="heading">My campaigns</h2>
        </div>
        {hosting.hosted > 0 && <p className="small hint ml-auto">{hostingLimitText(hosting)}</p>}
      </div>
      <DeviceRecoveryCopies userId={user.id} />
      {shown.length === 0 && (
        <p>
          No saved memberships yet.{' '}
          <AppLink href="/share" className="link">
            Open campaign sharing <span className="arrow">→</span>
          </AppLink>
        </p>
      )}
      <ul className="border-t border-ruled">
        {shown.map((member) => (
          <SavedCampaign key={member.code} member={member} account={account} isFull={hosting.atLimit} />
        ))}
      </ul>
    </section>
  )
}

interface SavedCampaignProps {
  member: LibraryMember
  account: Account
  /** The account has as many campaigns online as it may. */
  isFull: boolean
}

function SavedCampaign({ member, account, isFull }: SavedCampaignProps) {
  const { code, role, closed } = member
  const { joined, code: openCode } = useRoomState()
  // Both are needed: a matching code alone does not count unless the device has joined the room.
  const isHere = joined && openCode === code
  const { mode, play } = roomLabels(member)
  // Without a role there is no seat to resume. A closed room can be taken up only by its DM, and
  // only below the hosting limit: a player's closed room is disabled, and so is a DM's at the
  // limit, whereas an open room with a role stays available even then.
  const isLost = !role || (closed && (role !== 'dm' || isFull))

  // Runs inside account.run, so a refusal thrown here is dealt with there. Declining either
  // question ends it quietly without joining.
  async function resume() {
    if (!(await confirmContextChange())) return
    // The entry on screen may be out of date: the room could have been archived, renamed or
    // removed since it was drawn. The name check and the resume therefore both use the reloaded
    // members.
    const { members } = await account.reload()
    // Looked up by code, since names can change and need not be unique.
    const fresh = members.find((one) => one.code === code)
    must(fresh, 'This saved campaign is no longer available. Refresh My campaigns.')
    if (await isMeant(fresh, members)) await resumeMember(fresh)
  }

  return (
    <li className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1 border-b border-line py-2">
      <div className="min-w-0 flex-[1_1_14rem]">
        <h3 className="font-semibold">{libraryCampaignName(member)}</h3>
        <p className="small hint">
          {code} · {mode} · {play}
        </p>
        {!role && (
          <p className="small">
            Your former seat is unavailable. Ask the DM for a current invitation; archived records retain their original
            permissions.
          </p>
        )}
      </div>
      {isHere ? (
        <p className="small font-semibold">Open on this device · Current campaign</p>
      ) : (
        <Button variant="secondary" disabled={account.busy || isLost} onClick={() => void account.run(resume)}>
          {resumeLabel(member)}
        </Button>
      )}
    </li>
  )
}

/** Asks whoever chose the older of two rooms that have one name. */
async function isMeant(member: LibraryMember, members: readonly LibraryMember[]): Promise<boolean> {
  const name = libraryCampaignName(member)
  // Counts only rooms that the list would show and that still have a role. Names are compared
  // without regard to case: choosing “Falkson” last updated at 10 asks if “falkson” was updated at
  // 20, but not the other way round. Equal times ask nothing.
  const isNewerNamesake = (other: LibraryMember) =>
    other.code !== member.code &&
    other.role !== '' &&
    !other.archived &&
    other.updated_at > member.updated_at &&
    libraryCampaignName(other).toLowerCase() === name.toLowerCase()
  // Takes the first match in library order, which with three namesakes need not be the most recent
  // one; its code is the one named in the question.
  const newer = members.find(isNewerNamesake)
  if (!newer) return true
  return askConfirm({
    title: `Open the older “${name}” (${member.code})?`,
    body: `Another campaign named “${name}” was opened or saved more recently (${newer.code}). These are separate rooms; portraits, loot and progress do not sync between them.`,
    confirmLabel: 'Open older entry',
  })
}
