import { formatCount } from '../../base/money/money-text.ts'

/** One rule's part in a price: the whole copper that it adds or takes away. */
export interface PriceFactor {
  /** Unique within one breakdown. */
  key: string
  label: string
  percent?: number
  copper: number
  /** Players never see this line by itself: it joins their "Other adjustments". */
  dmOnly?: true
  /** What players read in place of the label and percent. */
  player?: { label: string; percent?: number }
}

/** Who negotiates a price; for a party fund, nobody does. */
export interface Negotiator {
  name: string
  cha: number | null
  percent: number
  party: boolean
}

/**
 * A price or payout and how it comes about. This is the calculation itself, not a story about it: the base and the
 * copper of all factors add up to `unit`, for the DM and in what players see.
 */
export interface PriceBreakdown {
  base: { label: string; copper: number }
  /** What players read in place of the base; its copper then joins their "Other adjustments". */
  playerBase?: string
  /** How today's rates produce the list price; for the DM. */
  listDerivation?: PriceFactor[]
  factors: PriceFactor[]
  unit: number
  quantity: number
  total: number
  negotiator?: Negotiator
  note?: string
  /** Why the shop won't buy at this price. */
  refused?: string
  /** What the DM should know before the sale goes through. */
  warning?: string
}

/** A multiplier as a percent change with at most one decimal. */
export function factorPercent(multiplier: number): number {
  return Math.round((multiplier - 1) * 1000) / 10
}

export function signedPercentText(percent: number): string {
  return `${percent < 0 ? '\u2212' : '+'}${Math.abs(percent)}%`
}

export function copperText(copper: number): string {
  return `${formatCount(copper)} cp`
}

/** A rate as the percent of an item's value: 1.2 reads "120%". */
export function rateText(rate: number): string {
  return `${Math.round(rate * 1000) / 10}%`
}
