import type { CampaignTable } from '../records/campaign-table.ts'
import type { EstateStaff } from '../records/estates/estate-staff.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../records/estates/property-operations.ts'
import type { PropertyTemplate } from '../records/estates/property-template.ts'
import { emptyFinance } from '../records/finance/finance-state.ts'
import type { Journal } from '../records/journal/journal.ts'
import { newPropertySite } from '../rules/estates/setup-purchased-property.ts'
import { holding, purse, shop, stockLine } from './campaign.ts'
import { fair } from './fair.ts'

const template: PropertyTemplate = {
  key: 'mill',
  name: 'Mill',
  propertyType: 'workshop',
  capabilities: ['storage', 'rental'],
}

/** Greta runs Ana's mill for 10 cp a week, and may spend a gold piece of it a month. */
export const greta: EstateStaff = {
  id: 'greta',
  propertyId: 'mill',
  name: 'Greta',
  role: 'Manager',
  wageCopper: 10,
  periodDays: 7,
  status: 'active',
  manager: true,
  duties: ['supplies'],
  budgetCopper: 100,
  budgetPeriodDays: 30,
  budgetStartDay: 5,
  budgetSpentCopper: 0,
  notes: '',
}

/** Day 5: Ana has a mill at the docks of a port, where a yard sells timber and takes letters. Ben is another's character. */
export function mill({
  operations,
  journal,
  ...stores
}: Partial<Omit<CampaignTable, 'journal'>> & {
  operations?: Partial<PropertyOperationsState>
  journal?: Partial<Journal>
} = {}): CampaignTable {
  return fair({
    purses: [
      purse({ copper: 1000 }),
      purse({ id: 'ben', name: 'Ben', copper: 1000 }),
      purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 500 }),
      purse({ id: 'chest', name: 'Corn chest', control: 'npc', nonParty: true, copper: 100 }),
    ],
    holdings: [holding({ id: 'mill', name: 'Old mill', kind: 'property', locationId: 'docks' })],
    shops: [shop({ id: 'yard', name: 'Timber yard', locationId: 'port', merchantPurse: 50 })],
    stock: [stockLine({ id: 'timber', shopId: 'yard', name: 'Timber', copper: 30, quantity: 6 })],
    ...stores,
    journal: {
      finance: { ...emptyFinance(), day: 5 },
      propertyOperations: {
        ...emptyPropertyOperations(),
        templates: [template],
        materials: [{ key: 'wood', name: 'Wood', unit: 'beam' }],
        sites: [newPropertySite('mill', template, [])],
        staff: [greta],
        postal: { feeCopper: 4, deliveryDays: 2, offices: [{ shopId: 'yard', allowTown: false }] },
        ...operations,
      },
      ...journal,
    },
  })
}
