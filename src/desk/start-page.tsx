import { useLocation } from '@tanstack/react-router'
import { lazy, Suspense, useMemo, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions, useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useLedger } from '#ledger/whole-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { Refusal } from '#model/base/refusal.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { charismaScore } from '#model/rules/prices/negotiator.ts'
import { shopPriceBreakdown } from '#model/rules/prices/shop-price-breakdown.ts'
import { pickPayer, readShopPayer, writeShopPayer } from '#platform/shop-payer.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { outcomeMessage } from '#rooms/command-outcome.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { SinceLastSession } from '#shell/session/since-last-session.tsx'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { DeskPinnedRow } from './pins/desk-pinned-row.tsx'

/** Pins are arranged seldom. */
const MyShortcuts = lazy(async () => ({ default: (await import('./pins/my-shortcuts.tsx')).MyShortcuts }))

/** The campaign's first shop and who pays there. */
export function StartPage() {
  const { fault } = useLedgerState()
  const { ready, purses: accounts, shops } = useLedger()
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const purses = accounts.filter(({ id }) => isDm || seat.purseIds.includes(id))
  const [shop] = shops
  const isCustomizing = useLocation({ select: ({ search }) => (search as { customize?: string }).customize === '1' })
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
            <Counter shop={shop} payer={payer} />
          </>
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

function Counter({ shop, payer }: { shop: Shop; payer: Purse }) {
  const { stock } = useLedger()
  const lines = useMemo(() => stock.filter((line) => line.shopId === shop.id), [stock, shop.id])
  return (
    <section aria-labelledby="shop" className="mt-6">
      <h2 id="shop" className="heading">
        {shop.name}
      </h2>
      <p className="small hint mb-2">{[shop.keeper, shop.place].filter(Boolean).join(' · ')}</p>
      <LongList items={lines} keyOf={(line) => line.id} rowHeight={57} label="Offers">
        {(line) => <Offer line={line} shop={shop} payer={payer} />}
      </LongList>
    </section>
  )
}

/** What one costs here; undefined when no purse could hold that much, as with a dear item at a dear shop. */
function unitPrice(shop: Shop, line: StockLine, charisma: number | null): number | undefined {
  try {
    return shopPriceBreakdown(shop, line.copper, charisma).unit
  } catch (error) {
    if (error instanceof Refusal) return undefined
    throw error
  }
}

function Offer({ line, shop, payer }: { line: StockLine; shop: Shop; payer: Purse }) {
  const sheets = useLedgerValue((table) => table.sheets) ?? []
  const actions = useLedgerActions()
  const isDm = useSeat().role === 'dm'
  const unit = unitPrice(shop, line, charismaScore(payer, sheets))
  const { commandId, renew } = useCommandId(`${payer.id} ${line.id} ${unit}`)
  const outOfReach = line.quantity === 0 || unit === undefined || unit > coinsToCopper(payer.coins)

  async function buy() {
    if (unit === undefined) return
    await reportFailure(async () => {
      const expect = { unit, name: line.name }
      const outcome = await actions.buy({ commandId, stockId: line.id, purseId: payer.id, quantity: 1, expect })
      renew()
      toastWithActions(outcomeMessage(outcome, 'Purchase recorded.'), {
        ...(isDm && outcome.status === 'committed' && { undo: () => void actions.undoPurchase(commandId) }),
      })
    }, 'That purchase could not be recorded.')
  }

  return (
    <div className="flex min-h-14 items-center gap-3 border-b border-line">
      <FantasyIcon entry={{ name: line.name, notes: line.notes }} size={40} />
      <div className="grow">
        <p className="font-semibold">{line.name}</p>
        <p className="small hint">{line.quantity === null ? '' : `${line.quantity} left`}</p>
      </div>
      {unit === undefined ? <span className="small hint">More than a purse holds</span> : <Worth copper={unit} />}
      <Button variant="secondary" disabled={outOfReach} onClick={() => void buy()}>
        Buy
      </Button>
    </div>
  )
}
