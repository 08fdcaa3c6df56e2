/*
 * Builds a harbour full of ships, each with its vessel, captain, property and perhaps a voyage.
 * These are made together from one index and then sorted into the lists where the campaign keeps
 * them. The property id joins them: ship-3 is the holding, the vessel, the site and the place of
 * work of captain-3. The result is frozen, so whoever wants to change it has to copy.
 */
import { deepFreeze } from '../../base/frozen.ts'
import { copperToCoins } from '../../base/money/coins.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { holding } from '../campaign.ts'
import { gull, harbour, voyage, yard } from '../ship.ts'
import { pier } from '../ship-at-sea.ts'
import { manager } from '../working-mill.ts'
import type { Chance } from './chance.ts'

/** Ships in every berth and on every kind of voyage, under captains of their own; most of their payers run short. */
export function randomFleet(chance: Chance, shipCount = 8): CampaignTable {
  const { purses, journal, ...stores } = harbour()
  const payers = ['ana', 'ben', 'cleo', 'fund']
  // A second yard, which belongs to the house added below; without that holding its propertyId
  // would lead nowhere.
  const quay = { ...yard, id: 'quay', propertyId: 'quay-house', slots: 20 }
  const ships = Array.from({ length: shipCount }, (_, index) => {
    const propertyId = `ship-${index}`
    const isAtSea = chance.below(2) === 0
    const mode = isAtSea ? 'sailing' : (chance.pick(['docked', 'dry-storage', 'shipyard'] as const) ?? 'docked')
    const berth = chance.pick(['yard', 'quay']) ?? 'yard'
    // A ship at sea has no berth, and one docked ship in three lies outside any facility. In dry
    // storage or a shipyard it always has one, since it can't be there without.
    const vessel: Vessel = {
      ...gull,
      propertyId,
      mode,
      facilityId: isAtSea || (mode === 'docked' && chance.below(3) === 0) ? null : berth,
      sailingCopper: chance.below(60),
      dockedCopper: chance.below(30),
      storedCopper: chance.below(9),
      expenseRemainder: chance.below(1440),
    }
    // Made for each ship but kept only for those at sea. The payer is drawn apart from the owner,
    // so one purse may pay for another's ship.
    const crossing: Voyage = {
      ...voyage,
      id: `voyage-${index}`,
      propertyId,
      status: 'active',
      durationMinutes: 1 + chance.below(9000),
      destinationFacilityId: chance.pick([null, 'pier']) ?? null,
      budgetCopper: chance.below(400),
      payerId: chance.pick(payers) ?? 'fund',
      crewPurseIds: [],
      captainId: `captain-${index}`,
    }
    const captain = manager({
      id: `captain-${index}`,
      propertyId,
      role: 'Captain',
      budgetCopper: chance.below(200),
      budgetPeriodDays: 1 + chance.below(9),
    })
    // Only a ship in harbour has a location.
    const property = holding({
      id: propertyId,
      purseId: chance.pick(payers) ?? 'fund',
      kind: 'property',
      name: `Ship ${index}`,
      ...(!isAtSea && { locationId: 'docks' }),
    })
    return { vessel, crossings: isAtSea ? [crossing] : [], captain, property }
  })
  const house = holding({ id: 'quay-house', purseId: 'fund', kind: 'property', name: 'Quay', locationId: 'docks' })
  const { propertyOperations } = journal
  // The harbour's first site is the pattern for all ships. If there is none, its property
  // operations stay as they are, without these captains.
  const [site] = propertyOperations?.sites ?? []
  // Purses hold at most 899 cp, and several ships may draw on the same one. Yard and quay have
  // room for all of the usual eight ships, but the pier takes only two, so arrivals can find it
  // full.
  return deepFreeze({
    ...stores,
    purses: purses.map((each) => ({ ...each, coins: copperToCoins(chance.below(900)) })),
    holdings: [house, ...ships.map(({ property }) => property)],
    journal: {
      ...journal,
      finance: emptyFinance(),
      fleet: {
        ...emptyFleet(),
        vessels: ships.map(({ vessel }) => vessel),
        facilities: [{ ...yard, slots: 20 }, { ...pier, slots: 2 }, quay],
        voyages: ships.flatMap(({ crossings }) => crossings),
      },
      ...(propertyOperations &&
        site && {
          propertyOperations: {
            ...propertyOperations,
            sites: ships.map(({ property }) => ({ ...site, propertyId: property.id })),
            staff: ships.map(({ captain }) => captain),
          },
        }),
    },
  })
}
