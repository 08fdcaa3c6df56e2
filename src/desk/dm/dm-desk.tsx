import { useLocation } from '@tanstack/react-router'
import { Suspense, useDeferredValue, useState, useSyncExternalStore } from 'react'
import { useLedgerState, useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import { useTestMode } from '#ledger/use-room-state.ts'
import { countOf } from '#model/base/text.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { painted } from '#platform/painted.ts'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { SinceLastSession } from '#shell/session/since-last-session.tsx'
import { listLastSeats } from '#storage/device/room/last-seats.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GuideOffer } from '../guide/guide-offer.tsx'
import { DeskPinnedRow } from '../pins/desk-pinned-row.tsx'
import { EncounterReadout, LootReviewReadouts, ReviewReadout } from './readouts.tsx'
import { SetupChecklist } from './setup-checklist.tsx'
import { useCampaignEncounters } from './use-campaign-encounters.ts'
import './desk.css'

/*
 * The first picture is what a DM needs two minutes before the players arrive. All below it loads once that is drawn.
 */

const Information = lazyPart(async () => {
  await painted()
  return (await import('./information.tsx')).Information
})
const CampaignToolLinks = lazyPart(async () => {
  await painted()
  return (await import('#shell/features/campaign-tool-links.tsx')).CampaignToolLinks
})
const DeskOverview = lazyPart(async () => {
  await painted()
  return (await import('../overview/desk-overview.tsx')).DeskOverview
})

/** Few campaigns are in danger. */
const StorageWarnings = lazyPart(async () => {
  await painted()
  return (await import('./storage-warnings.tsx')).StorageWarnings
}, Nothing)

/** Few parties are split. */
const PartyGlance = lazyPart(async () => (await import('#party/groups/party-glance.tsx')).PartyGlance)

const TestModeResetButton = lazyPart(
  async () => (await import('./test-mode-reset-button.tsx')).TestModeResetButton,
  Nothing,
)

/** Only a shared room has messages. */
const UnreadReportRow = lazyPart(async () => (await import('./unread-report-row.tsx')).UnreadReportRow, Nothing)

/** Players write in it now and then. */
const NewPagesRow = lazyPart(async () => (await import('./new-pages-row.tsx')).NewPagesRow, Nothing)

/** Pins are arranged seldom. */
const ShortcutSettings = lazyPart(
  async () => (await import('../pins/shortcut-settings.tsx')).ShortcutSettings,
  'Loading your account shortcuts…',
)

/** Where the DM begins every evening. `scope` names the campaign and its place: another one is another desk. */
export function DmDesk({ scope }: { scope: string }) {
  const { ready, fault } = useLedgerState()
  const { joined } = useRoomLink()
  const isTest = useTestMode()
  const isCustomizing = useIsCustomizing()
  return (
    <>
      <FeatureHeader
        title="Desk"
        primary={
          <>
            {isTest && <TestModeResetButton />}
            <GuideOffer />
          </>
        }
      >
        <TextLink href="/share?tab=room">Multiplayer settings</TextLink>
        {!joined && (
          <span className="small hint desk-place">
            DM device campaign · {ready ? 'Saved on device' : 'Opening campaign…'}
          </span>
        )}
      </FeatureHeader>
      <div className="content">
        <ErrorLine>{fault}</ErrorLine>
        {!isTest && <WayToTable />}
        {ready && <OpenDesk scope={scope} />}
        {isCustomizing && <ShortcutSettings />}
      </div>
    </>
  )
}

/**
 * For a DM who plays at another table, or leads in turns with others: after a phone has ended the page there, the application
 * opens here. A seat from before this room began is one of the last DM's, and players who share the device sit in this one.
 */
function WayToTable() {
  useSyncExternalStore(subscribeVerifiedAccount, verifiedAccountId)
  const { code } = useRoomLink()
  const begun = readRoomSeat()?.since ?? 0
  const seats = listLastSeats().filter((seat) => seat.code !== code && (seat.waiting || seat.at > begun))
  const seat = seats.find(({ waiting }) => waiting) ?? seats[0]
  if (!seat) return null
  const { seatId, character, waiting = [] } = seat
  return (
    <AppLink
      href={`/share#go-on-${seatId}`}
      className={buttonClass('secondary', 'mb-4 py-2 whitespace-normal wrap-anywhere')}
    >
      Go back to the table as {character}
      {waiting.length > 0 && ` · ${countOf(waiting.length, 'unsynced change')}`}
    </AppLink>
  )
}

function OpenDesk({ scope }: { scope: string }) {
  const { joined, code = '' } = useRoomLink()
  // Deferred: when the party splits, what is in use stays in sight until the groups have loaded.
  const isSplit = useDeferredValue(useLedgerValue(isPartySplit))
  const isPlaying = useLedgerValue(({ journal }) => journal.sessions.some(({ endedAt }) => endedAt === undefined))
  const encounters = useCampaignEncounters(scope, joined ? code : 'device')
  const { known, hasFailed } = encounters
  return (
    // Until the encounters are known, it isn't sure where all below them stands.
    <div className="desk parts" data-opening={known || hasFailed ? undefined : true}>
      <StorageWarnings />
      {/* Together: the groups would push down what is read already. */}
      <Suspense>
        {isSplit && (
          <div className="desk-groups">
            <PartyGlance />
          </div>
        )}
        {!isPlaying && <SetupChecklist scope={scope} />}
        <div className="desk-now">
          <DeskPinnedRow />
          <section className="readouts" aria-label="Waiting for you">
            <h2 className="read-aloud">Waiting for you</h2>
            <EncounterReadout {...encounters} />
            <ReviewReadout />
            <LootReviewReadouts rows={known?.reviews ?? []} />
            {joined && <UnreadReportRow />}
            {joined && <NewPagesRow />}
          </section>
        </div>
        {/* At the table, what players wait for comes first. */}
        {isPlaying && <SetupChecklist scope={scope} />}
        <div id="since-last-session" className="since beside">
          <SinceLastSession />
        </div>
        <div className="desk-below parts">
          {/* Together: what came first would be pushed down by the others. */}
          <Suspense>
            <Information scope={scope} encounter={known?.current} />
            <CampaignToolLinks />
            <section aria-label="Detailed campaign controls">
              <DeskOverview />
            </section>
          </Suspense>
        </div>
      </Suspense>
    </div>
  )
}

/** Whether the address asks for the settings of the pins; they stay while the DM arranges them. */
function useIsCustomizing(): boolean {
  const isAsked = useLocation({ select: ({ search }) => (search as { customize?: string }).customize === '1' })
  const [isCustomizing, setCustomizing] = useState(isAsked)
  if (isAsked && !isCustomizing) setCustomizing(true)
  return isCustomizing
}
