import type { PriceBreakdown, PriceFactor } from './price-breakdown.ts'

/** A breakdown as its viewer may see it. What players may not know is folded into one line, and the sum still holds. */
export function breakdownForViewer(breakdown: PriceBreakdown, isDm: boolean): PriceBreakdown {
  if (isDm) return breakdown
  const { listDerivation: _, playerBase, ...shown } = breakdown
  const factors = breakdown.factors.map(asPlayersRead)
  const firstHidden = factors.findIndex((line) => line.dmOnly)
  if (playerBase === undefined && firstHidden < 0) return { ...shown, factors }

  const hidden = factors.reduce(
    (sum, line) => sum + (line.dmOnly ? line.copper : 0),
    playerBase === undefined ? 0 : breakdown.base.copper,
  )
  const place = playerBase === undefined ? firstHidden : 0
  const visible = factors.filter((line) => !line.dmOnly)
  if (hidden !== 0) visible.splice(place, 0, { key: 'other', label: 'Other adjustments', copper: hidden })
  return {
    ...shown,
    base: playerBase === undefined ? breakdown.base : { label: playerBase, copper: 0 },
    factors: visible,
  }
}

function asPlayersRead({ player, ...line }: PriceFactor): PriceFactor {
  if (!player) return line
  const { percent: _, ...rest } = line
  return { ...rest, ...player }
}
