/*
 * Edits a saved template or makes a new one from a preset. One draft from `useTemplateDraft` is
 * shared by the name and key fields, `Capabilities`, `Staff` and the JSON text, so they all work
 * on the same template. Choosing a preset runs through `begin`, which starts the draft over. The
 * command takes its template from `edit.read()`, and `onRecorded` hands on the template that the
 * command carried.
 */
import { useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { propertyCapabilities, type PropertyTemplate } from '#model/records/estates/property-template.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { PropertyCommandForm, type PropertyCommandFormProps } from '../operations/property-command-form.tsx'
import { freeKey } from './free-key.ts'
import { KeyField } from './key-field.tsx'
import { presetTemplate, propertyPresets } from './property-presets.ts'
import { type TemplateDraft, useTemplateDraft } from './use-template-draft.ts'

/**
 * Without `stored` the form offers the preset select and an editable key; with it the key is fixed
 * and no preset is offered.
 */
interface TemplateFormProps {
  state: PropertyOperationsState
  /** The saved template that is edited; none for a new one, which is made of a preset. */
  stored?: PropertyTemplate | undefined
  initialPreset?: string
  onCancel?: () => void
  onState?: PropertyCommandFormProps['onState']
  onRecorded: (template: PropertyTemplate, told: ToldOutcome) => void
}

/** What a kind of property can do, and whom it needs. */
export function TemplateForm({ state, stored, initialPreset = '', onCancel, onState, onRecorded }: TemplateFormProps) {
  const { templates, materials } = state
  const [preset, setPreset] = useState(initialPreset)
  // The preset's own key is only a proposal: `freeKey` is given the saved templates and its answer
  // overrides the key, which is why the spread stands first.
  const made = (key: string) => ({ ...presetTemplate(key), key: freeKey(key, templates) })
  const edit = useTemplateDraft(stored, () => made(preset))
  const { draft, before, change } = edit
  // Can still be found although a new draft begins with a key from `freeKey`, since the key field
  // lets the user type another. A stored template is left out, as it would find itself.
  const namesake = stored ? undefined : templates.find(({ key }) => key === draft.key)
  // True while a new draft still has the key that `freeKey` gave in place of the preset's own. If
  // `forge` is taken and the draft began with a substitute, the hint says so; once another key is
  // typed, it goes. The hint about a namesake takes precedence.
  const isMoved = !stored && draft.key !== preset && draft.key === freeKey(preset, templates)
  // The answer is awaited before the first setter, so after a refusal the select still shows the
  // old preset. A draft without changes is replaced without a question.
  const begin = async (key: string) => {
    const question = { title: 'Discard your unsaved template changes?', tone: 'discard' } as const
    if (edit.isDirty && !(await askConfirm(question))) return
    setPreset(key)
    // The new key is passed straight in, because `preset` in this closure is still the one from
    // before `setPreset`.
    edit.begin(made(key))
  }
  return (
    <div className="template-form">
      <PropertyCommandForm
        title="Save property template"
        look="columns"
        variant={stored && !edit.isDirty ? 'outline' : 'primary'}
        edit={edit}
        command={() => ({ kind: 'estate-template', before, template: edit.read(), materials })}
        done={`“${draft.name}” saved.`}
        onCancel={onCancel}
        cancelLabel={stored && !edit.isDirty ? 'All templates' : 'Cancel'}
        onState={onState}
        onRecorded={(command, told) => 'template' in command && onRecorded(command.template as PropertyTemplate, told)}
      >
        <div className="work-wide template-name">
          {!stored && (
            <SearchSelectField
              label="Property / building preset"
              value={preset}
              options={propertyPresets.map(([key, label]) => ({ value: key, label }))}
              onChange={(key) => void begin(key)}
            />
          )}
          <TextField label="Template name" required maxLength={160} {...edit.field('name')} />
          <KeyField
            label="Template key"
            value={draft.key}
            set={(key) => change({ key })}
            disabled={stored !== undefined}
            hint={
              namesake
                ? `“${namesake.name}” has this key. Choose another one.`
                : isMoved
                  ? `“${preset}” is taken.`
                  : undefined
            }
          />
        </div>
        <Capabilities edit={edit} />
        <Staff edit={edit} />
        <TemplateJson edit={edit} />
        {stored && <p className="small hint work-wide template-future">Changes apply to future plans.</p>}
      </PropertyCommandForm>
    </div>
  )
}

function Capabilities({ edit: { draft, change } }: { edit: TemplateDraft }) {
  return (
    <fieldset className="work-wide template-capabilities">
      <legend className="label">Capabilities</legend>
      {propertyCapabilities.map((capability) => {
        // Taking the capability out before adding it back keeps it from standing twice, and puts
        // it last: unticking and reticking `storage` in `storage, trade` gives `trade, storage`.
        // The boxes themselves keep the order of `propertyCapabilities`.
        const others = draft.capabilities.filter((each) => each !== capability)
        return (
          <CheckboxRow
            key={capability}
            label={capability}
            checked={draft.capabilities.includes(capability)}
            onChange={(isAble) => change({ capabilities: isAble ? [...others, capability] : others })}
          />
        )
      })}
    </fieldset>
  )
}

/** A small table: its heads stand once, and each field is read aloud with all that it is about. */
function Staff({ edit: { draft, change } }: { edit: TemplateDraft }) {
  const staff = draft.staff ?? []
  // Posts can be changed here but not added or removed, so an empty list leaves nothing to show;
  // the JSON text is the place to add one.
  if (staff.length === 0) return null
  return (
    <div role="group" aria-label="Staff" className="work-wide template-staff">
      <p className="template-post label" aria-hidden>
        <span>Required staff role</span>
        <span>At least</span>
        <span>Default wage</span>
      </p>
      {staff.map((post, place) => {
        // `with` returns a copy with one post replaced, so the draft's array is not altered in
        // place. For place 1 of three posts, 0 and 2 stay the same objects.
        const set = (changes: Partial<typeof post>) => change({ staff: staff.with(place, { ...post, ...changes }) })
        const { field } = inputsFor(post, set)
        return (
          // oxlint-disable-next-line react/no-array-index-key -- posts have nothing else to be told apart by
          <div key={place} className="template-post">
            <label>
              <span className="template-label">Required staff role {place + 1}</span>
              <TextInput required maxLength={160} {...field('role')} />
            </label>
            <div>
              <span className="template-label" aria-hidden>
                At least
              </span>
              <NumberInput aria-label={`${post.role}: minimum for ${post.purpose}`} max={1000} {...field('minimum')} />{' '}
              <span className="small hint" aria-hidden>
                for {post.purpose}
              </span>
            </div>
            <div>
              <span className="template-label" aria-hidden>
                Default wage
              </span>
              <CoinInput aria-label={`${post.role}: default wage (copper)`} required {...field('wageCopper')} />
            </div>
          </div>
        )
      })}
    </div>
  )
}

/** Whatever has no field of its own is written here. */
function TemplateJson({ edit }: { edit: TemplateDraft }) {
  // The text has no state of its own here: `edit.json()` supplies it, `edit.write` takes each
  // change and `edit.leaveText` is called when the field loses focus. The discard button depends
  // on `isWritten`, and the offer to bring the text back on `isReplaced`.
  return (
    <div className="work-wide template-advanced">
      <FoldSection look="plain" title="Advanced template, staged recipes and operating defaults">
        <div className="grid gap-2">
          <p className="small hint">
            Edit the complete template when you need additional roles, stage prerequisites, storage defaults or custom
            output. Changes apply to future plans; approved jobs keep their quoted recipe.
          </p>
          <LongTextField
            label="Advanced property template JSON"
            rows={12}
            spellCheck={false}
            className="font-mono text-sm"
            value={edit.json()}
            onChange={edit.write}
            onBlur={edit.leaveText}
          />
          {edit.isWritten && (
            <TextButton className="justify-self-start" onClick={edit.discardText}>
              Discard JSON edits
            </TextButton>
          )}
          {edit.isReplaced && (
            <p role="status" className="small">
              The fields replaced your JSON. <TextButton onClick={edit.bringTextBack}>Bring it back</TextButton>
            </p>
          )}
        </div>
      </FoldSection>
    </div>
  )
}
