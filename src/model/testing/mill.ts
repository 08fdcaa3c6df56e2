/*
 * Sets up one campaign whose mill has work open in several registers at once: jobs, staff, a
 * rental, a shipment and a request for goods. `millOperations` holds these records and goes into
 * the journal of `workingMill`, whose purses and holdings they point at by id. Nothing here checks
 * that the ids meet, so a renamed one has to be changed on both sides.
 */
import type { PropertyJob } from '../records/estates/property-job.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../records/estates/property-operations.ts'
import { newPropertySite } from '../rules/estates/setup-purchased-property.ts'
import { campaign, holding, purse } from './campaign.ts'
import { barnJob, barnTemplate, inMill, millTemplate } from './estate.ts'
import { greta } from './staffed-mill.ts'

/**
 * Shipment `cart` and the holding `boards` name each other, `wish` asks for one of the `beams`,
 * and those are reserved for the job `barn`. `millJob` can be called above its declaration because
 * function declarations are hoisted; a `const` arrow would throw here on loading.
 */
export const millOperations: PropertyOperationsState = {
  ...emptyPropertyOperations(),
  templates: [millTemplate, barnTemplate],
  materials: [{ key: 'timber', name: 'Timber', unit: 'bundle' }],
  sites: [{ ...newPropertySite('mill', millTemplate, []), access: 'selected', accessPurseIds: ['ben'] }],
  jobs: [millJob('barn'), { ...millJob('shed'), status: 'paused' }],
  staff: [greta],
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
      requestedBy: 'bens-seat',
      quantity: 1,
      itemBefore: '',
      status: 'pending',
      reason: '',
    },
  ],
}

/** Ana's mill, where everything goes on at once: Ben builds a barn out of what lies there, and more is on its way. */
export const workingMill = campaign({
  purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
  holdings: [
    holding({ id: 'mill', name: 'Mill', kind: 'property' }),
    holding({ id: 'beams', materialKey: 'timber', reservedFor: 'barn', custody: inMill }),
    holding({ id: 'boards', custody: { kind: 'transit', propertyId: 'mill', shipmentId: 'cart' } }),
  ],
  journal: { propertyOperations: millOperations },
})

/** A barn whose walls stand; Ben gives it more than half of his days. */
export function millJob(id: string): PropertyJob {
  // Both jobs take 60 from Ben, 120 together, but the shed is paused and just the barn is active.
  return barnJob({ id, status: 'active', progress: 800, assignments: [{ purseId: 'ben', share: 60 }] })
}
