/*
 * Collects a key, a name and a unit for one material and sends them along with a property
 * template. The template comes from the caller, while the material lives in this form's own state.
 * The caller hears of the form's state and of a recorded command through the two callbacks.
 */
import { useState } from 'react'
import type { PropertyMaterial } from '#model/records/estates/property-recipe.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { PropertyCommandForm, type PropertyCommandFormProps } from '../operations/property-command-form.tsx'
import { KeyField } from './key-field.tsx'

interface MaterialFormProps extends Pick<PropertyCommandFormProps, 'onState' | 'onRecorded'> {
  /** It is saved together with the material. */
  template: PropertyTemplate
  /**
   * Null when the template isn't saved yet. The command then creates it with the material, and the
   * form says so, or names the saved template to choose first.
   */
  before: PropertyTemplate | null
  /** A saved template that a new one can't be saved beside. */
  namesake: PropertyTemplate | undefined
}

/** Adds something that recipes can ask for. */
export function MaterialForm({ template, before, namesake, onState, onRecorded }: MaterialFormProps) {
  // Example values that count as real input: sent unchanged, they define timber by the bundle.
  const [material, setMaterial] = useState<PropertyMaterial>({
    key: 'timber',
    name: 'Building timber',
    unit: 'bundle',
  })
  // Builds on the last state, not on the rendered one, so two changes before the next render both
  // survive.
  const change = (changes: Partial<PropertyMaterial>) => setMaterial((last) => ({ ...last, ...changes }))
  return (
    <PropertyCommandForm
      title="Add a reviewed material definition"
      command={() => ({ kind: 'estate-template', before, template, materials: [material] })}
      onState={onState}
      onRecorded={onRecorded}
    >
      {!before && (
        <p className="small hint">
          {namesake
            ? `Choose “${namesake.name}” or another saved template first.`
            : `The new template “${template.name}” is saved with it.`}
        </p>
      )}
      <KeyField label="Material key" value={material.key} set={(key) => change({ key })} />
      <div className="work-pair">
        <FormField label="Material name">
          <TextInput
            required
            maxLength={160}
            value={material.name}
            onChange={({ currentTarget }) => change({ name: currentTarget.value })}
          />
        </FormField>
        <FormField label="Material unit">
          <TextInput
            required
            maxLength={160}
            value={material.unit}
            onChange={({ currentTarget }) => change({ unit: currentTarget.value })}
          />
        </FormField>
      </div>
    </PropertyCommandForm>
  )
}
