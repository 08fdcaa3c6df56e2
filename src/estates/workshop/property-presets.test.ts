/*
 * Checks what `presetTemplate` makes of the presets, by the schema and by single values.
 */
import { expect, test } from 'vitest'
import { propertyTemplateSchema } from '#model/records/estates/property-template.ts'
import { presetTemplate, propertyPresets } from './property-presets.ts'

test('every preset is a template that can be saved as it is', () => {
  // The key is compared too, since `presetTemplate` answers an unknown key with the first preset.
  for (const [key] of propertyPresets) expect(propertyTemplateSchema.parse(presetTemplate(key)).key).toBe(key)
  expect(presetTemplate('warehouse').storage?.defaultAccess).toBe('party-members')
  expect(presetTemplate('post-office')).not.toHaveProperty('storage')
  expect(presetTemplate('land').staff).toMatchObject([{ role: 'manager', purpose: 'automation' }])
})
