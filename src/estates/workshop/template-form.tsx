import type { PropertyMaterial } from '#model/records/estates/property-recipe.ts'
import { propertyCapabilities, type PropertyTemplate } from '#model/records/estates/property-template.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { CoinNumberField } from '#ui/money/coin-number-field.tsx'
import { NumberField, TickBox } from '../operations/form-fields.tsx'
import { PropertyCommandForm, type PropertyCommandFormProps } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { KeyField } from './key-field.tsx'
import type { TemplateDraft } from './use-template-draft.ts'

interface TemplateFormProps {
  edit: TemplateDraft
  materials: PropertyMaterial[]
  /** A saved template that has the key of this new one. */
  namesake: PropertyTemplate | undefined
  onState: PropertyCommandFormProps['onState']
  onRecorded: PropertyCommandFormProps['onRecorded']
}

/** What a kind of property can do, and whom it needs. */
export function TemplateForm({ edit, materials, namesake, onState, onRecorded }: TemplateFormProps) {
  const { draft, before, change } = edit
  return (
    <PropertyCommandForm
      title="Save property template"
      look="columns"
      draft={edit}
      command={() => ({ kind: 'estate-template', before, template: edit.read(), materials })}
      onState={onState}
      onRecorded={onRecorded}
    >
      <div className="work-wide template-name">
        <KeyField
          label="Template key"
          value={draft.key}
          set={(key) => change({ key })}
          disabled={before !== null}
          hint={namesake && `“${namesake.name}” has this key. Choose another one.`}
        />
        <FormField label="Template name">
          <TextInput
            required
            maxLength={160}
            value={draft.name}
            onChange={({ currentTarget }) => change({ name: currentTarget.value })}
          />
        </FormField>
      </div>
      <Capabilities edit={edit} />
      <Staff edit={edit} />
      <TemplateJson edit={edit} />
    </PropertyCommandForm>
  )
}

function Capabilities({ edit: { draft, change } }: { edit: TemplateDraft }) {
  return (
    <fieldset className="work-wide template-capabilities">
      <legend className="label">Capabilities</legend>
      {propertyCapabilities.map((capability) => {
        const others = draft.capabilities.filter((each) => each !== capability)
        return (
          <TickBox
            key={capability}
            label={capability}
            checked={draft.capabilities.includes(capability)}
            set={(isAble) => change({ capabilities: isAble ? [...others, capability] : others })}
          />
        )
      })}
    </fieldset>
  )
}

function Staff({ edit: { draft, change } }: { edit: TemplateDraft }) {
  const staff = draft.staff ?? []
  return staff.map((post, place) => {
    const set = (changes: Partial<typeof post>) => change({ staff: staff.with(place, { ...post, ...changes }) })
    return (
      // oxlint-disable-next-line react/no-array-index-key -- posts have nothing else to be told apart by
      <div key={place} className="work-wide template-post">
        <FormField label={`Required staff role ${place + 1}`}>
          <TextInput
            required
            maxLength={160}
            value={post.role}
            onChange={({ currentTarget }) => set({ role: currentTarget.value })}
          />
        </FormField>
        <NumberField
          label={`${post.role}: minimum for ${post.purpose}`}
          max={1000}
          value={post.minimum}
          set={(minimum) => set({ minimum })}
        />
        <CoinNumberField
          label={`${post.role}: default wage (copper)`}
          value={post.wageCopper}
          set={(wageCopper) => set({ wageCopper })}
        />
      </div>
    )
  })
}

/** Whatever has no field of its own is written here. */
function TemplateJson({ edit }: { edit: TemplateDraft }) {
  return (
    <div className="work-wide">
      <SmallFold title="Advanced template, staged recipes and operating defaults">
        <div className="grid gap-2">
          <p className="small hint">
            Edit the complete template when you need additional roles, stage prerequisites, storage defaults or custom
            output. Changes apply to future plans; approved jobs keep their quoted recipe.
          </p>
          <FormField label="Advanced property template JSON">
            <TextArea
              rows={12}
              spellCheck={false}
              className="template-json"
              value={edit.json()}
              onChange={({ currentTarget }) => edit.write(currentTarget.value)}
              onBlur={edit.leaveText}
            />
          </FormField>
          {edit.isWritten && (
            <button type="button" className="text-button justify-self-start" onClick={edit.discardText}>
              Discard JSON edits
            </button>
          )}
          {edit.isReplaced && (
            <p role="status" className="small">
              The fields replaced your JSON.{' '}
              <button type="button" className="text-button" onClick={edit.bringTextBack}>
                Bring it back
              </button>
            </p>
          )}
        </div>
      </SmallFold>
    </div>
  )
}
