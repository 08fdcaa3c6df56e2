/*
 * Lets a template be chosen or started from a preset, and sets the forms for the template, its
 * materials and its recipes beside each other. `editedKey` decides which: where it matches a saved
 * template, that one is edited and the recipe form can appear; otherwise the draft comes from the
 * preset. What the forms report as dirty or busy is merged and goes up through `onState`.
 * Switching passes through `begin`, which asks before typed template or recipe work is dropped.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { askConfirm } from '#platform/dialogs.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { RecordField } from '../operations/form-fields.tsx'
import type { PropertyCommandFormProps } from '../operations/property-command-form.tsx'
import { MaterialForm } from './material-form.tsx'
import { presetTemplate, propertyPresets } from './property-presets.ts'
import { RecipeEditor } from './recipe-editor.tsx'
import { TemplateForm } from './template-form.tsx'
import { useTemplateDraft } from './use-template-draft.ts'
import './workshop.css'

interface FormState {
  dirty: boolean
  busy: boolean
}

interface PropertyTemplateEditorProps {
  state: PropertyOperationsState
  initialPreset?: string
  /** The template to begin with, instead of a new one. */
  initialKey?: string
  /** Makes a new template from the preset, and nothing else. */
  templateOnly?: boolean
  onState?: (state: FormState) => void
  onRecorded?: (template: PropertyTemplate, outcome: CommandOutcome) => void
}

const idle: FormState = { dirty: false, busy: false }

/** Where the DM says what kinds of property there are, and what can be done there. */
export function PropertyTemplateEditor(props: PropertyTemplateEditorProps) {
  const { state, initialPreset = 'warehouse', initialKey = '', templateOnly = false } = props
  /** Empty for a new one. */
  const [editedKey, setEditedKey] = useState(initialKey)
  const [preset, setPreset] = useState(initialPreset)
  // Looked up anew on each render, so a key set after a save resolves as soon as `state` contains
  // that template; until then the editor still treats it as new.
  const stored = state.templates.find(({ key }) => key === editedKey)
  const edit = useTemplateDraft(stored, () => presetTemplate(preset))
  const namesake = stored ? undefined : state.templates.find(({ key }) => key === edit.draft.key)
  const [forms, setForms] = useState({ template: idle, material: idle, recipe: idle })

  const all = Object.values(forms)
  // One form is enough: a dirty recipe beside an idle template gives `dirty` true and `busy`
  // false. Two plain booleans as dependencies keep the effect from running when `forms` is a new
  // object with the same answer.
  const [dirty, busy] = [all.some((form) => form.dirty), all.some((form) => form.busy)]
  // Reads the latest `onState` without making it a dependency, so a parent that passes a new
  // function on each render sets off no extra report.
  const tellState = useEffectEvent((next: FormState) => props.onState?.(next))
  useEffect(() => tellState({ dirty, busy }), [dirty, busy])
  const heard = (form: keyof typeof forms) => ({
    onState: (next: FormState) => setForms((last) => ({ ...last, [form]: next })),
  })
  // A refusal returns before the first setter, so both selects keep their value. The next template
  // is looked up by the `key` argument, because `stored` and `preset` still hold the old choice in
  // this closure.
  const begin = async (key: string, nextPreset: string) => {
    const isTyped = forms.template.dirty || forms.recipe.dirty
    if (isTyped && !(await askConfirm({ title: 'Discard your unsaved template changes?', tone: 'discard' }))) return
    setEditedKey(key)
    setPreset(nextPreset)
    // The recipe form is mounted by template key and goes away with a switch; its last report must
    // not keep the editor dirty.
    setForms((last) => ({ ...last, recipe: idle }))
    edit.begin(state.templates.find((template) => template.key === key) ?? presetTemplate(nextPreset))
  }
  const onRecorded: PropertyCommandFormProps['onRecorded'] = (command, outcome) => {
    if (!('template' in command)) return
    const template = command.template as PropertyTemplate
    // What is still being typed here belongs to the saved template from now on.
    setEditedKey(template.key)
    props.onRecorded?.(template, outcome)
  }

  return (
    <>
      <div className="work-records">
        <div className="template-choice">
          {!templateOnly && (
            <RecordField
              label="Edit a property template"
              value={stored ? editedKey : ''}
              options={[
                { value: '', label: 'New template' },
                ...state.templates.map(({ key, name }) => ({ value: key, label: name })),
              ]}
              set={(key) => void begin(key, preset)}
            />
          )}
          {!stored && (
            <RecordField
              label="Property / building preset"
              value={preset}
              options={propertyPresets.map(([key, label]) => ({ value: key, label }))}
              set={(key) => void begin('', key)}
            />
          )}
        </div>
        <TemplateForm
          edit={edit}
          materials={state.materials}
          namesake={namesake}
          {...heard('template')}
          onRecorded={onRecorded}
        />
      </div>
      {!templateOnly && (
        <div className="work-beside template-beside" ref={initialKey ? beginWithWork : undefined}>
          <MaterialForm
            template={stored ?? edit.draft}
            before={stored ?? null}
            namesake={namesake}
            {...heard('material')}
            onRecorded={onRecorded}
          />
          {stored && (
            <RecipeEditor
              key={stored.key}
              template={stored}
              state={state}
              {...heard('recipe')}
              onRecorded={onRecorded}
            />
          )}
        </div>
      )}
    </>
  )
}

/** On a phone the form for a template's work lies far below. */
function beginWithWork(beside: HTMLElement | null): void {
  // The last child is the recipe form when a stored template is edited. React also calls this with
  // null on unmount, hence the optional chaining.
  const form = beside?.lastElementChild
  form?.scrollIntoView({ block: 'nearest' })
  form?.querySelector('input')?.focus({ preventScroll: true })
}
