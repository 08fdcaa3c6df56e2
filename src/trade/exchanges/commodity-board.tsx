/*
 * Shows commodity quotes of several exchanges with search, filters and sorting, either as a full
 * board with details or as an overview grouped by category. The quotes are computed from the
 * economy, the exchanges and past seasons, then sorted, then filtered, and finally cut to the
 * first few. Each step is memoised apart from the cut, so typing in the search repeats only the
 * filtering. Headings, category chips and column widths follow all quotes, not just the found
 * ones, and so stay put while filters change.
 */
import { clsx } from 'clsx'
import { type CSSProperties, type ReactNode, useId, useMemo, useState } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import { type CommodityQuoteRow, commodityQuoteRows } from '#model/rules/trade/commodity-quote-rows.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { CategoryChips } from './category-chips.tsx'
import { findQuotes, type QuoteOrder, quoteText, sortQuotes } from './find-quotes.ts'
import { QuoteList } from './quote-list.tsx'
import { QuotesByCategory } from './quotes-by-category.tsx'
import { useReadSeasons } from './use-read-seasons.ts'
import './quotes.css'

export interface CommodityBoardProps {
  economy: TradeEconomy
  exchanges: readonly TradeExchange[]
  market: MarketState
  /**
   * Decides whether sorting by price change is offered and which hints appear, and is passed on
   * when past seasons are read.
   */
  dm: boolean
  /** Rows lead to the exchanges' own screen. */
  overview?: boolean
  /**
   * Only the starting choice of the filter. A later change of this prop has no effect while the
   * board stays mounted.
   */
  initialExchange?: string | undefined
  initialCommodity?: string | undefined
  /** What can be done with a quote; stands at the end of its details. */
  renderTrade?: (row: CommodityQuoteRow) => ReactNode
}

/** How many quotes stand there before anybody asks for more. */
const firstShown = 8

/** Every good at every exchange, with its price, its stock and how both came about. */
export function CommodityBoard(props: CommodityBoardProps) {
  const { economy, exchanges, market, dm, overview = false, initialExchange = '', initialCommodity } = props
  const titleId = useId()
  const rows = useQuotes(props)
  // The search text of each quote is built once and kept by the row object, not anew for each
  // letter typed. It is found only for the very objects in rows; a copy of a row would get an
  // empty text and match no search.
  const textOf = useMemo(() => {
    const texts = new Map(rows.map((row) => [row, quoteText(row, market)]))
    return (row: CommodityQuoteRow) => texts.get(row) ?? ''
  }, [rows, market])
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState<MarketCategory>()
  const [chosenExchange, setChosenExchange] = useState(initialExchange)
  const [isTradable, setTradable] = useState(false)
  const [order, setOrder] = useState<QuoteOrder>('name')
  // The good that a link names may stand far down.
  const [showsAll, setShowsAll] = useState(initialCommodity !== undefined)
  // A chosen exchange that is no longer offered counts as no choice, since its filter would leave
  // the board empty. The choice itself is kept and applies again if the exchange returns.
  const exchangeId = exchanges.some(({ id }) => id === chosenExchange) ? chosenExchange : ''
  // Spaces alone aren't a search, and the sort order isn't a filter.
  const isFiltered = search.trim() !== '' || category !== undefined || exchangeId !== '' || isTradable
  // Sorting comes before filtering, so a new search needn't sort again.
  const sorted = useMemo(() => sortQuotes(rows, order), [rows, order])
  const found = useMemo(
    () => findQuotes(sorted, { search, category, exchangeId, isTradable }, textOf),
    [sorted, search, category, exchangeId, isTradable, textOf],
  )
  // The cut applies only to the full board without filters. Of 20 quotes it shows 8 at first, but
  // a search that finds 12 shows all 12, as the button for more is hidden while a filter is on.
  const listed = overview || isFiltered || showsAll ? found : found.slice(0, firstShown)
  // The exchange's name is needed only where quotes of several can stand together.
  const isNamed = exchanges.length > 1 && !exchangeId
  // Counts all the exchanges given, whatever the filter is set to.
  const openText = `${exchanges.filter(({ open }) => open).length} / ${countOf(exchanges.length, 'exchange')} open`
  // An empty list has two causes that need different words: filters that match nothing, or no
  // quotes at all, which noQuotes explains. The quotes' frame stays as long as there are rows,
  // even if none is found.
  return (
    <section className="quote-board" aria-labelledby={titleId}>
      <div className={clsx('relative', !overview && rows.length > 0 && 'has-detail')}>
        {overview ? (
          <GlobalMarketHead titleId={titleId} state="open here">
            <p className="small hint" role="status">
              {openText}
            </p>
          </GlobalMarketHead>
        ) : (
          <div className="quote-board-head">
            <p className="caps hint">Campaign commodity exchange</p>
            <h2 className="heading" id={titleId}>
              Market board
            </h2>
            <p className="small hint" role="status">
              {openText}
            </p>
          </div>
        )}
        <FilterLine
          search={
            <SearchField
              label="Search commodities"
              placeholder="Search goods, exchanges or locations"
              value={search}
              onChange={setSearch}
            />
          }
        >
          <SearchSelect
            label="Exchange filter"
            value={exchangeId}
            options={[
              { value: '', label: 'All exchanges' },
              ...exchanges.map(({ id, name, locationId }) => ({
                value: id,
                label: `${name} · ${locationLabel(market, locationId)}`,
              })),
            ]}
            onChange={setChosenExchange}
          />
          {!overview && (
            <Select
              aria-label="Sort commodities"
              options={[
                { value: 'name', label: 'Name' },
                { value: 'ask', label: 'Lowest ask' },
                { value: 'stock', label: 'Most stock' },
                dm && { value: 'change', label: 'Price change' },
              ]}
              value={order}
              onChange={setOrder}
            />
          )}
        </FilterLine>
        <CategoryChips rows={rows} category={category} onChange={setCategory} />
        <div className="quote-count">
          <p className="small hint">
            <FoundCount>
              {found.length} of {countOf(rows.length, 'quote')} · prices per listed unit
            </FoundCount>
          </p>
          <CheckboxRow label="Open & active only" checked={isTradable} onChange={setTradable} />
        </div>
        {found.length === 0 && (
          <p className="py-4 hint">
            {rows.length > 0
              ? 'No matching quotes. Try another search or filter.'
              : noQuotes(dm, overview, exchanges.length > 0)}
          </p>
        )}
        {rows.length > 0 && (
          <div className={clsx('quotes', rows.every(isStill) && 'is-still')} style={goldColumn(rows)}>
            <QuoteHeads />
            {overview ? (
              <QuotesByCategory rows={listed} isNamed={isNamed} />
            ) : (
              <QuoteList {...props} rows={rows} listed={listed} isNamed={isNamed} />
            )}
          </div>
        )}
        {!overview && !isFiltered && rows.length > firstShown && (
          <Button variant="outline" className="mt-3" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? 'Show fewer quotes' : `Show all ${countOf(rows.length, 'quote')}`}
          </Button>
        )}
        <p className="small hint mt-3">
          {!dm && 'Quotes are limited to exchanges available at the party’s location. '}
          {dm &&
            rows.some(({ changePercent }) => changePercent !== null) &&
            `Ask changes compare the current quote with its recorded baseline before season ${economy.epoch}. `}
          Supply and demand are indices; 100 is neutral.
        </p>
        {overview && (
          <p className="mt-2">
            <FeatureLink feature="economy">Open Trade Exchanges</FeatureLink>
          </p>
        )}
      </div>
    </section>
  )
}

interface GlobalMarketHeadProps {
  /**
   * Set where a section takes its name from this heading.
   */
  titleId?: string
  state: string
  children?: ReactNode
}

/** Begins the quotes on the market's page, whose tab names them already. */
export function GlobalMarketHead({ titleId, state, children }: GlobalMarketHeadProps) {
  return (
    <div className="quote-board-lead">
      <div>
        <h2 id={titleId}>Global market</h2> · {state}
      </div>
      {children}
      <FeatureLink feature="economy">Trade Exchanges · regional goods &amp; seasonal market</FeatureLink>
    </div>
  )
}

/** Nothing is known of earlier seasons: players aren't told, and a new campaign had none. */
const isStill = ({ points, changePercent }: CommodityQuoteRow) => points.length < 2 && changePercent === null

/** The same width in every row, however dear the dearest good is. */
function goldColumn(rows: readonly CommodityQuoteRow[]): CSSProperties {
  // The dearest ask in whole gold pieces sets the width: 4550 copper is 45 gold, two characters,
  // so the column is 2ch plus the margin, or 3.25rem if that is wider. Starting from 0 lets an
  // empty list pass.
  const dearest = rows.reduce((most, { offer }) => Math.max(most, offer.askCopper), 0)
  return { '--gp': `max(3.25rem, ${formatCount(Math.floor(dearest / 100)).length}ch + 0.75rem)` } as CSSProperties
}

/** Worked out anew only when the trade changes, whatever is typed here. */
function useQuotes({ economy, exchanges, dm }: CommodityBoardProps): CommodityQuoteRow[] {
  // A hook, so it is called for players as well and gets the flag instead of being skipped.
  const pastSeasons = useReadSeasons(dm)
  // Compares by identity: a caller that builds a new list of exchanges at each render would have
  // the quotes computed again each time, and the search texts with them.
  return useMemo(() => commodityQuoteRows(economy, exchanges, pastSeasons), [economy, exchanges, pastSeasons])
}

/**
 * Chooses what to say when there isn't a single quote. The order counts: the overview has no
 * controls of its own, so a DM there is sent to Trade Exchanges before anything else is looked at.
 */
function noQuotes(dm: boolean, overview: boolean, hasExchange: boolean): string {
  if (dm && overview) return 'Add commodities and exchanges in Trade Exchanges to populate this board.'
  // A DM gets here only from the full board, which is why the text can point to controls below.
  if (!hasExchange)
    return dm
      ? 'Create a commodity and an exchange in the DM controls below to begin.'
      : 'No exchanges are available at the current party location.'
  // There are exchanges but no goods in them; only a DM can do something about it and is told
  // where.
  return `Nothing is traded here yet.${dm ? ' Choose goods under “Exchange workshop” in Trade Exchanges.' : ''}`
}

/**
 * Hidden from screen readers, as CommodityBoardRow names ask, bid, stock and wanted within each
 * row.
 */
function QuoteHeads() {
  return (
    <div className="quote-heads" aria-hidden>
      <span>Commodity / exchange</span>
      <span className="quote-prices">
        Ask / bid
        <span className="quote-units">
          <span>gp</span>
          <span>sp</span>
          <span>cp</span>
        </span>
      </span>
      <span>Stock / wanted</span>
      <span>Season change</span>
    </div>
  )
}
