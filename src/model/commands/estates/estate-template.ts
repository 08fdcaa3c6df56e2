/*
 * Saves one property template together with the materials it brings along. The template replaces
 * the one with the same key, while materials can only be added or repeated unchanged. One
 * differing material refuses the command.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { propertyMaterialSchema } from '../../records/estates/property-recipe.ts'
import { propertyTemplateSchema } from '../../records/estates/property-template.ts'
import { defineEstateCommand } from './define-estate-command.ts'

/** The DM says what a kind of property can do, and what is built and made there, out of what. */
export const estateTemplate = defineEstateCommand({
  kind: 'estate-template',
  schema: z.object({
    before: propertyTemplateSchema.nullable(),
    template: propertyTemplateSchema,
    materials: z.array(propertyMaterialSchema).max(500),
  }),
  describe: () => 'Change the templates of properties',
  terms: 'This template changed. Reload your draft.',
  saves: 'template',
  run(work, { template, materials }) {
    const { stored, operations } = work
    const place = stored.templates.findIndex(({ key }) => key === template.key)
    // An edited template moves to the end: changing A in A, B, C gives B, C, A. The index
    // therefore fits only stored.templates afterwards.
    if (place >= 0) operations.templates.splice(place, 1)
    operations.templates.push(template)
    for (const material of materials) {
      // The search covers materials pushed earlier in this loop, so two entries with the same key
      // in one command must also be equal.
      const known = operations.materials.find(({ key }) => key === material.key)
      if (!known) operations.materials.push(material)
      else
        must(
          sameCanonical(known, material),
          'Keep existing material keys stable; add a new key to change their meaning.',
        )
    }
    return stored.templates[place]
  },
})
