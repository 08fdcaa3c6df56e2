import { useRouter } from '@tanstack/react-router'
import { type ComponentType, type ReactNode, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { countShownCampaigns, followCampaign, subscribeSnapshot } from '#ledger/snapshot.ts'
import { preloadEngine } from '#ledger/engine.ts'
import { useLedgerState, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { useWaitingImports } from '#ledger/use-room-state.ts'
import { keepApplicationOffline } from '#platform/offline-worker.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { painted } from '#platform/painted.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { useStored } from '#platform/store.ts'
import { dismissToastsToPress, earlyToasts } from '#platform/toasts.ts'
import { subscribeSeat } from '#storage/device/seat.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { ownsOpenCampaign, subscribeVerifiedAccount } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { PreviewGuard } from '#shell/preview/preview-guard.tsx'
import { RoomLoadingSlot } from '#shell/connection/room-slots.tsx'
import { ShellSlotsContext } from '#shell/frame/shell-slots.ts'
import { ReviewCardContext } from '#shell/review/review-cards.ts'
import { SplitViewProvider } from '#shell/panes/split-view-provider.tsx'
import { loadIconLookup } from '#ui/icons/icon-lookup.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import { WayOutContext } from '#ui/messages/way-out.ts'
import { PlayerDisplayHost } from './player-display-host.tsx'
import { shellSlots } from './shell-slots.ts'
import { wayOutForDm, wayOutForPlayers } from './way-out-of-refusal.ts'

const PlayerNotices = lazyPart(async () => (await import('./player-notices.tsx')).PlayerNotices, Nothing)

const ChatCourier = lazyPart(async () => (await import('#share/chat/stored-outboxes.ts')).ChatCourier, Nothing)

const HeardArrivals = lazyPart(async () => (await import('#shell/chat/heard-arrivals.tsx')).HeardArrivals, Nothing)

/**
 * Messages that waited for a connection go out whatever screen the page is opened with, and those that come in are heard
 * there.
 */
function RoomMail() {
  return (
    useRoomLink().joined && (
      <>
        <ChatCourier />
        <HeardArrivals />
      </>
    )
  )
}

/** Few players ask for something that the DM answers later. */
const ImportNotifier = lazyPart(async () => (await import('#share/import-notifier.tsx')).ImportNotifier, Nothing)

function ImportNotices() {
  const { code } = useRoomLink()
  const isPlayer = useSeat().role === 'player'
  const waiting = useWaitingImports()
  const [first, setFirst] = useState<{ code: string | undefined; asked: number }>()
  if (waiting > 0 && isPlayer && first?.code !== code) setFirst({ code, asked: waiting })
  return code !== undefined && first?.code === code && <ImportNotifier key={code} code={code} asked={first.asked} />
}

/** Nothing sounds before a press. */
const SceneAmbience = lazyPart(async () => (await import('#shell/ambience/scene-ambience.tsx')).SceneAmbience, Nothing)

const DiceOverlay = lazyPart(async () => (await import('#shell/dice/dice-overlay-host.tsx')).DiceOverlayHost, Nothing)

/** Whatever shows requests comes after the first screen. */
const ReviewCard = lazyPart(async () => (await import('./review-cards.ts')).ReviewCard)

const RemovedDrafts = lazyPart(async () => (await import('#shell/drafts/removed-drafts.ts')).RemovedDrafts, Nothing)

const MissingNotifier = lazyPart(async () => (await import('./missing-notifier.tsx')).MissingNotifier, Nothing)

/** The DM's own music, where it may be used. It comes after all that the first screen needs. */
const MusicController = lazyPart(async () => {
  await preloadEngine().catch(() => {})
  return (await import('#desk/music/music-controller.tsx')).MusicController
}, Nothing)

function OwnMusic() {
  const isDm = useSeat().role === 'dm'
  const isOwner = useSyncExternalStore(subscribeVerifiedAccount, ownsOpenCampaign)
  return isDm && isOwner && <MusicController />
}

const loadToaster = () => import('#ui/messages/route-toaster.tsx')

/** The first message needs what draws it, if the first screen hasn't brought it yet. Without a connection, it comes later. */
function Messages({ isDrawn }: { isDrawn: boolean }) {
  const early = useStored(earlyToasts)
  const isOnline = useIsOnline()
  const [Toaster, setToaster] = useState<ComponentType>()
  const isNeeded = isDrawn || early.length > 0
  useEffect(() => {
    if (isNeeded && !Toaster)
      loadToaster().then(
        ({ RouteToaster }) => setToaster(() => RouteToaster),
        () => {},
      )
  }, [isNeeded, early, isOnline, Toaster])
  return (
    // A dialog that an address opens may be there first. It hides all that stands outside of it by then, except what is marked so.
    <div aria-live="off" className="contents">
      {Toaster && <Toaster />}
    </div>
  )
}

/** Everything that campaign screens find above them. */
export function CampaignProviders({ children }: { children: ReactNode }) {
  const campaign = useSyncExternalStore(subscribeSeat, openCampaign)
  // Another campaign, or the same one in other hands, is read anew.
  useEffect(followCampaign, [campaign])
  useWayOutOfRecord(campaign)
  // Nor can anybody undo there what they did in the one before.
  useEffect(() => dismissToastsToPress, [campaign])
  const { ready } = useLedgerState()
  const { role, handedOver, purseIds } = useSeat()
  const wayOut = role === 'dm' ? wayOutForDm : wayOutForPlayers
  const shown = useSyncExternalStore(subscribeSnapshot, countShownCampaigns)
  const [isDrawn, setDrawn] = useState(false)
  useEffect(() => {
    if (!ready) return
    // Asking for all the files of the rules takes a slow phone long enough to hold up the campaign's first picture.
    void painted().then(() => {
      setDrawn(true)
      loadTheRest()
    })
  }, [ready])
  return (
    <PreferencesProvider>
      {isDrawn && <SceneAmbience />}
      {isDrawn && <DiceOverlay />}
      <WayOutContext value={wayOut}>
        <Messages isDrawn={isDrawn} />
        <RoomLoadingSlot />
        {ready && role === 'player' && <PlayerNotices key={shown} />}
        {ready && <RoomMail />}
        {ready && <ImportNotices />}
        <ShellSlotsContext value={shellSlots}>
          <ReviewCardContext value={ReviewCard}>
            {/* Whoever gets the device finds nothing of what was open, or half written, on any screen. */}
            <SplitViewProvider key={handedOver ? purseIds.join() : ''}>
              <PreviewGuard>
                <PlayerDisplayHost>{children}</PlayerDisplayHost>
              </PreviewGuard>
            </SplitViewProvider>
          </ReviewCardContext>
        </ShellSlotsContext>
        {ready && isDrawn && <OwnMusic />}
        {ready && isDrawn && <RemovedDrafts />}
        {ready && isDrawn && <MissingNotifier />}
      </WayOutContext>
    </PreferencesProvider>
  )
}

/** What the first screen can do without. */
function loadTheRest(): void {
  // Before all that is large: whatever is done next tells by it how it went.
  loadToaster().catch(() => {})
  if (new URLSearchParams(window.location.search).has('as'))
    void import('#ledger/open-role-link.ts').then((link) => link.openRoleLink())
  // When it can't be loaded now, the first action asks for it again.
  preloadEngine().then(keepApplicationOffline, keepApplicationOffline).finally(loadIconLookup)
  // A full disk keeps no campaign closed; the copy is tried again the next time.
  import('#ledger/backups/safety-backup.ts').then((backups) => backups.keepSafetyBackup()).catch(() => {})
}

/** Another campaign doesn’t have the shop, the book or the encounter that the address names: its list is shown instead. */
function useWayOutOfRecord(campaign: string): void {
  const router = useRouter()
  const shown = useRef(campaign)
  useEffect(() => {
    if (shown.current !== campaign && ![shown.current, campaign].includes('guest'))
      import('./leave-record.ts').then(({ leaveRecord }) => leaveRecord(router)).catch(() => {})
    shown.current = campaign
  }, [campaign, router])
}

function openCampaign(): string {
  // Another window may give it another id, which changes nothing here.
  return isGuestSession() ? 'guest' : getActiveCampaign().db
}
