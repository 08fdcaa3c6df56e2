import { memo, useEffect, useId, useState } from 'react'
import { clsx } from 'clsx'
import { tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { attunementFromNotes } from '#model/rules/items/attunement.ts'
import type { PriceBreakdown } from '#model/rules/prices/price-breakdown.ts'
import { useChanged } from '#platform/use-changed.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useFault } from '#ui/messages/use-fault.ts'
import { Worth } from '#ui/money/worth.tsx'
import { usePriceWhy } from '../price-why.tsx'
import { factsOf, noOffer, offerOf, quantityFault } from './purchase-offer.ts'

/** What holds for the whole counter. */
export interface Counter {
  payerId: string
  /** The character that the DM sells to, one thing with each press. */
  sellTo: string | undefined
  /** What a purchase is told as. */
  done: string
  /** Why nobody can buy now; empty when one can. */
  obstacle: string
  isDm: boolean
  /** What an amount would be today, where that is told. */
  estimate: (copper: number) => string | undefined
}

interface BuyRowProps {
  line: StockLine
  counter: Counter
  /** The row in hand, whose button is the next step. */
  isActive: boolean
  onActivate: (lineId: string) => void
}

/** One line of stock: what it costs whoever pays, and the button that buys it. */
export const BuyRow = memo(function BuyRow({ line, counter, isActive, onActivate }: BuyRowProps) {
  const { payerId, sellTo, done: text, isDm, estimate } = counter
  const isSale = sellTo !== undefined
  const nameId = useId()
  const { buy, undoPurchase } = useLedgerActions()
  const [typed, setTyped] = useState('1')
  const quantity = isSale ? 1 : readNumber(typed, { min: 1 }).number
  const [isExplained, setExplained] = useState(false)
  const { price, fault, lack } =
    useLedgerValue((table) => offerOf(table, line, payerId, quantity, isExplained)) ?? noOffer
  const { commandId, renew } = useCommandId(`${payerId}|${isSale ? 1 : typed}`)
  const [result, setResult] = useState<{ told?: ToldOutcome; refused?: boolean }>({})
  const [refusal, setRefusal] = useFault()
  // Whoever pays next hasn't bought any of it yet. An amount that isn't bought stays: another purse may have the coins.
  if (useChanged(payerId)) {
    setResult({})
    if (result.told) setTyped('1')
  }
  const { requiresAttunement } = attunementFromNotes(line.notes)
  const isOpen = counter.obstacle === ''
  useEffect(() => {
    // "This shop is closed" is untrue as soon as it opens again.
    if (isOpen) setRefusal('')
  }, [isOpen, setRefusal])
  const doneText = useOutcomeText(result.told)
  // Once a row has told its sum, it goes on: folding it away would pull the next row from under the finger.
  const [hasBill, setBill] = useState(false)
  const why = usePriceWhy({ breakdown: price, dm: isDm, aboutId: nameId, onToggle: setExplained })
  const excess = quantityFault(line, quantity)
  const obstacle = counter.obstacle || fault || excess || lack

  const submit = async () => {
    onActivate(line.id)
    setRefusal('')
    if (obstacle || !price || quantity === undefined) return setResult({ refused: true })
    setResult({})
    try {
      const expect = { unit: price.unit, name: line.name }
      const outcome = await buy({ commandId, stockId: line.id, purseId: payerId, quantity, expect })
      tellOutcome(outcome, text, {
        receipt: { title: 'Purchase receipt', commandId, holdingId: `${commandId}-item` },
        ...(isDm && { undo: () => void undoPurchase(commandId) }),
      })
      renew()
      setResult({ told: { ...outcome, text } })
    } catch (error) {
      setRefusal(failureText(error, 'Purchase failed.'))
    }
  }

  return (
    <Form className={clsx('offer', isActive && 'is-active')} onSend={submit}>
      <FantasyIcon
        entry={{ name: line.name, category: line.category ?? itemCategory(line.name), notes: line.notes }}
        size={40}
      />
      <div className="offer-about">
        <p className="name">
          <span id={nameId}>{line.name}</span>
          {price && <small>{estimate(price.unit)}</small>}
        </p>
        <p className="meta">
          {/* Each fact stays in one line, so the space where the next may begin is no part of it. */}
          {factsOf(line, price).flatMap((fact) => [<span key={fact}>{fact} ·</span>, ' '])}
          {requiresAttunement && `${requiresAttunement}\u00A0· `}
          {why.toggle ?? fault}
        </p>
      </div>
      {price ? <Worth copper={price.unit} ruled /> : <span className="cash" />}
      {isSale ? (
        <span />
      ) : (
        <NumberText
          autoComplete="off"
          className="input--count input--blank"
          aria-label={`Quantity of ${line.name}`}
          value={typed}
          onFocus={() => onActivate(line.id)}
          // Not with the focus: whoever passes by keyboard would open every row of the shop.
          onClick={() => setBill(true)}
          onChange={(text) => {
            setBill(true)
            setTyped(text)
            setResult({})
          }}
        />
      )}
      {/* It keeps the focus when the last coin is spent, and says why it can't buy. */}
      <Button
        type="submit"
        variant={isActive ? 'primary' : 'outline'}
        aria-disabled={obstacle !== ''}
        aria-describedby={nameId}
      >
        {[isSale ? 'Sell 1' : 'Buy', price && formatCopper(price.total)].filter(Boolean).join(isSale ? ' · ' : ' ')}
      </Button>
      {(why.panel || (hasBill && !isSale)) && (
        <div className="bill slip" data-tone="paper">
          {why.panel}
          {hasBill && !isSale && (
            <>
              <p className="say">
                {/* After a press, it stands below as the refusal. */}
                {excess && !result.told ? (
                  !result.refused && excess
                ) : (
                  <Sum price={price} payerId={payerId} quantity={quantity} isBought={result.told !== undefined} />
                )}
              </p>
              <p className="small">
                {doneText} <TextLink href="/party?section=funds">Open inventory & ledger</TextLink>
              </p>
            </>
          )}
        </div>
      )}
      {(refusal || (result.refused && obstacle)) && (
        <div ref={bringIntoSight} className="offer-fault">
          <ErrorLine>{refusal || obstacle}</ErrorLine>
        </div>
      )}
    </Form>
  )
})

/** On a phone, it may begin behind the bar below. */
const bringIntoSight = (fault: HTMLElement | null) => fault?.scrollIntoView({ block: 'nearest' })

interface SumProps {
  price: PriceBreakdown | undefined
  payerId: string
  quantity: number | undefined
  isBought: boolean
}

/** What the purchase would leave in the purse, or has left. It follows every coin, which the other rows needn't. */
function Sum({ price, payerId, quantity, isBought }: SumProps) {
  const payer = useLedgerValue(({ purses }) => findById(purses, payerId))
  const balance = payer ? coinsToCopper(payer.coins) : 0
  if (!price) return null
  if (quantity === undefined) return 'Choose a whole quantity of at least one.'
  const { unit, total } = price
  const afterward = isBought ? '' : `; afterward ${formatCopper(balance - total)}`
  return `${quantity} × ${formatCopper(unit)} = ${formatCopper(total)}. Available ${formatCopper(balance)}${afterward}.`
}
