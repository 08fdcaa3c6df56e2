import { clamp } from '../../base/clamp.ts'
import { unfrozen } from '../../base/frozen.ts'
import { remembered } from '../../base/remembered.ts'

/** A market event as it acts on one price. */
export interface PriceEvent {
  id: string
  name: string
  permille: number
  secret?: true
  /** Only on the one entry that stands for all that a player may not know: the whole rate. */
  total?: number
}

/** A faction's standing as it acts on one shop's prices. */
export interface FactionPriceEntry {
  id: string
  name: string
  /** The standing's name, such as "Friendly". */
  tier: string
  percent: number
  hidden?: true
  /** Only on the one entry that stands for all that a player may not know: the whole rate. */
  total?: number
}

/** Neither events nor standing move a price further than this. */
const [minPriceRate, maxPriceRate] = [0.1, 10]

/** What events and factions would make of a price before the limits. The order is pinned, so that devices agree. */
function rateBeforeLimits(rates: readonly { total?: number }[], product: () => number): number {
  return unfrozen(rates).find((rate) => rate.total !== undefined)?.total ?? product()
}

export const eventProduct = remembered((events: readonly PriceEvent[]): number => {
  const ascending = events.map((event) => event.permille).toSorted((a, b) => a - b)
  return rateBeforeLimits(events, () => ascending.reduce((rate, permille) => (rate * permille) / 1000, 1))
})

export function marketEventMultiplier(events: readonly PriceEvent[]): number {
  return events.length === 0 ? 1 : clamp(eventProduct(events), minPriceRate, maxPriceRate, 1)
}

export const factionProduct = remembered((entries: readonly FactionPriceEntry[]): number => {
  const ascending = entries.map((entry) => entry.percent).toSorted((a, b) => a - b)
  return rateBeforeLimits(
    entries,
    () => ascending.reduce((product, percent) => product * (100 + percent), 1) / 100 ** ascending.length,
  )
})

export function factionMultiplier(entries: readonly FactionPriceEntry[]): number {
  return entries.length === 0 ? 1 : clamp(factionProduct(entries), minPriceRate, maxPriceRate, 1)
}

/** A shop that charges more for what it sells pays less for what it buys. */
export function factionSellMultiplier(entries: readonly FactionPriceEntry[]): number {
  return entries.length === 0 ? 1 : 1 / factionMultiplier(entries)
}
