/*
 * Lets a customer settle one part of a design: its style, its material, and whether the smith or
 * the customer's own purse supplies it. The offers are worked out anew on each render from the
 * part, the smith's materials and the table's holdings. A pick goes up as a complete new choice;
 * the only state kept here is whether the fields are unfolded. The source depends on the material,
 * so changing the material sets the source back to smith stock.
 */
import { useId, useState } from 'react'
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { joinLikeLots } from '#model/rules/items/like-lots.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import type { ChosenPart } from '#model/records/smithing/smith-order.ts'
import type { SmithMaterial, SmithPart } from '#model/records/smithing/smith-profile.ts'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { OfferedSelect } from './offered-select.tsx'

interface PartChoiceProps {
  table: CampaignTable
  /** Who pays and may bring material. */
  purseId: string
  /**
   * Says how many units are needed, which styles exist and which material keys are allowed.
   */
  part: SmithPart
  /** What the smith works with. */
  materials: readonly SmithMaterial[]
  /**
   * Its holdingId is null when the smith supplies the material, and otherwise names the customer's
   * lot.
   */
  choice: ChosenPart
  onChange: (choice: ChosenPart) => void
}

/**
 * Option value that stands for a null holdingId, since a select needs a string. It is turned back
 * into null on the way out.
 */
const fromSmith = 'smith'

/** One part of a design: how it looks, what it is made of and who brings that. On a phone it is one line until it is opened. */
export function PartChoice({ table, purseId, part, materials, choice, onChange }: PartChoiceProps) {
  const { name, quantity, options, materialKeys } = part
  // Folded at first. The fields are nevertheless marked open while the chosen style or material is
  // not on offer, because the customer then has to choose again.
  const [isOpen, setOpen] = useState(false)
  const fields = useId()
  // A material has to be both in the smith's list and allowed for this part. Keys the part allows
  // but the smith doesn't list are not shown.
  const offered = materials.filter(({ materialKey }) => materialKeys.includes(materialKey))
  // Looked up among the offered materials, not all of them, so a material that this part no longer
  // allows counts as missing too.
  const material = offered.find(({ materialKey }) => materialKey === choice.materialKey)
  const carried = table.holdings.filter((lot) => canOffer(lot, purseId))
  // Like lots are joined before the quantity test, so the test looks at the joined lots and not at
  // the single ones. The predicate marks the holding already chosen, whose id has to be among the
  // options for the select to show it as offered.
  const lots = joinLikeLots(carried, (id) => id === choice.holdingId).filter((lot) => isEnough(lot, part, choice))
  const style = options.find(({ key }) => key === choice.optionKey)
  // Null means unlimited. A missing material gives undefined, which is not null, and so falls
  // through to a count of 0.
  const stock = material?.quantity === null ? 'unlimited' : formatCount(material?.quantity ?? 0)
  // Parts that are missing drop out, so no stray separators appear. If nothing is left the fold
  // button says to choose again.
  const summary = [style?.name, material?.name, choice.holdingId && 'your inventory'].filter(Boolean).join(' · ')
  return (
    <div role="group" aria-label={`${name} · ${countOf(quantity, 'material unit')}`} className="forge-part">
      <p className="forge-part-name">
        <strong>{name}</strong> <span className="small hint">{countOf(quantity, 'material unit')}</span>
      </p>
      <FoldButton className="forge-part-head" isOpen={isOpen} aria-controls={fields} onFold={setOpen}>
        <span>
          <strong>{name}</strong> <span className="small hint">· {countOf(quantity, 'material unit')}</span>
          <span className="forge-part-chosen small hint">{summary || 'Choose again'}</span>
        </span>
      </FoldButton>
      <div id={fields} className="forge-part-fields" data-open={isOpen || !style || !material}>
        <OfferedSelect
          label="Style"
          name={`${name} style`}
          value={choice.optionKey}
          options={options.map(({ key, name: look, copper, days }) => ({
            value: key,
            label: `${look} · ${formatCopper(copper)} · +${countOf(days, 'day')}`,
          }))}
          onChange={(optionKey) => onChange({ ...choice, optionKey })}
        />
        <OfferedSelect
          label="Material"
          name={`${name} material`}
          value={choice.materialKey}
          options={offered.map((each) => ({ value: each.materialKey, label: `${each.name} · ${each.rarity}` }))}
          onChange={(materialKey) => onChange({ ...choice, materialKey, holdingId: null })}
        />
        <OfferedSelect
          label="Material source"
          name={`${name} material source`}
          value={choice.holdingId ?? fromSmith}
          options={[
            { value: fromSmith, label: `Smith stock · ${stock} available` },
            ...lots.map((lot) => ({
              value: lot.id,
              label: `${lot.name} · your inventory · ${formatCount(lot.quantity)} available`,
            })),
          ]}
          onChange={(source) => onChange({ ...choice, holdingId: source === fromSmith ? null : source })}
        />
      </div>
    </div>
  )
}

/** What somebody carries and could hand over. */
function canOffer(lot: Holding, purseId: string): boolean {
  // The lot must be an item in the payer's purse. Services, equipped things, and lots with a
  // custody, reservation or pool are left out.
  const { kind, service, custody, reservedFor, equipped, pool } = lot
  // Takes the first of the three that is neither null nor undefined. Which one it is doesn't
  // matter here, just that one is set.
  const isElsewhere = custody ?? reservedFor ?? pool
  return lot.purseId === purseId && kind === 'item' && !service && !isElsewhere && !equipped
}

/**
 * One lot has to cover the whole part, as a choice holds a single holdingId. For a part of 3 units
 * a lot of 3 passes and a lot of 2 does not.
 */
function isEnough(lot: Holding, { quantity }: SmithPart, { materialKey }: ChosenPart): boolean {
  return toldHolding(lot).materialKey === materialKey && lot.quantity >= quantity
}
