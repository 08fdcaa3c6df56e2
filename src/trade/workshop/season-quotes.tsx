/*
 * Joins a season's quote with the baseline before it and, once decided, the exchanges as applied,
 * and draws a table for each exchange. seasonMarkets does the joining; the rest only reads its
 * rows, to sum up a market in its title, to cut long tables into parts and to draw the figures.
 * The quote decides what is listed: an exchange or a good found only in the baseline or the
 * applied list doesn't appear.
 */
import { useMemo } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Commodity } from '#model/records/trade/commodity.ts'
import type { SeasonSnapshot } from '#model/records/trade/season-snapshot.ts'
import type { ExchangeOffer, TradeExchange } from '#model/records/trade/trade-exchange.ts'
import type { SeasonQuote } from '#model/records/trade/trade-season.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FigureHead, FigureTable } from '#ui/lists/figure-table.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { RowsInView } from './rows-in-view.tsx'
import { SeasonFigure, type SeasonValues } from './season-values.tsx'

interface SeasonQuotesProps {
  quote: Pick<SeasonQuote, 'exchanges' | 'feedback'>
  baseline: SeasonSnapshot | undefined
  /**
   * Undefined means not decided yet. An empty list counts as decided, and each good then says that
   * its applied values are missing.
   */
  applied: readonly TradeExchange[] | undefined
  isOverridden: boolean
}

type Feedback = SeasonQuote['feedback'][number]

/** One good at one exchange through a season. */
interface Row {
  /**
   * The commodity's id, so it is unique within one exchange only.
   */
  id: string
  /**
   * Missing without a baseline, or when the baseline lacks the good. The row then goes by the id
   * and says that the unit isn't recorded.
   */
  commodity: Commodity | undefined
  offers: SeasonValues<ExchangeOffer>
  traded: Feedback | undefined
}

/** So many goods are drawn whatever is in sight: the browser then finds, prints and reads out all of them. */
const mostDrawn = 150
/**
 * Rows of one table body, which come and go together. At the 48 pixels given below, a full part
 * out of sight starts with 15 × 48 = 720 pixels of room.
 */
const rowsAtOnce = 15

/** What each exchange asks, pays and has in stock, before a season and after it. */
export function SeasonQuotes({ quote, baseline, applied, isOverridden }: SeasonQuotesProps) {
  // Holds only while the parent passes the very same objects; a quote or list built anew on each
  // render would join everything again.
  const markets = useMemo(() => seasonMarkets(quote, baseline, applied), [quote, baseline, applied])
  // Counts all markets together: three with 60 goods each make 180, so all three start folded and
  // draw their rows by sight. Exactly 150 is not long yet.
  const isLong = markets.reduce((sum, { rows }) => sum + rows.length, 0) > mostDrawn
  const head = applied ? `Applied / ${isOverridden ? 'proposed / ' : ''}before` : 'Proposed / before'
  return markets.map(({ exchange, rows }) => {
    const title = `${exchange.name} · ${applied ? 'recorded' : 'proposed'} seasonal quotes`
    return (
      // A large market unfolded would hide what stands below it.
      <FoldSection key={exchange.id} title={title} hint={pricesMoved(rows)} defaultOpen={!isLong}>
        {rows.length === 0 ? (
          <p className="small hint">Nothing is traded here yet.</p>
        ) : (
          <FigureTable label={title} className="season-table">
            <thead>
              <tr>
                <th scope="col">{head}</th>
                <FigureHead>Ask</FigureHead>
                <FigureHead>Bid</FigureHead>
                {figures.map(([field, label]) => (
                  <th key={field} scope="col">
                    {label}
                  </th>
                ))}
                <th scope="col" className="season-words">
                  Season activity
                </th>
              </tr>
            </thead>
            {chunksOf(rows).map((part) => (
              <RowsInView key={part[0]?.id} count={part.length} rowHeight={48} isLong={isLong}>
                {() => part.map((row) => <SeasonRow key={row.id} row={row} />)}
              </RowsInView>
            ))}
          </FigureTable>
        )}
      </FoldSection>
    )
  })
}

/** How a market's prices go, in a line. */
function pricesMoved(rows: readonly Row[]): string {
  // Only the ask is compared. Before a decision, or where the applied list lacks the good, the
  // proposal stands in for the applied offer. A good without a recorded "before" counts as
  // unmoved, so asks going from 100 to 110, 80 to 75 and nothing to 50 give "1 dearer, 1 cheaper"
  // of 3 goods.
  const rises = rows.map(({ offers: { before, proposed, applied = proposed } }) =>
    before && applied ? applied.askCopper - before.askCopper : 0,
  )
  const [dearer, cheaper] = [rises.filter((rise) => rise > 0).length, rises.filter((rise) => rise < 0).length]
  return `${countOf(rows.length, 'good')} · ${dearer} dearer, ${cheaper} cheaper`
}

const figures = [
  ['stock', 'Stock'],
  ['targetStock', 'Target stock'],
  ['capacity', 'Capacity'],
  ['supply', 'Supply'],
  ['demand', 'Demand'],
] as const

function SeasonRow({ row: { id, commodity, offers, traded } }: { row: Row }) {
  const name = commodity?.name ?? id
  // A good without feedback counts as 0 bought and 0 sold, and that line is then left to screen
  // readers.
  const { bought = 0, sold = 0 } = traded ?? {}
  // Tells "not decided" from "not recorded": without an "applied" key nothing is said, but a key
  // that holds undefined gets its note.
  const missing = (
    [
      ['Before', 'before'],
      ['Applied', 'applied'],
    ] as const
  ).filter(([, version]) => version in offers && !offers[version])
  return (
    <tr aria-label={`${name} seasonal quotes`}>
      <th scope="row">
        <span className="name">{name}</span>
        <span className="meta">
          {commodity ? `Per ${commodity.unit}` : 'Unit not recorded in this historical baseline.'}
        </span>
      </th>
      {(['askCopper', 'bidCopper'] as const).map((field) => (
        <td key={field} className="figure-cell">
          <SeasonFigure values={fieldOf(offers, (offer) => offer[field])}>
            {(copper) => <Worth copper={copper} ruled />}
          </SeasonFigure>
        </td>
      ))}
      {figures.map(([field]) => (
        <td key={field}>
          <SeasonFigure values={fieldOf(offers, (offer) => offer[field])}>{formatCount}</SeasonFigure>
        </td>
      ))}
      <td className="season-words">
        <span className={bought + sold > 0 ? undefined : 'read-aloud'}>
          <span className="read-aloud">Season activity: </span>
          {formatCount(bought)} bought · {formatCount(sold)} sold
        </span>
        <SeasonFigure values={fieldOf(offers, locksOf)}>
          {(locks) => <span className={locks === 'none' ? 'read-aloud' : undefined}>Locks: {locks}</span>}
        </SeasonFigure>
        {missing.map(([label]) => (
          <span key={label}>{label}: Values not recorded.</span>
        ))}
      </td>
    </tr>
  )
}

/**
 * Turns the offers into the values of one field and passes on whether "applied" is there at all,
 * as SeasonRow and SeasonFigure get the same shape. The checks are on the offers, not on what is
 * read, so a stock of 0 stays 0 and isn't taken for missing.
 */
function fieldOf<T>(offers: SeasonValues<ExchangeOffer>, read: (offer: ExchangeOffer) => T): SeasonValues<T> {
  const { before, proposed, applied } = offers
  return {
    before: before && read(before),
    proposed: proposed && read(proposed),
    ...('applied' in offers && { applied: applied && read(applied) }),
  }
}

function locksOf({ lockPrice, lockStock, lockIndices }: ExchangeOffer): string {
  // A lock that is off leaves false behind, which the filter drops: prices and indices locked give
  // "prices, indices". SeasonRow compares with "none", so that word must stay the same in both
  // places.
  const locks = [lockPrice && 'prices', lockStock && 'stock', lockIndices && 'indices'].filter(Boolean)
  return locks.join(', ') || 'none'
}

/** Brings together what several lists tell of the same good at the same exchange. */
function seasonMarkets(
  { exchanges, feedback }: SeasonQuotesProps['quote'],
  baseline: SeasonSnapshot | undefined,
  applied: readonly TradeExchange[] | undefined,
): { exchange: TradeExchange; rows: Row[] }[] {
  // Without a baseline this is an empty map, so each lookup gives undefined and nothing else needs
  // a check.
  const goods = new Map(baseline?.commodities.map((commodity) => [commodity.id, commodity]))
  // A good may be traded at several exchanges, so both ids make the key. The lookup below must
  // join them in the same way.
  const traded = new Map(feedback.map((entry) => [`${entry.exchangeId} ${entry.commodityId}`, entry]))
  // An exchange that isn't in the list gives an empty map, just as a missing list does.
  const offersAt = (market: readonly TradeExchange[] | undefined, exchangeId: string) => {
    const offers = market?.find(({ id }) => id === exchangeId)?.offers
    return new Map(offers?.map((offer) => [offer.commodityId, offer]))
  }
  return exchanges.map((exchange) => {
    const before = offersAt(baseline?.exchanges, exchange.id)
    const after = offersAt(applied, exchange.id)
    // The "applied" key is added for each good once there is an applied list, even if the good
    // isn't in it. The row's note on missing values depends on that.
    const rows = exchange.offers.map((proposed) => {
      const { commodityId: id } = proposed
      return {
        id,
        commodity: goods.get(id),
        offers: { before: before.get(id), proposed, ...(applied && { applied: after.get(id) }) },
        traded: traded.get(`${exchange.id} ${id}`),
      }
    })
    return { exchange, rows }
  })
}

function chunksOf(rows: readonly Row[]): Row[][] {
  // 32 rows make three parts of 15, 15 and 2, and no rows make none. A part is never empty, so its
  // first id can serve as its key.
  return Array.from({ length: Math.ceil(rows.length / rowsAtOnce) }, (_, index) =>
    rows.slice(index * rowsAtOnce, (index + 1) * rowsAtOnce),
  )
}
