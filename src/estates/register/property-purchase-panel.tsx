/*
 * Lets somebody buy a property listing in two steps on one form. Payer, quantity and listing are
 * turned on every render into a price, a total and the conditions for buying, so nothing derived
 * is kept in state. The first submit stores the listing as it stands with a fresh command id; the
 * second sends that stored copy along with the purchase. Changing payer or quantity drops the
 * review, and a listing that differs from the reviewed one blocks confirming. Once a success
 * notice is there, the prices and quantity give way to links onwards.
 */
import { useRef, useState } from 'react'
import { clsx } from 'clsx'
import { randomId } from '#contract/cryptography.ts'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { reachObstacle } from '#model/rules/party/reach.ts'
import { listingPriceBreakdown } from '#model/rules/prices/listing-price.ts'
import { negotiatorFor } from '#model/rules/prices/negotiator.ts'
import { usePriceWhy } from '#market/price-why.tsx'
import { onePress } from '#platform/one-press.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { DeedSeal } from '../deed-seal.tsx'
import { PropertyViewing } from './property-viewing.tsx'
import './property-purchase.css'

/**
 * Upper bound for one purchase. It is the field's maximum when the listing has no limit of its
 * own, and `isOffered` checks it again against what was typed.
 */
const most = 100_000

/** Nothing is wrong yet. */
const unchosen = 'Choose a purse'

export interface PropertyPurchasePanelProps {
  /**
   * Expected to be the current listing on every render, since it is held against the reviewed copy
   * to notice changes.
   */
  listing: Listing
  /**
   * A purse id that only seeds the state: a later change of this prop doesn't move the selection.
   */
  initialBuyer?: string
  /** The accounts that may pay. */
  purses: readonly Purse[]
  /** Whether it may be bought from here at all. */
  available: boolean
  /** Where the owned properties stand on the same screen: closes what lies over them. */
  onLeave?: () => void
}

/** A property to look at, and its purchase in two steps: what was reviewed is what is paid. */
export function PropertyPurchasePanel(props: PropertyPurchasePanelProps) {
  const { listing, initialBuyer = '', purses, available, onLeave } = props
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { locked, reason } = useFinanceReadiness()
  const sheets = useLedgerValue((table) => table.sheets) ?? []
  const [chosen, setChosen] = useState(initialBuyer)
  // Kept as text, so that an empty or half-typed number can stand in the field; `units` is the
  // reading of it.
  const [typed, setTyped] = useState('1')
  /** The listing as it was reviewed. The id is the review's: confirming it again can't buy twice. */
  const [review, setReview] = useState<{ listing: Listing; commandId: string }>()
  const sums = useRef<HTMLDListElement>(null)
  const { isBusy, error, notice, send, hush } = useCommandForm({
    done: 'Property purchased. Your deed and receipt are recorded.',
    failed: 'Purchase could not be recorded.',
  })

  const { copper, quantity: left, status = 'available' } = listing
  const buyer = chosenOrOnly(purses, chosen)
  const away = useLedgerValue((table) => buyer && reachObstacle(table, seat, buyer.id, listing, 'This property'))
  // With a single one left the quantity field isn't rendered, so whatever was typed is ignored and
  // one is bought. Otherwise a text that is no whole number from 1 up, such as "0" or "1.5",
  // leaves this undefined, and the total and the purchase fall away with it.
  const units = left === 1 ? 1 : readNumber(typed, { min: 1 }).number
  const negotiator = negotiatorFor(buyer, sheets)
  // Worked out even without a usable quantity, because the price for each is shown regardless. At
  // 1000 copper and 6% off, one costs 940 and two cost 1880.
  const price = listingPriceBreakdown(copper, negotiator?.cha ?? null, units, { negotiator })
  const why = usePriceWhy({ breakdown: price, dm: isDm })
  const funds = buyer && coinsToCopper(buyer.coins)
  // Beyond the safe integers a total would no longer be exact, so it counts as no total: nothing
  // can then be afforded, and the sum line shows its fallback text.
  const total = units !== undefined && Number.isSafeInteger(price.total) ? price.total : undefined
  // Funds that match the total exactly are enough. Without a buyer `funds` is undefined, and this
  // is false.
  const isAffordable = total !== undefined && funds !== undefined && total <= funds
  const isOffered = available && status === 'available' && units !== undefined && units <= most
  // Without a buyer the button stays enabled as long as there are purses to choose from;
  // `takeNextStep` is what stops the submit then. With a buyer, both reach and funds must allow
  // it.
  const isPayable = buyer ? !away && isAffordable : purses.length > 0
  // A `left` of null means unlimited. Zero left fails for every quantity, since `units` is at
  // least 1.
  const canBuy = isOffered && isPayable && (left === null || left >= units)
  // The purchase itself takes from the listing before it is answered: that is no change to warn of.
  const isChanged = !isBusy && review !== undefined && review.listing !== listing && !sameParts(review.listing, listing)
  // Payer and quantity are disabled meanwhile, so the review and its command id can't be dropped
  // while a purchase is under way.
  const isWaiting = isBusy || locked

  // Forgets the reviewed listing together with its command id, so the next review draws a new one.
  // It must run whenever something the review rested on is changed.
  const goBack = () => {
    setReview(undefined)
    hush()
  }
  // Handles both submits of the form; whether a review exists decides which step this is. The
  // conditions are checked here as well as on the button, because the button alone doesn't cover a
  // missing buyer.
  const takeNextStep = () => {
    if (!buyer || !canBuy || isWaiting || isChanged) return
    if (!review) {
      hush()
      // A hasty second press must not take the second step, too.
      void onePress(async () => setReview({ listing, commandId: randomId() }))
      // On a phone the button stays in reach while its sums are still further down.
      sums.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
      return
    }
    // `before` is the listing as reviewed, which at this point still has the same parts as the
    // current one, or `isChanged` would have returned above. Payer and quantity are read afresh,
    // and they match the review because changing either clears it.
    const { listing: before, commandId } = review
    const purchase = { listingId: listing.id, purseId: buyer.id, quantity: units, before }
    void send(
      () => ({ kind: 'listing', id: commandId, ...purchase }),
      () => setReview(undefined),
    )
  }

  return (
    <div className="deed">
      <div className="property-viewing">
        <PropertyViewing listing={listing} hasStatus={isDm || available} />
        <Form className="deed-sheet" data-tone="paper" aria-label="Property purchase" onSend={takeNextStep}>
          <div className="deed-terms">
            <header>
              <DeedSeal isOpen={notice === ''} />
              <h3 className="subheading">{review ? 'Review your purchase' : 'Acquire this property'}</h3>
            </header>
            <FormField label="Pay for property from">
              <span className="deed-payer">
                {buyer && <Person name={buyer.name} portrait={buyer.portrait} />}
                <SearchSelect
                  label="Pay for property from"
                  value={buyer?.id ?? ''}
                  options={purses}
                  placeholder={purses.length > 0 ? unchosen : 'No character of yours'}
                  required
                  disabled={isWaiting || purses.length === 0}
                  onChange={(purseId) => {
                    // Both calls belong together: without the second, a review made for one purse
                    // could be confirmed at the expense of another.
                    setChosen(purseId)
                    goBack()
                  }}
                />
              </span>
            </FormField>
            {left !== 1 && !notice && (
              <NumberTextField
                label="Property purchase quantity"
                min={1}
                max={left ?? most}
                step={1}
                className="input--count"
                value={typed}
                disabled={isWaiting}
                onChange={(text) => {
                  // The same holds for the quantity: a review of two must not be confirmed as
                  // three.
                  setTyped(text)
                  goBack()
                }}
              />
            )}
            <dl ref={sums} className="deed-sums" style={columnsFor(Math.max(copper, price.total, funds ?? 0))}>
              {/* Once it is bought, prices would tell of buying it again, at whatever it costs by then. */}
              {!notice && (
                <>
                  <Sum label="Asking price · each" copper={copper} />
                  <Sum label="Purchase price · each" copper={price.unit} />
                  <Sum
                    label="Purchase total"
                    copper={total}
                    otherwise="Choose a whole quantity"
                    className="total summed"
                  />
                </>
              )}
              <Sum label="Available funds" copper={funds} otherwise={unchosen} />
              {!notice && (
                <Sum
                  label="After purchase"
                  copper={isAffordable ? funds - total : undefined}
                  otherwise={buyer ? 'Insufficient funds' : unchosen}
                />
              )}
            </dl>
            <p className="say">
              {negotiator && negotiator.cha !== null && negotiator.percent > 0 && (
                <>
                  Charisma {Math.floor(negotiator.cha)} takes {negotiator.percent}% off under this campaign's existing
                  pricing.{' '}
                </>
              )}
              {why.toggle}
            </p>
            {why.panel}
          </div>
          <div className="deed-sign">
            {reason && (
              <p role="status" className="small">
                {reason}
              </p>
            )}
            {notice && (
              <div role="status">
                <p className="name">{notice}</p>
                <p className="flex flex-wrap gap-x-5">
                  <TextLink
                    href={onLeave ? '#owned-properties' : '/features/properties#owned-properties'}
                    returnLink={onLeave !== undefined}
                    onClick={onLeave}
                  >
                    View owned properties
                  </TextLink>
                  <TextLink href="/party?section=funds">Open inventory &amp; ledger</TextLink>
                </p>
              </div>
            )}
            {available && away && <p className="small hint">{away}</p>}
            {!available && <p className="small hint">This listing is no longer available for a new purchase.</p>}
            {isChanged && (
              <ErrorLine>This listing changed. Review the current details again before confirming.</ErrorLine>
            )}
            <ErrorLine>{error}</ErrorLine>
            {/* The confirmation names the total itself, and needs the room. */}
            {total !== undefined && !review && !notice && (
              <p aria-hidden className="deed-sign-total">
                <span>Purchase total</span>
                <Worth copper={total} />
              </p>
            )}
            <Button type="submit" variant="primary" disabled={!canBuy || isWaiting || isChanged}>
              {isBusy
                ? 'Recording purchase…'
                : review
                  ? `Confirm purchase · ${formatCopper(price.total)}`
                  : 'Review property purchase'}
            </Button>
            {review && (
              <Button variant="ghost" disabled={isBusy} onClick={goBack}>
                Review current details
              </Button>
            )}
          </div>
        </Form>
      </div>
    </div>
  )
}

interface SumProps {
  /**
   * Stands as the term beside the amount in the list of sums.
   */
  label: string
  /**
   * Undefined means there is no sum to show. Zero is a sum: 3000 in funds less a total of 3000
   * shows as an amount, not as the fallback.
   */
  copper: number | undefined
  /** Stands where there is no sum. */
  otherwise?: string
  className?: string
}

/**
 * Shows one amount, or its fallback text when there is none. The fallback is styled as a loss
 * unless it is exactly the `unchosen` text, so a caller with nothing wrong to report has to pass
 * that constant rather than a wording of its own.
 */
function Sum({ label, copper, otherwise, className }: SumProps) {
  return (
    <div className={className}>
      <dt>{label}</dt>
      <dd>
        {copper === undefined ? (
          <span className={clsx('self-center text-sm', otherwise !== unchosen && 'loss')}>{otherwise}</span>
        ) : (
          <Worth copper={copper} ruled />
        )}
      </dd>
    </div>
  )
}
