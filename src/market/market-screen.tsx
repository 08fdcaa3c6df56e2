import { useNavigate } from '@tanstack/react-router'
import { type ComponentType, lazy, Suspense, useRef } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions, useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { isOpenTo } from '#shell/links/is-open-to.ts'
import { Button } from '#ui/controls/button.tsx'
import { type FoldHandle, FoldSection } from '#ui/controls/fold-section.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { BookPricesSection } from './book-prices/book-prices-section.tsx'
import { ActiveMarketEvents } from './events/active-market-events.tsx'
import { BlackMarketPanel } from './events/black-market-panel.tsx'
import { MarketConditions } from './market-conditions.tsx'
import { MarketShops } from './market-shops.tsx'
import { MarketLocationsSection } from './places/market-locations-section.tsx'
import './market.css'

const CreateShopPanel = lazy(async () => ({
  default: (await import('./composer/create-shop-panel.tsx')).CreateShopPanel,
}))

const ShopListsPanel = lazy(async () => ({
  default: (await import('./shop-lists/shop-lists-panel.tsx')).ShopListsPanel,
}))

/** What other parts of the application put onto the page; `src/app/` hands it in, so that the market knows none of them. */
export interface MarketSlots {
  /** Follow the shops: other ways to trade. */
  trade?: readonly ComponentType[]
  /** Follow the links: what was ordered and waits to be done. */
  registers?: readonly ComponentType[]
  /** End the page: past prices, and what is offered beside the shops. */
  records?: readonly ComponentType[]
}

const tools = [
  { label: 'Trade Exchanges', href: '/features/economy' },
  { label: 'Shop schedules', href: '/features/shops' },
]

const links = [
  { label: 'People & NPCs', href: '/features/npcs' },
  { label: 'Trading & Barter', href: '/features/trading' },
  { label: 'Campaign maps', href: '/maps' },
  { label: 'Property listings · deeds & dwellings', href: '/features/properties' },
  { label: 'Session Time', href: '/features/time' },
]

interface MarketScreenProps {
  slots: MarketSlots
  /** The book of the library that shall fill a shop, if any. */
  bookId: string
}

/** The shops within reach, and what moves their prices. */
export function MarketScreen({ slots, bookId }: MarketScreenProps) {
  const isDm = useSeat().role === 'dm'
  const composer = useRef<FoldHandle>(null)
  const { ready, fault } = useLedgerState()
  const inflation = useLedgerValue((table) => Math.round((normalizeRealm(table.realm).inflation - 1) * 100)) ?? 0
  const shownLinks = links.filter(({ href }) => isOpenTo(href, isDm))
  return (
    <AppShell>
      <FeatureHeader
        eyebrow="Shops & trade"
        title="Market"
        subtitle={inflation !== 0 && `Prices ${inflation > 0 ? '+' : ''}${inflation}% from inflation`}
        primary={
          isDm && (
            <>
              <NewShopButton />
              <Button onClick={() => composer.current?.show()}>New stocked shop</Button>
            </>
          )
        }
        overflow={isDm ? tools : []}
        overflowLabel="More market tools"
      />
      <div className="content">
        <ErrorLine>{fault}</ErrorLine>
        {!ready && !fault && <p role="status">Opening the market…</p>}
        {ready && (
          <div className="market">
            <div>
              <MarketShops />
              <Slot parts={slots.trade} />
              <nav aria-labelledby="market-links" className="mt-8">
                <h2 id="market-links" className="subheading">
                  More at the market
                </h2>
                <ul className="flex flex-wrap gap-x-6">
                  {shownLinks.map(({ label, href }) => (
                    <li key={href}>
                      <AppLink href={href} className="link">
                        {label} <span className="arrow">→</span>
                      </AppLink>
                    </li>
                  ))}
                </ul>
              </nav>
              <Slot parts={slots.registers} />
              <MarketLocationsSection />
              <div className="mt-8 empty:hidden">
                <BlackMarketPanel />
              </div>
              {isDm && (
                <FoldSection ref={composer} title="Create a shop" hint="Type, wealth, and stock.">
                  {/* As high as the window, so that whoever was led here finds the section at its top. */}
                  <Suspense
                    fallback={
                      <p role="status" className="min-h-dvh">
                        Reading the catalog…
                      </p>
                    }
                  >
                    <CreateShopPanel />
                  </Suspense>
                </FoldSection>
              )}
              {isDm && (
                <FoldSection title="Shop lists" hint="Named stock lists to swap into any shop." anchorId="shop-lists">
                  <Suspense fallback={<p role="status">Opening the lists…</p>}>
                    <ShopListsPanel />
                  </Suspense>
                </FoldSection>
              )}
            </div>
            <aside className="sheet market-prices" data-tone="paper" aria-label="What moves prices">
              <MarketConditions />
              <ActiveMarketEvents />
            </aside>
            <div>
              <Slot parts={slots.records} />
              {isDm && <BookPricesSection bookId={bookId} />}
            </div>
          </div>
        )}
      </div>
    </AppShell>
  )
}

function Slot({ parts = [] }: { parts?: readonly ComponentType[] | undefined }) {
  return (
    <Suspense>
      {parts.map((Part, place) => (
        <Part key={place} />
      ))}
    </Suspense>
  )
}

/**
 * Begins a shop where the party is, with this device's usual terms. It stays closed while the DM names and stocks it:
 * players don't see it before.
 */
function NewShopButton() {
  const navigate = useNavigate()
  const { createShop } = useLedgerActions()
  const { prefs } = usePreferences()
  const locationId = useMarketHere()?.currentLocationId
  const running = useRef(false)
  const create = async () => {
    if (running.current) return
    running.current = true
    await reportFailure(async () => {
      const shopId = await createShop({
        wealth: prefs.defaultWealth,
        sellRate: prefs.defaultSell,
        buyRate: prefs.defaultBuy,
        priceScale: prefs.defaultScale,
        closed: true,
        ...(locationId && { locationId }),
      })
      await navigate({ to: '/shop/$shopId', params: { shopId }, search: { edit: '1' } })
    }, 'The shop could not be created.')
    running.current = false
  }
  return (
    <Button variant="outline" onClick={() => void create()}>
      New shop
    </Button>
  )
}
