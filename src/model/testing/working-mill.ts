import type { CampaignTable } from '../records/campaign-table.ts'
import type { EstateStaff } from '../records/estates/estate-staff.ts'
import type { PropertyJob } from '../records/estates/property-job.ts'
import type { PropertyOperationsState } from '../records/estates/property-operations.ts'
import type { PropertyRecipe } from '../records/estates/property-recipe.ts'
import { emptyFinance } from '../records/finance/finance-state.ts'
import type { Holding } from '../records/items/holding.ts'
import type { Journal } from '../records/journal/journal.ts'
import { holding, purse, shop, stockLine } from './campaign.ts'
import { barnJob, estate } from './estate.ts'
import { greta } from './staffed-mill.ts'

/** A day's work for 3 gp. */
export function recipe(fields: Partial<PropertyRecipe> = {}): PropertyRecipe {
  return { key: 'barn', name: 'A barn', laborDays: 1, laborCostCopper: 300, materials: [], ...fields }
}

/** A project that goes on, as soon as somebody works on it. */
export function project(fields: Partial<PropertyJob> = {}): PropertyJob {
  return barnJob({ name: 'Barn', recipe: recipe(), status: 'active', message: '', ...fields })
}

/** Greta, when she works for nothing, looks after everything and may spend 10 gp a month. */
export function manager(fields: Partial<EstateStaff> = {}): EstateStaff {
  const duties: EstateStaff['duties'] = ['deliveries', 'projects', 'rent', 'supplies', 'staff', 'reports']
  return { ...greta, wageCopper: 0, duties, budgetCopper: 1000, budgetStartDay: 0, ...fields }
}

interface WorkingMill extends Partial<PropertyOperationsState> {
  goods?: Holding[]
  journal?: Partial<Journal>
  /** What Ana has. */
  copper?: number
  isPartyAway?: boolean
}

/** Ana's own mill in the port, where a shop sells timber. */
export function workingMill(fields: WorkingMill = {}): CampaignTable {
  const { goods = [], journal, copper = 10_000, isPartyAway = false, ...operations } = fields
  return estate({
    purses: estate().purses.map((each) => (each.id === 'ana' ? purse({ copper }) : each)),
    holdings: [holding({ id: 'mill', kind: 'property', name: 'Old mill', locationId: 'port' }), ...goods],
    shops: [shop({ locationId: 'port', merchantPurse: 0 })],
    stock: [stockLine({ id: 'beams', name: 'Beams', copper: 30, baseCopper: 30, quantity: 40 })],
    at: isPartyAway ? 'mill' : 'docks',
    operations,
    journal: { finance: emptyFinance(), ...journal },
  })
}
