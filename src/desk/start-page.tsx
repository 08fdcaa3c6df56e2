import { useLocation } from '@tanstack/react-router'
import { lazy, Suspense, useState } from 'react'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { useLedger } from '#ledger/whole-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { pickPayer, readShopPayer, writeShopPayer } from '#platform/shop-payer.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { ReviewInboxLink } from '#shell/review/review-inbox-link.tsx'
import { useReviewCount } from '#shell/review/use-review-count.ts'
import { SinceLastSession } from '#shell/session/since-last-session.tsx'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { DeskPinnedRow } from './pins/desk-pinned-row.tsx'
import { ShopCounter } from './shop-counter.tsx'

/** Below what is used at once. */
const QuestGlances = lazy(async () => ({
  default: (await import('#encounters/quests/quest-glances.tsx')).QuestGlances,
}))

/** Pins are arranged seldom. */
const MyShortcuts = lazy(async () => ({ default: (await import('./pins/my-shortcuts.tsx')).MyShortcuts }))

/** Where everybody begins: the campaign's first shop, and for the DM the pins and what happened lately. */
export function StartPage() {
  const { fault } = useLedgerState()
  const { ready, purses: all, shops } = useLedger()
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const waiting = useReviewCount(isDm)
  const purses = all.filter(({ id }) => isDm || seat.purseIds.includes(id))
  const [shop] = shops
  const isAsked = useLocation({ select: ({ search }) => (search as { customize?: string }).customize === '1' })
  const [isCustomizing, setCustomizing] = useState(isAsked)
  if (isAsked && !isCustomizing) setCustomizing(true)
  const [chosen, setChosen] = useState<string>()
  const wanted = chosen ?? (shop ? readShopPayer(getActiveCampaignId(), shop.id) : '')
  const payerId = pickPayer(purses, wanted)
  const payer = purses.find(({ id }) => id === payerId)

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
        {ready && (!shop || !payer) && <p>This campaign has no shop yet.</p>}
        {shop && payer && (
          <>
            <FormField label="Who pays">
              <Select
                value={payer.id}
                onChange={({ currentTarget: { value } }) => {
                  setChosen(value)
                  writeShopPayer(getActiveCampaignId(), shop.id, value)
                }}
              >
                {purses.map((purse) => (
                  <option key={purse.id} value={purse.id}>
                    {purse.name}: {formatCopper(coinsToCopper(purse.coins))}
                  </option>
                ))}
              </Select>
            </FormField>
            <ShopCounter shop={shop} payer={payer} />
          </>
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
