import type { EstateStaff } from '../records/estates/estate-staff.ts'
import { emptyFinance } from '../records/finance/finance-state.ts'
import { holding, shop, stockLine } from './campaign.ts'
import { estate, millTemplate } from './estate.ts'

/** Greta runs Ana's mill for 10 cp a week, and may spend a gold piece a month. */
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

type Fields = NonNullable<Parameters<typeof estate>[0]>

/** Day 5: Ana's own mill stands at the docks, for others to rent. The port's yard sells timber and takes letters. */
export function staffedMill({ operations, journal, ...fields }: Fields = {}) {
  return estate({
    holdings: [holding({ id: 'mill', name: 'Old mill', kind: 'property', locationId: 'docks' })],
    shops: [shop({ id: 'yard', name: 'Timber yard', locationId: 'port', merchantPurse: 50 })],
    stock: [stockLine({ id: 'timber', shopId: 'yard', name: 'Timber', copper: 30, quantity: 6 })],
    site: { access: 'owner' },
    operations: {
      templates: [{ ...millTemplate, recipes: [] }],
      staff: [greta],
      postal: { feeCopper: 4, deliveryDays: 2, offices: [{ shopId: 'yard', allowTown: false }] },
      ...operations,
    },
    journal: { finance: { ...emptyFinance(), day: 5 }, ...journal },
    ...fields,
  })
}
