/*
 * Draws the page a campaign opens on, from the ledger's state, the seat's role and the address. A
 * seat that is not the DM's gets the player home and nothing else of this page. The DM gets one
 * column in which each block has its own condition, so pins and recent changes don't wait for the
 * ledger to be ready, while the market link and the quests do. The larger blocks are loaded when
 * first drawn, each within a Suspense boundary.
 */
import { useLocation } from '@tanstack/react-router'
import { lazy, Suspense, useState } from 'react'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { ReviewInboxLink } from '#shell/review/review-inbox-link.tsx'
import { useReviewCount } from '#shell/review/use-review-count.ts'
import { SinceLastSession } from '#shell/session/since-last-session.tsx'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { DeskPinnedRow } from './pins/desk-pinned-row.tsx'

/** Below what is used at once. */
const QuestGlances = lazy(async () => ({
  default: (await import('#encounters/quests/quest-glances.tsx')).QuestGlances,
}))

/** Few parties are split. */
const PartyGlance = lazy(async () => ({ default: (await import('#party/groups/party-glance.tsx')).PartyGlance }))
const PlayerGroupPanel = lazy(async () => ({
  default: (await import('#party/groups/player-group-panel.tsx')).PlayerGroupPanel,
}))

/** Pins are arranged seldom. */
const MyShortcuts = lazy(async () => ({ default: (await import('./pins/my-shortcuts.tsx')).MyShortcuts }))

/**
 * React's lazy wants a module with a default export, so the named export is wrapped in an object
 * that has one.
 */
const PlayerHome = lazy(async () => ({ default: (await import('./home/player-home.tsx')).PlayerHome }))

/** Where everybody begins: the way to the shops, and for the DM the pins and what happened lately. */
export function StartPage() {
  // A fault takes the place of the opening message, since that one needs both to be unset.
  const { ready, fault } = useLedgerState()
  const isDm = useSeat().role === 'dm'
  const hasCharacter = useLedgerValue(({ purses }) => purses.some(({ kind }) => kind === 'character'))
  // While the party is together, the code for its groups is not even fetched.
  const isSplit = useLedgerValue(isPartySplit)
  const waiting = useReviewCount(isDm)
  // The select narrows what the page listens to down to one boolean. The comparison is strict: it
  // holds for the text '1' and for no other value.
  const isAsked = useLocation({ select: ({ search }) => (search as { customize?: string }).customize === '1' })
  // Starts from the address but then stands on its own: once open, the shortcuts section stays
  // open when the parameter goes, until the page is unmounted.
  const [isCustomizing, setCustomizing] = useState(isAsked)
  // Catches a parameter that arrives while the page is already mounted. React allows setting state
  // while rendering if a condition ends it; without the second half of this one it would render
  // without end.
  if (isAsked && !isCustomizing) setCustomizing(true)

  // This return has to stay below all the hooks, because React needs them called in the same order
  // even when the role changes.
  if (!isDm)
    return (
      <AppShell>
        <Suspense>
          <PlayerHome />
        </Suspense>
      </AppShell>
    )
  return (
    <AppShell>
      <FeatureHeader
        title={isDm ? 'Desk' : 'Home'}
        primary={
          !isDm &&
          hasCharacter && (
            <AppLink href="/characters" className={buttonClass('secondary')}>
              Open character sheet
            </AppLink>
          )
        }
      />
      <div className="content max-w-3xl">
        <ErrorLine>{fault}</ErrorLine>
        {!ready && !fault && <p role="status">Opening your campaign…</p>}
        {waiting > 0 && (
          <p className="banner mb-4">
            <ReviewInboxLink waiting={waiting} />
          </p>
        )}
        {isDm && <DeskPinnedRow />}
        {isSplit && <Suspense>{isDm ? <PartyGlance /> : <PlayerGroupPanel />}</Suspense>}
        {ready && (
          <AppLink href="/market" className="link">
            Go to the market
          </AppLink>
        )}
        {ready && (
          <Suspense>
            <div className="mt-8">
              <QuestGlances />
            </div>
          </Suspense>
        )}
        {isDm && (
          <div id="since-last-session" className="mt-8 scroll-mt-24">
            <SinceLastSession />
          </div>
        )}
        {isDm && isCustomizing && (
          <FoldSection title="Saved shortcut settings" anchorId="saved-shortcuts" defaultOpen>
            <p className="small hint mb-4">
              Your saved shortcuts remain available here. The main Desk uses information panels and grouped tools.
            </p>
            <Suspense fallback={<p role="status">Loading your account shortcuts…</p>}>
              <MyShortcuts campaignId={getActiveCampaignId()} />
            </Suspense>
          </FoldSection>
        )}
      </div>
    </AppShell>
  )
}
