import { useEffect, useRef, useState } from 'react'
import { formatCopper, parseCoinText } from '#model/base/money/money-text.ts'
import { wholeNumberIn } from '#model/base/text.ts'
import { maxItemUses } from '#model/records/items/item-uses.ts'
import type { ItemDetails } from '#model/rules/items/item-details.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

interface ItemDetailsFieldsProps {
  value: ItemDetails
  onChange: (details: ItemDetails) => void
  itemName: string
  /** With what players are told until it is identified. */
  identification?: boolean
}

type Changes = { [Key in keyof ItemDetails]: ItemDetails[Key] | undefined }

/** What makes a new item magical: its charges, who can attune to it, and what players are told of it. */
export function ItemDetailsFields({ value, onChange, itemName, identification = true }: ItemDetailsFieldsProps) {
  // Several changes can come before the form is drawn again.
  const latest = useRef(value)
  useEffect(() => {
    latest.current = value
  }, [value])
  const change = (changes: Partial<Changes>) => {
    const all = Object.entries({ ...latest.current, ...changes })
    latest.current = Object.fromEntries(all.filter(([, part]) => part !== undefined))
    onChange(latest.current)
  }
  const { uses, requiresAttunement, unidentified } = value
  const setMax = (text: string) => {
    const max = wholeNumberIn(text, 1, maxItemUses)
    const now = latest.current.uses
    if (max === undefined || !now) return
    change({ uses: { ...now, max, current: now.current === now.max ? max : Math.min(now.current, max) } })
  }
  const setLeft = (text: string) => {
    const current = wholeNumberIn(text, 0, maxItemUses)
    const now = latest.current.uses
    if (current !== undefined && now) change({ uses: { ...now, current } })
  }
  const setCover = (part: object) =>
    change({ unidentified: latest.current.unidentified && { ...latest.current.unidentified, ...part } })

  return (
    <fieldset className="grid gap-3">
      <legend className="caps mb-2">
        {identification ? 'Charges, attunement & identification' : 'Charges, attunement'}
      </legend>
      <SwitchRow
        label="Track uses"
        hint="For wands, potions, scrolls and kits: Use spends one, Recharge refills."
        checked={uses !== undefined}
        onChange={(on) => change({ uses: on ? { current: 1, max: 1, whenEmpty: 'remove' } : undefined })}
      />
      {uses && (
        <>
          <div className="grid grid-cols-2 gap-3">
            <TypedField
              label="Maximum uses"
              hint={`1 to ${maxItemUses} each.`}
              value={String(uses.max)}
              onText={setMax}
            />
            <TypedField label="Uses left" hint={`0 to ${uses.max}.`} value={String(uses.current)} onText={setLeft} />
          </div>
          <SegmentedControl
            label={`When the last use of ${itemName.trim() || 'this item'} is spent`}
            value={uses.whenEmpty}
            onChange={(whenEmpty) => change({ uses: { ...uses, whenEmpty } })}
            options={[
              { value: 'remove', label: 'Remove the item' },
              { value: 'keep', label: 'Keep it at 0' },
            ]}
          />
        </>
      )}
      <SwitchRow
        label="Requires attunement"
        hint="Its character can then attune to it (3 items each unless you change the limit)."
        checked={requiresAttunement !== undefined}
        onChange={(on) => change({ requiresAttunement: on ? 'Requires attunement' : undefined })}
      />
      {requiresAttunement !== undefined && (
        <TypedField
          label="Attunement requirement"
          hint="For example: Requires attunement: by a wizard."
          value={requiresAttunement}
          maxLength={200}
          onText={(text) => text.trim() && change({ requiresAttunement: text.trim() })}
        />
      )}
      {identification && (
        <SwitchRow
          label="Award unidentified"
          hint="Players see the name, description and value you give here until you identify it."
          checked={unidentified !== undefined}
          onChange={(on) => change({ unidentified: on ? { name: 'Unidentified item' } : undefined })}
        />
      )}
      {identification && unidentified && (
        <>
          <TypedField
            label="Name players see"
            value={unidentified.name}
            maxLength={160}
            onText={(text) => text.trim() && setCover({ name: text.trim() })}
          />
          <FormField label="Description players see">
            <TextArea
              rows={2}
              maxLength={4000}
              value={unidentified.description ?? ''}
              onChange={({ currentTarget }) => setCover({ description: currentTarget.value || undefined })}
            />
          </FormField>
          <TypedField
            label="Value players see"
            hint="Each, for example 25 gp. Empty: unknown value (it can't be sold)."
            value={unidentified.value === undefined ? '' : formatCopper(unidentified.value)}
            onText={(text) => {
              const copper = text.trim() ? parseCoinText(text) : undefined
              if (copper !== null) setCover({ value: copper })
            }}
          />
        </>
      )}
    </fieldset>
  )
}

interface TypedFieldProps {
  label: string
  hint?: string
  value: string
  maxLength?: number
  /** Takes over what it can read; the rest stays a text until the field is left. */
  onText: (text: string) => void
}

/** A value that is never written anew under the cursor: while somebody types, the field shows what was typed. */
function TypedField({ label, hint, value, onText, ...rest }: TypedFieldProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <FormField label={label} hint={hint}>
      <TextInput
        {...rest}
        autoComplete="off"
        value={typed ?? value}
        onFocus={() => setTyped(value)}
        onBlur={() => setTyped(undefined)}
        onChange={({ currentTarget }) => {
          setTyped(currentTarget.value)
          onText(currentTarget.value)
        }}
      />
    </FormField>
  )
}
