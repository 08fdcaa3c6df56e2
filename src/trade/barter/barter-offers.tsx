import { type ReactNode, useState } from 'react'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BarterTrade } from '#model/records/npcs/barter-trade.ts'
import { actsInBarter, asksDmInBarter } from '#model/rules/npcs/barter/barter-table.ts'
import { dealText } from '#model/rules/npcs/barter/trade-side.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { GoodsInTruth } from '#shell/review/goods-in-truth.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { BarterReadout } from './barter-readout.tsx'
import { participantName } from './participant-card.tsx'
import './barter.css'

interface PendingOffersProps {
  table: CampaignTable
  offers: readonly BarterTrade[]
  onCounter: (offer: BarterTrade) => void
  /** The one that was decided here last, until the next offer is written. */
  decidedId: string | undefined
  onDecide: (tradeId: string) => void
  /** Stands there while nothing waits for anybody. */
  children: ReactNode
}

/** What waits for this seat lies open; what waits for others takes a line each. */
export function PendingOffers({ table, offers, onCounter, decidedId, onDecide, children }: PendingOffersProps) {
  const seat = useSeat()
  const { joined } = useRoomLink()
  const form = useCommandForm({ failed: 'The action failed.' })
  const messages = <FormMessages error={form.error} notice={form.notice} />
  /** Somebody else was faster: another offer may have come since. */
  const missed = form.error && findById(table.journal.world?.trades ?? [], decidedId ?? '')
  const isNext = (offer: BarterTrade) =>
    // The DM may answer for everybody, but is only waited for where no player does: without a room, all sit around one device.
    actsInBarter(table, seat, offer.awaitingId) && (seat.role !== 'dm' || !joined || asksDmInBarter(table, offer))
  const card = (offer: BarterTrade) => (
    <PendingOffer
      key={offer.id}
      table={table}
      offer={offer}
      isNext={isNext(offer)}
      isBusy={form.isBusy}
      onCounter={() => onCounter(offer)}
      onDecide={(decision, actorId) => {
        const { id: tradeId, revision, left, right } = offer
        onDecide(tradeId)
        void form.send(
          () => ({ kind: 'trade-decision', tradeId, revision, actorId, decision }),
          undefined,
          // The same partner may have the next one on the table by now.
          `Offer ${decision}: ${dealText(left, right)}.`,
        )
      }}
    >
      {offer.id === decidedId && messages}
    </PendingOffer>
  )
  return (
    <section aria-label="Pending offers" className="barter-pending">
      {offers.length > 0 && <h2 className="subheading">Exchange goods & coins</h2>}
      {/* Whoever decided too late reads why, though the offer is gone. */}
      {decidedId !== undefined && !findById(offers, decidedId) && (
        <div>
          {missed && (
            <p className="small hint">
              <Names table={table} offer={missed} /> · {missed.status} · {dealText(missed.left, missed.right)}
            </p>
          )}
          {messages}
        </div>
      )}
      {offers.filter(isNext).map(card)}
      {offers
        .filter((offer) => !isNext(offer))
        .map((offer) => (
          <FoldSection
            // A counteroffer folds it: whoever was about to accept the last one for somebody else hasn't read this.
            key={`${offer.id}/${offer.revision}`}
            look="line"
            title={<Names table={table} offer={offer} />}
            hint={
              <>
                <span>{awaitedText(table, offer)}</span>
                <span className="block">{dealText(offer.left, offer.right)}</span>
              </>
            }
          >
            {card(offer)}
          </FoldSection>
        ))}
      {children}
    </section>
  )
}

const shownAtOnce = 50

/** There may be years of them. */
export function TradeHistory({ table, offers }: { table: CampaignTable; offers: readonly BarterTrade[] }) {
  const [count, setCount] = useState(shownAtOnce)
  const summary = offers.length === 0 ? 'Nothing has been decided yet.' : `${offers.length} decided`
  return (
    <FoldSection look="line" title="Trade history" hint={summary}>
      {offers.length === 0 && <p className="small hint">{summary}</p>}
      <ul>
        {offers.slice(0, count).map((offer) => (
          <DecidedOffer key={offer.id} table={table} offer={offer} />
        ))}
      </ul>
      {offers.length > count && (
        <Button variant="secondary" onClick={() => setCount(count + shownAtOnce)}>
          Show more
        </Button>
      )}
    </FoldSection>
  )
}

interface OfferProps {
  table: CampaignTable
  offer: BarterTrade
}

function Names({ table, offer: { left, right } }: OfferProps) {
  return (
    <span>
      {participantName(table, left.purseId)} <span className="arrow arrow--both">↔</span>{' '}
      {participantName(table, right.purseId)}
    </span>
  )
}

function awaitedText(table: CampaignTable, { awaitingId, revision }: BarterTrade): string {
  // The first offer is no revision of another.
  return `Awaiting ${participantName(table, awaitingId)}${revision > 0 ? ` · revision ${revision + 1}` : ''}`
}

interface PendingOfferProps extends OfferProps {
  /** It waits for this seat. */
  isNext: boolean
  isBusy: boolean
  onCounter: () => void
  onDecide: (decision: 'accepted' | 'declined' | 'cancelled', actorId: string) => void
  /** What came of the last decision. */
  children: ReactNode
}

/** What waits for this seat is a sheet of paper; what waits for others unfolds on the board, under their names. */
function PendingOffer({ table, offer, isNext, isBusy, onCounter, onDecide, children }: PendingOfferProps) {
  const seat = useSeat()
  const { left, right, awaitingId, note } = offer
  const canceller = [left.purseId, right.purseId].find((purseId) => actsInBarter(table, seat, purseId))
  return (
    <article className={isNext ? 'barter-deal sheet' : 'barter-deal'} data-tone={isNext ? 'paper' : undefined}>
      <header>
        {isNext && (
          <h3 className="subheading">
            <Names table={table} offer={offer} />
          </h3>
        )}
        <p className="small hint">{awaitedText(table, offer)}</p>
      </header>
      <BarterReadout table={table} offer={offer} />
      <GoodsInTruth sides={[left, right]} />
      {note && <p className="barter-note">{note}</p>}
      <fieldset disabled={isBusy} className="barter-acts">
        {actsInBarter(table, seat, awaitingId) && (
          <>
            <Button variant={isNext ? 'primary' : 'secondary'} onClick={() => onDecide('accepted', awaitingId)}>
              Accept barter
            </Button>
            <Button variant={isNext ? 'secondary' : 'outline'} onClick={onCounter}>
              Counteroffer
            </Button>
            <Button variant="outline" onClick={() => onDecide('declined', awaitingId)}>
              Decline offer
            </Button>
          </>
        )}
        {canceller !== undefined && (
          <Button variant="ghost" className="ml-auto" onClick={() => onDecide('cancelled', canceller)}>
            Cancel offer
          </Button>
        )}
      </fieldset>
      {children}
    </article>
  )
}

/** What was traded is drawn when somebody looks. */
function DecidedOffer({ table, offer }: OfferProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <li>
      <Disclosure
        onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
        summary={
          <>
            <Names table={table} offer={offer} /> · {offer.status}
            <span className="small hint block">{dealText(offer.left, offer.right)}</span>
          </>
        }
      >
        {isOpen && (
          <>
            <BarterReadout table={table} offer={offer} />
            {offer.note && <p className="barter-note">{offer.note}</p>}
          </>
        )}
      </Disclosure>
    </li>
  )
}
