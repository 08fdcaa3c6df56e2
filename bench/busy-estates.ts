/*
 * Builds a large campaign in which every good lies in the store of some property and building
 * projects use those stores. One index decides where things go: `placeOf` deals goods and projects
 * out to the properties in turn, and the owner follows from the property. Goods, projects and
 * sites therefore agree on their ids without looking each other up. `season` is the stretch of
 * time to let pass over it.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import { holding } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'

/**
 * The recipe below asks for materials 1 to 3, so there have to be at least four kinds.
 */
const [projectCount, materialCount] = [50, 10]
const template: PropertyTemplate = { key: 'mill', name: 'Mill', propertyType: 'workshop', capabilities: ['storage'] }

/** Fifty projects that go on for a whole season, among 5,000 goods in the stores of so many properties. */
export function busyEstates(propertyCount: number): CampaignTable {
  const large = largeCampaign()
  // With 20 properties, good 45 lies in `mill-5` and project 45 is built there too.
  // `propertyCount` has to be at least 1: a remainder by 0 would give the id `mill-NaN`. Beyond 50
  // properties, the later ones have no project.
  const placeOf = (index: number) => index % propertyCount
  const properties = Array.from({ length: propertyCount }, (_, index) =>
    holding({ id: `mill-${index}`, kind: 'property', purseId: `purse-${index % 40}`, locationId: 'port' }),
  )
  // The owner is the property's own, by the same % 40. The material changes only after a full
  // round of the properties: with 20 of them, goods 0 to 19 are `material-0` and 20 to 39
  // `material-1`. Taken from the index directly, each mill would hold a single kind.
  const goods = large.holdings.map((each, index) => ({
    ...each,
    purseId: `purse-${placeOf(index) % 40}`,
    custody: { kind: 'property', propertyId: `mill-${placeOf(index)}` } as const,
    materialKey: `material-${Math.floor(index / propertyCount) % materialCount}`,
    quantity: 5,
  }))
  const materials = [1, 2, 3].map((index) => ({ materialKey: `material-${index}`, quantity: 3 }))
  // 500 days of labour for one paid worker, against the 90 days of `season`.
  const recipe = { key: 'wall', name: 'A wall', laborDays: 500, laborCostCopper: 90_000, materials }
  const jobs = Array.from({ length: projectCount }, (_, index): PropertyJob => ({
    id: `project-${index}`,
    propertyId: `mill-${placeOf(index)}`,
    purseId: `purse-${placeOf(index) % 40}`,
    name: `Wall ${index}`,
    recipeKey: 'wall',
    recipe,
    status: 'active',
    stage: 0,
    progress: 0,
    paidProgress: 0,
    paidCopper: 0,
    assignments: [],
    paidWorkers: 1,
    approvedChecks: false,
    checkNotes: '',
    message: '',
    requestedBy: 'purse-0',
    createdDay: 0,
  }))
  return deepFreeze({
    ...large,
    holdings: [...goods, ...properties],
    journal: {
      ...large.journal,
      market: {
        currentLocationId: 'port',
        locations: [{ id: 'port', kind: 'region', parentId: null, name: 'Port', description: '' }],
      },
      propertyOperations: {
        ...emptyPropertyOperations(),
        templates: [template],
        materials: Array.from({ length: materialCount }, (_, index) => ({
          key: `material-${index}`,
          name: `Material ${index}`,
          unit: 'piece',
        })),
        sites: properties.map(({ id }) => newPropertySite(id, template, [])),
        jobs,
      },
    },
  })
}

export const season = { id: 'season', kind: 'downtime-plan', name: 'A season', days: 90 } as const
