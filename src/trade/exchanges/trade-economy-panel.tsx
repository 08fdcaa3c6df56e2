/*
 * Lays out the trading screen: a strip with the season's terms, the board of quotes, and below it
 * the exchange directory, receipts and further links. One trade view feeds all of these, and the
 * address can name the quote to start with. The board calls back for the trading area of a row,
 * which gives either an order form or the reason there is none. Treasury balances, past seasons
 * and the economy controls are drawn for the DM alone.
 */
import { useLocation } from '@tanstack/react-router'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { readNextSeason } from '#model/records/trade/next-season.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import { normalizeRealm, seasonName } from '#model/rules/prices/realm-conditions.ts'
import type { CommodityQuoteRow } from '#model/rules/trade/commodity-quote-rows.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureGround } from '#shell/features/feature-screen.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { CommodityBoard } from './commodity-board.tsx'
import { TradeOrderForm } from './trade-order-form.tsx'
import { TradeReceipts } from './trade-receipts.tsx'
import { useTradeView } from './use-trade-view.ts'
import './trade-panel.css'

/**
 * A dynamic import lets the bundler put these controls in a chunk of their own. The function hands
 * over the named export, because the module is not itself the component.
 */
const DmEconomyControls = lazyPart(
  async () => (await import('./dm-economy-controls.tsx')).DmEconomyControls,
  'Loading…',
)

/** What the season's goods cost at the exchanges within reach, and where everybody trades in them. */
export function TradeEconomyPanel() {
  const view = useTradeView()
  // Both parts are optional. The board's key is made from the pair as JSON, so it changes when
  // either part does, and the separator cannot be confused with a character inside an id: "a" and
  // "b" give ["a","b"].
  const { exchange, commodity } = useLocation({
    select: ({ search }) => search as { exchange?: string; commodity?: string },
  })
  if (!view) return null
  // These exchanges are the ones in the view, and the number in the directory's title counts just
  // those.
  const { economy, market, exchanges, dm } = view
  return (
    <>
      <SeasonStrip economy={economy} dm={dm} />
      <CommodityBoard
        // A link to another quote begins anew with that one.
        key={JSON.stringify([exchange, commodity])}
        {...view}
        initialExchange={exchange}
        initialCommodity={commodity}
        renderTrade={(row) => <TradeArea economy={economy} row={row} dm={dm} />}
      />
      <div className="trade-folds">
        <FoldSection title={`Exchange directory · ${exchanges.length}`}>
          {exchanges.map((entry) => (
            <ExchangeProfile key={entry.id} exchange={entry} market={market} dm={dm} />
          ))}
        </FoldSection>
        <TradeReceipts economy={economy} dm={dm} />
        {dm && <PastSeasons />}
        <div className="trade-links">
          <FeatureLink feature="properties">Property stores &amp; managers</FeatureLink>
          {dm && <FeatureLink feature="downtime">Review end-of-session downtime</FeatureLink>}
        </div>
        <p className="small hint">
          Prices stay fixed during a season. Purchases and sales feed the next season when the DM approves
          end-of-session downtime or a manual settlement.
        </p>
        {dm && <DmEconomyControls economy={economy} />}
      </div>
    </>
  )
}

const SeasonHistory = lazyPart(async () => (await import('../workshop/season-history.tsx')).SeasonHistory, '')

function PastSeasons() {
  // The journal need not have past seasons yet; the history then gets an empty list.
  const history = useLedgerValue(({ journal }) => journal.pastSeasons) ?? []
  return <SeasonHistory history={history} />
}

/**
 * The strip draws on three sources: the season's name from the realm, its number and the trading
 * settings from the economy, and the pending state from the journal.
 */
function SeasonStrip({ economy: { epoch, settings }, dm }: { economy: TradeEconomy; dm: boolean }) {
  const season = useLedgerValue(({ realm }) => seasonName(normalizeRealm(realm).season))
  // Only the presence of a pending season matters here, not what it holds. The link shows when
  // this is true and the viewer is the DM.
  const isPending = useLedgerValue(({ journal }) => readNextSeason(journal.nextSeason).pending !== undefined)
  return (
    <FeatureGround>
      <p className="trade-terms">
        <strong>
          {season} · season {epoch}
        </strong>{' '}
        <span>{settings.mode === 'automatic' ? 'Automatic Mode' : 'Classic Mode'}</span>{' '}
        <span>{settings.enabled ? 'Trading enabled' : 'Trading disabled'}</span>{' '}
        {dm && isPending && (
          <TextLink href="#trade-manual-season">
            Review pending season <span className="arrow arrow--down">↓</span>
          </TextLink>
        )}
      </p>
    </FeatureGround>
  )
}

interface TradeAreaProps {
  economy: TradeEconomy
  /**
   * One row carries both the exchange and the commodity, so the order form cannot be given a pair
   * that was never quoted together.
   */
  row: CommodityQuoteRow
  dm: boolean
}

/** Where somebody trades on a quote, or why nobody can. */
function TradeArea({ economy, row: { exchange, commodity }, dm }: TradeAreaProps) {
  // The widest reason comes first and hides the others: with trading disabled and the exchange
  // closed as well, only the campaign's message shows. When all three checks pass the last one
  // yields false, and the form is drawn.
  const closed = !economy.settings.enabled
    ? 'Campaign trading is disabled.'
    : !exchange.open
      ? 'This exchange is closed.'
      : !commodity.active && 'This commodity is inactive.'
  // The form is mounted only while nothing is closed, so what was filled in goes with it when an
  // exchange closes. The line about the treasury stays in either case.
  return (
    <>
      {closed ? <p className="quote-closed">{closed}</p> : <TradeOrderForm {...{ economy, exchange, commodity }} />}
      <p className="small quote-treasury">
        {dm ? (
          <Treasury purseId={exchange.purseId} />
        ) : (
          'Exchange balance is private. Purchases and sales check available funds when submitted.'
        )}
      </p>
    </>
  )
}

/**
 * Makes no check of who is looking. Both callers render it only for the DM, and a new caller has
 * to do the same to keep the balance private.
 */
function Treasury({ purseId }: { purseId: string }) {
  // Gives undefined when the ledger has no purse of that id, which the text below tells apart from
  // a treasury that has run empty.
  const coins = useLedgerValue(({ purses }) => findById(purses, purseId)?.coins)
  return coins ? `Treasury ${formatCopper(coinsToCopper(coins))}` : 'Treasury account unavailable'
}

interface ExchangeProfileProps {
  exchange: TradeExchange
  market: MarketState
  dm: boolean
}

/**
 * Closed exchanges are described too, since the directory does not filter them. Notes keep their
 * line breaks, and the strip below finds the exchange's place on maps by its id.
 */
function ExchangeProfile({ exchange, market, dm }: ExchangeProfileProps) {
  const { id, name, locationId, open, offers, notes, purseId } = exchange
  return (
    <article aria-label={`${name} exchange profile`} className="trade-profile">
      <h3 className="subheading">{name}</h3>
      <p className="small hint">
        {locationLabel(market, locationId)} · {open ? 'Open' : 'Closed'} · {countOf(offers.length, 'good')}
      </p>
      {notes && <p className="small whitespace-pre-line">{notes}</p>}
      <MapRecordStrip reference={{ kind: 'exchange', id }} />
      {dm && (
        <p className="small trade-treasury">
          <Treasury purseId={purseId} />
        </p>
      )}
    </article>
  )
}
