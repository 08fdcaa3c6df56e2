/*
 * Lists the campaigns that aren't open, with when each was last opened and buttons to take it up
 * or remove it. TakeUp picks one of three ways: claiming a campaign without an owner, opening it,
 * or going over from the present room to the campaign's own. The first two run through open in
 * OtherCampaigns, which adds the context guard, the report of a failure and the call of
 * onSwitched. The third asks for confirmation itself and then resumes the seat as DM.
 */
import { reportFailure } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { refuse } from '#model/base/refusal.ts'
import { openedAgoText, readRecents, type RecentCampaign, sortByRecent } from '#platform/campaign-recents.ts'
import { reloadHomeWithResume } from '#platform/navigation-resume.ts'
import { useStored } from '#platform/store.ts'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { opening, resumeMember } from '#rooms/resume-member.ts'
import { confirmContextChange, runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { claimCampaign, openCampaign } from '#storage/device/campaign-registry.ts'
import { readRoomSeatOf } from '#storage/device/room/room-seat.ts'
import { isCutOff } from '#storage/state/room-link.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { ownerOf, whoseCampaign } from '#storage/device/whose.ts'
import { Button } from '#ui/controls/button.tsx'
import { askToDelete } from './ask-to-delete.ts'

interface OtherCampaignsProps {
  campaigns: readonly CampaignEntry[]
  isDeleting: boolean
  onSwitched: (() => void) | undefined
}

/** The campaigns that aren't open, the one that was open last first. */
export function OtherCampaigns({ campaigns, isDeleting, onSwitched }: OtherCampaignsProps) {
  const recents = readRecents()
  // Claiming and opening share this path, with the action as a parameter. onSwitched comes after
  // it in the same callback, so an action that throws skips it, and a dialog that closes on
  // onSwitched stays open beside the failure.
  const open = ({ id }: CampaignEntry, action: (id: string) => void) =>
    runWithContextGuard(
      () =>
        void reportFailure(() => {
          action(id)
          onSwitched?.()
        }, 'That campaign could not be opened.'),
    )
  return (
    <div>
      <h3 className="caps border-b border-ruled pb-1">Recent campaigns</h3>
      <ul aria-label="Recent campaigns">
        {sortByRecent(campaigns, recents).map((campaign) => (
          <li
            key={campaign.id}
            className="flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 border-b border-line py-1"
          >
            <div className="min-w-0 flex-1 basis-24">
              <p className="font-semibold break-words">{campaign.name}</p>
              <p className="small hint">{lastOpenedText(recents.campaigns[campaign.id])}</p>
            </div>
            <TakeUp campaign={campaign} open={open} />
            <Button
              variant="remove"
              aria-label={`Remove ${campaign.name}`}
              disabled={isDeleting}
              onClick={() => void askToDelete(campaign, false)}
            >
              Remove
            </Button>
          </li>
        ))}
      </ul>
    </div>
  )
}

function lastOpenedText(recent: RecentCampaign | undefined): string {
  // A campaign without a record gets the fallback text. A recorded session 4 adds “ · Session 4”;
  // without one the text stands alone.
  const text = openedAgoText(recent?.openedAt) ?? 'Not opened on this device yet'
  return recent?.session ? `${text} · Session ${recent.session}` : text
}

interface TakeUpProps {
  campaign: CampaignEntry
  open: (campaign: CampaignEntry, how: (id: string) => void) => void
}

function claim(id: string): void {
  // Taken before claimCampaign runs, so the reload depends on how the campaign stood before the
  // claim, not after it.
  const isLocked = whoseCampaign(id) === 'locked'
  claimCampaign(id)
  // The gate asks for its password.
  if (isLocked) reloadHomeWithResume()
}

/** Nobody has signed in yet for a campaign that is claimed. */
function TakeUp({ campaign, open }: TakeUpProps) {
  const { joined } = useRoomLink()
  // The value is shared by all rows, so one resume under way disables the button in each of them.
  const isOpening = useStored(opening) !== undefined
  // Holds a seat only if this device is in a room, its link isn't cut off, and a seat is stored
  // for this campaign. Otherwise it is falsy and the button goes through open.
  const room = joined && !isCutOff() && readRoomSeatOf(campaign.id)
  const goOver = async (code: string) => {
    // Asked here because this way doesn't pass through open and its guard. A refusal ends it
    // before anything is resumed.
    if (!(await confirmContextChange())) return
    await resumeMember({ code, role: 'dm' }).catch((error: unknown) => {
      if (!(error instanceof AccountError)) throw error
      // Another device may have closed it; there it can be reopened.
      refuse(`${failureText(error)} Look for “${campaign.name}” in My account.`)
    })
  }
  // Label and action are chosen as one pair: an owner of null gives Claim, any other Open. The
  // handler uses the action only when there is no room to go over to.
  const [verb, how] = ownerOf(campaign.id) === null ? (['Claim', claim] as const) : (['Open', openCampaign] as const)
  return (
    <Button
      variant="secondary"
      aria-label={`${verb} ${campaign.name}`}
      disabled={isOpening}
      // From room to room, no play has to end, as little as from My account.
      onClick={() => (room ? void reportFailure(() => goOver(room.code)) : open(campaign, how))}
    >
      {verb}
    </Button>
  )
}
