import { ArrowRightLeft, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { BarterTrade, TradeSide } from '#model/records/npcs/barter-trade.ts'
import { toldHoldingJson } from '#model/rules/items/told-holding.ts'
import { actsInBarter, barterLots, barterParticipants, npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { readLot } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { BarterInventoryPicker, emptyTray, type Tray, trayCopper, trayValue } from './inventory-picker.tsx'
import { BarterParticipantCard, participantName } from './participant-card.tsx'

interface BarterOfferEditorProps {
  table: CampaignTable
  /** The offer that is answered; none for a new one. */
  offer?: BarterTrade | undefined
  close: () => void
}

const trayOf = ({ copper, items }: TradeSide): Tray => ({
  copper: String(copper),
  picked: new Map(
    items.flatMap(({ holdingId, quantity, before }) => {
      const lot = readLot(before)
      return lot ? [[holdingId, { lot, count: quantity }]] : []
    }),
  ),
})

/** Two trays face each other on the counter; nothing moves until the other side accepts them as they are. */
export function BarterOfferEditor({ table, offer, close }: BarterOfferEditorProps) {
  const seat = useSeat()
  const participants = barterParticipants(table, seat)
  const own = participants.filter(({ id }) => actsInBarter(table, seat, id))
  const [leftId, setLeftId] = useState(offer?.left.purseId ?? chosenOrOnly(own)?.id ?? '')
  const others = participants.filter(({ id }) => id !== leftId)
  const [rightId, setRightId] = useState(offer?.right.purseId ?? chosenOrOnly(others)?.id ?? '')
  const [left, setLeft] = useState<Tray>(offer ? trayOf(offer.left) : emptyTray)
  const [right, setRight] = useState<Tray>(offer ? trayOf(offer.right) : emptyTray)
  const [newId] = useState(randomId)
  const [note, setNote] = useState(offer?.note ?? '')
  const form = useCommandForm({ done: 'Recorded.', failed: 'The action failed. Your draft is retained.' })
  useDraftGuard(true, 'barter offer')
  // It opens below whatever waits for an answer, on a phone out of sight.
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => {
    heading.current?.focus({ preventScroll: true })
    heading.current?.scrollIntoView({ block: 'start' })
  }, [])

  const leftLots = barterLots(table, seat, leftId, offer?.left)
  const rightLots = barterLots(table, seat, rightId, offer?.right)
  const chooseLeft = (id: string) => {
    setLeftId(id)
    setLeft(emptyTray)
    if (id === rightId) chooseRight('')
  }
  const chooseRight = (id: string) => {
    setRightId(id)
    setRight(emptyTray)
  }
  const clear = () => {
    setLeft(emptyTray)
    setRight(emptyTray)
    setNote('')
  }
  const askToClose = async () => {
    const isSure = await askConfirm({
      title: 'Close this unsaved offer?',
      tone: 'discard',
      confirmLabel: 'Discard offer',
    })
    if (isSure) close()
  }
  const submit = () => ({
    kind: 'trade-offer' as const,
    tradeId: offer?.id ?? newId,
    revision: offer?.revision ?? null,
    actorId: offer?.awaitingId ?? leftId,
    left: sideOf(leftId, left, leftLots),
    right: sideOf(rightId, right, rightLots),
    note,
  })
  const named = (id: string) => participantName(table, id)
  const showsFunds = (id: string) => actsInBarter(table, seat, id)
  const isAsk = rightId !== '' && rightLots.length === 0 && !npcOf(table, rightId) && !showsFunds(rightId)
  return (
    <form
      className="barter-editor"
      aria-label={offer ? 'Review counteroffer' : 'Propose a barter'}
      onInput={form.hush}
      onSubmit={(event) => {
        event.preventDefault()
        void form.send(submit, close)
      }}
    >
      <fieldset disabled={form.isBusy}>
        <header className="barter-head">
          <ArrowRightLeft className="ico" aria-hidden />
          <h2 ref={heading} tabIndex={-1} className="heading scroll-mt-24">
            {offer ? 'Review counteroffer' : 'Propose a barter'}
          </h2>
          <Badge>Barter</Badge>
          <IconButton label="Close offer editor" className="ml-auto" onClick={askToClose}>
            <X className="ico" aria-hidden />
          </IconButton>
        </header>
        <div className="barter-sides">
          <section aria-label="First side">
            <BarterParticipantCard table={table} id={leftId} large showBalance={showsFunds(leftId)}>
              {!offer && own.length > 1 && (
                <div className="field">
                  <span className="label">Your offering account</span>
                  <SearchSelect
                    label="Your offering account"
                    required
                    value={leftId}
                    options={own.map(({ id, name }) => ({ value: id, label: name }))}
                    onChange={chooseLeft}
                  />
                </div>
              )}
            </BarterParticipantCard>
            <BarterInventoryPicker
              key={leftId}
              label="First side"
              holdings={leftLots}
              tray={left}
              onChange={setLeft}
              direction="offer"
            />
          </section>
          <section aria-label="Second side">
            <BarterParticipantCard table={table} id={rightId} large showBalance={showsFunds(rightId)}>
              {!offer && (
                <div className="field">
                  <span className="label">Other participant</span>
                  <SearchSelect
                    label="Other participant"
                    required
                    value={rightId}
                    options={others.map(({ id, name }) => ({
                      value: id,
                      label: npcOf(table, id) ? `${name} (NPC)` : name,
                    }))}
                    onChange={chooseRight}
                  />
                </div>
              )}
            </BarterParticipantCard>
            <BarterInventoryPicker
              key={rightId}
              label="Second side"
              holdings={rightLots}
              tray={right}
              onChange={setRight}
              direction="request"
              hidden={
                isAsk
                  ? 'The other player adds their own goods in a counteroffer. Their private inventory is not displayed.'
                  : undefined
              }
            />
          </section>
        </div>
        <div className="barter-terms">
          <FormField
            label="Barter note"
            hint="Review both offer trays. Nothing moves until the recipient accepts. The other side must accept this exact offer. Submitting a counteroffer makes them the recipient again."
          >
            <TextArea
              rows={2}
              maxLength={1000}
              value={note}
              onChange={({ currentTarget }) => setNote(currentTarget.value)}
            />
          </FormField>
          <Button variant="ghost" className="justify-self-start" onClick={clear}>
            Clear offer trays
          </Button>
        </div>
        <FootBar label="Both offers" className="barter-settle">
          <ErrorLine>{form.error}</ErrorLine>
          <p className="barter-both">
            <Sum name={named(leftId)} copper={trayValue(left, leftLots)} />
            <ArrowRightLeft className="both-ways" aria-hidden />
            <Sum name={named(rightId)} copper={trayValue(right, rightLots)} />
          </p>
          <Button type="submit">{offer ? 'Send counteroffer' : 'Send barter offer'}</Button>
        </FootBar>
      </fieldset>
    </form>
  )
}

function Sum({ name, copper }: { name: string; copper: number }) {
  return (
    <span>
      <Person name={name} small />
      <span className="read-aloud">{name}: </span>
      <strong>{formatCopper(copper)}</strong>
    </span>
  )
}

/** The tray as it is sent: with each lot as it was seen, so that nothing else can take its place. */
function sideOf(purseId: string, tray: Tray, lots: readonly Holding[]): TradeSide {
  const items = [...tray.picked].map(([holdingId, { count: quantity }]) => {
    const lot = lots.find(({ id }) => id === holdingId)
    must(lot, 'An offered item is no longer available. Review the inventory.')
    return { holdingId, quantity, before: toldHoldingJson(lot) }
  })
  return { purseId, copper: trayCopper(tray), items }
}
