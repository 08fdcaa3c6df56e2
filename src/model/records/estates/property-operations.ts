/*
 * Holds the state of all properties as one section, and reads it from what is stored. Each list
 * refuses repeated identities and has a length limit, and each field has a default, so an empty
 * object parses to a complete state. Reading falls back to one shared frozen state, while code
 * that wants to write takes a new one from `emptyPropertyOperations`.
 */
import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { sectionReader } from '../section-reader.ts'
import { uniqueList } from '../unique-list.ts'
import { estateLetterSchema, postalSettingsSchema, propertySupplierSchema, shipmentSchema } from './estate-post.ts'
import { estateStaffSchema } from './estate-staff.ts'
import { standingOrderSchema } from './manager-order.ts'
import { propertyJobSchema } from './property-job.ts'
import { propertyMaterialSchema } from './property-recipe.ts'
import { propertyRentalSchema } from './property-rental.ts'
import { propertySiteSchema, storageWithdrawalSchema } from './property-site.ts'
import { propertyTemplateSchema } from './property-template.ts'

const duplicate = (list: string) => `Duplicate property operation identities in ${list}.`

/** How long the lists of what goes on at properties may get. */
export const mostPropertyRecords = { withdrawals: 2000, jobs: 1000, staff: 1000, letters: 2000, shipments: 2000 }

/**
 * Sites and rentals are unique by `propertyId`, so a property has at most one of each; templates
 * and materials go by `key`, the rest by `id`. A new field needs a default too: without one,
 * parsing `{}` throws, and that already happens while this module loads. The postal default is a
 * function, so that states don't share one `offices` array.
 */
export const propertyOperationsSchema = z.strictObject({
  templates: uniqueList(propertyTemplateSchema, 'key', duplicate('templates')).max(500).default([]),
  materials: uniqueList(propertyMaterialSchema, 'key', duplicate('materials')).max(500).default([]),
  sites: uniqueList(propertySiteSchema, 'propertyId', duplicate('sites')).max(1000).default([]),
  withdrawals: uniqueList(storageWithdrawalSchema, 'id', duplicate('withdrawals'))
    .max(mostPropertyRecords.withdrawals)
    .default([]),
  jobs: uniqueList(propertyJobSchema, 'id', duplicate('jobs')).max(mostPropertyRecords.jobs).default([]),
  staff: uniqueList(estateStaffSchema, 'id', duplicate('staff')).max(mostPropertyRecords.staff).default([]),
  rentals: uniqueList(propertyRentalSchema, 'propertyId', duplicate('rentals')).max(1000).default([]),
  letters: uniqueList(estateLetterSchema, 'id', duplicate('letters')).max(mostPropertyRecords.letters).default([]),
  shipments: uniqueList(shipmentSchema, 'id', duplicate('shipments')).max(mostPropertyRecords.shipments).default([]),
  standingOrders: uniqueList(standingOrderSchema, 'id', duplicate('standingOrders')).max(500).default([]),
  suppliers: uniqueList(propertySupplierSchema, 'id', duplicate('suppliers')).max(1000).default([]),
  postal: postalSettingsSchema.default(() => ({ feeCopper: 0, deliveryDays: 2, offices: [] })),
})

export type PropertyOperationsState = z.infer<typeof propertyOperationsSchema>

const readStoredOperations = sectionReader(propertyOperationsSchema)

/** Property operations to be written to, with no property running yet. */
export function emptyPropertyOperations(): PropertyOperationsState {
  return propertyOperationsSchema.parse({})
}

/**
 * Frozen because each read of an absent section, whether null or undefined, starts from this same
 * object; a write to it would otherwise show up in later reads.
 */
const noOperations = deepFreeze(emptyPropertyOperations())

/** The `propertyOperations` section of the journal; with an absent one nothing runs. */
export const readPropertyOperations: Reader<PropertyOperationsState> = (value) =>
  readStoredOperations(value ?? noOperations)
