/*
 * Draws one row of the library with its resume button, and below it the details and rarer actions
 * that its name opens and closes. What a row offers follows from the member's role and room state,
 * from whether its room is open on this device, and from whether the account is at its hosting
 * limit. The actions of the row run through `account.run` and its buttons are disabled while the
 * account is busy. The work on the shared campaign itself is done in `online-campaigns.ts`;
 * archiving and saving recovery records are done here.
 */
import { Archive, ArchiveRestore, ArrowRight, ChevronDown, Download, Trash2 } from 'lucide-react'
import { clsx } from 'clsx'
import { useId, useState } from 'react'
import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { resumeLabel } from '#rooms/resume-member.ts'
import { roomLabels, seatNames } from '#rooms/status/room-status.ts'
import { copyTellsAll } from '#storage/backup/backup-names.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { showChange } from '../lost-answer.ts'
import type { Account } from '../use-account.ts'
import { OpeningStatus } from './opening-status.tsx'
import {
  copyLacksLibrary,
  confirmCampaignDelete,
  exportOnlineCampaign,
  renameCampaign,
  resumeLibraryCampaign,
} from './online-campaigns.ts'

/**
 * The empty key is for a member whose seat is gone. `as const` keeps the names as literal types
 * for the icon.
 */
const emblems = { dm: 'Desk', player: 'Inventory', '': 'Locked' } as const

interface LibraryCampaignProps {
  member: LibraryMember
  account: Account
  /** The account has as many campaigns online as it may. */
  isFull: boolean
  /**
   * Set by the list, which knows the other rooms; it adds the warning about separate portraits,
   * loot and progress.
   */
  hasNamesake: boolean
}

/** A campaign of the library: its one button in the row, and what is rarer below it. */
export function LibraryCampaign({ member, account, isFull, hasNamesake }: LibraryCampaignProps) {
  const { code, role, closed, viewOnly, archived } = member
  const { joined, code: openCode } = useRoomState()
  // The code alone isn't enough: the room must also be joined at present.
  const isHere = joined && openCode === code
  // `isHere` gives just the first value. A row that becomes the current one later keeps the state
  // that the member left it in.
  const [isOpen, setOpen] = useState(isHere)
  const detailsId = useId()
  const { mode, room, play } = roomLabels(member)
  // Resuming needs a seat. A closed room can be reopened by its DM alone, and only below the
  // hosting limit. So a closed room is blocked for a player, and for a DM when `isFull`; an open
  // room stays available to both at the limit.
  const isLost = !role || (closed && (role !== 'dm' || isFull))
  return (
    <li className={clsx('account-campaign', isHere && 'account-campaign--here')}>
      <div className="account-campaign-head">
        <FantasyIcon ui={emblems[role]} size={40} />
        <div className="account-campaign-name">
          <h3>
            <button type="button" aria-expanded={isOpen} aria-controls={detailsId} onClick={() => setOpen(!isOpen)}>
              {libraryCampaignName(member)}
            </button>
          </h3>
          <p className="small hint">
            <span className={archived ? undefined : 'read-aloud'}>{archived ? 'ARCHIVED' : 'SHARED CAMPAIGN'} · </span>
            {seatNames[role]} · {code} · Last opened or saved {formatMoment(member.updated_at)}
          </p>
          <OpeningStatus code={code} />
        </div>
        <p className="small account-campaign-room">
          {/* “Live” would say that somebody plays now. */}
          <span>{closed || viewOnly ? room : mode}</span>
          <span className="read-aloud"> · </span>
          <span className="hint">{play}</span>
        </p>
        <Button
          variant="secondary"
          disabled={account.busy || isLost}
          onClick={() => void account.run(() => resumeLibraryCampaign(code, account))}
        >
          {resumeLabel(member)}
          {role && <ArrowRight className="ico" aria-hidden />}
        </Button>
        <ChevronDown className="ico" aria-hidden />
      </div>
      <div id={detailsId} className="small account-campaign-more" hidden={!isOpen}>
        {isHere && <p className="font-semibold">Open on this device · Current campaign</p>}
        {role === 'dm' && (
          <p>
            {closed
              ? 'You are the DM. This room is closed. Reopen its saved shared state to continue; players will need new invitations.'
              : 'You are the DM of this campaign.'}{' '}
            {copyTellsAll} {copyLacksLibrary}
          </p>
        )}
        {!role && (
          <p>
            Your former seat is unavailable. Ask the DM for a current invitation; archived records retain their original
            permissions.
          </p>
        )}
        {hasNamesake && <p>Other rooms share this name. Each room has separate portraits, loot and progress.</p>}
        <CampaignActions member={member} account={account} />
      </div>
    </li>
  )
}

/**
 * Which buttons appear depends on the member: recovery records need `has_recovery`, and the copy
 * and the deletion need the DM's seat. Renaming, archiving and forgetting are there without a seat
 * too.
 */
function CampaignActions({ member, account }: Pick<LibraryCampaignProps, 'member' | 'account'>) {
  const { code, role, archived } = member
  const name = libraryCampaignName(member)
  // Shared props for the buttons below, spread into each of them, so that none can start while
  // another action runs.
  const button = (action: () => Promise<unknown>) => ({
    variant: 'ghost' as const,
    disabled: account.busy,
    onClick: () => void account.run(action),
  })

  // Collects the pages into one list before the download, so a request that fails halfway leaves
  // no partial file.
  async function saveRecords() {
    const records: object[] = []
    let after: string | undefined
    // The first request has no `after`; later ones send the `next` of the page before. If two
    // pages carry a `next` and the third has none, the loop makes three requests and ends.
    do {
      const page = await accountRequest('recovery-records', { code, ...(after !== undefined && { after }) })
      records.push(...page.records)
      after = page.next
    } while (after !== undefined)
    await downloadJson(`Coinreckoner-recovery-${code}.json`, { code, records })
  }

  // One action for both directions: it sends the opposite of the present state, and the refresh
  // then brings the row up to date.
  async function archive() {
    await accountRequest('archive', { code, archived: !archived })
    await showChange(account.refresh())
  }

  const ArchiveIcon = archived ? ArchiveRestore : Archive
  return (
    <div className="account-campaign-acts">
      {member.has_recovery && <Button {...button(saveRecords)}>Download recovery records</Button>}
      <Button {...button(() => renameCampaign(member, account))}>Rename</Button>
      {role === 'dm' && (
        <>
          <Button {...button(() => exportOnlineCampaign(member, account))}>
            <Download className="ico" aria-hidden />
            Download a copy
          </Button>
          <Button {...button(() => confirmCampaignDelete(member, account))} className="text-alarm">
            Delete shared campaign
          </Button>
        </>
      )}
      <span>
        <IconButton label={`${archived ? 'Unarchive' : 'Archive'} ${name}`} {...button(archive)}>
          <ArchiveIcon className="ico" aria-hidden />
        </IconButton>
        <IconButton label={`Forget ${name}`} {...button(() => account.removeFromLibrary('membership', code))}>
          <Trash2 className="ico" aria-hidden />
        </IconButton>
      </span>
    </div>
  )
}
