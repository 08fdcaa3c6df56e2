/*
 * Collects one new recipe for a template and saves the template with that recipe appended. The
 * draft differs from a `PropertyRecipe`: it keeps quantities by material key, a tick for repair
 * and an output that may have no name. `read` turns it into a recipe and has the schema parse it,
 * `withRecipe` refuses a key that the template already has, and the form's command sends the old
 * and the new template together with the full list of materials.
 */
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { type PropertyRecipe, propertyRecipeSchema } from '#model/records/estates/property-recipe.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField, NumberInput } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { PropertyCommandForm, type PropertyCommandFormProps } from '../operations/property-command-form.tsx'
import { freeKey } from './free-key.ts'
import { KeyField } from './key-field.tsx'

const mostUnits = 1_000_000_000

/**
 * Starting values of the form, not of a saved recipe: `isRepair` and `quantities` are form fields
 * that `read` translates. `quantities` is partial, so a material without an entry reads as
 * undefined and needs the `?? 0`.
 */
const house = {
  key: 'build-house',
  name: 'Build a house',
  laborDays: 30,
  laborCostCopper: 0,
  resultTemplateKey: '',
  isRepair: false,
  quantities: {} as Partial<Record<string, number>>,
  requirement: '',
  output: { name: '', quantity: 1, unitCopper: 0, weight: 0, materialKey: '' },
}

interface RecipeEditorProps {
  template: PropertyTemplate
  state: PropertyOperationsState
  onState: PropertyCommandFormProps['onState']
  onCancel: () => void
  onRecorded: (told: ToldOutcome) => void
}

/** Adds work that can be done at such a property. */
export function RecipeEditor({ template, state: { templates, materials }, ...rest }: RecipeEditorProps) {
  // The form name contains the template's key, `recipe/forge` for a `forge`, so drafts for
  // different templates have different names. The proposed recipe key comes from `freeKey`, which
  // is given the recipes already there.
  const edit = useDraft({
    form: `recipe/${template.key}`,
    subject: 'recipe',
    blank: () => ({ ...house, key: freeKey(house.key, template.recipes ?? []) }),
  })
  const { draft, change } = edit
  const { output, quantities } = draft
  // `change` is given whole fields of the draft, so a change to one part of the output has to
  // carry the other parts along.
  const changeOutput = (changes: Partial<typeof output>) => change({ output: { ...output, ...changes } })

  // Optional parts are spread in only when they hold something, so an empty choice leaves the
  // property out instead of storing an empty value. The output hangs on its trimmed name: a name
  // of spaces alone yields no output, whatever the quantity, value and weight still say.
  const read = (): PropertyRecipe => {
    const { key, name, laborDays, laborCostCopper, resultTemplateKey, isRepair, requirement } = draft
    const { materialKey, ...goods } = output
    return parseOrRefuse(propertyRecipeSchema, {
      key,
      name,
      laborDays,
      laborCostCopper,
      materials: materials.flatMap((material) => {
        // With timber at 12 and stone at 0, only `{ materialKey: 'timber', quantity: 12 }` is
        // listed. Going through `materials` rather than `quantities` also leaves out entries for
        // materials that the state does not have.
        const quantity = quantities[material.key] ?? 0
        return quantity > 0 ? { materialKey: material.key, quantity } : []
      }),
      requirement,
      ...(resultTemplateKey && { resultTemplateKey }),
      ...(isRepair && { resultCondition: 'ready' }),
      ...(output.name.trim() && { output: { ...goods, ...(materialKey && { materialKey }) } }),
    })
  }
  const withRecipe = (): PropertyTemplate => {
    // Parsing comes first, so the check below compares the key as the schema returns it. If the
    // template has `build-house` and the draft says the same, `every` is false and the message
    // applies; a template without recipes passes.
    const recipe = read()
    const { recipes = [] } = template
    must(
      recipes.every(({ key }) => key !== recipe.key),
      'This recipe key already exists; edit it in the advanced template or choose a new key.',
    )
    return { ...template, recipes: [...recipes, recipe] }
  }
  const { field } = inputsFor(output, changeOutput)
  return (
    <PropertyCommandForm
      title="Add construction, gathering or production recipe"
      command={() => ({ kind: 'estate-template', before: template, template: withRecipe(), materials })}
      done={`“${draft.name}” saved.`}
      edit={edit}
      onState={rest.onState}
      onCancel={rest.onCancel}
      onRecorded={(_, told) => rest.onRecorded(told)}
    >
      <TextField label="Work name" required maxLength={160} {...edit.field('name')} />
      <div className="work-pair">
        <NumberField label="Required full labor days" min={1} max={mostUnits} {...edit.field('laborDays')} />
        <CoinAmountField label="Full contractor labor cost (copper)" {...edit.field('laborCostCopper')} />
      </div>
      {materials.length > 0 && (
        <fieldset className="template-needs">
          <legend className="label">Materials</legend>
          {materials.map(({ key, name, unit }) => (
            <label key={key}>
              <span>
                <span className="read-aloud">Required </span>
                {name}{' '}
                <small className="hint">
                  <span className="read-aloud">(</span>
                  {unit}
                  <span className="read-aloud">)</span>
                </small>
              </span>
              <NumberInput
                max={mostUnits}
                value={quantities[key] ?? 0}
                onChange={(quantity) => change({ quantities: { ...quantities, [key]: quantity } })}
              />
            </label>
          ))}
        </fieldset>
      )}
      <LongTextField
        label="Required tools, location, skills or check"
        maxLength={1000}
        {...edit.field('requirement')}
      />
      <SearchSelectField
        label="Completed building / upgrade template"
        {...edit.field('resultTemplateKey')}
        options={[{ value: '', label: 'No attached building result' }, ...templates.map(choice)]}
      />
      <CheckboxRow label="Repair property to ready condition on completion" {...edit.tick('isRepair')} />
      <TextField label="Gathered / produced item name (optional)" maxLength={160} {...field('name')} />
      {output.name.trim() && (
        <>
          <NumberField label="Approved item yield" min={1} max={mostUnits} {...field('quantity')} />
          <CoinAmountField label="Produced item value (copper each)" {...field('unitCopper')} />
          <NumberField label="Produced item weight each" max={9999} step={0.01} {...field('weight')} />
          <SearchSelectField
            label="Produced material definition"
            {...field('materialKey')}
            options={[{ value: '', label: 'Ordinary item' }, ...materials.map(choice)]}
          />
        </>
      )}
      <KeyField label="Recipe key" value={draft.key} set={(key) => change({ key })} />
    </PropertyCommandForm>
  )
}

/**
 * A `const` below its use: the component reads it while rendering, by when the module has been
 * evaluated.
 */
const choice = ({ key, name }: { key: string; name: string }) => ({ value: key, label: name })
