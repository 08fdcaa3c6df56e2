import { useLocation, useNavigate } from '@tanstack/react-router'
import { type ReactNode, Suspense, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { anybodysKey, blockedStorageText, keepValue, readValue } from '#platform/device-values.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { CampaignContext } from '#shell/frame/campaign-context.ts'
import { isWhoseTurnAsked, subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { Button } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { isOpenToAll, pageKindAt } from '../page-kind.ts'
import { useCampaignAccess } from './use-campaign-access.ts'

/** Who has a campaign here seldom stands before the gate. */
const loadChooser = () => import('./campaign-chooser.tsx')
const CampaignChooser = lazyPart(async () => (await loadChooser()).CampaignChooser)
const WhoGoesOn = lazyPart(async () => (await loadChooser()).WhoGoesOn)
const ShutGate = lazyPart(async () => (await loadChooser()).ShutGate)

interface CampaignAccessGateProps {
  /** The matched screen alone. */
  publicPage: ReactNode
  /** The screen with all that campaign screens need. */
  children: ReactNode
}

/** Lets nobody see a campaign but its owner, and players in a shared room. */
export function CampaignAccessGate({ publicPage, children }: CampaignAccessGateProps) {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const kind = pageKindAt(path)
  const { access, mayProceed, isSeated, hasChangedHands, recheck, own } = useCampaignAccess()
  const isTurnAsked = useSyncExternalStore(subscribeVerifiedAccount, isWhoseTurnAsked, () => false)
  const isOnline = useIsOnline()
  const exact = path.replace(/\/$/, '')
  const isHub = exact === '/share'
  // What players keep with their account needs no campaign.
  const isOwnSheet = exact === '/characters' && verifiedAccountId() !== null
  const isLeaving = useWayOut(isSeated, isHub || kind !== 'campaign')
  useEffect(() => {
    if (access?.unchecked === false) keepValue(readNoticeKey, null)
  }, [access])
  // A visit that begins on the website gets its pages at once; until it leaves them, nothing else is needed.
  const [isVisit, setVisit] = useState(() => isOpenToAll(kind))
  if (isVisit && !isOpenToAll(kind)) setVisit(false)

  if (isVisit) return publicPage
  if (hasChangedHands) return <ChangedHands />
  if (isTurnAsked)
    return (
      <Suspense fallback={<CheckingLine />}>
        <WhoGoesOn onDm={recheck} />
      </Suspense>
    )
  const blocked = blockedStorageText()
  const passes = access && (kind !== 'campaign' || mayProceed || isHub || isOwnSheet || isLeaving)
  if (!passes)
    return (
      <Suspense fallback={<CheckingLine />}>
        {access ? <CampaignChooser access={access} onRetry={recheck} onOwn={own} /> : <AccessCheck />}
        <BlockedNotice text={blocked} />
      </Suspense>
    )
  return (
    <>
      <CampaignContext value={mayProceed || isLeaving}>{children}</CampaignContext>
      <BlockedNotice text={blocked} />
      {/* Without a connection, the screens say so themselves, and this would take a fifth of a phone besides. */}
      {mayProceed && access.unchecked && isOnline && !(isSeated && verifiedAccountId() === null) && (
        <UncheckedNotice isAwaited={access.isAwaited} onRetry={recheck} />
      )}
    </>
  )
}

/** Takes the screens away before the page loads anew, so that no draft in them can keep it from doing so. */
function ChangedHands() {
  useEffect(reloadWithResume, [])
  return <CheckingLine />
}

/** A check is mostly over before there is anything to see. */
const patience = 400

/** Whether so many milliseconds have passed since this was first drawn. */
function useLate(time: number): boolean {
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(setLate, time, true)
    return () => clearTimeout(timer)
  }, [time])
  return isLate
}

function AccessCheck() {
  return useLate(patience) ? <ShutGate text={checkingText} /> : <CheckingLine />
}

const checkingText = 'Checking campaign access…'

function CheckingLine() {
  return (
    <div className="opening" role="status">
      {checkingText}
    </div>
  )
}

/**
 * Whoever loses a seat in a room reads why in the hub, where the next one is found. True on the way there: what showed
 * until then goes on showing. Pages without a campaign stay: somebody may be signing in there.
 */
function useWayOut(isSeated: boolean, isElsewhere: boolean): boolean {
  const navigate = useNavigate()
  const [hadSeat, setHadSeat] = useState(isSeated)
  if (hadSeat !== isSeated && (isSeated || isElsewhere)) setHadSeat(isSeated)
  const isLeaving = hadSeat && !isSeated && !isElsewhere
  useEffect(() => {
    if (isLeaving) void navigate({ to: '/share', replace: true })
  }, [isLeaving, navigate])
  return isLeaving
}

interface GateNoticeProps {
  label: string
  text: string
  onDismiss: () => void
  children?: ReactNode
}

function GateNotice({ label, text, onDismiss, children }: GateNoticeProps) {
  const notice = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const { current } = notice
    if (!current) return undefined
    // What sticks to the window's lower edge, as the next turn of a fight does, stands on the notice.
    const { style } = document.documentElement
    const observer = new ResizeObserver(() => style.setProperty('--gate-below', `${current.offsetHeight}px`))
    observer.observe(current)
    return () => {
      observer.disconnect()
      style.removeProperty('--gate-below')
    }
  }, [])
  return (
    <div
      ref={notice}
      role="status"
      aria-label={label}
      className="banner sticky bottom-[calc(var(--tabbar-below,0px)-var(--gate-below,0px))] ml-(--tabbar-beside,0px) z-(--z-tabbar)"
    >
      <p>{text}</p>
      <span className="flex gap-2">
        {children}
        <Button variant="ghost" onClick={onDismiss}>
          Dismiss
        </Button>
      </span>
    </div>
  )
}

/** Phones load the page anew whenever they are picked up: the notice comes back after the next check. */
const readNoticeKey = anybodysKey('coinreckon.account-check.read.v1')

/** The campaign opens before a slow line has answered, and that is no news. */
const silence = 3000

function UncheckedNotice({ isAwaited, onRetry }: { isAwaited: boolean; onRetry: () => void }) {
  const isSilent = useLate(silence) || !isAwaited
  const [isRead, setRead] = useState(() => readValue(readNoticeKey) !== null)
  const dismiss = () => {
    keepValue(readNoticeKey, 'yes')
    setRead(true)
  }
  const text =
    "Your account could not be checked just now. This device's campaign stays open; Coinreckoner checks again when you reconnect or come back to this window."
  if (isRead || !isSilent) return null
  return (
    <GateNotice label="Account check" text={text} onDismiss={dismiss}>
      <Button variant="secondary" onClick={onRetry}>
        Retry
      </Button>
    </GateNotice>
  )
}

function BlockedNotice({ text }: { text: string }) {
  const [isSeen, setSeen] = useState(false)
  return text && !isSeen && <GateNotice label="Blocked site data" text={text} onDismiss={() => setSeen(true)} />
}
