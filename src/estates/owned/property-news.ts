/*
 * Boils a property down to its place and one short text for a register. The checks run from urgent
 * to idle, and the first that applies returns: setup, debts, blocked work, missing rent, then what
 * is under way, and last how it lies idle. Reordering them changes what a viewer sees wherever two
 * apply. The journal is read afresh on each call and nothing is kept between calls.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { isOpenVoyage } from '#model/records/fleet/voyage.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { setupAwaitedBy } from '#model/rules/estates/properties-awaiting-setup.ts'
import { isSeatAtProperty } from '#model/rules/estates/property-storage.ts'
import { unpaidRent } from '#model/rules/review/held-up.ts'
import type { Seat } from '#storage/device/seat.ts'
import { voyageDay } from '../ships/voyages/voyage-days.ts'

interface PropertyNews {
  place: string
  /** One thing: what needs somebody, or else what goes on. */
  text: string
  tone?: 'lead' | 'loss'
}

/** What a register tells of a property beside its name. */
export function propertyNews(
  table: CampaignTable,
  holding: Holding,
  seat: Pick<Seat, 'role' | 'purseIds'>,
): PropertyNews {
  const { journal } = table
  const isHere = ({ propertyId }: { propertyId: string }) => propertyId === holding.id
  const fleet = readFleet(journal.fleet)
  const vessel = fleet.vessels.find(isHere)
  const market = readMarket(journal.market)
  const place = vessel?.mode === 'sailing' ? 'At sea' : locationLabel(market, holding.locationId)
  if (seat.role === 'dm' && setupAwaitedBy(table, holding)) return { place, text: 'set up operations', tone: 'lead' }

  const rules = parseFinance(journal.finance).rules.filter(({ holdingId }) => holdingId === holding.id)
  // A ship's own arrears are the starting sum, and paused rules count too, as their debt is still
  // owed. Rules owing 45 with no ship give “owes 4 sp, 5 cp”.
  const owed = rules.reduce((sum, { arrears }) => sum + arrears, vessel?.arrearsCopper ?? 0)
  if (owed > 0) return { place, text: `owes ${formatCopper(owed)}`, tone: 'loss' }

  const { jobs, letters, shipments, rentals, sites } = readPropertyOperations(journal.propertyOperations)
  const voyage = fleet.voyages.find((one) => isHere(one) && isOpenVoyage(one))
  // Gives one phrase for each kind of record here with that status, and none for a count of zero.
  // Two shipments in transit give “2 deliveries”, one job gives “1 work”; without `many` an s is
  // added.
  const going = (status: string) =>
    [
      { list: jobs, one: 'work' },
      { list: shipments, one: 'delivery', many: 'deliveries' },
      { list: letters, one: 'letter' },
      { list: voyage ? [voyage] : [], one: 'voyage' },
    ].flatMap(({ list, one, many = `${one}s` }) => {
      const count = list.filter((record) => isHere(record) && record.status === status).length
      return count > 0 ? `${count} ${count === 1 ? one : many}` : []
    })
  const blocked = going('blocked')
  if (blocked.length > 0) return { place, text: `${blocked.join(', ')} blocked`, tone: 'loss' }
  const rental = rentals.find((one) => isHere(one) && one.occupied && one.incomeCopper > 0)
  // The answer is the reason as text and becomes part of the line; an empty answer lets the checks
  // go on.
  const pause = rental && unpaidRent(table, rental)
  if (pause) return { place, text: `no rent: ${pause}`, tone: 'loss' }

  // Has to come before the counts, or a ship under way could read “1 voyage” instead of its
  // destination and day.
  if (vessel?.mode === 'sailing' && voyage)
    return { place, text: `to ${locationLabel(market, voyage.destinationId)}, ${voyageDay(voyage)}` }
  const busy = [...going('active'), ...going('in-transit')]
  if (busy.length > 0) return { place, text: busy.join(', ') }
  if (rental) return { place, text: `let, ${formatCopper(rental.incomeCopper)} every ${periodText(rental.periodDays)}` }
  if (isSeatAtProperty(table, holding, seat)) return { place, text: 'party is here' }
  if (vessel) return { place, text: vessel.mode === 'docked' ? 'in port' : 'laid up' }
  // Needs both: a site without rules, or rules without a site, goes on to the last line.
  if (seat.role === 'dm' && !sites.some(isHere) && rules.length === 0) return { place, text: 'unmanaged' }
  // Players aren't told what others pay.
  const isTold = seat.role === 'dm' || seat.purseIds.includes(holding.purseId)
  // Blank for an active schedule as well as for a player of another purse. For those who are told,
  // rules that are all paused still give “no revenue and no upkeep”.
  return { place, text: !isTold || rules.some(({ active }) => active) ? '' : 'no revenue and no upkeep' }
}
