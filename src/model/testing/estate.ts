import type { CampaignTable } from '../records/campaign-table.ts'
import type { EstateStaff } from '../records/estates/estate-staff.ts'
import type { PropertyJob } from '../records/estates/property-job.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../records/estates/property-operations.ts'
import type { PropertyRecipe } from '../records/estates/property-recipe.ts'
import type { PropertyTemplate } from '../records/estates/property-template.ts'
import { emptyFinance } from '../records/finance/finance-state.ts'
import type { Holding } from '../records/items/holding.ts'
import type { Journal } from '../records/journal/journal.ts'
import { newPropertySite } from '../rules/estates/setup-purchased-property.ts'
import { campaign, holding, purse, shop, stockLine } from './campaign.ts'
import { fair } from './fair.ts'

/** Small valid records of a property that runs: Ana's mill in the port of the fair. */

export const mill = holding({ id: 'mill', kind: 'property', name: 'The Mill', locationId: 'port' })
export const inMill = { kind: 'property', propertyId: 'mill' } as const

export function recipe(fields: Partial<PropertyRecipe> = {}): PropertyRecipe {
  return { key: 'barn', name: 'A barn', laborDays: 1, laborCostCopper: 300, materials: [], ...fields }
}

export function project(fields: Partial<PropertyJob> = {}): PropertyJob {
  return {
    id: 'barn',
    propertyId: 'mill',
    purseId: 'ana',
    name: 'Barn',
    recipeKey: 'barn',
    recipe: recipe(),
    status: 'active',
    stage: 0,
    progress: 0,
    paidProgress: 0,
    paidCopper: 0,
    assignments: [],
    paidWorkers: 0,
    approvedChecks: false,
    checkNotes: '',
    message: '',
    requestedBy: 'ana',
    createdDay: 0,
    ...fields,
  }
}

/** Oda looks after everything, and may spend 10 gp a month. */
export function manager(fields: Partial<EstateStaff> = {}): EstateStaff {
  return {
    id: 'oda',
    propertyId: 'mill',
    name: 'Oda',
    role: 'Steward',
    wageCopper: 0,
    periodDays: 7,
    status: 'active',
    manager: true,
    duties: ['deliveries', 'projects', 'rent', 'supplies', 'staff', 'reports'],
    budgetCopper: 1000,
    budgetPeriodDays: 30,
    budgetStartDay: 0,
    budgetSpentCopper: 0,
    notes: '',
    ...fields,
  }
}

interface Estate extends Partial<Omit<PropertyOperationsState, 'templates'>> {
  template?: Partial<PropertyTemplate>
  goods?: Holding[]
  journal?: Partial<Journal>
  /** What Ana has. */
  copper?: number
  /** The party is at another mill. */
  isPartyAway?: boolean
}

export function estate(fields: Estate = {}): CampaignTable {
  const { template, goods = [], journal, copper = 10_000, isPartyAway = false, ...operations } = fields
  const millTemplate: PropertyTemplate = {
    key: 'mill',
    name: 'Mill',
    propertyType: 'workshop',
    capabilities: ['storage', 'rental', 'crafting'],
    ...template,
  }
  const { purses, journal: town } = fair()
  return campaign({
    purses: purses.map((each) => (each.id === 'ana' ? purse({ copper }) : each)),
    holdings: [mill, ...goods],
    shops: [shop({ locationId: 'port', merchantPurse: 0 })],
    stock: [stockLine({ id: 'planks', name: 'Planks', copper: 30, baseCopper: 30, quantity: 40 })],
    journal: {
      ...town,
      market: { locations: [], ...town.market, currentLocationId: isPartyAway ? 'mill' : 'docks' },
      finance: emptyFinance(),
      ...journal,
      propertyOperations: {
        ...emptyPropertyOperations(),
        sites: [newPropertySite('mill', millTemplate, [])],
        materials: [{ key: 'wood', name: 'Timber', unit: 'beam' }],
        ...operations,
        templates: [millTemplate],
      },
    },
  })
}
