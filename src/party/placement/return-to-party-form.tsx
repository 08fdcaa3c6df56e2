/*
 * Lets the DM choose what a character hands back, then swaps the form for a review of the same
 * choices. The outer component settles whether a return is possible and which fund is usual; the
 * inner one holds the draft and has planReturn work out what it comes to at each render. Opening
 * the review stores the table of that moment, and the review is planned from that. The draft lives
 * outside the review, so coming back finds the choices as they were.
 */
import { useState } from 'react'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { defaultPartyFundId, partyFunds } from '#model/rules/party/party-funds.ts'
import { canReturnToParty, keptGoodsReasons, returnableItems } from '#model/rules/treasure/loot-return.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useFault } from '#ui/messages/use-fault.ts'
import { MoneyField } from '#ui/money/money-input.tsx'
import { takeOver } from '#ui/take-over.ts'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { planReturn, type ReturnChoices } from './plan-return.ts'
import { ReturnReview } from './return-review.tsx'

interface ReturnToPartyFormProps {
  table: CampaignTable
  purse: Purse
  /**
   * Called once the ledger has accepted the return and the review is closed.
   */
  onDone: () => void
  /**
   * Without it there is no Cancel button, and the form shows no heading of its own.
   */
  onCancel?: () => void
}

/** Hands a character's things and coins back to the party: choose, look at all of it once more, and confirm. */
export function ReturnToPartyForm({ table, purse, ...ways }: ReturnToPartyFormProps) {
  // Comes before the question of a fund: a character with nothing to return gets no hint about
  // adding one.
  if (!canReturnToParty(table, purse)) return null
  const fundId = defaultPartyFundId(table)
  if (fundId === undefined) return <p>Add a party fund before returning {purse.name}'s items to the party.</p>
  // The form is a component of its own because its hooks may not follow an early return. By now
  // the fund id is known to be a string.
  return <ReturnForm table={table} purse={purse} usualFundId={fundId} {...ways} />
}

/** What one return can carry. */
const mostItems = 100

/**
 * Ticks whole holdings, up to the limit. Out of 130 items the first 100 get an entry and 30 stay
 * unticked, so "All items" never goes over what one return can carry.
 */
const allOf = (items: readonly Holding[]) =>
  Object.fromEntries(items.slice(0, mostItems).map(({ id, quantity }) => [id, quantity]))

type ReturnFormProps = ReturnToPartyFormProps & { usualFundId: string }

function ReturnForm({ table, purse, usualFundId, onDone, onCancel }: ReturnFormProps) {
  // Taken from the current table, while the draft may still hold ids of things that have since
  // gone. They do no harm: planReturn walks through the returnable items and looks up each count,
  // so a leftover id finds no item.
  const items = returnableItems(table, purse.id)
  // In copper, like the plan's amount, so the two can be compared directly.
  const total = coinsToCopper(purse.coins)
  const {
    draft: choices,
    change: choose,
    field,
    tick,
  } = useDraft<ReturnChoices>({
    // What there is to return is another day something else.
    form: undefined,
    subject: 'return',
    // A fresh form proposes to return everything: the items, all coins, into the pool. Coins are
    // kept as text, so a half-typed amount can stand in the field until planReturn can read it.
    blank: () => ({ counts: allOf(items), coins: formatCopper(total), fundId: usualFundId, isPooled: true }),
  })
  /** The campaign as it was when the review opened: that is what the DM agrees to, whatever happens meanwhile. */
  const [reviewed, setReviewed] = useState<CampaignTable>()
  // Becomes true on leaving a review, so the form takes the focus then but doesn't grab it when
  // first shown.
  const [isBack, setBack] = useState(false)
  // Until the room has answered, its device shows that nothing is left to return, and no form.
  const [refusal, setRefusal] = useFault()
  // Unticking takes the key out: from { a: 2, b: 1 }, an undefined count for `a` leaves { b: 1 }.
  // Whether an item is chosen hangs on its count being there, not on a number such as 0.
  const setCount = (id: string, count: number | undefined) => {
    const { [id]: _, ...others } = choices.counts
    choose({ counts: count === undefined ? others : { ...others, [id]: count } })
  }

  // Has to stay below all hooks, since they must run in the same order whether the form or the
  // review is shown. The plan uses the reviewed table, so a change to the campaign meanwhile
  // doesn't alter the sheet.
  if (reviewed)
    return (
      <ReturnReview
        table={reviewed}
        purse={purse}
        plan={planReturn(reviewed, purse.id, choices)}
        onDone={() => {
          // Closed first, so a parent that keeps this component mounted gets the form again and
          // not a finished review.
          setReviewed(undefined)
          onDone()
        }}
        onBack={(fault = '') => {
          // A plain step back brings no refusal; the empty text then replaces what an earlier try
          // may have left.
          setRefusal(fault)
          setBack(true)
          setReviewed(undefined)
        }}
      />
    )

  // Planned anew from the live table at each render, so the limits, the fund and the number of
  // claims follow the campaign while the form is open.
  const plan = planReturn(table, purse.id, choices)
  const { copper, fund, claims } = plan
  // Unreadable text isn't "too much"; it has its own condition below. With 1250 copper in the
  // purse, 13 gp is 1300 and therefore over, while 12 gp passes.
  const isOver = copper !== undefined && copper > total
  // Counts holdings, not pieces: a stack of 150 arrows is one item here.
  const isTooMuch = plan.items.length > mostItems
  // Open claims are reason enough for a return: with no items and 0 copper, a single claim to
  // withdraw still lets the review open.
  const isEmpty = plan.items.length === 0 && copper === 0 && claims === 0
  const cannotReview = copper === undefined || isOver || isTooMuch || isEmpty
  const review = () => {
    // Asks the button's condition again, so sending doesn't rely on the button being disabled.
    // Keeping the table object is what fixes the moment, provided that tables are replaced and not
    // changed in place.
    if (!cannotReview) setReviewed(table)
  }
  return (
    <Form
      ref={isBack ? takeOver : undefined}
      tabIndex={-1}
      aria-label="Return to party"
      noValidate
      className="return-form scroll-mt-24"
      onSend={review}
    >
      {/* In place of a question it stands on its own; in a section that section names it. */}
      {onCancel && <h3 className="subheading">Return to party</h3>}
      {refusal && <ErrorLine>{refusal} Your choices are kept.</ErrorLine>}
      <fieldset>
        <legend className="mr-4 font-semibold sm:float-left">Items</legend>
        {items.length > 1 && (
          <span className="flex gap-x-4">
            <TextButton onClick={() => choose({ counts: allOf(items) })}>All items</TextButton>
            <TextButton onClick={() => choose({ counts: {} })}>None</TextButton>
          </span>
        )}
        <div className="clear-both">
          {items.map((holding) => (
            <ReturnItem
              key={holding.id}
              holding={holding}
              count={choices.counts[holding.id]}
              onCount={(count) => setCount(holding.id, count)}
            />
          ))}
        </div>
        {items.length === 0 && <p>{purse.name} carries no items that can be returned.</p>}
        {keptGoodsReasons(table, purse.id).map((reason) => (
          <p key={reason} className="small hint mt-2">
            {reason}
          </p>
        ))}
        {items.length > mostItems && (
          <p className={isTooMuch ? 'small loss' : 'small hint'}>
            Up to {mostItems} items go back at once. Return the others afterwards.
          </p>
        )}
      </fieldset>
      <div className="grid gap-3">
        <MoneyField
          label="Coins"
          hint={`${purse.name} holds ${formatCopper(total)}. Whole copper; change is made from the smallest coins first.`}
          aria-label="Coins"
          fault={
            choices.coins.trim() === ''
              ? 'Enter an amount such as 42 gp or 0 cp.'
              : isOver && `That is more than ${purse.name} holds.`
          }
          {...field('coins')}
        />
        <SelectField
          label="To"
          options={partyFunds(table)}
          value={fund?.id}
          onChange={(fundId) => choose({ fundId })}
        />
        <SwitchRow
          label="Put the items in the treasure pool"
          hint="Unclaimed, so the party can mark Need, Greed or Pass. Coins go to the fund."
          {...tick('isPooled')}
        />
        {claims > 0 && (
          <p className="small hint">
            {purse.name}'s {countOf(claims, 'open treasure-pool claim is', 'open treasure-pool claims are')} withdrawn
            and logged.
          </p>
        )}
      </div>
      <div className="return-foot">
        {onCancel && (
          <Button variant="ghost" onClick={onCancel}>
            Cancel
          </Button>
        )}
        <Button type="submit" disabled={cannotReview}>
          Review return
        </Button>
      </div>
    </Form>
  )
}

interface ReturnItemProps {
  holding: Holding
  /** How many are chosen; undefined while the item isn't. */
  count: number | undefined
  /**
   * Undefined takes the item out of the choice.
   */
  onCount: (count: number | undefined) => void
}

/**
 * One row of the list, without state of its own: the tick and the number both come from `count`.
 * Ticking chooses the whole holding, and the number field then allows fewer.
 */
function ReturnItem({ holding, count, onCount }: ReturnItemProps) {
  // The review takes the name from the same function, so an item is called the same in both steps.
  const { name } = toldHolding(holding)
  const { quantity, attuned, equipped, unidentified } = holding
  // Marks that don't apply are false and are filtered out of the hint: three attuned, unequipped,
  // identified pieces read "3 held · attuned".
  const marks = [attuned && 'attuned', equipped && 'equipped', unidentified && 'unidentified']
  // A single piece needs no number field. The value is capped just as in planReturn: if 5 were
  // chosen and the holding shrinks to 3, the field shows 3 and 3 would go back, though the draft
  // still says 5.
  return (
    <div className="return-item">
      <CheckboxRow
        className="min-w-0 flex-1"
        aria-label={`Return ${name}`}
        label={name}
        hint={[`${quantity} held`, ...marks].filter(Boolean).join(' · ')}
        checked={count !== undefined}
        onChange={(isTicked) => onCount(isTicked ? quantity : undefined)}
      />
      {count !== undefined && quantity > 1 && (
        <NumberInput
          className="input--count"
          aria-label={`How many ${name}`}
          min={1}
          max={quantity}
          value={Math.min(count, quantity)}
          onChange={onCount}
        />
      )}
    </div>
  )
}
