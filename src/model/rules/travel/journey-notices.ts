/*
 * Collects the notices for one stretch of a journey and changes nothing in the table. At departure
 * it looks at the shops of the place the group leaves, on arrival at those of the destination, and
 * both cases share one shop lookup and one schedule check. The characters who stay behind come
 * last. All notices go through one helper, which limits their text to 300 characters.
 */
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { JourneyNotice } from '../../records/party/journey-quote.ts'
import type { Journey } from '../../records/party/journey.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { characterPlacement } from '../party/character-placement.ts'
import { groupBadge } from '../party/group-badge.ts'
import { groupMarket } from '../party/party-groups.ts'
import { journeyGroupId, journeyPlaceName } from './journeys.ts'
import { charactersStayingBehind, walkingGroupId } from './travellers.ts'

interface Stretch {
  day: number
  days: number
  /**
   * Counted from the start of the whole journey, not of this stretch: the minutes travelled in the
   * stretch are this less the journey's elapsedMinutes.
   */
  toMinutes: number
}

/** What the DM should know before a stretch of a journey: whom and what the travellers leave, and what is closed. */
export function journeyNotices(table: CampaignTable, journey: Journey, stretch: Stretch): JourneyNotice[] {
  const { elapsedMinutes, frozen, destinationLocationId } = journey
  const { day, days, toMinutes } = stretch
  const groupId = journeyGroupId(journey)
  const departs = elapsedMinutes === 0
  const notices: JourneyNotice[] = []
  const tell = (notice: JourneyNotice) => notices.push({ ...notice, text: cutText(notice.text, 300) })

  const origin = departs ? groupMarket(table, groupId).currentLocationId : null
  for (const shop of shopsAt(table, origin)) {
    tell({ kind: 'left-behind', shopId: shop.id, text: `${shop.name} (${journeyPlaceName(table, shop.locationId)})` })
    // The days away begin after the current one: leaving on day 5 for 3 days checks days 6 to 8.
    const closed = firstClosedDay(shop, day + 1, day + days)
    if (closed !== undefined)
      tell({
        kind: 'schedule',
        shopId: shop.id,
        day: closed,
        text: `${shop.name} closes on day ${closed} by its schedule.`,
      })
  }
  // Without a frozen part the right side is undefined, which no number equals, so such a journey
  // doesn't count as arriving.
  const arrives = toMinutes === frozen?.durationMinutes
  const { minuteOfDay = 0 } = parseFinance(table.journal.finance)
  // The clock of the current day runs on: leaving at minute 1200 and travelling 600 minutes gives
  // 1800, one whole day and a bit, so they arrive on day + 1.
  const arrivalDay = day + Math.floor((minuteOfDay + toMinutes - elapsedMinutes) / 1440)
  for (const shop of arrives ? shopsAt(table, destinationLocationId) : []) {
    if (firstClosedDay(shop, arrivalDay, arrivalDay) === undefined) continue
    const text = `${shop.name} is closed on day ${arrivalDay} (arrival) by its schedule.`
    tell({ kind: 'schedule', shopId: shop.id, day: arrivalDay, text })
  }
  for (const purse of departs ? charactersStayingBehind(table, groupId) : [])
    tell({ kind: 'stays-behind', purseId: purse.id, text: stayingText(table, purse) })
  return notices
}

/** The shops at a place, and at those around it. */
function shopsAt({ shops, journal }: CampaignTable, locationId: string | null | undefined): readonly Shop[] {
  const around = new Set(locationChain(readMarket(journal.market), locationId).map(({ id }) => id))
  return around.size === 0 ? [] : shops.filter((shop) => shop.locationId && around.has(shop.locationId))
}

function firstClosedDay({ schedule }: Shop, from: number, to: number): number | undefined {
  if (!schedule) return undefined
  const { cycleDays, openDays } = schedule
  // The schedule repeats after cycleDays, so one cycle tells everything: from day 6 to day 40 with
  // a cycle of 7, days 6 to 12 are enough.
  const last = Math.min(to, from + cycleDays - 1)
  // Open days are compared as remainders: with a cycle of 7, day 14 is open if openDays has 0.
  for (let day = from; day <= last; day += 1) if (!openDays.includes(day % cycleDays)) return day
  return undefined
}

function stayingText(table: CampaignTable, purse: Purse): string {
  const groupId = walkingGroupId(table, purse)
  // Somebody aboard a ship has no walking group, so the ship is asked about only after this. Those
  // who are away or busy end up with their own position.
  if (groupId !== undefined) return `${purse.name} is with ${groupBadge(table, groupId).name} and stays there.`
  const isAboard = characterPlacement(table, purse).shipId !== undefined
  return `${purse.name} ${isAboard ? 'is aboard a ship' : 'has their own position'} and stays there.`
}
