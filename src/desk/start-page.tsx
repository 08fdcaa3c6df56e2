import { useLocation } from '@tanstack/react-router'
import { lazy, Suspense, useState } from 'react'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ReviewInboxLink } from '#shell/review/review-inbox-link.tsx'
import { useReviewCount } from '#shell/review/use-review-count.ts'
import { SinceLastSession } from '#shell/session/since-last-session.tsx'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { DeskPinnedRow } from './pins/desk-pinned-row.tsx'

/** Pins are arranged seldom. */
const MyShortcuts = lazy(async () => ({ default: (await import('./pins/my-shortcuts.tsx')).MyShortcuts }))

/** Where everybody begins: the way to the shops, and for the DM the pins and what happened lately. */
export function StartPage() {
  const { ready, fault } = useLedgerState()
  const isDm = useSeat().role === 'dm'
  const waiting = useReviewCount(isDm)
  const isAsked = useLocation({ select: ({ search }) => (search as { customize?: string }).customize === '1' })
  const [isCustomizing, setCustomizing] = useState(isAsked)
  if (isAsked && !isCustomizing) setCustomizing(true)

  return (
    <AppShell>
      <FeatureHeader title={isDm ? 'Desk' : 'Home'} />
      <div className="content max-w-3xl">
        <ErrorLine>{fault}</ErrorLine>
        {!ready && !fault && <p role="status">Opening your campaign…</p>}
        {waiting > 0 && (
          <p className="banner mb-4">
            <ReviewInboxLink waiting={waiting} />
          </p>
        )}
        {isDm && <DeskPinnedRow />}
        {ready && <WayToShops />}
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

function WayToShops() {
  const { hasScreen } = useShellSlots()
  const { role, shopIds } = useSeat()
  const shops = useLedgerValue((table) => table.shops) ?? []
  if (hasScreen('/market'))
    return (
      <AppLink href="/market" className="link">
        Go to the market
      </AppLink>
    )
  const open = shops.filter(({ id }) => role === 'dm' || shopIds.includes(id))
  return (
    <section aria-labelledby="shops">
      <h2 id="shops" className="heading">
        Shops
      </h2>
      {open.length === 0 && <p className="hint">This campaign has no shop yet.</p>}
      <ul>
        {open.map(({ id, name, category, keeper, place }) => (
          <li key={id}>
            <AppLink
              href={`/shop/${encodeURIComponent(id)}`}
              className="flex min-h-14 items-center gap-3 border-b border-line no-underline"
            >
              <FantasyIcon entry={{ name, category }} size={40} />
              <span>
                <span className="font-semibold">{name}</span>
                <span className="small hint block">{[keeper, place].filter(Boolean).join(' · ')}</span>
              </span>
            </AppLink>
          </li>
        ))}
      </ul>
    </section>
  )
}
