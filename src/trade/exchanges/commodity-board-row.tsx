import { clsx } from 'clsx'
import { ArrowDownRight, ArrowUpRight, Minus } from 'lucide-react'
import { type CSSProperties, memo } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import type { ExchangeOffer } from '#model/records/trade/trade-exchange.ts'
import type { CommodityQuoteRow } from '#model/rules/trade/commodity-quote-rows.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { TradeGoodIcon } from '#ui/icons/trade-good-icon.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { PriceSparkline } from './commodity-price-chart.tsx'
import './quotes.css'

interface CommodityBoardRowProps {
  row: CommodityQuoteRow
  /** While one exchange is chosen, each row needn't name it. */
  isNamed: boolean
  isSelected?: boolean
  /** Without it, the row leads to the exchanges' own screen. */
  onSelect?: (key: string) => void
}

/** What one exchange asks and pays for one good. */
export const CommodityBoardRow = memo(function CommodityBoardRow(props: CommodityBoardRowProps) {
  const { row, isNamed, isSelected = false, onSelect } = props
  const { key, commodity, exchange, offer, points, changePercent } = row
  const state = exchange.open ? !commodity.active && 'Inactive good' : 'Exchange closed'
  const content = (
    <>
      <span className="read-aloud">View </span>
      <TradeGoodIcon name={commodity.name} category={commodity.category} />
      <span className="quote-good">
        <span className="name">{commodity.name}</span>
        <span className="meta one-line">
          <span className={clsx(!isNamed && 'read-aloud')}>{exchange.name} · </span>
          {commodity.unit}
        </span>
        {state && <Badge>{state}</Badge>}
      </span>
      <span className="quote-prices">
        <span>
          <span className="quote-label">Ask </span>
          <Worth copper={offer.askCopper} ruled />
        </span>
        <span>
          <span className="quote-label">Bid </span>
          <Worth copper={offer.bidCopper} ruled />
        </span>
      </span>
      <CommodityStockBars offer={offer} />
      <span className="quote-moved">
        {points.length > 1 && <PriceSparkline points={points} />}
        <PriceChange percent={changePercent} />
      </span>
    </>
  )
  if (onSelect)
    return (
      <button type="button" className="quote-row" aria-pressed={isSelected} onClick={() => onSelect(key)}>
        {content}
      </button>
    )
  const [exchangeId, commodityId] = [exchange.id, commodity.id].map(encodeURIComponent)
  return (
    <AppLink href={`/features/economy?exchange=${exchangeId}&commodity=${commodityId}`} className="quote-row">
      {content}
    </AppLink>
  )
})

/** What an exchange has of a good, and how much more it would take. */
export function CommodityStockBars({ offer: { stock, capacity } }: { offer: ExchangeOffer }) {
  const wanted = capacity - stock
  return (
    <span className="quote-stock">
      {[
        { label: 'Stock', count: stock },
        { label: 'Wanted', count: wanted },
      ].map(({ label, count }) => (
        <span key={label}>
          <span className="quote-label">{label} </span>
          <Measure share={capacity === 0 ? 0 : count / capacity} />
          <b>{formatCount(count)}</b>
        </span>
      ))}
    </span>
  )
}

/** A bar that is full at one. */
export function Measure({ share }: { share: number }) {
  return (
    <span className="quote-measure">
      <i style={{ '--at': `${Math.round(share * 1000) / 10}%` } as CSSProperties} />
    </span>
  )
}

/** How far a price moved since the last season. Whether that is good news depends on who asks, so it has no colour. */
export function PriceChange({ percent }: { percent: number | null }) {
  // Players don't know the last season, and would read the same in every row.
  if (percent === null) return <span className="read-aloud">No comparison</span>
  const isFlat = Math.abs(percent) < 0.005
  const Mark = isFlat ? Minus : percent > 0 ? ArrowUpRight : ArrowDownRight
  return (
    <span className="quote-change">
      <Mark className="ico" aria-hidden />
      {changeText(percent)}
    </span>
  )
}

export function changeText(percent: number): string {
  const sign = percent > 0 ? '+' : percent < 0 ? '\u2212' : ''
  return `${sign}${Math.abs(percent).toFixed(2)}%`
}
