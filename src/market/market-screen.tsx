/*
 * Puts the market page together: the header with the party's place, the lists of what is for sale,
 * the surroundings beside them and the tools at the end. The header appears at once, while
 * everything that reads the campaign waits until the ledger is ready. Components from other parts
 * of the application arrive through the slots and are placed after the lists and at the end. The
 * role decides the rest: the DM gets the buttons for new shops and the preparations, players get
 * the black-market panel by itself.
 */
import { useNavigate } from '@tanstack/react-router'
import { type ComponentType, Suspense } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { countOf } from '#model/base/text.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readShopLists } from '#model/records/shops/shop-lists.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { onePress } from '#platform/one-press.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { BookPricesSection } from './book-prices/book-prices-section.tsx'
import { ActiveMarketEvents } from './events/active-market-events.tsx'
import { BlackMarketPanel } from './events/black-market-panel.tsx'
import { MarketConditions } from './market-conditions.tsx'
import { MarketJumps, MarketLinks, preparationsId } from './market-links.tsx'
import { MarketLists, type MarketListsProps } from './market-lists.tsx'
import { LocationsManager } from './places/locations-manager.tsx'
import { PartyPlace, PartySurroundings } from './places/party-place.tsx'
import './market.css'

/**
 * Fetched by a dynamic import instead of with the page, as only the DM's preparations make use of
 * it.
 */
const ShopListsPanel = lazyPart(
  async () => (await import('./shop-lists/shop-lists-panel.tsx')).ShopListsPanel,
  'Opening the lists…',
)

/** What other parts of the application put onto the page; `src/app/` hands it in, so that the market knows none of them. */
export interface MarketSlots {
  /** What is sold elsewhere than in the shops. */
  lists: MarketListsProps
  /** Follow the lists: what was ordered and waits to be done. */
  registers: readonly ComponentType[]
  /** End the page: past prices. */
  records: readonly ComponentType[]
}

/**
 * Goes into the header's overflow menu for the DM; players get an empty list there.
 */
const tools = [
  { label: 'Trade Exchanges', href: '/features/economy' },
  { label: 'Shop schedules', href: '/features/shops' },
]

interface MarketScreenProps {
  slots: MarketSlots
  /** The book of the library that shall fill a shop, if any. */
  bookId: string
}

/** What is for sale within reach, and what moves its prices. */
export function MarketScreen({ slots, bookId }: MarketScreenProps) {
  const isDm = useSeat().role === 'dm'
  // With neither of the two set, the page says that it is opening. A fault replaces that line, and
  // if the ledger is ready all the same, the fault stands above the content.
  const { ready, fault } = useLedgerState()
  // Inflation is kept as a factor: 1.05 becomes 5 and 0.9 becomes -10. A factor such as 1.004
  // rounds to 0, and the line in the header is then left out, as it is while there is no value
  // yet. Only the plus sign has to be added there, since a negative number brings its own.
  const inflation = useLedgerValue((table) => Math.round((normalizeRealm(table.realm).inflation - 1) * 100)) ?? 0
  return (
    <AppShell>
      <FeatureHeader
        className="market-head"
        eyebrow="Shops & trade"
        title="Market"
        primary={
          isDm && (
            <>
              <NewShopButton />
              <AppLink href="/market?create=1" className={buttonClass('primary')}>
                New stocked shop
              </AppLink>
            </>
          )
        }
        overflow={isDm ? tools : []}
        overflowLabel="More market tools"
      >
        <PartyPlace />
        {inflation !== 0 && (
          <p className="small hint">
            Prices {inflation > 0 && '+'}
            {inflation}% from inflation
          </p>
        )}
        {ready && <MarketJumps />}
      </FeatureHeader>
      <div className="content">
        <ErrorLine>{fault}</ErrorLine>
        {!ready && !fault && <p role="status">Opening the market…</p>}
        {ready && (
          <>
            <MarketConditions />
            <div className="market parts">
              <div className="market-goods">
                <MarketLists {...slots.lists} />
                <Slot parts={slots.registers} />
              </div>
              <aside className="market-side" aria-label="Around the market">
                <ActiveMarketEvents />
                <PartySurroundings />
                <MarketLinks />
              </aside>
              <div className="market-tools">
                {isDm && <Preparations bookId={bookId} />}
                {!isDm && <BlackMarketPanel />}
                <Slot parts={slots.records} />
              </div>
            </div>
          </>
        )}
      </div>
    </AppShell>
  )
}

/**
 * All parts of a slot share one Suspense boundary without a fallback: while one of them loads, the
 * slot shows nothing, but the rest of the page stays. Places serve as keys, which holds as long as
 * the parts keep their order; reordering them would make React mount different components anew.
 */
function Slot({ parts }: { parts: readonly ComponentType[] }) {
  return (
    <Suspense>
      {parts.map((Part, place) => (
        <Part key={place} />
      ))}
    </Suspense>
  )
}

/** What the DM sets up before anybody shops. */
function Preparations({ bookId }: { bookId: string }) {
  // Undefined as long as the ledger has no value to give, and the manager of locations is left out
  // until then.
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // Needed only for the hint: two lists put their count in front of it, none leaves the hint
  // without a count.
  const lists = useLedgerValue(({ journal }) => readShopLists(journal.shopLists).lists.length) ?? 0
  useAddressed(preparationsId)
  return (
    <>
      <h2 id={preparationsId} className="heading market-part scroll-mt-24">
        Prepare the market
      </h2>
      {market && <LocationsManager market={market} />}
      <BlackMarketPanel />
      <FoldSection
        title="Shop lists"
        hint={`${lists > 0 ? `${countOf(lists, 'list')} · ` : ''}Named stock lists to swap into any shop.`}
        anchorId="shop-lists"
      >
        <ShopListsPanel />
      </FoldSection>
      <BookPricesSection bookId={bookId} />
    </>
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
  // May be undefined. The new shop then gets no locationId at all, which the market's filters
  // treat as campaignwide.
  const locationId = useMarketHere()?.currentLocationId
  // Creating the shop and moving to it are one piece of work for reportFailure, so a failure in
  // either is reported with the same message.
  const create = () =>
    reportFailure(async () => {
      // The shop starts without goods, and players don't find one that is both closed and empty.
      // Left open, it would be listed for them at once, as an open shop needs no stock to appear.
      const shopId = await createShop({
        wealth: prefs.defaultWealth,
        sellRate: prefs.defaultSell,
        buyRate: prefs.defaultBuy,
        priceScale: prefs.defaultScale,
        closed: true,
        ...(locationId && { locationId }),
      })
      // Has to wait for createShop, whose result is the id in the route. The search parameter asks
      // for the shop's page in editing mode.
      await navigate({ to: '/shop/$shopId', params: { shopId }, search: { edit: '1' } })
    }, 'The shop could not be created.')
  return (
    <Button variant="secondary" onClick={() => void onePress(create)}>
      New shop
    </Button>
  )
}
