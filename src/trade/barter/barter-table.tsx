import { type ReactNode, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BarterTrade } from '#model/records/npcs/barter-trade.ts'
import { actsInBarter, npcOf, shownTrades } from '#model/rules/npcs/barter/barter-table.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { NpcBarterDesk } from '#world/desk/npc-barter-desk.tsx'
import { BarterOfferEditor } from './barter-offer-editor.tsx'
import { BarterReadout } from './barter-readout.tsx'
import { participantName } from './participant-card.tsx'
import './barter.css'

const wholeTable = (table: CampaignTable) => table

/** Where characters, and people of the world, lay coins and goods on the table. */
export function BarterTable() {
  const table = useLedgerValue(wholeTable)
  const seat = useSeat()
  /** The answered offer stays as it was opened: if others decide it meanwhile, the trays are still there. */
  const [editing, edit] = useState<{ offer?: BarterTrade }>()
  if (!table) return <p role="status">Loading…</p>
  const trades = shownTrades(table, seat)
  const pending = trades.filter(({ status }) => status === 'pending').toReversed()
  const decided = trades.filter(({ status }) => status !== 'pending').toReversed()
  return (
    <>
      <header className="flex flex-wrap items-end justify-between gap-3">
        <div>
          <p className="caps hint">The trading table</p>
          <h2 className="heading">Exchange goods & coins</h2>
        </div>
        <Button variant="secondary" disabled={editing !== undefined} onClick={() => edit({})}>
          New barter offer
        </Button>
      </header>
      <p className="small hint">
        Offer coins, goods or property deeds. The recipient can accept, decline or counter. Nothing moves until the
        current recipient accepts the reviewed offer.
      </p>
      <div className="barter-more">
        <Disclosure summary="What can be traded?" variant="inline">
          <p className="small hint">
            Stored, in-transit, reserved and service items cannot be bartered. Properties with active obligations
            require the existing DM handover process. Offered lots are checked again at acceptance.
          </p>
        </Disclosure>
        <AppLink href="/features/npcs" className="link">
          Find nearby NPCs <span className="arrow">→</span>
        </AppLink>
      </div>
      <NpcBarterDesk table={table} />
      {editing && (
        <BarterOfferEditor
          key={editing.offer?.id ?? 'new'}
          table={table}
          offer={editing.offer}
          close={() => edit(undefined)}
        />
      )}
      <PendingOffers table={table} offers={pending} answered={editing?.offer} onCounter={(offer) => edit({ offer })} />
      <TradeHistory table={table} offers={decided} />
    </>
  )
}

interface PendingOffersProps {
  table: CampaignTable
  offers: readonly BarterTrade[]
  /** It lies open in the editor. */
  answered: BarterTrade | undefined
  onCounter: (offer: BarterTrade) => void
}

function PendingOffers({ table, offers, answered, onCounter }: PendingOffersProps) {
  const form = useCommandForm({ done: 'Recorded.', failed: 'The action failed.' })
  const [pressedId, press] = useState('')
  const messages = <FormMessages error={form.error} notice={form.notice} />
  const isAnswered = ({ id, revision }: BarterTrade) => id === answered?.id && revision === answered.revision
  const shown = offers.filter((offer) => !isAnswered(offer))
  return (
    <section aria-label="Pending offers" className="grid gap-6">
      {offers.length === 0 && <p className="hint">No pending barter offers.</p>}
      {/* Whoever decided too late reads why, though the offer is gone. */}
      {!findById(shown, pressedId) && messages}
      {shown.map((offer) => (
        <PendingOffer
          key={offer.id}
          table={table}
          offer={offer}
          isBusy={form.isBusy}
          onCounter={() => onCounter(offer)}
          onDecide={(decision, actorId) => {
            const { id: tradeId, revision } = offer
            press(tradeId)
            void form.send(() => ({ kind: 'trade-decision', tradeId, revision, actorId, decision }))
          }}
        >
          {offer.id === pressedId && messages}
        </PendingOffer>
      ))}
    </section>
  )
}

const shownAtOnce = 50

/** There may be years of them. */
function TradeHistory({ table, offers }: { table: CampaignTable; offers: readonly BarterTrade[] }) {
  const [count, setCount] = useState(shownAtOnce)
  return (
    <FoldSection
      title="Trade history"
      hint={offers.length === 0 ? 'No barter was decided yet.' : `${offers.length} decided`}
    >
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
    <>
      {participantName(table, left.purseId)} <span className="arrow arrow--both">↔</span>{' '}
      {participantName(table, right.purseId)}
    </>
  )
}

interface PendingOfferProps extends OfferProps {
  isBusy: boolean
  onCounter: () => void
  onDecide: (decision: 'accepted' | 'declined' | 'cancelled', actorId: string) => void
  /** What came of the last decision. */
  children: ReactNode
}

/**
 * What waits for this seat is a sheet of paper; what waits for others is ruled on the board. The DM may answer for
 * everybody, but is only waited for where no player does.
 */
function PendingOffer({ table, offer, isBusy, onCounter, onDecide, children }: PendingOfferProps) {
  const seat = useSeat()
  const { revision, left, right, awaitingId, note } = offer
  const isMine = actsInBarter(table, seat, awaitingId)
  const isNext = isMine && (seat.role !== 'dm' || npcOf(table, awaitingId)?.controllerPurseId === null)
  const canceller = [left.purseId, right.purseId].find((purseId) => actsInBarter(table, seat, purseId))
  return (
    <article className={isNext ? 'barter-deal sheet' : 'barter-deal'} data-tone={isNext ? 'paper' : undefined}>
      <header>
        <h3 className="subheading">
          <Names table={table} offer={offer} />
        </h3>
        <p className="small hint">
          Awaiting {participantName(table, awaitingId)} · revision {revision + 1}
        </p>
      </header>
      <BarterReadout table={table} offer={offer} />
      {note && <p className="barter-note">{note}</p>}
      <fieldset disabled={isBusy} className="barter-acts">
        {isMine && (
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
