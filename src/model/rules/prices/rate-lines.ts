import { maxCopper } from '../../base/money/coins.ts'
import type { PriceFactor } from './price-breakdown.ts'
import { factorPercent, signedPercentText } from './price-breakdown.ts'
import {
  eventProduct,
  factionMultiplier,
  type FactionPriceEntry,
  factionProduct,
  factionSellMultiplier,
  marketEventMultiplier,
  type PriceEvent,
} from './price-rates.ts'

/** A price on its way through the rules: as it is, and as the lines so far have shown it in whole copper. */
interface RunningAmount {
  exact: number
  shown: number
}

/** No price gets that far. What hundreds of events make of one before the limits would no longer add up exactly. */
const mostShown = 10 * maxCopper

/** Adds a line for a rule that brings the running amount to `exact`; the line shows the whole copper it moved. */
function step(lines: PriceFactor[], running: RunningAmount, exact: number, line: Omit<PriceFactor, 'copper'>) {
  const shown = Math.min(Math.round(exact), mostShown)
  lines.push({ ...line, copper: shown - running.shown })
  return { exact, shown }
}

export function marketEventLines(
  lines: PriceFactor[],
  baseCopper: number,
  events: readonly PriceEvent[],
): RunningAmount {
  let running = { exact: baseCopper, shown: baseCopper }
  for (const event of events) {
    if (event.total !== undefined) continue
    running = step(lines, running, (running.exact * event.permille) / 1000, {
      key: `event-${event.id}`,
      label: `Market event: ${event.name}${event.secret ? ' (secret: players see Other adjustments)' : ''}`,
      percent: factorPercent(event.permille / 1000),
      ...(event.secret && { dmOnly: true }),
    })
  }
  const rate = marketEventMultiplier(events)
  if (events.some((event) => event.total !== undefined))
    return step(lines, running, baseCopper * rate, { key: 'event-other', label: 'Other adjustments', dmOnly: true })
  if (events.length > 0 && rate !== eventProduct(events))
    return step(lines, running, baseCopper * rate, {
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
  let running = start
  for (const faction of factions) {
    if (faction.total !== undefined) continue
    const multiplier = direction === 'buy' ? (100 + faction.percent) / 100 : 100 / (100 + faction.percent)
    const percent = direction === 'buy' ? faction.percent : factorPercent(multiplier)
    running = step(lines, running, running.exact * multiplier, {
      key: `faction-${faction.id}`,
      label: `${faction.name}: ${faction.tier} ${signedPercentText(percent)}${faction.hidden ? ' (hidden: players see Local standing)' : ''}`,
      percent: factorPercent(multiplier),
      ...(faction.hidden && { player: localStanding }),
    })
  }
  if (factions.length === 0) return running
  const rate = direction === 'buy' ? factionMultiplier(factions) : factionSellMultiplier(factions)
  if (factions.some((faction) => faction.total !== undefined))
    return step(lines, running, start.exact * rate, { key: 'faction-local', ...localStanding })
  if (factionMultiplier(factions) !== factionProduct(factions))
    return step(lines, running, start.exact * rate, {
      key: 'faction-limit',
      label: 'Faction standing limited to ×0.1–×10',
      ...(factions.some((faction) => faction.hidden) && { player: localStanding }),
    })
  return running
}
