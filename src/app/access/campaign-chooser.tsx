/*
 * Decides what to show when the open campaign may not be shown, or when it isn't known yet who is
 * at the device. CampaignChooser combines the result of the access check with the seats and the
 * account that the device remembers. If that yields a library, even an empty one made up here, the
 * visitor gets OwnCampaigns; otherwise a gate page offers ways back to a table, to an account or
 * to an invitation. A fault reported by OwnCampaigns returns through state and shows in the
 * message block that both outcomes share. The two smaller gates hold no state, and their callers
 * decide what follows.
 */
import { useLocation, useNavigate } from '@tanstack/react-router'
import { useState } from 'react'
import { wayBackText } from '#contract/rooms/room-answers.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { listLastSeats, wasGuests } from '#storage/device/room/last-seats.ts'
import { noteProof, signedInAccountId, takeDeviceBack } from '#storage/device/whose.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { CampaignAccess } from './check-campaign-access.ts'
import { GatePage } from './gate-page.tsx'
import { OwnCampaigns } from './own-campaigns.tsx'

interface CampaignChooserProps {
  access: CampaignAccess
  /**
   * Reached only through the Retry button, which is there only while the access is unchecked.
   */
  onRetry: () => void
  /** The open campaign is the account's own now. */
  onOwn: () => void
}

/** Where somebody stands who may not see the device's open campaign. */
export function CampaignChooser({ access, onRetry, onOwn }: CampaignChooserProps) {
  const { unchecked, hasEnded, isNewDevice, isDeleted } = access
  const lastSeats = listLastSeats()
  const wanted = useLocation({ select: ({ href }) => href })
  // Encoding keeps the wanted page in one parameter: /sheet?id=3 becomes from=%2Fsheet%3Fid%3D3,
  // so its own question mark can't mix with that of the link.
  const from = new URLSearchParams({ from: wanted }).toString()
  const lastAccount = signedInAccountId()
  // Whoever signed up at home can begin without a connection, as they can with a second campaign.
  const mayBegin = unchecked && isNewDevice && lastAccount !== null && lastSeats.length === 0
  // Without a library from the check, mayBegin puts an empty one in its place; otherwise this is
  // false and the gate page follows. TypeScript knows that lastAccount isn't null here only
  // because mayBegin tested it and both are constants.
  const library =
    access.library ?? (mayBegin && { user: { id: lastAccount, role: 'member' as const }, members: [], backups: [] })
  const isGuest = lastAccount === null && lastSeats.length > 0
  // Empty means no fault. Any other text takes the place of the deletion and connection messages.
  const [fault, setFault] = useState('')
  const deletion =
    isDeleted &&
    'This browser has deleted the campaign that was on this device, as browsers do when a device runs out of space. Go on from what your account has, or from a backup file.'
  // The order of the two inner cases doesn't matter: mayBegin needs a remembered account and
  // isGuest needs none, so they can't both hold.
  const connection =
    unchecked &&
    (mayBegin
      ? 'There is no connection. Campaigns and character sheets that you have elsewhere come with it.'
      : isGuest
        ? 'There is no connection. Your character comes back with it, and all that you did meanwhile is kept here.'
        : 'Your account could not be checked. Reconnect and retry before opening a campaign.')
  // A deletion and a missing connection can come together, and are then joined into one line.
  // Retry depends on unchecked alone, so it stays while a fault is shown.
  const trouble = (
    <>
      <ErrorLine>{fault || [deletion, connection].filter(Boolean).join(' ')}</ErrorLine>
      {unchecked && (
        <Button variant="secondary" onClick={onRetry}>
          Retry
        </Button>
      )}
    </>
  )
  // This early return has to stay below the hooks, which must run in the same order on every
  // render.
  if (library)
    return (
      <OwnCampaigns library={library} isNewDevice={isNewDevice} onFault={setFault} onOwn={onOwn}>
        {trouble}
      </OwnCampaigns>
    )
  // Two players may share a phone.
  const seats = lastSeats.filter(({ code }) => code === lastSeats[0]?.code)
  // The first seat picks the table. Codes A, A, B give two seats with buttons of their own, and
  // one left over, so the buttons name their table and a link leads to the rest. With no seats
  // both lists are empty and this is false.
  const hasOthers = seats.length < lastSeats.length
  // The page that was open when the seat ended has said so, perhaps in a pocket.
  const hint =
    !hasEnded &&
    seats.length === 0 &&
    (wasGuests()
      ? wayBackText
      : !/^\/(?:\?|$)/.test(wanted) &&
        'This page belongs to a campaign that isn’t open here. If it is yours, sign in. If you play in it, go on in the browser where you joined, or ask the DM for the current invitation.')
  return (
    <GatePage
      title={hasEnded ? 'You have been signed out' : 'Welcome to Coinreckoner'}
      text={
        hasEnded
          ? 'Sign in again to open your campaigns'
          : 'Create an account or sign in to proceed as a Dungeon Master in your own campaign'
      }
    >
      {seats.map(({ code, campaignName, seatId, character, player }) => (
        <AppLink key={seatId} href={`/share?${from}#go-on-${seatId}`} className={buttonClass()}>
          Go back to {hasOthers ? campaignName || sharedCampaignLabel(code) : 'the table'} as {character}
          {player && ` (${player})`}
        </AppLink>
      ))}
      {hasOthers && (
        <AppLink href={`/share?${from}`} className={buttonClass('secondary')}>
          Your other tables
        </AppLink>
      )}
      {hint && <p className="small hint">{hint}</p>}
      <AppLink
        href={hasEnded ? `/account?${from}` : '/account'}
        className={buttonClass(seats.length > 0 ? 'secondary' : 'primary')}
      >
        {hasEnded ? 'Sign in' : 'Create an account or sign in'}
      </AppLink>
      <AppLink href="/share" className={buttonClass('ghost')}>
        Join with a current session invitation
      </AppLink>
      {trouble}
    </GatePage>
  )
}

/** On a device that its DM had lent to a player, and signed in on again: often only so that the player can go on. */
export function WhoGoesOn({ onDm }: { onDm: () => void }) {
  const navigate = useNavigate()
  return (
    <GatePage title="Who goes on here?" text="You lent this device to a player, and are signed in again.">
      <Button
        onClick={() => {
          // Noted before navigating, so that the page at / starts with it in place.
          noteProof(false)
          // Replacing the history entry keeps the Back button from returning to this question.
          void navigate({ to: '/', replace: true })
        }}
      >
        The player
      </Button>
      <Button
        variant="secondary"
        onClick={() => {
          // The device is taken back before the parent hears of it, so whatever onDm sets off
          // finds that done.
          takeDeviceBack()
          onDm()
        }}
      >
        I do, as the DM
      </Button>
      <p className="small hint">
        Have you forgotten the campaign’s password? Go on as the DM, and set a new one in Settings.
      </p>
    </GatePage>
  )
}

/** Nobody knows yet who stands before it. */
export function ShutGate({ text }: { text: string }) {
  return <GatePage text={text} isShut />
}
