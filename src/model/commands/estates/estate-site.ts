/*
 * Saves the settings record of one property, replacing the record it had or adding its first. A
 * storage limit is checked against what lies there before anything is written.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { propertySiteSchema } from '../../records/estates/property-site.ts'
import { storageLoad } from '../../rules/estates/property-storage.ts'
import { defineEstateCommand, existingProperty } from './define-estate-command.ts'

export const settingsChanged = "This property's settings changed. Reload your draft."

/** The DM says how a property is run, and who may use its storage. */
export const estateSite = defineEstateCommand({
  kind: 'estate-site',
  schema: z.object({ before: propertySiteSchema.nullable(), site: propertySiteSchema }),
  propertyOf: ({ site }) => site.propertyId,
  describe: () => 'Change the settings of a property',
  terms: settingsChanged,
  saves: 'site',
  run(work, { site }) {
    existingProperty(work, site.propertyId)
    const { table, stored, operations } = work
    const place = stored.sites.findIndex(({ propertyId }) => propertyId === site.propertyId)
    // A limit of null skips this check. With 120 stored, a limit of 120 passes and 119 is refused,
    // as is any limit while a weight is unknown.
    if (site.capacityWeight !== null) {
      const { weight, unknown } = storageLoad(table, site.propertyId)
      must(
        !unknown && weight <= site.capacityWeight,
        'Review unknown weights or remove excess goods before limiting storage.',
      )
    }
    // The index comes from stored.sites, so operations.sites must still have the same order here.
    if (place >= 0) operations.sites[place] = site
    else operations.sites.push(site)
    return stored.sites[place]
  },
})
