import { clamp } from '../../base/clamp.ts'
import { unfrozen } from '../../base/frozen.ts'
import { Exact } from '../../base/money/exact.ts'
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

/** What events and factions would make of a price before the limits, from what each makes of 1. */
function rateBeforeLimits<R extends { total?: number }>(rates: readonly R[], partOf: (rate: R) => Exact): number {
  const whole = unfrozen(rates).find((rate) => rate.total !== undefined)?.total
  return whole ?? rates.reduce((product, rate) => product.times(partOf(rate)), Exact.of(1)).value()
}

export const eventProduct = remembered((events: readonly PriceEvent[]): number =>
  rateBeforeLimits(events, ({ permille }) => Exact.of(permille).over(1000)),
)

export function marketEventMultiplier(events: readonly PriceEvent[]): number {
  return events.length === 0 ? 1 : clamp(eventProduct(events), minPriceRate, maxPriceRate, 1)
}

export const factionProduct = remembered((entries: readonly FactionPriceEntry[]): number =>
  rateBeforeLimits(entries, ({ percent }) => Exact.of(100 + percent).over(100)),
)

export function factionMultiplier(entries: readonly FactionPriceEntry[]): number {
  return entries.length === 0 ? 1 : clamp(factionProduct(entries), minPriceRate, maxPriceRate, 1)
}
