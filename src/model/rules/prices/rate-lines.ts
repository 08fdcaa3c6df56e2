import { maxCopper } from '../../base/money/coins.ts'
import { Exact } from '../../base/money/exact.ts'
import type { PriceFactor } from './price-breakdown.ts'
import { factorPercent, signedPercentText } from './price-breakdown.ts'
import {
  eventProduct,
  factionMultiplier,
  type FactionPriceEntry,
  factionProduct,
  marketEventMultiplier,
  type PriceEvent,
} from './price-rates.ts'

/** A price on its way through the rules: as it is, and as the lines so far have shown it in whole copper. */
interface RunningAmount {
  exact: Exact
  shown: number
}

/** No price gets that far. What hundreds of events make of one before the limits would no longer add up exactly. */
const mostShown = 10 * maxCopper

/** Adds a line for a rule that brings the running amount to `exact`; the line shows the whole copper it moved. */
function step(lines: PriceFactor[], running: RunningAmount, exact: Exact, line: Omit<PriceFactor, 'copper'>) {
  const shown = Math.min(exact.round(), mostShown)
  lines.push({ ...line, copper: shown - running.shown })
  return { exact, shown }
}

export function marketEventLines(
  lines: PriceFactor[],
  baseCopper: number,
  events: readonly PriceEvent[],
): RunningAmount {
  const base = Exact.of(baseCopper)
  let running: RunningAmount = { exact: base, shown: baseCopper }
  for (const event of events) {
    if (event.total !== undefined) continue
    running = step(lines, running, running.exact.times(event.permille).over(1000), {
      key: `event-${event.id}`,
      label: `Market event: ${event.name}${event.secret ? ' (secret: players see Other adjustments)' : ''}`,
      percent: factorPercent(event.permille / 1000),
      ...(event.secret && { dmOnly: true }),
    })
  }
  const rate = marketEventMultiplier(events)
  if (events.some((event) => event.total !== undefined))
    return step(lines, running, base.times(rate), { key: 'event-other', label: 'Other adjustments', dmOnly: true })
  if (events.length > 0 && rate !== eventProduct(events))
    return step(lines, running, base.times(rate), {
      key: 'event-limit',
      label: 'Market events limited to ×0.1–×10',
      ...(events.some((event) => event.secret) && { dmOnly: true }),
    })
  return running
}

const localStanding = { label: 'Local standing' }

export function factionLines(
  lines: PriceFactor[],
  start: RunningAmount,
  factions: readonly FactionPriceEntry[],
  direction: 'buy' | 'sell',
): RunningAmount {
  // A shop that charges more for what it sells pays less for what it buys.
  const moved = (price: Exact, rate: Exact | number) => (direction === 'buy' ? price.times(rate) : price.over(rate))
  let running = start
  for (const faction of factions) {
    if (faction.total !== undefined) continue
    const part = Exact.of(100 + faction.percent).over(100)
    const multiplier = direction === 'buy' ? part.near : 1 / part.near
    const percent = direction === 'buy' ? faction.percent : factorPercent(multiplier)
    running = step(lines, running, moved(running.exact, part), {
      key: `faction-${faction.id}`,
      label: `${faction.name}: ${faction.tier} ${signedPercentText(percent)}${faction.hidden ? ' (hidden: players see Local standing)' : ''}`,
      percent: factorPercent(multiplier),
      ...(faction.hidden && { player: localStanding }),
    })
  }
  if (factions.length === 0) return running
  const rate = factionMultiplier(factions)
  if (factions.some((faction) => faction.total !== undefined))
    return step(lines, running, moved(start.exact, rate), { key: 'faction-local', ...localStanding })
  if (rate !== factionProduct(factions))
    return step(lines, running, moved(start.exact, rate), {
      key: 'faction-limit',
      label: 'Faction standing limited to ×0.1–×10',
      ...(factions.some((faction) => faction.hidden) && { player: localStanding }),
    })
  return running
}
