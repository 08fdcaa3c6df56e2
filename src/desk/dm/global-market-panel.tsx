/*
 * Shows the DM the realm's season and inflation, the party's access to trade where it stands, and
 * the commodity quotes that changed most. Market waits for the trade view and the realm, then
 * draws the figures and at most three quotes. useMovedQuotes builds and orders the rows from the
 * trade economy and the past seasons, and MovedQuote turns each shown row into a link to its
 * exchange and commodity.
 */
import { useMemo } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { currentCity, locationLabel } from '#model/records/places/location-chain.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { normalizeRealm, seasonName } from '#model/rules/prices/realm-conditions.ts'
import { type CommodityQuoteRow, commodityQuoteRows } from '#model/rules/trade/commodity-quote-rows.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { changeText } from '#trade/exchanges/commodity-board-row.tsx'
import { sortQuotes } from '#trade/exchanges/find-quotes.ts'
import { useReadSeasons } from '#trade/exchanges/use-read-seasons.ts'
import { useTradeView } from '#trade/exchanges/use-trade-view.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'

const mostQuotes = 3

/** What moved at the campaign's exchanges since the last season. */
export function GlobalMarketPanel() {
  return (
    <>
      <h3 className="subheading">Global market</h3>
      <Market />
      <ArrowLink href="/market#global-market">Open global market</ArrowLink>
      <ArrowLink href="/features/economy">Configure commodities &amp; exchanges</ArrowLink>
    </>
  )
}

function Market() {
  // The hooks stand before the loading return below, as React needs the same hooks in the same
  // order on each render.
  const view = useTradeView()
  const quotes = useMovedQuotes()
  const realm = useLedgerValue((table) => normalizeRealm(table.realm))
  if (!view || !realm) return <p role="status">Loading campaign market…</p>
  const { economy, market, placeId } = view
  // A disabled economy closes the party's access wherever it is. Only then does a missing placeId
  // count, and last whether currentCity finds a city there.
  const { enabled, mode } = economy.settings
  // The factor is told as its distance from 1 in whole percent: 1.05 gives 5 and is shown as +5%,
  // while 0.97 gives -3 and brings its own minus sign.
  const inflation = Math.round((realm.inflation - 1) * 100)
  const state = enabled ? `${mode === 'automatic' ? 'Automatic' : 'Classic'} economy` : 'Trade economy disabled'
  // Cut for the list alone; quotes keeps its full length for the fact row and the closing hint.
  const shown = quotes.slice(0, mostQuotes)
  return (
    <>
      <p className="small hint">
        {seasonName(realm.season)} · Season {economy.epoch} · {state}
      </p>
      <dl className="lines">
        <FactRow label="Inflation price change" className="figure">
          {inflation > 0 && '+'}
          {inflation}%
        </FactRow>
        <FactRow label="Exchanges / active quotes" className="figure">
          {economy.exchanges.length} / {quotes.length}
        </FactRow>
      </dl>
      <p className="small">
        Party access:{' '}
        {!enabled
          ? 'Closed while trading is disabled.'
          : placeId === undefined
            ? 'Closed here · visit a city.'
            : `${currentCity({ ...market, currentLocationId: placeId }) ? 'City' : 'Open'} · ${locationLabel(market, placeId)}.`}
      </p>
      <p className="small hint">
        Campaign-wide DM data. Trading still requires the appropriate location and an open exchange.
      </p>
      {shown.length > 0 && (
        <ul aria-label="Current commodity quotes" className="moved-quotes">
          {shown.map((row) => (
            <li key={row.key}>
              <MovedQuote row={row} />
            </li>
          ))}
        </ul>
      )}
      <p className="small hint">
        {shown.length > 0
          ? `Showing ${shown.length} of ${countOf(quotes.length, 'active quote')}, largest recorded changes first.`
          : 'No active commodity quotes configured.'}
      </p>
    </>
  )
}

/** What is traded, the largest changes first. */
function useMovedQuotes(): CommodityQuoteRow[] {
  const economy = useLedgerValue(({ journal }) => readTradeEconomy(journal.tradeEconomy))
  const pastSeasons = useReadSeasons(true)
  return useMemo(() => {
    // Until the economy has been read there are no rows, so callers get an empty list and not
    // undefined.
    const rows = economy ? commodityQuoteRows(economy, economy.exchanges, pastSeasons) : []
    // Rises and falls count by size alone, so -12 comes before 8. A quote with nothing to compare
    // has null and ranks as 0, among the unchanged ones.
    const moved = ({ changePercent }: CommodityQuoteRow) => Math.abs(changePercent ?? 0)
    // Sorting by name has to come first: toSorted is stable, so quotes with equal changes keep
    // that order.
    return sortQuotes(
      rows.filter(({ commodity }) => commodity.active),
      'name',
    ).toSorted((a, b) => moved(b) - moved(a))
  }, [economy, pastSeasons])
}

function MovedQuote({ row: { commodity, exchange, offer, changePercent } }: { row: CommodityQuoteRow }) {
  // What is wanted is the room left, capacity - stock: a capacity of 40 with 25 in stock gives 15.
  const { stock, capacity, askCopper, bidCopper } = offer
  // Only null means that there is no comparison; a change of 0 is a real result and goes through
  // changeText.
  const change =
    changePercent === null ? 'No prior-season comparison' : `${changeText(changePercent)} ask vs prior season`
  return (
    <AppLink
      href={`/features/economy?exchange=${encodeURIComponent(exchange.id)}&commodity=${encodeURIComponent(commodity.id)}`}
    >
      <span>
        <span className="name">{commodity.name}</span>{' '}
        <span className="small hint">
          per {commodity.unit} · {exchange.name}
          {!exchange.open && ' · Closed'}
          {!exchange.visible && ' · DM only'}
        </span>
      </span>{' '}
      <span className="small figure">
        Ask {formatCopper(askCopper)} · Bid {formatCopper(bidCopper)}
      </span>{' '}
      <span className="small hint figure">
        Stock {formatCount(stock)} · Wanted {formatCount(capacity - stock)} · {change}
      </span>
    </AppLink>
  )
}
