/*
 * Adds ships to a large campaign, with all that a voyage under way refers to: a vessel, a captain
 * on the staff, a site with cargo space and two places to sail between. Everything is derived from
 * the one list `ships`, and the property id of a ship ties its records together. The goods and
 * purses of the large campaign stay as they are.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { emptyFleet } from '#model/records/fleet/fleet-state.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import { holding } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { gull, voyage } from '#model/testing/ship.ts'
import { manager } from '#model/testing/working-mill.ts'

/**
 * Listed among the templates and used for each site, so both have to stay the same one.
 */
const template: PropertyTemplate = { key: 'ship', name: 'Ship', propertyType: 'other', capabilities: ['storage'] }

/** Ships of a large campaign, each on a voyage of some weeks, and all but every fourth of them at sea all season. */
export function busyFleet(shipCount: number): CampaignTable {
  const large = largeCampaign()
  // Every fourth ship has a shorter voyage, and each of these a different one, so that they don't
  // arrive on the same day: ships 0, 4 and 8 take 20, 24 and 28 days. The others take 500.
  const ships = Array.from({ length: shipCount }, (_, index) => ({
    ship: holding({ id: `ship-${index}`, kind: 'property', purseId: `purse-${index % 40}`, name: `Ship ${index}` }),
    days: index % 4 === 0 ? 20 + index : 500,
  }))
  // The voyage names its captain by this id and the staff list holds the captain under it: for
  // `ship-4` that is `captain-ship-4`. Were the two written apart, a voyage could name somebody
  // who isn't employed.
  const captainOf = (propertyId: string) => `captain-${propertyId}`
  // The seven minutes on top keep an arrival off the full day: 24 days become 24 * 1440 + 7 =
  // 34,567 minutes. The payer of a voyage is the purse that owns the ship.
  return deepFreeze({
    ...large,
    holdings: [...large.holdings, ...ships.map(({ ship }) => ship)],
    journal: {
      ...large.journal,
      market: {
        currentLocationId: 'port',
        locations: ['port', 'isle'].map((id) => ({
          id,
          kind: 'region' as const,
          parentId: null,
          name: id,
          description: '',
        })),
      },
      fleet: {
        ...emptyFleet(),
        vessels: ships.map(({ ship }) => ({ ...gull, propertyId: ship.id, mode: 'sailing', sailingCopper: 35 })),
        voyages: ships.map(({ ship, days }) => ({
          ...voyage,
          id: `voyage-${ship.id}`,
          propertyId: ship.id,
          originId: 'port',
          destinationId: 'isle',
          status: 'active',
          durationMinutes: days * 1440 + 7,
          budgetCopper: 1_000_000,
          payerId: ship.purseId,
          crewPurseIds: [],
          captainId: captainOf(ship.id),
        })),
      },
      propertyOperations: {
        ...emptyPropertyOperations(),
        templates: [template],
        sites: ships.map(({ ship }) => ({
          ...newPropertySite(ship.id, template, []),
          capacityWeight: gull.stats.cargoWeight,
        })),
        staff: ships.map(({ ship }) =>
          manager({ id: captainOf(ship.id), propertyId: ship.id, role: 'Captain', budgetCopper: 1_000_000 }),
        ),
      },
    },
  })
}
