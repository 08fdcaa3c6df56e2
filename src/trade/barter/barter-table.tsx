import { useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BarterTrade } from '#model/records/npcs/barter-trade.ts'
import { actsInBarter, shownTrades } from '#model/rules/npcs/barter/barter-table.ts'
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
  /** The offer that is answered, or `new`. */
  const [editing, edit] = useState<string>()
  if (!table) return <p role="status">Loading…</p>
  const trades = shownTrades(table, seat)
  const pending = trades.filter(({ status }) => status === 'pending').toReversed()
  const decided = trades.filter(({ status }) => status !== 'pending').toReversed()
  const answered = findById(pending, editing ?? '')
  const isEditing = editing === 'new' || answered !== undefined
  return (
    <>
      <header className="flex flex-wrap items-end justify-between gap-3">
        <div>
          <p className="caps hint">The trading table</p>
          <h2 className="heading">Exchange goods & coins</h2>
        </div>
        <Button variant="secondary" disabled={isEditing} onClick={() => edit('new')}>
          New barter offer
        </Button>
      </header>
      <p className="max-w-3xl">
        Offer coins, goods or property deeds. The recipient can accept, decline or counter. Nothing moves until the
        current recipient accepts the reviewed offer.
      </p>
      <Disclosure summary="What can be traded?">
        <p className="small hint">
          Stored, in-transit, reserved and service items cannot be bartered. Properties with active obligations require
          the existing DM handover process. Offered lots are checked again at acceptance.
        </p>
      </Disclosure>
      <AppLink href="/features/npcs" className="link justify-self-start">
        Find nearby NPCs <span className="arrow">→</span>
      </AppLink>
      <NpcBarterDesk table={table} />
      {isEditing && (
        <BarterOfferEditor
          key={`${editing} ${answered?.revision}`}
          table={table}
          offer={answered}
          close={() => edit(undefined)}
        />
      )}
      <section aria-label="Pending offers" className="grid gap-6">
        {pending.length === 0 && <p className="hint">No pending barter offers.</p>}
        {pending
          .filter((offer) => offer !== answered)
          .map((offer) => (
            <PendingOffer key={offer.id} table={table} offer={offer} onCounter={() => edit(offer.id)} />
          ))}
      </section>
      <FoldSection title="Trade history" hint={decided.length === 0 ? 'No barter was decided yet.' : undefined}>
        <ul>
          {decided.map((offer) => (
            <DecidedOffer key={offer.id} table={table} offer={offer} />
          ))}
        </ul>
      </FoldSection>
    </>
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

/** What waits for this seat is a sheet of paper; what waits for others is ruled on the board. */
function PendingOffer({ table, offer, onCounter }: OfferProps & { onCounter: () => void }) {
  const seat = useSeat()
  const { id, revision, left, right, awaitingId, note } = offer
  const form = useCommandForm({ done: 'Recorded.', failed: 'The action failed.' })
  const isMine = actsInBarter(table, seat, awaitingId)
  const canceller = [left.purseId, right.purseId].find((purseId) => actsInBarter(table, seat, purseId))
  const decide = (decision: 'accepted' | 'declined' | 'cancelled', actorId: string) =>
    form.send(() => ({ kind: 'trade-decision', tradeId: id, revision, actorId, decision }))
  return (
    <article className={isMine ? 'barter-deal sheet' : 'barter-deal'} data-tone={isMine ? 'paper' : undefined}>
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
      <fieldset disabled={form.isBusy} className="barter-acts">
        {isMine && (
          <>
            <Button onClick={() => decide('accepted', awaitingId)}>Accept barter</Button>
            <Button variant="secondary" onClick={onCounter}>
              Counteroffer
            </Button>
            <Button variant="outline" onClick={() => decide('declined', awaitingId)}>
              Decline offer
            </Button>
          </>
        )}
        {canceller !== undefined && (
          <Button variant="ghost" className="ml-auto" onClick={() => decide('cancelled', canceller)}>
            Cancel offer
          </Button>
        )}
      </fieldset>
      <FormMessages error={form.error} notice={form.notice} />
    </article>
  )
}

/** There may be years of them: what was traded is drawn when somebody looks. */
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
