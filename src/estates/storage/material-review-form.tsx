/*
 * Records which material an item counts as and what one of it weighs. Review takes its starting
 * values from the item, drafts them, and sends both in one command. The list of materials serves
 * as the choice in the field and, for an item without a weight, also gives the first proposal.
 */
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'

interface MaterialReviewFormProps {
  item: Holding
  state: Pick<PropertyOperationsState, 'materials'>
}

/** The DM says which material goods count as, and what they weigh. */
export function MaterialReviewForm({ item, state }: MaterialReviewFormProps) {
  return (
    <SmallFold title="DM material & weight review" isQuiet={item.weight !== undefined}>
      <Review item={item} state={state} />
    </SmallFold>
  )
}

function Review({ item, state: { materials } }: MaterialReviewFormProps) {
  // The default fills the number field. The test below reads item.weight itself, because after the
  // default an unknown weight and a weight of 0 look alike.
  const { id, name, weight = 0 } = item
  // What was weighed before, and isn't a material yet, doesn't become one with its next weight.
  const likely = item.weight === undefined ? materials[0]?.key : undefined
  // An unweighed item without a key starts with the first material and weight 0; one that weighs 2
  // and has no key starts with '' and 2. The empty key stands for 'Not a material', and the
  // command then leaves materialKey out.
  const stored = { materialKey: item.materialKey ?? likely ?? '', weight }
  const edit = useDraft({ form: `material/${id}`, subject: 'property operation', stored })
  return (
    <PropertyCommandForm
      title={`Material review: ${name}`}
      look="line"
      variant="secondary"
      edit={edit}
      command={() => ({
        kind: 'estate-material',
        holdingId: id,
        weight: edit.draft.weight,
        ...(edit.draft.materialKey && { materialKey: edit.draft.materialKey }),
      })}
    >
      <SearchSelectField
        label="Material definition"
        {...edit.field('materialKey')}
        options={[
          ...materials.map((each) => ({ value: each.key, label: `${each.name} (${each.unit})` })),
          { value: '', label: 'Not a material' },
        ]}
      />
      <NumberField label="Weight per item" max={9999} step={0.01} {...edit.field('weight')} />
    </PropertyCommandForm>
  )
}
