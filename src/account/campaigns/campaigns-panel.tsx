/*
 * Draws the campaigns panel of the account page: what this device can go on with, the account's
 * online campaigns and those stored here. The library comes in as a prop, while room, seat and
 * ledger state come from hooks. `useHasNoCampaign` ties the parts together: it helps to choose the
 * main button, adds a hint to an empty list and decides whether the device's campaign manager
 * shows. The filters live in `LibraryCampaigns` and are lost when it unmounts. Keeping a campaign
 * goes through `account.run` and ends with a refresh, so that the list can show it.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { CampaignManager } from '#desk/campaigns/campaign-manager.tsx'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { countOf } from '#model/base/text.ts'
import { hostingLimitAdvice, hostingLimitText } from '#rooms/account-service/hosting-limit.ts'
import { askIfOwn, listGuestSeats } from '#rooms/guest-seats.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { hasPendingCommands } from '#rooms/room-state-store.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { homePath } from '#shell/links/app-paths.ts'
import { useWantedPage } from '#shell/links/use-wanted-page.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { showChange } from '../lost-answer.ts'
import type { PanelProps } from '../account-panels.tsx'
import { PagePart } from '../page-part.tsx'
import { DeviceRecoveryCopies } from '../recovery/device-recovery-copies.tsx'
import type { Account } from '../use-account.ts'
import {
  type CampaignFilters,
  filterLibraryCampaigns,
  namesakesOf,
  noFilters,
  showsDmEncounters,
} from './campaign-filters.ts'
import './campaigns.css'
import { LibraryCampaign } from './library-campaign.tsx'

/**
 * Adds an optional key to the router's own state type, so that the link for a first campaign may
 * pass `startsCampaign`. It is a matter of types and leaves nothing at run time.
 */
declare module '@tanstack/react-router' {
  interface HistoryState {
    /** Whoever pressed for a first campaign isn't asked for one again. */
    startsCampaign?: boolean
  }
}

/** The campaigns in which the account has a seat, and those of this device. */
export function CampaignsPanel({ library: { user, members, backups, hosting }, account }: PanelProps) {
  // True for an account without campaigns too, as it may still become a DM's. It picks the wording
  // about encounters and shows the allowance; somebody who only plays sees the allowance once they
  // host a room or are at the limit.
  const isDm = showsDmEncounters(members, user.role)
  return (
    <div className="account-shelf">
      <section id="account-campaigns" className="account-shelf-head" aria-labelledby="account-campaigns-title">
        <p className="caps hint">HOSTED AND JOINED</p>
        <div className="section-head">
          <h2 id="account-campaigns-title" className="heading">
            My campaigns
          </h2>
          {(isDm || hosting.hosted > 0 || hosting.atLimit) && <Allowance hosting={hosting} />}
        </div>
      </section>
      <OpenCampaign account={account} isFirst={members.length === 0 && backups.length === 0} />
      <div className="account-shelf-list">
        <PagePart>
          <DeviceRecoveryCopies userId={user.id} />
        </PagePart>
        <PagePart>
          <LibraryCampaigns members={members} account={account} isFull={hosting.atLimit} />
        </PagePart>
      </div>
      <div className="account-shelf-notes small">
        <ul>
          <li>
            <ArrowLink href="#account-device-campaigns" hashScrollIntoView={false}>
              Campaigns on this device
            </ArrowLink>
          </li>
          <li>
            <ArrowLink href="#account-backups" hashScrollIntoView={false}>
              Cloud backup versions
            </ArrowLink>
          </li>
        </ul>
        <p className="hint">
          Online campaigns that you host or join while signed in are here by themselves. If one is missing, open it and
          choose Keep this campaign in my account. DMs can resume or reopen theirs on another signed-in device; players
          need their current assigned seat. This does not upload a local-only campaign.
        </p>
      </div>
      <section id="account-encounters" className="account-also">
        {isDm ? (
          <div>
            <h2 className="subheading">DM encounters</h2>
            <p className="small hint">
              Build private encounters in your account and export them to the app. You can also build directly in your
              account-owned campaign, including offline.
            </p>
          </div>
        ) : (
          <p className="small">Running a game of your own? Build private encounters in your account:</p>
        )}
        <AppLink href="/encounters?storage=personal" className={buttonClass('secondary')}>
          Open DM encounters
        </AppLink>
      </section>
      <section id="account-device-campaigns" className="grid gap-2 pt-8">
        <h2 className="heading">Campaigns on this device</h2>
        <p className="small hint">
          These campaigns are stored on this device, separately from your online campaigns and cloud backups.
        </p>
        <PagePart>
          <DeviceCampaigns />
        </PagePart>
      </section>
    </div>
  )
}

/** Until a campaign is the account's own, the window has a guest's seat, which nobody gave to a player. */
export function useHasNoCampaign(): boolean {
  // Both halves are needed: a player who joined a room has a real seat, and a DM's seat means that
  // there is a campaign here even without a room. So “player” and not joined gives true, “dm” and
  // not joined gives false.
  const { joined } = useRoomState()
  return useSeat().role === 'player' && !joined
}

/**
 * The manager is left out while there is no campaign of the account's own, and the text points to
 * the button at the top of the panel instead.
 */
function DeviceCampaigns() {
  return useHasNoCampaign() ? (
    <p>Continue on this device to open a campaign here, or to start one.</p>
  ) : (
    <CampaignManager heading={false} />
  )
}

/**
 * At the limit a second text follows directly after the first. It begins with the full stop that
 * ends the first one, so `hostingLimitText` has to come without its own.
 */
function Allowance({ hosting }: Pick<AccountLibrary, 'hosting'>) {
  return (
    <p data-testid="hosting-allowance" className="small hint account-allowance">
      {hostingLimitText(hosting)}
      {hosting.atLimit &&
        `. You can host up to ${countOf(hosting.limit, 'online campaign')}; Reopen as DM and Restore shared records are unavailable until you are under the limit. ${hostingLimitAdvice}`}
    </p>
  )
}

/** What this device does next. */
function OpenCampaign({ account, isFirst }: { account: Account; isFirst: boolean }) {
  // The page to which the member goes back. It serves as the target of the continue link and,
  // through its `join=` parameter, as the sign of an invitation.
  const wanted = useWantedPage()
  // Many friends make an account on their way to the table: a campaign of their own would lead them away from it.
  const isInvited = wanted.includes('join=')
  // The hook stands first because `&&` stops at the first false value: behind `isFirst` it would
  // be called in some renders and skipped in others, which React forbids. With no campaign here,
  // no members, no backups and no invitation, “Start your first campaign” is the primary button
  // and “Continue” the secondary one. If one of these fails, “Continue” is primary.
  const startsFirst = useHasNoCampaign() && isFirst && !isInvited
  // The line above the buttons waits for the ledger, so that it doesn't name a current campaign
  // before one is loaded.
  const { ready } = useLedgerState()
  const { joined, code } = useRoomState()

  // Puts the open room into the account's library. Its button is disabled unless a room is joined,
  // and it runs inside `account.run` like the other actions.
  async function saveMembership() {
    // Takes the first guest seat of this device, if there is one. With an empty list `seat` is
    // undefined and no question is asked.
    const [seat] = listGuestSeats()
    // A no to the question whether the seat is one's own ends the action before anything is saved.
    if (seat && !(await askIfOwn([seat]))) return
    await (await loadRoomTools()).saveMembershipLink()
    // The refresh has to follow the saved link: an earlier one would fetch a library that doesn't
    // have this campaign yet.
    await showChange(account.refresh())
    // Pending commands are looked up after the waiting, so the message tells how things stand now.
    // Keeping the campaign doesn't submit them, hence the reminder.
    account.showStatus(
      hasPendingCommands()
        ? 'This campaign is kept in your account. Your turn still has pending changes; submit it in Multiplayer to share those changes.'
        : 'This campaign is kept in your account. You can resume it on another signed-in device.',
    )
  }

  return (
    <div data-tone="paper" className="sheet account-slip">
      {ready && !startsFirst && !isInvited && (
        <p className="subheading">{joined ? `Current room · ${code}` : 'Current device campaign'}</p>
      )}
      {startsFirst && (
        <AppLink href={homePath} state={{ startsCampaign: true }} className={buttonClass('primary', 'account-great')}>
          Start your first campaign
        </AppLink>
      )}
      <AppLink href={wanted} returnLink className={buttonClass(startsFirst ? 'secondary' : 'primary', 'account-great')}>
        {isInvited ? 'Back to the invitation' : 'Continue on this device'}
      </AppLink>
      {!startsFirst && !isInvited && (
        <Button variant="secondary" disabled={account.busy || !joined} onClick={() => void account.run(saveMembership)}>
          <Plus className="ico" aria-hidden />
          Keep this campaign in my account
        </Button>
      )}
    </div>
  )
}

/**
 * The record type asks for a label for each value of the filter: a role added to `CampaignFilters`
 * doesn't compile until it has one here. “Seat unavailable” stands for members whose role is
 * empty.
 */
const roles: Record<CampaignFilters['role'], string> = {
  all: 'All roles',
  dm: 'DM',
  player: 'Player',
  unavailable: 'Seat unavailable',
}
const states: Record<CampaignFilters['state'], string> = {
  all: 'All room states',
  active: 'Playing',
  viewing: 'View-only',
  closed: 'Closed',
}

/**
 * `isFull` isn't used for the list itself. It goes on to the rows, where it blocks the reopening
 * of closed rooms.
 */
interface LibraryCampaignsProps extends Pick<AccountLibrary, 'members'> {
  account: Account
  isFull: boolean
}

/**
 * Namesakes are looked for among all members, not among the shown ones, so a row still warns about
 * a room of the same name that the filters hide.
 */
function LibraryCampaigns({ members, account, isFull }: LibraryCampaignsProps) {
  const [filters, setFilters] = useState(noFilters)
  // Lays the changed part over the present filters: choosing a role keeps the search text, the
  // state and the tick for archived campaigns.
  const change = (part: Partial<CampaignFilters>) => setFilters({ ...filters, ...part })
  const shown = filterLibraryCampaigns(members, filters)
  // Has to stay above the early return for an empty list, since hooks must run in the same order
  // in every render.
  const isNewDevice = useHasNoCampaign()
  if (members.length === 0)
    return (
      <>
        <p className="account-nothing">
          No online campaigns yet. <ArrowLink href="/share">Open campaign sharing</ArrowLink>
        </p>
        {isNewDevice && (
          <p className="small hint mt-2">
            Made one on another device? There, press “Save current campaign” in My account → Backups. Then press
            “Continue on this device” here. Did you sign in with another email address then? Use that one again.
          </p>
        )}
      </>
    )
  // Both helpers write through `change`: `field` gives value and handler to the text and the
  // choices, `tick` to the checkbox.
  const { field, tick } = inputsFor(filters, change)
  return (
    <>
      <FilterLine
        search={<SearchField label="Search campaigns" placeholder="Name or campaign ID" {...field('search')} />}
      >
        <Choice label="Campaign role" options={roles} {...field('role')} />
        <Choice label="Room state" options={states} {...field('state')} />
        <Button variant="ghost" onClick={() => setFilters(noFilters)}>
          Clear campaign filters
        </Button>
      </FilterLine>
      <ul className="account-campaigns">
        {shown.map((member) => (
          <LibraryCampaign
            key={member.code}
            member={member}
            account={account}
            isFull={isFull}
            hasNamesake={namesakesOf(member, members).length > 0}
          />
        ))}
      </ul>
      <div className="account-campaigns-foot">
        <p className="small hint">
          <FoundCount>
            {shown.length} of {countOf(members.length, 'campaign')} shown.
          </FoundCount>{' '}
          Filters do not remove campaigns or recovery copies.
        </p>
        <CheckboxRow label="Show archived campaigns" {...tick('showsArchived')} />
      </div>
    </>
  )
}

/**
 * One type parameter ties the options, the value and the handler together, so a role can't be
 * passed to the choice of room states.
 */
interface ChoiceProps<Value extends string> {
  label: string
  options: Record<Value, string>
  value: Value
  onChange: (value: Value) => void
}

function Choice<Value extends string>({ label, options, value, onChange }: ChoiceProps<Value>) {
  return <Select aria-label={label} options={options} value={value} onChange={onChange} />
}
