/*
 * Shows the materials that work can ask for, and opens a form beside the list to define another.
 * Whether the form is open is kept in `Materials`, while what is typed lives in the draft that
 * `MaterialForm` gets from `useDraft`. Saving goes through an `estate-template` command, since a
 * material travels with a template. A recorded save sets the draft back to `blank` and leaves
 * `isAdding` alone, so several materials can be added in a row; cancelling closes the form.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertyMaterial } from '#model/records/estates/property-recipe.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { showTop } from '#ui/take-over.ts'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { WorkEmblem } from '../work/work-emblem.tsx'
import { KeyField } from './key-field.tsx'

interface MaterialsProps {
  state: PropertyOperationsState
  /** Each material is saved with a template, which stays as it is. */
  template: PropertyTemplate | undefined
}

/** What work can ask for; nothing before there is a template. */
export function Materials({ state: { materials }, template }: MaterialsProps) {
  const [isAdding, setAdding] = useState(false)
  // Hooks must run in the same order on each render, so this exit has to stay below `useState`.
  // Past it `template` is defined, as `MaterialForm` requires.
  if (!template) return null
  return (
    <section aria-labelledby="property-materials">
      <header className="section-head templates-head">
        <h2 id="property-materials" className="heading">
          Materials {materials.length > 0 && <span className="templates-count">{materials.length}</span>}
        </h2>
        {!isAdding && (
          <Button variant="secondary" onClick={() => setAdding(true)}>
            <Plus className="ico" aria-hidden />
            Add material
          </Button>
        )}
      </header>
      <div className={isAdding ? 'work-body' : undefined}>
        <ul className="template-materials">
          {materials.map(({ key, name, unit }) => (
            <li key={key}>
              <WorkEmblem goods={name} size={28} />
              <span className="font-semibold">{name}</span> <span className="small hint">by the {unit}</span>
            </li>
          ))}
        </ul>
        {isAdding && (
          <div ref={showTop} tabIndex={-1} className="work-beside scroll-mt-24">
            <MaterialForm materials={materials} template={template} onCancel={() => setAdding(false)} />
          </div>
        )}
      </div>
    </section>
  )
}

const blank: PropertyMaterial = { key: '', name: '', unit: '' }
const first: PropertyMaterial = { key: 'timber', name: 'Building timber', unit: 'bundle' }

interface MaterialFormProps {
  materials: readonly PropertyMaterial[]
  template: PropertyTemplate
  onCancel: () => void
}

/**
 * The command names the same template as `before` and `template`, so only `materials` carries
 * something new: a list with just this one definition. Name and unit are bound by `edit.field`,
 * the key goes through `change`.
 */
function MaterialForm({ materials, template, onCancel }: MaterialFormProps) {
  const edit = useDraft({
    form: 'new-material',
    subject: 'material definition',
    // With no materials yet the form proposes `timber`, by the bundle; with one or more it starts
    // from `blank`.
    blank: () => (materials.length === 0 ? first : blank),
  })
  const { draft: material, change } = edit
  return (
    <PropertyCommandForm
      title="Add a reviewed material definition"
      command={() => ({ kind: 'estate-template', before: template, template, materials: [material] })}
      done={`“${material.name}” added.`}
      edit={edit}
      // Not as it began: the first material's key is taken now.
      onRecorded={() => edit.settle(blank)}
      onCancel={onCancel}
    >
      <TextField label="Material name" required maxLength={160} {...edit.field('name')} />
      <div className="work-pair">
        <TextField label="Material unit" required maxLength={160} {...edit.field('unit')} />
        <KeyField label="Material key" value={material.key} set={(key) => change({ key })} />
      </div>
    </PropertyCommandForm>
  )
}
