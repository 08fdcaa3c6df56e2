import { clsx } from 'clsx'
import { type CSSProperties, type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import { shopCategoryOptions } from '#model/records/option-lists.ts'
import { locationPathLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import { type CommodityQuoteRow, commodityQuoteRows, quoteKey } from '#model/rules/trade/commodity-quote-rows.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TradeGoodIcon } from '#ui/icons/trade-good-icon.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { CommodityBoardRow } from './commodity-board-row.tsx'
import { CommodityDetail } from './commodity-detail.tsx'
import { findQuotes, type QuoteOrder, quoteText, sortQuotes } from './find-quotes.ts'
import { useDrawnRows } from './use-drawn-rows.tsx'
import { useReadSeasons } from './use-read-seasons.ts'
import './exchanges.css'

interface CommodityBoardProps {
  economy: TradeEconomy
  exchanges: readonly TradeExchange[]
  market: MarketState
  dm: boolean
  /** Rows lead to the exchanges' own screen. */
  overview?: boolean
  initialExchange?: string | undefined
  initialCommodity?: string | undefined
  /** What can be done with a quote; stands at the end of its details. */
  renderTrade?: (row: CommodityQuoteRow) => ReactNode
}

/** How many quotes stand there before anybody asks for more. */
const firstShown = 8

/** Every good at every exchange, with its price, its stock and how both came about. */
export function CommodityBoard(props: CommodityBoardProps) {
  const { economy, exchanges, market, dm, overview = false, initialExchange = '', renderTrade } = props
  const rows = useQuotes(props)
  const textOf = useMemo(() => {
    const texts = new Map(rows.map((row) => [row, quoteText(row, market)]))
    return (row: CommodityQuoteRow) => texts.get(row) ?? ''
  }, [rows, market])
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState<MarketCategory>()
  const [chosenExchange, setChosenExchange] = useState(initialExchange)
  const [isTradable, setTradable] = useState(false)
  const [order, setOrder] = useState<QuoteOrder>('name')
  const [showsAll, setShowsAll] = useState(false)
  const exchangeId = exchanges.some(({ id }) => id === chosenExchange) ? chosenExchange : ''
  const isFiltered = search.trim() !== '' || category !== undefined || exchangeId !== '' || isTradable
  const sorted = useMemo(() => sortQuotes(rows, order), [rows, order])
  const found = useMemo(
    () => findQuotes(sorted, { search, category, exchangeId, isTradable }, textOf),
    [sorted, search, category, exchangeId, isTradable, textOf],
  )
  const listed = overview || isFiltered || showsAll ? found : found.slice(0, firstShown)
  const isNamed = exchanges.length > 1 && !exchangeId
  const openCount = exchanges.filter(({ open }) => open).length
  return (
    <section className="quote-board" aria-labelledby="board-title">
      <div className={clsx('quote-board-body', !overview && rows.length > 0 && 'has-detail')}>
        <div className="quote-board-head">
          <p className="caps hint">Campaign commodity exchange</p>
          <h2 className="heading" id="board-title">
            {overview ? 'Global market' : 'Market board'}
          </h2>
          <p className="small hint" role="status">
            {openCount} / {exchanges.length} exchanges open
          </p>
        </div>
        <FilterLine
          search={
            <SearchField
              label="Search commodities"
              placeholder="Search goods, exchanges or locations"
              value={search}
              onChange={({ currentTarget }) => setSearch(currentTarget.value)}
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
                label: `${name} · ${locationPathLabel(market, locationId)}`,
              })),
            ]}
            onChange={setChosenExchange}
          />
          {!overview && (
            <Select
              aria-label="Sort commodities"
              value={order}
              onChange={({ currentTarget }) => setOrder(currentTarget.value as QuoteOrder)}
            >
              <option value="name">Name</option>
              <option value="ask">Lowest ask</option>
              <option value="stock">Most stock</option>
              {dm && <option value="change">Price change</option>}
            </Select>
          )}
        </FilterLine>
        <CategoryChips rows={rows} category={category} onChange={setCategory} />
        <div className="quote-count">
          <p className="small hint" role="status">
            {found.length} of {rows.length} quotes · prices per listed unit
          </p>
          <CheckboxRow label="Open & active only" checked={isTradable} onChange={setTradable} />
        </div>
        {found.length === 0 && (
          <p className="py-4 hint">
            {rows.length > 0 ? 'No matching quotes. Try another search or filter.' : noQuotes(dm, overview)}
          </p>
        )}
        {rows.length > 0 && (
          <div className="quotes" style={goldColumn(rows)}>
            <QuoteHeads />
            {overview ? (
              <QuotesByCategory rows={listed} isNamed={isNamed} />
            ) : (
              <QuoteList {...props} rows={rows} listed={listed} isNamed={isNamed} renderTrade={renderTrade} />
            )}
          </div>
        )}
        {!overview && !isFiltered && rows.length > firstShown && (
          <Button variant="outline" className="mt-3" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? 'Show fewer quotes' : `Show all ${rows.length} quotes`}
          </Button>
        )}
        <p className="small hint mt-3">
          {dm
            ? `Ask changes compare the current quote with its recorded baseline before season ${economy.epoch}.`
            : 'Quotes are limited to exchanges available at the party’s location.'}{' '}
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

/** The same width in every row, however dear the dearest good is. */
function goldColumn(rows: readonly CommodityQuoteRow[]): CSSProperties {
  const dearest = rows.reduce((most, { offer }) => Math.max(most, offer.askCopper), 0)
  return { '--gp': `max(3.25rem, ${formatCount(Math.floor(dearest / 100)).length}ch + 0.75rem)` } as CSSProperties
}

/** Worked out anew only when the trade changes, whatever is typed here. */
function useQuotes({ economy, exchanges, dm }: CommodityBoardProps): CommodityQuoteRow[] {
  const pastSeasons = useReadSeasons(dm)
  return useMemo(() => commodityQuoteRows(economy, exchanges, pastSeasons), [economy, exchanges, pastSeasons])
}

function noQuotes(dm: boolean, overview: boolean): string {
  if (!dm) return 'No exchanges are available at the current party location.'
  return overview
    ? 'Add commodities and exchanges in Trade Exchanges to populate this board.'
    : 'Create a commodity and an exchange in the DM controls below to begin.'
}

interface CategoryChipsProps {
  rows: readonly CommodityQuoteRow[]
  category: MarketCategory | undefined
  onChange: (category: MarketCategory | undefined) => void
}

function CategoryChips({ rows, category: chosen, onChange }: CategoryChipsProps) {
  const present = useMemo(() => new Set(rows.map(({ commodity }) => commodity.category)), [rows])
  if (present.size === 0) return null
  const chips = [
    { value: undefined, label: 'All goods' },
    ...shopCategoryOptions.filter(({ value }) => present.has(value)),
  ]
  return (
    <div role="group" aria-label="Commodity categories" className="quote-kinds">
      {chips.map(({ value, label }) => (
        <button
          key={label}
          type="button"
          aria-pressed={value === chosen}
          onClick={() => onChange(value === chosen ? undefined : value)}
        >
          <TradeGoodIcon plain size={22} {...(value && { category: value })} />
          {label}
        </button>
      ))}
    </div>
  )
}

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

function QuotesByCategory({ rows, isNamed }: { rows: readonly CommodityQuoteRow[]; isNamed: boolean }) {
  const groups = Map.groupBy(rows, ({ commodity }) => commodity.category)
  const inOrder = shopCategoryOptions.flatMap(({ value }) => groups.get(value) ?? [])
  const { drawn, room } = useDrawnRows(rows.length)
  const shown = Map.groupBy(inOrder.slice(0, drawn), ({ commodity }) => commodity.category)
  return (
    <div role="group" aria-label="Global commodity quotes">
      {shopCategoryOptions.map(({ value, label }) => {
        const group = shown.get(value)
        return (
          group && (
            <section key={value} aria-label={`${label} quotes`}>
              <h3 className="caps quote-group">
                <TradeGoodIcon plain size={20} category={value} />
                {label}
              </h3>
              <ul>
                {group.map((row) => (
                  <li key={row.key}>
                    <CommodityBoardRow row={row} isNamed={isNamed} />
                  </li>
                ))}
              </ul>
            </section>
          )
        )
      })}
      {room}
    </div>
  )
}

interface QuoteListProps extends CommodityBoardProps {
  rows: readonly CommodityQuoteRow[]
  listed: readonly CommodityQuoteRow[]
  isNamed: boolean
}

/**
 * The rows, each with its details once somebody looked at them. They stay when another row is chosen or a filter hides
 * the row, and with them a half-filled order.
 */
function QuoteList({ rows, listed, isNamed, ...board }: QuoteListProps) {
  const { initialExchange, initialCommodity, market, dm, renderTrade } = board
  const [chosen, setChosen] = useState<{ key?: string; opened: readonly string[]; isUnfolded: boolean }>({
    opened: [],
    isUnfolded: initialCommodity !== undefined,
  })
  const selected =
    rows.find(({ key }) => key === chosen.key) ??
    rows.find(({ key }) => key === quoteKey(initialExchange ?? '', initialCommodity ?? '')) ??
    rows.find(({ exchange }) => exchange.id === initialExchange) ??
    listed[0] ??
    rows[0]
  if (selected && selected.key !== chosen.key)
    setChosen({ ...chosen, key: selected.key, opened: [...chosen.opened, selected.key] })
  const select = useCallback((key: string) => {
    setChosen((last) => ({
      key,
      opened: [...new Set([...last.opened, key])],
      isUnfolded: key !== last.key || !last.isUnfolded,
    }))
  }, [])
  const { key: chosenKey, isUnfolded } = chosen
  const list = useRef<HTMLUListElement>(null)
  // Where its sheet unfolds within the list, the row would else be anywhere.
  useEffect(() => {
    const sheet = list.current?.querySelector('.quote-detail:not([hidden])')
    if (isUnfolded && sheet && getComputedStyle(sheet).position === 'static') sheet.closest('li')?.scrollIntoView()
  }, [chosenKey, isUnfolded])
  const { drawn, room } = useDrawnRows(listed.length, selected && listed.indexOf(selected) + 1)
  const shown = listed.slice(0, drawn)
  const hidden = rows.filter((row) => chosen.opened.includes(row.key) && !shown.includes(row))
  return (
    <>
      <ul ref={list} aria-label="Commodity quotes" data-unfolded={chosen.isUnfolded || undefined}>
        {[...shown, ...hidden].map((row) => {
          const isSelected = row === selected
          const isListed = !hidden.includes(row)
          return (
            <li key={row.key} hidden={!isListed && !isSelected}>
              {isListed && <CommodityBoardRow row={row} isNamed={isNamed} isSelected={isSelected} onSelect={select} />}
              {chosen.opened.includes(row.key) && (
                <section aria-label="Selected commodity" className="quote-detail" hidden={!isSelected}>
                  <CommodityDetail row={row} market={market} dm={dm}>
                    {renderTrade?.(row)}
                  </CommodityDetail>
                </section>
              )}
            </li>
          )
        })}
      </ul>
      {room}
    </>
  )
}
