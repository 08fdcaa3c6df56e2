/*
 * Decides what the room tab shows: the joined room, or one of the ways into a room. Room combines
 * the published room state, the invitation in the address and a local choice of way; StartPanel,
 * JoinPanel, WayBack and Welcome report back through callbacks that change that choice. Creating a
 * room and saving it to the account run through the shared room actions, so their lock holds for
 * the whole tab. StatusLine and the banners stand above whichever part is shown. Welcome also
 * lists earlier seats and lets a DM name the campaign before it goes online.
 */
import { useLocation } from '@tanstack/react-router'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { useActiveCampaign } from '#ledger/use-campaign-name.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { hasSessionEnded } from '#rooms/account-service/account-markers.ts'
import { isGenericCampaignName } from '#rooms/campaign-names.ts'
import { runMembershipSave } from '#rooms/membership-saves.ts'
import { loadRoomTools, type RoomTools } from '#rooms/resume-room.ts'
import { roomStatusLines } from '#rooms/status/room-status.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { renameCampaign } from '#storage/device/campaign-registry.ts'
import { hasAwaitedSeat, type LastSeat, listLastSeats } from '#storage/device/room/last-seats.ts'
import { subscribeSeat } from '#storage/device/seat.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { signedInAccountId, subscribeVerifiedAccount } from '#storage/device/whose.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { tabPanel } from '#ui/menus/tabs.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useFault } from '#ui/messages/use-fault.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { EndedSession } from './ended-session.tsx'
import { useClearInvitation, useInvitation } from './invitation.ts'
import { JoinPanel } from './join-panel.tsx'
import { LastSeatSlip, type LostSeat, seatsFor, WayBack } from './way-back.tsx'
import { JoinedRoom } from './joined-room.tsx'
import { OtherInvitation } from './other-invitation.tsx'
import { RoomActionProvider, useRoomActions } from './room-action.tsx'
import type { RoomMode } from './room-modes.ts'
import { StartPanel } from './start-panel.tsx'
import { TableScene } from './table-scene.tsx'
import { useRoomArrival } from './use-room-arrival.ts'

/** The hub's first tab: the shared room, or the ways into one. */
export function RoomControls() {
  // Room calls useRoomActions itself, so the provider has to stand above it and can't be part of
  // what Room renders.
  return (
    <RoomActionProvider>
      <Room />
    </RoomActionProvider>
  )
}

/** Into a room: a new one, or somebody else's, where they may have sat before or have just lost their seat. */
type Way = { to: 'start' } | { to: 'join'; ownSeats: readonly LastSeat[]; lost?: LostSeat | undefined }

/**
 * Picks the part to show in two steps: isHere first, then way. The joined room wins unless
 * somebody is still sitting down or is following an invitation elsewhere. Otherwise “join” with
 * seats of one's own gives WayBack, “join” without them JoinPanel, “start” StartPanel, and no way
 * at all Welcome.
 */
function Room() {
  const { joined, viewOnly, error, lostRoom } = useRoomState()
  const { isBusy, changeRoom, runRoomAction } = useRoomActions()
  const keepFocus = useKeptFocus(isBusy)
  const isSeatAwaited = useSyncExternalStore(subscribeVerifiedAccount, hasAwaitedSeat)
  const link = useInvitation()
  const clearLink = useClearInvitation()
  /** Whoever has just given a character up is led to the next one, and not to those of others on the device. */
  const isAnew = useLocation({ select: ({ state }) => state.characterId !== undefined })
  // Undefined stands for Welcome. The value is kept when somebody joins, so the panel they came
  // through can finish, and is set anew from the invitation once joined turns false again.
  const [way, setWay] = useState<Way>()
  // Joining publishes joined before the panel is done. While this is true, the panel stays mounted
  // instead of giving way to JoinedRoom.
  const [isSeating, setSeating] = useState(false)
  /** An invitation leads into another room, while the seat in this one stays. */
  const [isGoingOver, setGoingOver] = useState(false)
  // Set when the room exists but its save to the account failed. The banner with the retry appears
  // only while joined, and a retry that succeeds clears it.
  const [isUnnamed, setUnnamed] = useState(false)
  const [startFault, setStartFault] = useFault()
  // Each invitation opens the way into its room, and begins anew there.
  const linkKey = Object.values(link).join(' ')
  // The key starts empty, so an invitation present on the first render already counts as a change
  // and sets the way before anything is shown.
  const [followed, setFollowed] = useState({ linkKey: '', joined })
  // Adjusts state during rendering, which React answers by rendering again before the children.
  // The new pair must be stored in the same pass, or the condition would hold on each render and
  // never settle.
  if (followed.linkKey !== linkKey || followed.joined !== joined) {
    setFollowed({ linkKey, joined })
    setGoingOver(false)
    // What led into a room stays until somebody has sat down.
    if (!joined) setWay(link.code ? { to: 'join', ownSeats: isAnew ? [] : seatsFor(link) } : undefined)
  }

  /** The server knows already whose room it is, but not yet what they call it. */
  const saveRoomToAccount = async (room: RoomTools) => {
    // The second handler turns a rejection into false. Without it, a failed save would reach the
    // catch in createRoom and be told as a room that could not be reached, although its mode had
    // been set by then.
    const isSaved = await room.saveMembershipLink().then(
      () => true,
      () => false,
    )
    setUnnamed(!isSaved)
    if (isSaved) toast.success('Room saved to My account. Resume this campaign on your other devices.')
  }
  const createRoom = (mode: RoomMode) =>
    runRoomAction(async () => {
      // A fault left from the last attempt would otherwise stand beside the new one while it runs.
      setStartFault('')
      try {
        const room = await loadRoomTools()
        // Both steps form one function, so that runMembershipSave covers the mode and the account
        // save together and askIfLost gets the whole attempt.
        const create = async () => {
          // Comes before the account save: if this fails, the save is skipped and the reason goes
          // to StartPanel through startFault.
          await room.setRoomMode(mode)
          await saveRoomToAccount(room)
        }
        await room.askIfLost(() => runMembershipSave(create))
      } catch (error) {
        // It may take a while to mend, such as a campaign that is too large.
        setStartFault(failureText(error, 'The room could not be reached.'))
      }
    })

  // Shows the way into the invited room while joined stays true. Since neither the link nor joined
  // changes here, the adjustment during rendering doesn't undo it.
  const goOver = () => {
    setGoingOver(true)
    setWay({ to: 'join', ownSeats: seatsFor(link) })
  }
  // Clearing the invitation changes linkKey, and that resets isGoingOver on the next render.
  // Somebody who had a seat is thus back in their room, while anybody else sees Welcome.
  const goBack = () => {
    setWay(undefined)
    clearLink()
  }

  // A lost room written as “K7MQ2P.s1” gives code “K7MQ2P” and session “s1”; without a dot,
  // session falls back to an empty text. JoinPanel gets both only where the invitation carries no
  // code, so an invitation comes first.
  const [code = '', session = ''] = lostRoom.split('.')
  // Whoever is just sitting down goes on to the campaign from there.
  const isHere = joined && !isSeating && !isGoingOver
  // WayBack and JoinPanel both count as “join”, so going from one to the other doesn't scroll.
  // Welcome is undefined here.
  const shown = isHere ? 'room' : way?.to
  // Begins with the part shown first, so opening the page leaves the scroll position alone.
  const lastShown = useRef(shown)
  useEffect(() => {
    // Another part in the same place begins at its top, as a page of its own would.
    if (lastShown.current !== shown) window.scrollTo(0, 0)
    lastShown.current = shown
  }, [shown])
  return (
    <section
      className="hub-panel"
      aria-busy={isBusy}
      {...tabPanel('hub', 'room')}
      onFocus={({ target }) => keepFocus(target)}
    >
      <div className="hub-news">
        {joined && viewOnly && <EndedSession />}
        {!joined && error && (
          <p role="status" className="banner font-semibold">
            {error}
          </p>
        )}
        {!joined && isSeatAwaited && (
          <p className="banner">
            You played here with an account. <TextLink href="/account#account-sign-in">Sign in</TextLink> to go on at
            your table.
          </p>
        )}
        {isHere && link.code && <OtherInvitation link={link} onFollow={goOver} />}
        <StatusLine />
        {joined && isUnnamed && (
          <div className="banner">
            <ErrorLine>
              Room saved to your account, but its display name could not be updated. Retry the account save to finish
              naming it.
            </ErrorLine>
            <Button variant="secondary" disabled={isBusy} onClick={() => void changeRoom(saveRoomToAccount)}>
              Retry account save
            </Button>
          </div>
        )}
      </div>
      {isHere ? (
        <JoinedRoom />
      ) : (
        <div className="hub-main hub-way-in">
          {way?.to === 'join' && way.ownSeats.length > 0 ? (
            <WayBack
              seats={way.ownSeats}
              onSeating={setSeating}
              onBack={goBack}
              onOther={(lost) => setWay({ to: 'join', ownSeats: [], lost })}
            />
          ) : way?.to === 'join' ? (
            <JoinPanel
              key={linkKey}
              link={link.code ? link : { ...link, code, session }}
              lost={way.lost}
              onSeating={setSeating}
              onBack={goBack}
            />
          ) : way?.to === 'start' ? (
            <StartPanel
              fault={startFault}
              onBack={() => setWay(undefined)}
              onCreate={(mode) => void createRoom(mode)}
            />
          ) : (
            <Welcome
              onStart={() => setWay({ to: 'start' })}
              onJoin={() => setWay({ to: 'join', ownSeats: [] })}
              onSeating={setSeating}
            />
          )}
        </div>
      )}
    </section>
  )
}

/** How the room is, and whether it has everything. */
function StatusLine() {
  const room = useRoomState()
  const isOnline = useIsOnline()
  const isGuest = useSyncExternalStore(subscribeSeat, isGuestSession)
  const lines = roomStatusLines(room, { online: isOnline, ephemeral: isGuest })
  const { mode, room: place, play, turn, save } = lines
  const arrival = useRoomArrival()
  // The dot is lit only when all four hold. A joined room that has not synced yet (lastSync 0) or
  // reports an error shows it off, even with the device online.
  const isConnected = isOnline && room.joined && room.lastSync > 0 && !room.error
  return (
    <p className="hub-status">
      <i className={isConnected ? 'dot' : 'dot dot--off'} />
      <span>
        {arrival === 'there' ? (
          <>
            {mode} · {place} · {play} · {turn && <strong>{turn}</strong>}
            {turn && ' · '}
            {save}
          </>
        ) : arrival === 'coming' ? (
          'Connecting…'
        ) : (
          `${awayText(isOnline, room.error)}${room.pending > 0 ? ` ${save}` : ''}`
        )}
      </span>
    </p>
  )
}

/**
 * Being offline outranks the room's own error. Online, an empty error means that no answer has
 * come so far, which gets the waiting text.
 */
function awayText(isOnline: boolean, error: string): string {
  if (!isOnline) return 'The room could not be reached.'
  return error || 'The room is slow to answer. Still waiting…'
}

/** Asks whoever hosts a campaign that has no name of its own: in its room, it couldn't be renamed. */
function CampaignName() {
  const { id, name } = useActiveCampaign()
  // Holds the name from when the field was mounted. With the current name, the first typed letter
  // would make it no longer generic and take the field away mid-word. Welcome keys the component
  // by campaign, so another campaign starts with its own name.
  const [first] = useState(name)
  const [typed, setTyped] = useState('')
  if (!isGenericCampaignName(first)) return null
  return (
    <TextField
      label="Name of your campaign"
      hint="Players read it on every screen. Without one, they see a code."
      value={typed}
      maxLength={60}
      // At once: on an iPhone, the field keeps the focus when “Start a room” is pressed.
      onChange={(text) => {
        setTyped(text)
        // The field keeps the raw text, so a space between words can be typed, while the registry
        // gets it trimmed. “ Saltmarsh ” is stored as “Saltmarsh”; a blank field puts the first
        // name back.
        void reportFailure(async () => renameCampaign(id, text.trim() || first))
      }}
    />
  )
}

/**
 * Each callback moves Room: onStart and onJoin set its way, and onSeating keeps Welcome on screen
 * while one of the listed seats is being taken.
 */
interface WelcomeProps {
  onStart: () => void
  onJoin: () => void
  onSeating: (isSeating: boolean) => void
}

function Welcome({ onStart, onJoin, onSeating }: WelcomeProps) {
  const isDm = useSeat().role === 'dm'
  const { id: campaignId } = useActiveCampaign()
  // Passed as a function, so the device is read once on mounting and not on each render. Later
  // changes show only after onLost reads the list again.
  const [lastSeats, setLastSeats] = useState(listLastSeats)
  const [fault, setFault] = useState('')
  const { isLocked } = useRoomActions()
  const accountId = useSyncExternalStore(subscribeVerifiedAccount, signedInAccountId)
  const isOnline = useIsOnline()
  return (
    <>
      <h2 className="join-name">Gather your party</h2>
      <TableScene />
      {lastSeats.map((seat) => (
        <LastSeatSlip
          key={seat.seatId}
          seat={seat}
          isNamed
          onSeating={onSeating}
          onLost={({ why }) => {
            // The reason is kept apart from the list, because the slip that reported it may be
            // gone after the next line. React calls listLastSeats there as an updater, which reads
            // the remaining seats anew.
            setFault(why)
            setLastSeats(listLastSeats)
          }}
        />
      ))}
      <ErrorLine>
        {fault || (hasSessionEnded() && 'You have been signed out. Sign in again to open your campaigns.')}
      </ErrorLine>
      <p>One shared ledger for your adventure. Host a room or enter your dungeon master’s code.</p>
      {isDm && <CampaignName key={campaignId} />}
      <div className="actions">
        {isDm && (
          <Button disabled={isLocked} onClick={onStart}>
            Start a room
          </Button>
        )}
        <Button variant={isDm || lastSeats.length > 0 ? 'secondary' : 'primary'} disabled={!isOnline} onClick={onJoin}>
          Join a room
        </Button>
        {!isDm && accountId === null && (
          <AppLink href="/account" className={buttonClass('ghost')}>
            Are you the DM? Sign in
          </AppLink>
        )}
        {accountId && isGuestSession() && (
          <AppLink href="/?view=home" className={buttonClass('ghost')}>
            Are you the DM? Open your campaign
          </AppLink>
        )}
      </div>
      <p className="small hint">
        Local DM play uses the owned campaign saved on this device and can continue without a connection. Shared Live
        and Turn-based rooms need a connection to the server, including passing a shared-room turn.
      </p>
    </>
  )
}
