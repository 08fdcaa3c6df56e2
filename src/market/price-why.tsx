/*
 * Shows a button that opens the steps behind a price, from the base amount through each factor to
 * the total. `usePriceWhy` holds the open state and returns button and panel apart, and `PriceWhy`
 * simply stacks them. The breakdown passes through `breakdownForViewer` before any line is drawn,
 * so what differs between DM and player is settled there and the line components needn't know who
 * is reading.
 */
import { type ReactNode, useId, useState } from 'react'
import { clsx } from 'clsx'
import { formatCopper } from '#model/base/money/money-text.ts'
import { breakdownForViewer } from '#model/rules/prices/breakdown-for-viewer.ts'
import {
  copperText,
  type Negotiator,
  type PriceBreakdown,
  type PriceFactor,
  signedPercentText,
} from '#model/rules/prices/price-breakdown.ts'
import './price-why.css'

interface PriceWhyProps {
  breakdown: PriceBreakdown | undefined
  dm: boolean
  label?: string
  /** The id of what has the price, where others stand beside it. */
  aboutId?: string
  /** Told when somebody wants to read the lines, or has read them. */
  onToggle?: (isOpen: boolean) => void
}

/** Explains a price or a payout: where it began, and what each rule made of it. */
export function PriceWhy(props: PriceWhyProps) {
  const { toggle, panel } = usePriceWhy(props)
  return (
    <>
      {toggle}
      {panel}
    </>
  )
}

/** The same in two parts, for a row that has the toggle among its facts and the lines below them. */
export function usePriceWhy({ breakdown, dm, label = 'Why this price?', aboutId, onToggle }: PriceWhyProps): {
  toggle?: ReactNode
  panel?: ReactNode
} {
  const [isOpen, setOpen] = useState(false)
  const id = useId()
  // Comes after the hooks, which must run in the same order on every render. The open state
  // therefore outlasts a breakdown that goes missing for a while.
  if (!breakdown) return {}
  return {
    toggle: (
      <button
        type="button"
        className="why"
        aria-describedby={aboutId}
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={() => {
          setOpen(!isOpen)
          // Gets the new state, worked out from this render's `isOpen`, since the state itself
          // changes only with the next render.
          onToggle?.(!isOpen)
        }}
      >
        {label}
      </button>
    ),
    panel: isOpen && <PriceLines id={id} breakdown={breakdownForViewer(breakdown, dm)} />,
  }
}

function PriceLines({ id, breakdown }: { id: string; breakdown: PriceBreakdown }) {
  const { base, listDerivation = [], factors, unit, quantity, total, negotiator, note, refused, warning } = breakdown
  // The total gives copper and coins when they differ, as in "36 cp · 3 sp, 6 cp". Where both read
  // "6 cp", it is told once.
  const coins = formatCopper(total)
  // Empty notes drop out here. The texts also serve as keys below, so two equal notes would clash.
  const notes = [negotiatorNote(negotiator, factors), note, refused, warning].filter(Boolean)
  return (
    <section id={id} aria-label="Price breakdown" className="price-lines figure">
      <Line label={base.label} amount={<Amount copper={base.copper} />} />
      {listDerivation.length > 0 && (
        <div role="group" aria-label="How today's rates set the list price" className="price-derivation">
          {listDerivation.map((factor) => (
            <FactorLine key={factor.key} factor={factor} />
          ))}
          <p className="small hint">DM only: today's rates reproduce this list price.</p>
        </div>
      )}
      {factors.map((factor) => (
        <FactorLine key={factor.key} factor={factor} />
      ))}
      {quantity !== 1 && <Line label={`${copperText(unit)} each × ${quantity}`} />}
      <Line
        className="total summed"
        label="Total"
        amount={<strong>{coins === copperText(total) ? coins : `${copperText(total)} · ${coins}`}</strong>}
      />
      {notes.map((text) => (
        <p key={text} className="say">
          {text}
        </p>
      ))}
    </section>
  )
}

function FactorLine({ factor: { key, label, percent, copper } }: { factor: PriceFactor }) {
  // The percent is added only where the label lacks one: "Shop sells at 50%" stays as it is, while
  // a market event gains "+50%". Charisma is left out by its key, whatever its label says.
  const hasPercent = percent !== undefined && key !== 'charisma' && !label.includes('%')
  return (
    <Line
      label={hasPercent ? `${label} ${signedPercentText(percent)}` : label}
      amount={<Amount copper={copper} sign={copper < 0 ? '\u2212' : '+'} />}
    />
  )
}

/** An amount of copper, beside which stand the coins that it is: nobody thinks of 4,000 cp. */
function Amount({ copper, sign = '' }: { copper: number; sign?: string }) {
  // The sign is put before the absolute amount, so -6 reads "−6 cp" with a real minus instead of a
  // hyphen. A factor that changes nothing reads "+0 cp", and the base price has no sign.
  const [text, coins] = [copperText, formatCopper].map((write) => sign + write(Math.abs(copper)))
  // The coins go into a data attribute, not the text, and are left out when they would repeat it:
  // 6 cp has none, 18 cp has "1 sp, 8 cp".
  return <span data-coins={coins === text ? undefined : coins}>{text}</span>
}

function Line({ label, amount, className }: { label: string; amount?: ReactNode; className?: string }) {
  return (
    <p className={clsx('price-line', className)}>
      <span>{label}</span> <span>{amount}</span>
    </p>
  )
}

/** Why nobody's Charisma took anything off. */
function negotiatorNote(negotiator: Negotiator | undefined, factors: readonly PriceFactor[]): string | undefined {
  if (!negotiator) return undefined
  const { name, cha, party } = negotiator
  if (party) return 'The party fund pays; no one negotiates.'
  // A Charisma factor has a line of its own among the factors, so a note would tell it twice.
  if (factors.some(({ key }) => key === 'charisma')) return undefined
  return cha === null
    ? `${name} negotiates: no Charisma on record, so no discount.`
    : `${name} negotiates: Charisma ${Math.floor(cha)}, no discount.`
}
