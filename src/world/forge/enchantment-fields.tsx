/*
 * Edits the list of enchantments inside a forge that is being set up. The list belongs to the
 * caller: adding, changing and removing each pass a new array to onChange, and nothing is saved
 * from here. Only the name being typed for the next entry is kept locally. Each entry reports just
 * the properties that changed, and the list puts them into the right object.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { type SmithEnchantment, smithSkills } from '#model/records/smithing/smith-profile.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'

interface EnchantmentFieldsProps {
  enchantments: SmithEnchantment[]
  onChange: (enchantments: SmithEnchantment[]) => void
}

/** What the DM lets a magical forge put on its work. */
export function EnchantmentFields({ enchantments, onChange }: EnchantmentFieldsProps) {
  const [name, setName] = useState('')
  // Callers make sure that the name isn't blank: the button by being disabled, the Enter key by
  // its own test.
  const add = () => {
    // A new entry starts unapproved, so it isn't offered to customers before the DM has ticked it.
    // The const assertion keeps 'master' a literal, which the type of the skill asks for.
    const usual = {
      description: '',
      minimumSkill: 'master',
      approved: false,
      copper: 0,
      valueCopper: 0,
      days: 1,
    } as const
    // The random key tells apart two enchantments of the same name and stays the same while the
    // entry is edited. The name is trimmed here, so "  Flame " is stored as "Flame".
    onChange([...enchantments, { key: `enchantment-${randomId()}`, name: name.trim(), ...usual }])
    setName('')
  }
  // Entries are matched by object identity and not by key: an edit replaces exactly the object
  // that was drawn, and the others pass through untouched. The entry's key is carried over by the
  // spread, so React keeps its fields in place while somebody types.
  return (
    <section className="pt-4">
      <h3 className="subheading">DM enchantment list</h3>
      <p className="small hint">
        Only approved enchantments at or below the maker&apos;s skill are offered, and only at a magical forge.
      </p>
      {enchantments.map((enchantment) => (
        <Enchantment
          key={enchantment.key}
          enchantment={enchantment}
          onChange={(changes) =>
            onChange(enchantments.map((each) => (each === enchantment ? { ...enchantment, ...changes } : each)))
          }
          onRemove={() => onChange(enchantments.filter((each) => each !== enchantment))}
        />
      ))}
      <div className="forge-add">
        <TextField
          label="New enchantment name"
          maxLength={160}
          value={name}
          onChange={setName}
          onKeyDown={(event) => {
            // Other keys must get through, or nothing could be typed.
            if (event.key !== 'Enter') return
            // Here it adds to the list: the forge is saved by its own button.
            event.preventDefault()
            // Enter doesn't go by way of the button, so it has to refuse a blank name itself. The
            // default is prevented even then, so that Enter on an empty field doesn't submit the
            // surrounding form.
            if (name.trim()) add()
          }}
        />
        <Button variant="secondary" disabled={!name.trim()} onClick={add}>
          Add enchantment
        </Button>
      </div>
    </section>
  )
}

interface EnchantmentProps {
  enchantment: SmithEnchantment
  /**
   * Takes only the changed properties; the caller merges them into the entry.
   */
  onChange: (changes: Partial<SmithEnchantment>) => void
  onRemove: () => void
}

function Enchantment({ enchantment, onChange, onRemove }: EnchantmentProps) {
  const { name, approved, minimumSkill, copper } = enchantment
  // Ties each control below to one property by its name, so a control needs no handler of its own.
  const { field, tick } = inputsFor(enchantment, onChange)
  // The summary repeats approval, skill and price, so that a closed entry can be judged without
  // opening it. The labels carry the enchantment's name because several entries can stand open at
  // once, with the same fields in each.
  return (
    <Disclosure
      variant="inline"
      className="forge-entry"
      summary={
        <>
          {name}{' '}
          <span className="small hint font-normal">
            {approved ? 'approved' : 'not approved'}, {minimumSkill}, {formatCopper(copper)}
          </span>
        </>
      }
    >
      <fieldset aria-label={name} className="forge-fields">
        <CheckboxRow label={`Approve ${name}`} {...tick('approved')} />
        <SelectField label={`${name} minimum skill`} options={smithSkills} {...field('minimumSkill')} />
        <CoinAmountField label={`${name} price (cp)`} {...field('copper')} />
        <CoinAmountField label={`${name} added item value (cp)`} {...field('valueCopper')} />
        <NumberField label={`${name} work days`} {...field('days')} max={3650} />
        <LongTextField label={`${name} effect description`} rows={2} maxLength={1500} {...field('description')} />
        <Button variant="remove" className="justify-self-start" onClick={onRemove}>
          Remove {name}
        </Button>
      </fieldset>
    </Disclosure>
  )
}
