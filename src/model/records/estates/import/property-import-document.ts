import { z } from '../../../base/schema.ts'
import { copper, key, name } from '../../fields.ts'
import { marketLocationKinds } from '../../places/market-location.ts'
import { propertyConditions } from '../../property/property-particulars.ts'
import { deliveryDays } from '../estate-fields.ts'
import { propertyMaterialSchema } from '../property-recipe.ts'
import { propertyTemplateSchema } from '../property-template.ts'
import { propertyImportFaults } from './property-import-faults.ts'

const importedPropertySchema = z.strictObject({
  key,
  name,
  recordKind: z.enum(['listing', 'holding']),
  templateKey: key,
  locationKey: key,
  condition: z.enum(propertyConditions),
  notes: z.string().max(4000),
  /** A building on another property's parcel: it becomes part of that one. */
  parentPropertyKey: key.optional(),
  /** Of a listing. */
  priceCopper: copper.optional(),
  status: z.enum(['available', 'reserved', 'withdrawn']).optional(),
  /** Of a holding. */
  ownerKey: key.optional(),
  valueCopper: copper.optional(),
})

/** A DM's file of properties, with the rules by which they are run. */
export const propertyImportDocumentSchema = z
  .strictObject({
    format: z.literal('coinreckon.property-operations'),
    schemaVersion: z.literal(1),
    status: z.literal('draft'),
    currency: z.literal('copper'),
    timeUnit: z.literal('campaign-day'),
    locations: z
      .array(z.strictObject({ key, kind: z.enum(marketLocationKinds), name, parentKey: key.nullable() }))
      .max(500),
    /** Owners by role; the DM says which purses they are. */
    ownerBindings: z.array(z.strictObject({ key, kind: z.enum(['party', 'character']), label: name })).max(500),
    materials: z.array(propertyMaterialSchema).max(500),
    templates: z.array(propertyTemplateSchema).max(500),
    properties: z.array(importedPropertySchema).max(500),
    postalDefaults: z.strictObject({ feeCopper: copper, deliveryDays }).optional(),
  })
  .superRefine((document, context) => {
    for (const message of propertyImportFaults(document)) context.addIssue({ code: 'custom', message })
  })

export type ImportedProperty = z.infer<typeof importedPropertySchema>
export type PropertyImportDocument = z.infer<typeof propertyImportDocumentSchema>
