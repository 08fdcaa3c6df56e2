/*
 * Works out the coins that close the gap between a barter offer and what an NPC accepts, and
 * explains that sum as a price breakdown. Both sides take the accepted value from one helper, so
 * they round it alike. The breakdown takes the coins as an argument and makes its lines add up to
 * them.
 */
import { Exact } from '../../base/money/exact.ts'
import { copperText, type PriceBreakdown, type PriceFactor } from './price-breakdown.ts'

/** The coins that a barter offer lacks until an NPC accepts without a roll, in steps of 10 cp. */
export function barterCoinsToAdd(given: number, received: number, acceptPercent: number): number {
  // Giving 1005 at 90% owes 905; against 850 received that is 55 short, so 60. An offer at or
  // above the line needs 0.
  return Math.ceil(Math.max(0, owedFor(given, acceptPercent) - received) / 10) * 10
}

/**
 * Rounds up, so a fraction of a copper counts against the offer: 904.5 becomes 905.
 */
function owedFor(given: number, acceptPercent: number): number {
  return Exact.of(given).times(acceptPercent).over(100).ceil()
}

interface BarterDetail {
  npcName: string
  /** The NPC's own figures; only the DM's device has them. */
  given?: number
  received?: number
  acceptPercent?: number
}

export function barterValuationBreakdown(coinsToAdd: number, detail: BarterDetail): PriceBreakdown {
  const { npcName, given, received, acceptPercent } = detail
  const sums = { unit: coinsToAdd, quantity: 1, total: coinsToAdd }
  // One missing figure is enough to fall back to a single line; a figure of 0 still counts as
  // known.
  if (given === undefined || received === undefined || acceptPercent === undefined) {
    const valuation: PriceFactor = {
      key: 'valuation',
      label: `${npcName}'s private valuation`,
      copper: coinsToAdd,
      dmOnly: true,
    }
    return {
      base: { label: 'Coins to add', copper: 0 },
      factors: coinsToAdd === 0 ? [] : [valuation],
      ...sums,
      note: 'Rounded up to the next 10 cp. Adding it makes the offer one they accept without a roll.',
    }
  }
  const owed = owedFor(given, acceptPercent)
  const short = Math.max(0, owed - received)
  const factors: PriceFactor[] = [
    {
      key: 'accept-line',
      label: `${npcName} accepts at ${acceptPercent}% of what they give`,
      percent: acceptPercent - 100,
      copper: owed - given,
      dmOnly: true,
    },
    {
      key: 'received',
      label: `${npcName} values your side at ${copperText(received)}`,
      copper: 0 - Math.min(owed, received),
      dmOnly: true,
    },
  ]
  // Keeps the sum equal to `unit`: 1005 − 100 − 850 leaves 55, and this line adds the last 5 of
  // 60.
  if (coinsToAdd !== short)
    factors.push({ key: 'rounding', label: 'Rounded up to the next 10 cp', copper: coinsToAdd - short, dmOnly: true })
  return {
    base: { label: `What ${npcName} gives, valued`, copper: given },
    playerBase: 'Coins to add',
    factors,
    ...sums,
  }
}
