/*
 * Lists the goods that match a search, lets the user trade or drop them, and folds out the terms
 * of those that are traded. Only the search text is state here: the offers and the unfolded ids
 * belong to the parent. A row reports a tick, a fold or a partial change, and OfferList builds the
 * next whole array from the current props and hands it up. Nothing is changed in place.
 */
import { useState } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import type { Commodity } from '#model/records/trade/commodity.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeEconomySettings } from '#model/records/trade/trade-economy-settings.ts'
import type { ExchangeOffer } from '#model/records/trade/trade-exchange.ts'
import { bidFor } from '#model/rules/trade/exchange-offer.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { matcher } from '#model/base/search.ts'

interface OfferListProps {
  economy: TradeEconomy
  offers: readonly ExchangeOffer[]
  onChange: (offers: ExchangeOffer[]) => void
  /** The goods whose terms are shown. */
  unfolded: readonly string[]
  onFold: (unfolded: readonly string[]) => void
}

/** Every good of the campaign, and what an exchange makes of it. The fields of 500 goods are only there when wanted. */
export function OfferList({ economy, offers, onChange, unfolded, onFold }: OfferListProps) {
  const { commodities, settings } = economy
  const [search, setSearch] = useState('')
  const match = matcher(search)
  // A good that isn't in this map gets undefined as its offer, and that is how its row knows that
  // it isn't traded.
  const offered = new Map(offers.map((offer) => [offer.commodityId, offer]))
  // The search narrows the rows, never the offers: the handlers below work on the full list, so
  // goods out of the search keep their terms.
  const shown = commodities.filter(({ name, unit }) => match(name, unit))
  return (
    <section className="offers">
      <div className="section-head">
        <h3 className="subheading">Commodity offers</h3>
        {commodities.length > 0 && (
          <p role="status" className="small hint">
            {offers.length} of {commodities.length} traded
          </p>
        )}
      </div>
      {settings.mode === 'automatic' && (
        <p className="small hint">
          Each season reckons prices anew from a good’s base price, supply and demand. Lock those that shall stay.
        </p>
      )}
      {commodities.length === 0 ? (
        <p>Create a commodity first.</p>
      ) : (
        <SearchField label="Search commodity offers" placeholder="Search goods" value={search} onChange={setSearch} />
      )}
      <LongList items={shown} keyOf={({ id }) => id} rowHeight={57} label="Commodity offers" keep={unfolded}>
        {(commodity) => (
          <OfferRow
            commodity={commodity}
            offer={offered.get(commodity.id)}
            onTrade={(isTraded) => {
              // The good is taken out first even when it is being ticked, so it can't stand in the
              // list twice. Unticking drops its terms for good: ticked again, it starts from
              // newOffer at the end of the list.
              const others = offers.filter(({ commodityId }) => commodityId !== commodity.id)
              onChange(isTraded ? [...others, newOffer(commodity, settings)] : others)
            }}
            onChange={(changes) =>
              onChange(offers.map((offer) => (offer.commodityId === commodity.id ? { ...offer, ...changes } : offer)))
            }
            isOpen={unfolded.includes(commodity.id)}
            onFold={(isOpen) => {
              // Built like the offers above: the id leaves before it may be added, so unfolding
              // twice still holds it once.
              const others = unfolded.filter((id) => id !== commodity.id)
              onFold(isOpen ? [...others, commodity.id] : others)
            }}
          />
        )}
      </LongList>
    </section>
  )
}

/**
 * A fresh offer starts on its target, 20 of 20 with room for 100, so it begins with neither want
 * nor surplus. The ask is the good's base price, and the bid is reckoned from that same price by
 * the economy's settings.
 */
function newOffer({ id, baseCopper }: Commodity, settings: TradeEconomySettings): ExchangeOffer {
  return {
    commodityId: id,
    stock: 20,
    targetStock: 20,
    capacity: 100,
    supply: 100,
    demand: 100,
    askCopper: baseCopper,
    bidCopper: bidFor(baseCopper, settings),
    lockPrice: false,
    lockStock: false,
    lockIndices: false,
  }
}

interface OfferRowProps {
  commodity: Commodity
  offer: ExchangeOffer | undefined
  onTrade: (isTraded: boolean) => void
  /**
   * Holds only what changed. OfferList spreads it over the old offer, so the fields left out keep
   * their values.
   */
  onChange: (changes: Partial<ExchangeOffer>) => void
  isOpen: boolean
  onFold: (isOpen: boolean) => void
}

/**
 * Unticking doesn't touch the unfolded ids. A good dropped while open draws no terms, since they
 * hang on the offer, but it comes back open when it is ticked again.
 */
function OfferRow({ commodity: { name, unit }, offer, onTrade, onChange, isOpen, onFold }: OfferRowProps) {
  return (
    <div role="group" aria-label={`${name} · ${unit}`} className="workshop-offer">
      <CheckboxRow
        aria-label={`Trade ${name}`}
        label={<strong>{name}</strong>}
        hint={unit}
        checked={offer !== undefined}
        onChange={onTrade}
      />
      {offer && (
        <>
          <p className="offer-terms small figure">
            <span>
              <span className="hint">Ask</span> <Worth copper={offer.askCopper} />
            </span>
            <span>
              <span className="hint">Bid</span> <Worth copper={offer.bidCopper} />
            </span>
            <span>
              <span className="hint">Stock</span> <strong>{formatCount(offer.stock)}</strong>
              <span className="hint"> / {formatCount(offer.capacity)}</span>
            </span>
          </p>
          <FoldButton
            className="btn btn--bare btn--square"
            isOpen={isOpen}
            aria-label={`Terms of ${name}`}
            onFold={onFold}
          />
          {isOpen && <OfferFields name={name} offer={offer} onChange={onChange} />}
        </>
      )}
    </div>
  )
}

/**
 * The first word of each pair is a key of ExchangeOffer, and "as const" keeps it a literal instead
 * of any string. The order here is the order on screen.
 */
const amounts = [
  ['stock', 'Available stock'],
  ['targetStock', 'Seasonal target stock'],
  ['capacity', 'Exchange stock capacity'],
] as const
/**
 * Both are entered from 1 to 1000; a new offer starts them at 100.
 */
const indices = [
  ['supply', 'Supply index'],
  ['demand', 'Demand index'],
] as const
/**
 * The third entry is the least amount the field is given: an ask needs at least 1 cp, while a bid
 * may be 0.
 */
const prices = [
  ['askCopper', 'Ask price (cp)', 1],
  ['bidCopper', 'Bid price (cp)', 0],
] as const
const locks = [
  ['lockPrice', 'lock prices in Automatic Mode'],
  ['lockStock', 'lock stock in Automatic Mode'],
  ['lockIndices', 'lock supply & demand in Automatic Mode'],
] as const

function OfferFields({
  name,
  offer,
  onChange,
}: { name: string; offer: ExchangeOffer } & Pick<OfferRowProps, 'onChange'>) {
  // One pair of helpers serves the whole form: field(part) gives the props of a number or coin
  // field, tick(part) those of a checkbox. They are spread last, so a prop they carry wins over
  // one written before them.
  const { field, tick } = inputsFor(offer, onChange)
  return (
    <div className="offer-fields">
      <div className="workshop-fields">
        {prices.map(([part, label, min]) => (
          <CoinAmountField key={part} label={`${name}: ${label}`} min={min} {...field(part)} />
        ))}
        {amounts.map(([part, label]) => (
          <NumberField key={part} label={`${name}: ${label}`} max={1_000_000_000} {...field(part)} />
        ))}
        {indices.map(([part, label]) => (
          <NumberField key={part} label={`${name}: ${label}`} min={1} max={1000} {...field(part)} />
        ))}
      </div>
      <div className="flex flex-wrap gap-x-6">
        {locks.map(([part, label]) => (
          <CheckboxRow key={part} label={`${name}: ${label}`} {...tick(part)} />
        ))}
      </div>
    </div>
  )
}
