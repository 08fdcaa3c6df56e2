/*
 * Lays out one quote row as a sheet: heading, current ask and bid, price chart, supply, demand and
 * stock, then the caller's controls, and the notes last. It keeps no state; what it shows comes
 * from the row, and the market serves only to name the exchange's location. A closed exchange
 * changes one word in the header and holds back none of the children. The chart and the table of
 * recorded figures get the same points, so they tell of the same seasons.
 */
import type { ReactNode } from 'react'
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { CommodityQuoteRow } from '#model/rules/trade/commodity-quote-rows.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { TradeGoodIcon } from '#ui/icons/trade-good-icon.tsx'
import { CommodityStockBars, Measure, PriceChange } from './commodity-board-row.tsx'
import { CommodityPriceChart, RecordedQuotes } from './commodity-price-chart.tsx'
import './quote-sheet.css'

interface CommodityDetailProps {
  row: CommodityQuoteRow
  market: MarketState
  /**
   * Goes on to the chart, where it only picks the wording for a good without recorded prices.
   */
  dm: boolean
  /** What can be done with the quote. */
  children: ReactNode
}

/** One good at one exchange, on a sheet. */
export function CommodityDetail({ row, market, dm, children }: CommodityDetailProps) {
  const { commodity, exchange, offer, points, changePercent } = row
  const { name, category, unit, description } = commodity
  // A changePercent of null leaves the season change out, while 0 is a result and keeps its line,
  // so the test is against null and not for truthiness. A name of more than 12 characters takes
  // the smaller heading: "Wheat" has 5 and gets the large one.
  return (
    <section aria-label={exchange.name} className="sheet quote-sheet" data-tone="paper">
      <header className="quote-sheet-head">
        <TradeGoodIcon name={name} category={category} size={40} />
        <div>
          <p className="small hint">{exchange.name}</p>
          <h3 className={name.length > 12 ? 'subheading' : 'heading'}>{name}</h3>
          <p className="small hint">
            {optionLabel(shopCategoryOptions, category)} · per {unit}
          </p>
        </div>
        <p className="small hint">
          {locationLabel(market, exchange.locationId)} · {exchange.open ? 'Open' : 'Closed'}
        </p>
      </header>
      <dl className="quote-now">
        <FactRow label="Buy / ask">{formatCopper(offer.askCopper)}</FactRow>
        <FactRow label="Sell / bid">{formatCopper(offer.bidCopper)}</FactRow>
        {changePercent !== null && (
          <div>
            <dt className="read-aloud">Season change</dt>
            <dd>
              <PriceChange percent={changePercent} />
            </dd>
          </div>
        )}
      </dl>
      <CommodityPriceChart points={points} commodity={commodity} dm={dm} />
      <dl className="quote-indices">
        <Index label="Supply" value={offer.supply} />
        <Index label="Demand" value={offer.demand} />
        <div>
          <dt>Stock / capacity</dt>
          <dd>
            {formatCount(offer.stock)} / {formatCount(offer.capacity)}
          </dd>
          <dd className="quote-index-bar">
            <CommodityStockBars offer={offer} />
          </dd>
        </div>
      </dl>
      {children}
      <div className="quote-notes">
        {description && <p className="small hint">{description}</p>}
        {exchange.notes && <p className="small hint whitespace-pre-line">{exchange.notes}</p>}
        <RecordedQuotes points={points} commodity={commodity} />
      </div>
    </section>
  )
}

/** What presses on a price; 100 is neutral. */
function Index({ label, value }: { label: string; value: number }) {
  // The bar's share is the value over 1000, which is also the meter's maximum, so the neutral 100
  // fills a tenth and 250 a quarter. Divisor and aria-valuemax have to change together. Nothing
  // here clamps the value; it is expected to lie within 1 to 1000.
  return (
    <div>
      <dt>{label}</dt>
      <dd>{value}</dd>
      <dd className="quote-index-bar">
        <span role="meter" aria-label={`${label} index`} aria-valuemin={1} aria-valuemax={1000} aria-valuenow={value}>
          <Measure share={value / 1000} />
        </span>
      </dd>
    </div>
  )
}
