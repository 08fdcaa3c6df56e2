/*
 * Draws the prices found in a book as rows with a tick, a name and a price, with one tick for all
 * above them once there are two. It keeps no state: each change goes up through onChange with the
 * row's id and the changed fields, and comes back as a new find. A ticked row without a name, or
 * with a price that can't be read, is marked aria-invalid, the mark by which showFaultyFind picks
 * the field to focus.
 */
import { memo } from 'react'
import { asTyped } from '#ui/controls/as-typed.ts'
import { TextInput } from '#ui/controls/text-input.tsx'
import { typedPrice } from '../editor/typed-stock.ts'
import { ChooseAll } from './choose-all.tsx'
import type { PriceFind } from './price-finds.ts'
import './price-finds.css'

/** How a list reads its rows out. */
export interface PriceFindWords {
  include: (name: string) => string
  /** The place counts from 1. */
  name: (name: string, place: number) => string
  price: (name: string, place: number) => string
  conflict: string
}

interface PriceFindListProps {
  label: string
  finds: readonly PriceFind[]
  words: PriceFindWords
  onChange: (id: string, fields: Partial<PriceFind>) => void
}

/** Printed prices to choose from, and to correct where the reading erred. */
export function PriceFindList({ label, finds, words, onChange }: PriceFindListProps) {
  return (
    <>
      <ChooseAll label={label} finds={finds} onChange={onChange} />
      <ul aria-label={label} className="price-finds">
        {finds.map((find, index) => (
          <PriceFindRow key={find.id} find={find} place={index + 1} words={words} onChange={onChange} />
        ))}
      </ul>
    </>
  )
}

interface PriceFindRowProps extends Pick<PriceFindListProps, 'words' | 'onChange'> {
  /**
   * Its id was made when the price was found and stays while name and price are corrected, so the
   * row keeps its key and the field being typed in keeps its focus.
   */
  find: PriceFind
  place: number
}

/**
 * Skips rows whose props are the same as before. That works only while the caller passes the same
 * words and onChange at each render and keeps the objects of untouched rows.
 */
const PriceFindRow = memo(function PriceFindRow({ find, place, words, onChange }: PriceFindRowProps) {
  const { id, name, priceText, on, source, quote, conflict } = find
  return (
    <li className="price-find">
      <label className="price-find-tick">
        <input
          type="checkbox"
          className="checkbox-box"
          aria-label={words.include(name)}
          checked={on}
          onChange={({ currentTarget }) => onChange(id, { on: currentTarget.checked })}
        />
      </label>
      <TextInput
        aria-label={words.name(name, place)}
        aria-invalid={on && !name.trim()}
        autoComplete="off"
        className="input--blank font-semibold"
        value={name}
        onChange={(name) => onChange(id, { name })}
      />
      <TextInput
        aria-label={words.price(name, place)}
        aria-invalid={on && typeof typedPrice(priceText) === 'string'}
        {...asTyped}
        className="input--blank price-find-price"
        value={priceText}
        onChange={(priceText) => onChange(id, { priceText })}
      />
      <div className="price-find-source small">
        <p className="hint">{source}</p>
        <p className="whitespace-pre-line">{quote}</p>
        {conflict && <p className="font-semibold text-leading">{words.conflict}</p>}
      </div>
    </li>
  )
})
