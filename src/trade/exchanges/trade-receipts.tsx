/*
 * Lists the recorded trades in a folding section, newest first and fifty to a page, and lets the
 * DM open a review to take one back. The receipts come with the economy that is passed in, while
 * the names of purses and holdings are looked up in the ledger on this device. Receipts and their
 * reversals lie in one list, so each entry is matched with the later receipt that names it as its
 * original. The page turned to and the receipt under review are kept above the entries, which hold
 * no state of their own.
 */
import { useMemo, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { removedPurse } from '#model/records/characters/purse.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeReceipt } from '#model/records/trade/trade-receipt.ts'
import { unitsText } from '#model/rules/trade/exchange-offer.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { TradePager } from '../workshop/trade-pager.tsx'
import { ReversalReview } from './reversal-review.tsx'

interface TradeReceiptsProps {
  economy: TradeEconomy
  dm: boolean
}

/** Every trade and what was taken back of it; they are kept oldest first. */
export function TradeReceipts(props: TradeReceiptsProps) {
  return (
    <FoldSection title={`Trade receipts · ${props.economy.receipts.length}`}>
      <ReceiptPages {...props} />
    </FoldSection>
  )
}

/**
 * Shared by the slice below and by both pagers, so that they count the same pages.
 */
const pageSize = 50

function ReceiptPages({ economy: { receipts, exchanges }, dm }: TradeReceiptsProps) {
  // Until the ledger has a value the lists are empty, and the entries then show their fallback
  // texts in place of names.
  const purses = useLedgerValue((table) => table.purses) ?? []
  const holdings = useLedgerValue((table) => table.holdings) ?? []
  // Keyed by the id of the original, so that an entry finds its reversal without a search through
  // the list. If two receipts named the same original, the later one would be kept.
  const reversals = useMemo(
    () => new Map(receipts.flatMap((receipt) => (receipt.reversalOf ? [[receipt.reversalOf, receipt]] : []))),
    [receipts],
  )
  const [turned, setPage] = useState(0)
  // Holds the original alone. Its reversal is looked up anew at each render, so an open review
  // also gets one that was recorded meanwhile.
  const [reviewed, setReviewed] = useState<TradeReceipt>()
  // The page asked for may lie past the end once the list is shorter, so it is held to the last
  // one. An empty list would give −1, which becomes 0.
  const page = Math.min(turned, Math.max(0, Math.ceil(receipts.length / pageSize) - 1))
  // Pages are counted from the end, as the newest stand last. Of 120 receipts, page 0 takes 70 to
  // 119 and page 2 has its end at 20, where the start is held at 0 instead of −30.
  const end = receipts.length - page * pageSize
  const shown = receipts.slice(Math.max(0, end - pageSize), end).toReversed()
  const pager = { page, pageSize, count: receipts.length, onChange: setPage }
  return (
    <>
      <p className="small hint">Newest first. Every recorded trade and reversal is available across these pages.</p>
      <TradePager {...pager} label="Trade receipt pages" />
      {shown.length === 0 && <p className="py-3">No trade receipts have been recorded.</p>}
      {shown.map((receipt) => (
        <ReceiptEntry
          key={receipt.id}
          receipt={receipt}
          reversal={reversals.get(receipt.id)}
          account={findById(purses, receipt.purseId)?.name}
          exchange={findById(exchanges, receipt.exchangeId)?.name}
          property={receipt.propertyId && findById(holdings, receipt.propertyId)?.name}
          dm={dm}
          onReview={setReviewed}
        />
      ))}
      <TradePager {...pager} label="Trade receipt pages at end" />
      {reviewed && dm && (
        <ReversalReview
          original={reviewed}
          reversal={reversals.get(reviewed.id)}
          onClose={() => setReviewed(undefined)}
        />
      )}
    </>
  )
}

const sources: Record<TradeReceipt['origin'], string> = {
  exchange: 'Exchange trade',
  shop: 'Shop activity',
  manager: 'Manager activity',
}

interface ReceiptEntryProps {
  receipt: TradeReceipt
  reversal: TradeReceipt | undefined
  /** Names are missing where this device doesn't know them. */
  account: string | undefined
  exchange: string | undefined
  property: string | undefined
  dm: boolean
  onReview: (receipt: TradeReceipt) => void
}

function ReceiptEntry({ receipt, reversal, account, exchange, property, dm, onReview }: ReceiptEntryProps) {
  const { id, name, unit, quantity, epoch, copper, at, origin, propertyId, reversalOf, reversalReason } = receipt
  // The DM reads the exchange's id where its name isn't found; a player is told no more than that
  // it is unavailable.
  const unknownExchange = dm ? `Unavailable exchange (${receipt.exchangeId})` : 'Exchange unavailable in this view'
  return (
    <article
      id={`trade-receipt-${encodeURIComponent(id)}`}
      aria-label={`${reversalOf ? 'Reversal' : 'Trade'}: ${name} · season ${epoch}`}
      className="trade-receipt"
    >
      <h3>
        {deedOf(receipt)} {unitsText(quantity, unit)} of {name}
      </h3>
      <p className="figure">
        <strong>{formatCopper(copper)}</strong> · Season {epoch} · {formatMoment(at)}
      </p>
      <p className="small hint">
        Exchange: {exchange ?? unknownExchange} · Purse: {account ?? (dm ? removedPurse : 'not shown to you')}
        <br />
        Source: {sources[origin]}
        {propertyId && ` · Property storage: ${property ?? 'Property unavailable in this view'}`}
      </p>
      {reversalOf && (
        <p className="small">
          Correction in season {epoch}. Original receipt: {reversalOf}. {reversalReason}
        </p>
      )}
      {reversal && (
        <p className="small">
          Reversal receipt recorded in season {reversal.epoch}. {reversal.reversalReason}
        </p>
      )}
      {dm && !reversalOf && !reversal && (
        <Button variant="outline" onClick={() => onReview(receipt)}>
          Review reversal
        </Button>
      )}
    </article>
  )
}

/** A reversal goes the other way than what it takes back. */
function deedOf({ direction, reversalOf }: TradeReceipt): string {
  // The direction is that of the reversal itself: 'sell' here undoes a purchase, while 'sell'
  // without an original reads 'Sold'.
  if (reversalOf) return direction === 'sell' ? 'Reversal of purchase' : 'Reversal of sale'
  return direction === 'buy' ? 'Bought' : 'Sold'
}
