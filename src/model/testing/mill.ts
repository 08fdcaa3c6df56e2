import { emptyPropertyOperations, type PropertyOperationsState } from '../records/estates/property-operations.ts'
import { campaign, holding, purse } from './campaign.ts'

const work = { laborDays: 2, laborCostCopper: 0, materials: [{ materialKey: 'wood', quantity: 5 }] }
export const roofRecipe = { key: 'roof', name: 'Roof', ...work, resultTemplateKey: 'roofed' }
const template = { name: 'Mill', propertyType: 'workshop', capabilities: ['storage'] } as const

export const millOperations: PropertyOperationsState = {
  ...emptyPropertyOperations(),
  templates: [
    { ...template, capabilities: ['storage'], key: 'watermill', recipes: [roofRecipe] },
    { ...template, capabilities: [], key: 'roofed' },
  ],
  materials: [{ key: 'wood', name: 'Wood', unit: 'beam' }],
  sites: [
    {
      propertyId: 'mill',
      templateKey: 'watermill',
      enabled: true,
      access: 'selected',
      accessPurseIds: ['ben'],
      capacityWeight: null,
      completedTemplates: [],
      notes: '',
    },
  ],
  jobs: [millJob('roof'), { ...millJob('floor'), status: 'paused' }],
  staff: [
    {
      id: 'mia',
      propertyId: 'mill',
      name: 'Mia',
      role: 'Miller',
      wageCopper: 5,
      periodDays: 7,
      status: 'active',
      manager: true,
      duties: [],
      budgetCopper: 0,
      budgetPeriodDays: 7,
      budgetStartDay: 0,
      budgetSpentCopper: 0,
      notes: '',
    },
  ],
  rentals: [
    {
      propertyId: 'mill',
      tenant: 'Ivo',
      occupied: true,
      active: true,
      incomeCopper: 50,
      upkeepCopper: 0,
      periodDays: 7,
      notes: '',
    },
  ],
  shipments: [
    {
      id: 'cart',
      propertyId: 'mill',
      ownerId: 'ana',
      holdingId: 'boards',
      sentDay: 0,
      dueDay: 3,
      status: 'in-transit',
      message: '',
    },
  ],
  withdrawals: [
    {
      id: 'wish',
      propertyId: 'mill',
      holdingId: 'beams',
      purseId: 'ben',
      requestedBy: 'seat',
      quantity: 1,
      itemBefore: '',
      status: 'pending',
      reason: '',
    },
  ],
}

/** Ana's mill: Ben and a hired hand build a roof, wood lies there, and more is on its way. */
export const workingMill = campaign({
  purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
  holdings: [
    holding({ id: 'mill', name: 'Mill', kind: 'property' }),
    holding({
      id: 'beams',
      materialKey: 'wood',
      reservedFor: 'roof',
      custody: { kind: 'property', propertyId: 'mill' },
    }),
    holding({ id: 'boards', custody: { kind: 'transit', propertyId: 'mill', shipmentId: 'cart' } }),
  ],
  journal: { propertyOperations: millOperations },
})

export function millJob(id: string): PropertyOperationsState['jobs'][number] {
  return {
    id,
    propertyId: 'mill',
    purseId: 'ana',
    name: 'Roof',
    recipeKey: 'roof',
    recipe: roofRecipe,
    status: 'active',
    stage: 0,
    progress: 200,
    paidProgress: 0,
    paidCopper: 0,
    assignments: [{ purseId: 'ben', share: 60 }],
    paidWorkers: 1,
    approvedChecks: true,
    checkNotes: '',
    message: '',
    requestedBy: 'seat',
    createdDay: 0,
  }
}
