/*
 * Works out what the next days of a reviewed journey bring: how far it gets, what that costs and
 * what the DM should be told. The coins of the payer decide the distance first, and the distance
 * then decides the days that are charged. Lines that can be paid come off the balances passed in,
 * so a later quote with the same balances sees only what is left. A line that can't be paid is
 * marked as short and takes nothing; assertJourneyPayable later turns the first of these into a
 * refusal.
 */
import { canonicalHash } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { JourneyCostLine, JourneyQuote } from '../../records/party/journey-quote.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { Balances } from '../finance/balances.ts'
import { journeyFrame, minutesToDays } from '../maps/measure.ts'
import { isFarePaid } from './coach-fare.ts'
import { journeyNotices } from './journey-notices.ts'
import { journeyPosition } from './journey-progress.ts'
import { journeysOf } from './journeys.ts'

export const journeyCostLabels: Readonly<Record<JourneyCostLine['kind'], string>> = {
  fare: 'the coach fare',
  rations: 'trail rations',
  mounts: 'mount upkeep',
}

interface Stretch {
  /** The day it begins on. */
  day: number
  days: number
}

/** What the next days of a journey bring. Each line that its payer can cover comes off the balances. */
export function quoteJourney(
  table: CampaignTable,
  { day, days }: Stretch,
  journeyId: string,
  balances: Balances,
): JourneyQuote {
  const journey = findById(journeysOf(table), journeyId)
  const { frozen, points, mapId } = journey ?? {}
  if (!journey || !frozen || !points || mapId === undefined)
    return refuse('Review the journey again before approving it.')
  must(journey.status === 'planned' || journey.status === 'active', 'This journey is not waiting to travel.')
  // Only a journey that hasn't left must still match its map. One on the road keeps to its frozen
  // route, whatever became of the map.
  if (journey.status === 'planned') {
    const map = findById(table.journal.world?.maps ?? [], mapId)
    must(
      map && canonicalJson(journeyFrame(map)) === frozen.fingerprint,
      "The journey's map or scale changed. Review the journey again.",
    )
  }
  const { durationMinutes } = frozen
  const fromMinutes = journey.elapsedMinutes
  // Never beyond the end of the way: with 4000 minutes in all, 2880 behind and 2 days to go, 5760
  // is cut to 4000.
  const wanted = Math.min(durationMinutes, fromMinutes + days * 1440)
  // Must come before costLines, which takes coins off the same balances; afterwards, the days
  // would be counted from what is left.
  const paidDays = daysPaidFor(table, journey, balances)
  // Infinity leaves the wanted end as it is, and 0 keeps the travellers where they are.
  const toMinutes = Math.min(wanted, fromMinutes + paidDays * 1440)
  const lines = costLines(
    table,
    journey,
    toMinutes > fromMinutes ? minutesToDays(toMinutes - fromMinutes) : 0,
    balances,
  )
  // The held text is there only if missing coins cut the stretch short, not if the journey simply
  // ends.
  return {
    journeyId,
    journeyHash: canonicalHash(journey),
    fromMinutes,
    toMinutes,
    durationMinutes,
    arrived: toMinutes === durationMinutes,
    position: journeyPosition(table, journey, toMinutes),
    lines,
    notices: journeyNotices(table, journey, { day, days, toMinutes }),
    ...(toMinutes < wanted && { held: heldText(table, journey, paidDays) }),
  }
}

/**
 * Whoever is on the road can't choose other costs any more, and the days pass for everybody: so they go as far as the coins
 * last, and wait there.
 */
function daysPaidFor(table: CampaignTable, journey: Journey, balances: Balances): number {
  const { status, costs } = journey
  const costly = eatersOf(table, journey)
  // A planned journey isn't shortened: costs that its payer can't cover show up as short lines
  // instead. Nor is one on which nobody eats.
  if (status !== 'active' || costly.length === 0) return Infinity
  // With 0 days the travellers don't move and costLines asks for no daily costs, so a missing
  // payer holds an active journey instead of refusing the quote.
  if (costs.payerId === null || !balances.has(costs.payerId)) return 0
  const daily = costly.reduce((sum, { count, unitCopper }) => sum + count * unitCopper, 0)
  // Whole days only: 2 travellers at 5 copper and 1 mount at 10 need 20 a day, so 70 copper last 3
  // days. Free upkeep is caught before the division.
  return daily === 0 ? Infinity : Math.floor(balances.of(costs.payerId) / daily)
}

function heldText(table: CampaignTable, journey: Journey, days: number): string {
  const payer = findById(table.purses, journey.costs.payerId ?? '')?.name ?? 'The payer'
  const costs = eatersOf(table, journey).map(({ kind }) => journeyCostLabels[kind])
  const end = days === 0 ? 'stay where they are' : `wait on the road after ${countOf(days, 'day')}`
  return `${payer} can't pay for ${costs.join(' and ')}: the travellers ${end}.`
}

/** Who eats on the way, and what that costs a day. Whoever left the campaign on the road eats no more. */
function eatersOf(table: CampaignTable, { costs, frozen }: Journey) {
  const travellers = frozen?.travellerIds.filter((id) => findById(table.purses, id)) ?? []
  const counts = { rations: travellers.length, mounts: mountCount(table, costs.mountHoldingIds) }
  // The order matters: costLines charges rations first, and mounts from what is left.
  return (['rations', 'mounts'] as const)
    .filter((kind) => costs[kind] && counts[kind] > 0)
    .map((kind) => ({ kind, count: counts[kind], unitCopper: frozen?.unitCopper?.[kind] ?? 0 }))
}

function costLines(table: CampaignTable, journey: Journey, days: number, balances: Balances): JourneyCostLine[] {
  const { fare, payerId } = journey.costs
  const lines: JourneyCostLine[] = []
  // A short line notes the balance it met and leaves it untouched, so a smaller line after it may
  // still be paid.
  const charge = (line: Omit<JourneyCostLine, 'short' | 'balance'>) => {
    const balance = balances.of(line.purseId)
    const short = balance < line.copper
    if (!short) balances.add(line.purseId, -line.copper)
    lines.push({ ...line, short, ...(short && { balance }) })
  }
  // The fare has its own payer and doesn't depend on the days. It is charged before the daily
  // costs, so if one purse pays for both, they get what the fare leaves.
  if (fare && fare.copper > 0 && !isFarePaid(table, journey)) {
    must(balances.has(fare.payerId), "The coach fare's payer no longer exists.")
    charge({ kind: 'fare', purseId: fare.payerId, quantity: 1, unitCopper: fare.copper, copper: fare.copper })
  }
  for (const { kind, count, unitCopper } of days > 0 ? eatersOf(table, journey) : []) {
    const quantity = count * days
    // Asked only once something eats, so a journey without daily costs needs no payer.
    if (payerId === null || !balances.has(payerId)) return refuse("Choose who pays for the journey's costs.")
    must(quantity <= 100_000, 'A journey cost line is limited to 100,000 units.')
    const copper = quantity * unitCopper
    must(copper <= maxCopper, 'Journey costs are too large.')
    charge({ kind, purseId: payerId, quantity, unitCopper, copper })
  }
  return lines
}

/** How many animals these goods are; what was sold meanwhile no longer eats. */
export function mountCount({ holdings }: CampaignTable, holdingIds: readonly string[]): number {
  // A holding that is gone counts as 0, and so does a negative quantity, which would otherwise
  // hide animals of another holding.
  return holdingIds.reduce((sum, id) => sum + Math.max(0, findById(holdings, id)?.quantity ?? 0), 0)
}

/** An amulet is no mule, antitoxin no ox, and a saddle eats nothing. */
const animals =
  /^(?!(riding |pack )?saddle|horseshoe).*(horse|riding|pack animal|\b(pony|ponie|mule|donkey|camel|ox|oxen|mount|steed|mare|stallion)s?\b)/i

export function isMountAnimal({ name, category = '' }: Pick<Holding, 'name' | 'category'>): boolean {
  // Name and category are tested as one text, so either can tell an animal. The exclusion looks
  // only at its start: "Riding saddle" is out although "riding" alone would match, while
  // "Warhorse" is in.
  return animals.test(`${name} ${category}`)
}

/** Refuses what somebody can't pay, before anything is charged. */
export function assertJourneyPayable({ purses }: Pick<CampaignTable, 'purses'>, quote: JourneyQuote | undefined): void {
  // Only the first short line is told, in the order of charging, with the balance that was left
  // when its turn came.
  const line = quote?.lines.find(({ short }) => short)
  if (!line) return
  const payer = findById(purses, line.purseId)?.name ?? 'The payer'
  refuse(
    `${payer} can't pay ${formatCopper(line.copper)} for ${journeyCostLabels[line.kind]} (has ${formatCopper(line.balance ?? 0)} after the other downtime lines). Turn the line off or add coins, then review the journey again. Nothing was charged.`,
  )
}
