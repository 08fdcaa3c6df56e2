import { canonicalHash } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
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
  if (journey.status === 'planned') {
    const map = findById(table.journal.world?.maps ?? [], mapId)
    must(
      map && canonicalJson(journeyFrame(map)) === frozen.fingerprint,
      "The journey's map or scale changed. Review the journey again.",
    )
  }
  const { durationMinutes } = frozen
  const fromMinutes = journey.elapsedMinutes
  const toMinutes = Math.min(durationMinutes, fromMinutes + days * 1440)
  const lines = costLines(table, journey, minutesToDays(toMinutes - fromMinutes), balances)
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
  }
}

function costLines(table: CampaignTable, journey: Journey, days: number, balances: Balances): JourneyCostLine[] {
  const { costs, frozen } = journey
  const { fare, payerId } = costs
  const lines: JourneyCostLine[] = []
  const charge = (line: Omit<JourneyCostLine, 'short' | 'balance'>) => {
    const balance = balances.of(line.purseId)
    const short = balance < line.copper
    if (!short) balances.add(line.purseId, -line.copper)
    lines.push({ ...line, short, ...(short && { balance }) })
  }
  if (fare && fare.copper > 0 && !isFarePaid(table, journey)) {
    must(balances.has(fare.payerId), "The coach fare's payer no longer exists.")
    charge({ kind: 'fare', purseId: fare.payerId, quantity: 1, unitCopper: fare.copper, copper: fare.copper })
  }
  const eaters = { rations: frozen?.travellerIds.length ?? 0, mounts: mountCount(table, costs.mountHoldingIds) }
  for (const kind of ['rations', 'mounts'] as const) {
    const quantity = eaters[kind] * days
    if (!costs[kind] || quantity === 0) continue
    if (payerId === null || !balances.has(payerId)) return refuse("Choose who pays for the journey's costs.")
    must(quantity <= 100_000, 'A journey cost line is limited to 100,000 units.')
    const unitCopper = frozen?.unitCopper?.[kind] ?? 0
    const copper = quantity * unitCopper
    must(copper <= maxCopper, 'Journey costs are too large.')
    charge({ kind, purseId: payerId, quantity, unitCopper, copper })
  }
  return lines
}

/** How many animals these goods are; what was sold meanwhile no longer eats. */
export function mountCount({ holdings }: CampaignTable, holdingIds: readonly string[]): number {
  return holdingIds.reduce((sum, id) => sum + Math.max(0, findById(holdings, id)?.quantity ?? 0), 0)
}

const animals = /horse|pony|mule|donkey|camel|ox|mount|steed|mare|stallion|riding|pack animal/i

export function isMountAnimal({ name, category = '' }: Pick<Holding, 'name' | 'category'>): boolean {
  return animals.test(`${name} ${category}`)
}

/** Refuses what somebody can't pay, before anything is charged. */
export function assertJourneyPayable({ purses }: Pick<CampaignTable, 'purses'>, quote: JourneyQuote | undefined): void {
  const line = quote?.lines.find(({ short }) => short)
  if (!line) return
  const payer = findById(purses, line.purseId)?.name ?? 'The payer'
  refuse(
    `${payer} can't pay ${formatCopper(line.copper)} for ${journeyCostLabels[line.kind]} (has ${formatCopper(line.balance ?? 0)} after the other downtime lines). Turn the line off or add coins, then review the journey again. Nothing was charged.`,
  )
}
