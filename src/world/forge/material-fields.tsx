/*
 * Renders one editable entry for each material a smith keeps. The parent owns the list: an entry
 * reports only the fields it changed, MaterialFields merges them into a copy of that material, and
 * the full new list goes up through onChange. Nothing is saved or held in state here. The entry
 * that changed is found by object identity within the list of the current render, so the other
 * materials keep their objects and their order.
 */
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { materialRarities, type SmithMaterial } from '#model/records/smithing/smith-profile.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { rarityPresets } from './presets.ts'

interface MaterialFieldsProps {
  materials: SmithMaterial[]
  /**
   * Takes the complete list, not the one material that changed, so the caller can put it straight
   * in place of the old one.
   */
  onChange: (materials: SmithMaterial[]) => void
}

/** What lies in the smith's own stock, and what it is worth. */
export function MaterialFields({ materials, onChange }: MaterialFieldsProps) {
  return (
    <section className="pt-4">
      <h3 className="subheading">Smith materials & rarity</h3>
      <p className="small hint">
        Smith stock is separate from player holdings. Saving supplies is a deliberate DM stock adjustment. Inventory
        contributions use the same material keys as property work.
      </p>
      {materials.map((material) => (
        <Material
          key={material.materialKey}
          material={material}
          onChange={(changes) =>
            onChange(materials.map((each) => (each === material ? { ...material, ...changes } : each)))
          }
        />
      ))}
    </section>
  )
}

interface MaterialProps {
  material: SmithMaterial
  /**
   * Takes only the changed fields. They are spread over the material, so a key that is left out
   * keeps its present value.
   */
  onChange: (changes: Partial<SmithMaterial>) => void
}

/**
 * Picking a rarity writes two fields at once: the rarity and its preset multiplier. Choosing rare
 * sets the multiplier to 5 and replaces whatever was typed there; the multiplier can be edited
 * afterwards without touching the rarity.
 */
function Material({ material, onChange }: MaterialProps) {
  const { name, unit, rarity, unitCopper, quantity } = material
  const { field } = inputsFor(material, onChange)
  // A null quantity means unlimited, while 0 is a real, empty stock, so the test must be for null
  // and not for falsiness. Ticking the box stores null; clearing it starts again at 0, as the
  // earlier count is not kept.
  const stock = quantity === null ? 'unlimited' : `${formatCount(quantity)} in stock`
  return (
    <Disclosure
      variant="inline"
      className="forge-entry"
      summary={
        <>
          {name} · {unit}{' '}
          <span className="small hint font-normal">
            {rarity}, {formatCopper(unitCopper)}, {stock}
          </span>
        </>
      }
    >
      <fieldset aria-label={`${name} · ${unit}`} className="forge-fields">
        <SelectField
          label={`${name} rarity`}
          options={materialRarities}
          value={rarity}
          onChange={(rarity) => onChange({ rarity, rarityMultiplier: rarityPresets[rarity] })}
        />
        <NumberField label={`${name} rarity multiplier`} {...field('rarityMultiplier')} max={1000} step={0.01} />
        <CoinAmountField label={`${name} base unit value (cp)`} {...field('unitCopper')} />
        <div>
          <CheckboxRow
            label={`${name} unlimited stock`}
            checked={quantity === null}
            onChange={(isUnlimited) => onChange({ quantity: isUnlimited ? null : 0 })}
          />
          {quantity !== null && (
            <NumberField
              label={`${name} available units`}
              value={quantity}
              max={1_000_000_000}
              onChange={(units) => onChange({ quantity: units })}
            />
          )}
        </div>
      </fieldset>
    </Disclosure>
  )
}
