/*
 * Draws the selling side of a shop's counter: it settles on a lot for the payer, has previewSale
 * price it against the current table, and sends the sale to the ledger. useLots supplies the goods
 * that the seat may offer, while chosenId and typed hold what the seller wants. Terms, notices and
 * the button's state come from one preview, so they agree with each other. After a sale, submit
 * looks into the new snapshot to keep what is left of the same thing chosen.
 */
import { useEffect, useRef, useState } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { findJoinedLot, isLike, joinLikeLots } from '#model/rules/items/like-lots.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { useChanged } from '#platform/use-changed.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useFault } from '#ui/messages/use-fault.ts'
import { useAddressed } from '#ui/use-addressed.ts'
import { PriceWhy } from '../price-why.tsx'
import { quantityFault } from './purchase-offer.ts'
import { previewSale, saleFault } from './sale-preview.ts'

interface SellToShopFormProps {
  shopId: string
  /** Who stands at the counter: their goods come first. */
  payerId: string
  /** The lot that a link offers here. */
  initialHoldingId?: string | undefined
}

/** Sells what somebody holds to the shop. */
export function SellToShopForm({ shopId, payerId, initialHoldingId = '' }: SellToShopFormProps) {
  const { sell } = useLedgerActions()
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { lots, own, options } = useLots(shopId, payerId)
  // The first lot is offered only to begin with: after a sale, a hasty press must not sell what nobody chose. Neither must
  // the first one sell the belt that somebody wears.
  const [chosenId, setChosenId] = useState(findById(lots, initialHoldingId)?.id)
  const isChosen = (id: string) => id === chosenId
  // Undefined and the empty string differ here. Undefined means that nobody has chosen yet, so the
  // payer's own goods are put in order and the first one neither equipped nor attuned is offered.
  // The empty string means that a sale left nothing of the chosen thing, and then no other lot
  // takes its place.
  const lot =
    chosenId === undefined ? own().find((one) => !one.equipped && !one.attuned) : findJoinedLot(lots, chosenId)
  const [typed, setTyped] = useState('1')
  // Without a readable number of at least 1 this is undefined. The preview then quotes for one, so
  // the terms stay on screen while the payout sentence is held back.
  const quantity = readNumber(typed, { min: 1 }).number
  const sale = useLedgerValue((table) => lot && previewSale(table, { holding: lot, shopId, quantity, seat }))
  // What comes in meanwhile must not take its place, unless the shop refuses what nobody chose.
  if (lot && lot.id !== chosenId && !sale?.isRefused) setChosenId(lot.id)
  // Whoever sells for several has to read whose coins it will be.
  const isOwnSale = !isDm && seat.purseIds.length === 1
  const seller = useLedgerValue(({ purses }) => (isOwnSale || !lot ? undefined : findById(purses, lot.purseId)?.name))
  // The id goes with this lot and this typed amount. It is renewed by hand after a sale, since the
  // same lot and amount may be sold twice in a row.
  const { commandId, renew } = useCommandId(`${lot?.id}|${typed}`)
  const { locked } = useFinanceReadiness()
  const [told, setTold] = useState<ToldOutcome>()
  const [fault, setFault] = useFault()
  const doneText = useOutcomeText(told)
  // Whoever comes to the counter next sells what is theirs, and hasn't sold anything yet.
  if (useChanged(payerId)) {
    setTold(undefined)
    // A lot that already belongs to the new payer stays chosen, with its amount. Otherwise the
    // choice goes back to undefined, not to an empty string, so that own() offers something again:
    // Ana's Rope × 5 gives way to Ben's Tent × 1.
    if (lot?.purseId !== payerId) {
      setChosenId(undefined)
      setTyped('1')
    }
  }
  const form = useSaleInSight(initialHoldingId !== '')
  useAddressed('sell')

  // The hooks stand above this return because React needs the same ones in each render. The
  // paragraph takes the same ref and id as the form, so a link finds its place even with nothing
  // to sell.
  if (lots.length === 0)
    return (
      <p ref={form} id="sell" className="hint scroll-mt-24">
        There is nothing here that this shop will buy.
      </p>
    )
  const quote = sale?.quote
  const lack = lot ? quantityFault(lot, quantity) : ''
  const canSell = !locked && lot && !sale?.isRefused && !lack

  const submit = async () => {
    // The button is marked with aria-disabled, which by itself stops neither a press nor Enter in
    // the field, so the conditions are checked again here.
    if (!canSell || !quote || quantity === undefined) return
    setFault('')
    setTold(undefined)
    try {
      // The price for one that the seller has just read goes along with the command, so the ledger
      // can compare it with its own.
      const expect = { unit: quote.unit }
      const outcome = await sell({ commandId, holdingId: lot.id, shopId, quantity, expect })
      const text = 'Sale recorded.'
      tellOutcome(outcome, text, { receipt: { title: 'Sale receipt', commandId } })
      // Reached only when sell has answered. After a failure the id stays, and pressing again
      // repeats the same command instead of making a second one.
      renew()
      // Of what was chosen, there may be more.
      const left = lot.quantity - quantity
      // The lots of this render are from before the sale, so the snapshot is read anew. The lot's
      // own id may be gone when like lots were joined: of four single ropes, selling three leaves
      // one under whichever id remains.
      setChosenId(getSnapshot().table?.holdings.find((other) => other.id === lot.id || isLike(lot, other))?.id ?? '')
      // The amount shrinks only when the rest can't cover it: 3 sold of 4 leaves 1 in the field,
      // while 5 sold of 20 leaves the 5 standing.
      if (left > 0 && left < quantity) setTyped(String(left))
      setTold({ ...outcome, text })
    } catch (error) {
      // Choice, amount and command id are left as they were, so the seller can simply try again.
      setFault(failureText(error, 'Sale failed.'))
    }
  }
  return (
    <Form ref={form} id="sell" className="sell-to-shop" onSend={submit}>
      <h2 className="subheading">Sell to this shop</h2>
      <FinanceReadinessNotice />
      <SearchSelectField
        label="Item to sell"
        value={lot?.id ?? ''}
        chosenLabel={lot && lotLabel(lot, lotNames(lots.filter(({ name }) => name === lot.name)))}
        options={() => options(isChosen)}
        onChange={(id) => {
          setChosenId(id)
          // So many were meant of another thing.
          if (id !== lot?.id) setTyped('1')
        }}
      />
      {lot && (
        <div className="say">
          {sale?.terms}{' '}
          {lack ||
            (quote &&
              quantity !== undefined &&
              !sale?.isRefused &&
              `${seller ? `${seller} gets` : 'You get'} ${formatCopper(quote.total)}${lot.quantity > quantity ? ` and ${seller ? 'keeps' : 'keep'} ${lot.quantity - quantity}` : ''}.`)}{' '}
          <PriceWhy breakdown={quote} dm={isDm} label="Why this payout?" />
        </div>
      )}
      {sale?.notices.map((notice) => (
        <p key={notice} role="status" className="small">
          {notice}
        </p>
      ))}
      <div className="flex justify-between items-end">
        <FormField label="Quantity to sell">
          <NumberText autoComplete="off" className="input--count" value={typed} onChange={setTyped} />
        </FormField>
        <Button type="submit" variant="primary" aria-disabled={!canSell}>
          Sell
        </Button>
      </div>
      <ErrorLine>{fault}</ErrorLine>
      {doneText && (
        <p className="small">
          {doneText} <TextLink href="/party?section=funds">Open original inventory & ledger</TextLink>
        </p>
      )}
    </Form>
  )
}

/**
 * One shared array, so that the fallback keeps its identity from render to render.
 */
const none: readonly never[] = []

const lotLabel = (lot: Holding, nameOf: (lot: Holding) => string) => `${nameOf(lot)} × ${lot.quantity}`

/**
 * What this seat can offer. Thousands of lots are put in order only for a choice among them: first what the payer has and
 * the shop buys, and by name.
 */
function useLots(shopId: string, payerId: string) {
  const { role, purseIds } = useSeat()
  const holdings = useLedgerValue((table) => table.holdings) ?? none
  const shop = useLedgerValue(({ shops }) => findById(shops, shopId))
  const purses = useLedgerValue((table) => table.purses) ?? none
  const isOffered = ({ purseId }: Holding) => role === 'dm' || purseIds.includes(purseId)
  const isOwn = ({ purseId }: Holding) => purseId === payerId
  const lots = role === 'dm' ? holdings : holdings.filter(isOffered)
  const inOrder = (offered: readonly Holding[], isChosen?: (id: string) => boolean) => {
    // The payer's goods count 0 and others' 2, plus 1 for what the shop won't have. Somebody
    // else's saleable lot is thus 2, behind even the payer's unsaleable ones at 1. With no shop
    // found, each lot gets the extra 1.
    const rankOf = (lot: Holding) => (isOwn(lot) ? 0 : 2) + (shop && saleFault(lot, shop) === undefined ? 0 : 1)
    const ranks = groupBy(joinLikeLots(offered, isChosen), rankOf)
    // The ranks are named in order because groups would otherwise come in the order in which their
    // first lot turned up.
    return [0, 1, 2, 3].flatMap((rank) => ranks.get(rank) ?? [])
  }
  // A function, so the sorting waits until it is called. Ownership alone isn't enough: a player's
  // seat must hold the purse as well.
  const own = () => inOrder(byName(holdings).filter((lot) => isOffered(lot) && isOwn(lot)))
  const options = (isChosen: (id: string) => boolean) => {
    // Holders are named only when the goods lie in more than one purse; otherwise the detail would
    // be the same in each line.
    const hasHolders = new Set(lots.map(({ purseId }) => purseId)).size > 1
    const holders = new Map(purses.map(({ id, name }) => [id, name]))
    const nameOf = lotNames(lots)
    return inOrder(byName(holdings).filter(isOffered), isChosen).map((lot) => ({
      value: lot.id,
      label: lotLabel(lot, nameOf),
      detail: hasHolders ? holders.get(lot.purseId) : undefined,
    }))
  }
  return { lots, own, options }
}

/** A link that offers a lot leads to the form, which stands below the shelves on a phone. */
function useSaleInSight(isAsked: boolean) {
  // The ref lands on the form or on the paragraph that replaces it, so its type has to suit both.
  const place = useRef<HTMLFormElement & HTMLParagraphElement>(null)
  useEffect(() => {
    if (!isAsked) return undefined
    const timer = setTimeout(() => place.current?.scrollIntoView({ block: 'center' }), 80)
    // Leaving within the 80 ms cancels the scroll.
    return () => clearTimeout(timer)
  }, [isAsked])
  return place
}
