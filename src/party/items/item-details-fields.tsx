/*
 * Edits an item's charges, attunement and cover as one `ItemDetails` value that the parent owns.
 * Each control reports a part; `change` merges it over the latest value, drops what became
 * undefined and hands the whole to `onChange`, so a missing key is how a switch reads as off. For
 * an item that somebody has, its counted uses left, and its requirement while attuned, are shown
 * as text instead of controls. The maximum and the short texts remember how typing began or what
 * was typed, so that half-typed states leave no trace.
 */
import { useEffect, useRef, useState } from 'react'
import { NumberField } from '#ui/controls/number-input.tsx'
import type { Holding } from '#model/records/items/holding.ts'
import { type ItemUses, maxItemUses } from '#model/records/items/item-uses.ts'
import type { ItemDetails } from '#model/rules/items/item-details.ts'
import { toldAttunement } from '#model/rules/items/told-holding.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'

interface ItemDetailsFieldsProps {
  value: ItemDetails
  onChange: (details: ItemDetails) => void
  itemName: string
  /** With what players are told until it is identified. */
  identification?: boolean
  /** The item, where it is somebody's already: what leaves a receipt can't be changed here. */
  held?: Holding
}

/**
 * Lets a change name a key with undefined, which means that the key is to be removed.
 */
type Changes = { [Key in keyof ItemDetails]: ItemDetails[Key] | undefined }

/**
 * These two stand in for an emptied text. Without them, rubbing out the requirement would leave an
 * empty string, which `readItemForm` drops, although the switch still shows it as on.
 */
const anyAttunement = 'Requires attunement'
const anyItem = 'Unidentified item'

/** What makes an item magical: its charges, who can attune to it, and what players are told of it. */
export function ItemDetailsFields({ value, onChange, itemName, identification = true, held }: ItemDetailsFieldsProps) {
  // Several changes can come before the form is drawn again.
  const latest = useRef(value)
  // Takes over what the parent settled on, so that the next change builds on its value even where
  // it differs from what was last reported.
  useEffect(() => {
    latest.current = value
  }, [value])
  // `latest` is written before the parent is told, so a second change in the same moment builds on
  // the first instead of undoing it. With uses and a requirement stored, `{ requiresAttunement:
  // undefined }` leaves an object with only the uses.
  const change = (changes: Partial<Changes>) => {
    const all = Object.entries({ ...latest.current, ...changes })
    latest.current = Object.fromEntries(all.filter(([, part]) => part !== undefined))
    onChange(latest.current)
  }
  const { requiresAttunement, unidentified } = value
  // Without a cover the `&&` gives undefined and the key stays away, so a late edit can't switch
  // the cover on again. The part is laid over the latest cover, which keeps its other fields.
  const setCover = (part: object) =>
    change({ unidentified: latest.current.unidentified && { ...latest.current.unidentified, ...part } })

  return (
    <fieldset className="grid gap-3">
      <legend className="caps mb-2">
        {identification ? 'Charges, attunement & identification' : 'Charges, attunement'}
      </legend>
      <UsesFields
        uses={value.uses}
        onTrack={(uses) => change({ uses })}
        onChange={(part) => latest.current.uses && change({ uses: { ...latest.current.uses, ...part } })}
        itemName={itemName.trim() || 'this item'}
        held={held}
      />
      {held?.attuned ? (
        <p className="small">
          {toldAttunement(held)?.replace(/\.$/, '')}. Its character is attuned to it; end the attunement (⋯ menu) before
          changing this.
        </p>
      ) : (
        <SwitchRow
          label="Requires attunement"
          hint="Its character can then attune to it (3 items each unless you change the limit)."
          checked={requiresAttunement !== undefined}
          onChange={(on) => change({ requiresAttunement: on ? anyAttunement : undefined })}
        />
      )}
      {requiresAttunement !== undefined && !held?.attuned && (
        <TypedField
          label="Attunement requirement"
          hint="For example: Requires attunement: by a wizard."
          value={requiresAttunement}
          maxLength={200}
          onText={(text) => change({ requiresAttunement: text.trim() || anyAttunement })}
        />
      )}
      {identification && (
        <SwitchRow
          label="Award unidentified"
          hint="Players see the name, description and value you give here until you identify it."
          checked={unidentified !== undefined}
          onChange={(on) => change({ unidentified: on ? { name: anyItem } : undefined })}
        />
      )}
      {identification && unidentified && (
        <>
          <TypedField
            label="Name players see"
            value={unidentified.name}
            maxLength={160}
            onText={(text) => setCover({ name: text.trim() || anyItem })}
          />
          <LongTextField
            label="Description players see"
            rows={2}
            maxLength={4000}
            value={unidentified.description ?? ''}
            onChange={(description) => setCover({ description: description || undefined })}
          />
          <FormField label="Value players see" hint="Each, for example 25 gp. Empty: unknown value (it can't be sold).">
            <CoinInput
              bare="gp"
              nullable
              value={unidentified.value}
              onChange={(copper) => setCover({ value: copper })}
            />
          </FormField>
        </>
      )}
    </fieldset>
  )
}

/**
 * `onTrack` replaces the uses as a whole, while a part given to `onChange` is merged into the
 * latest ones and ignored when none are tracked.
 */
interface UsesFieldsProps {
  uses: ItemUses | undefined
  /** Begins to count them, or ends it. */
  onTrack: (uses: ItemUses | undefined) => void
  onChange: (part: Partial<ItemUses>) => void
  itemName: string
  held: Holding | undefined
}

/**
 * Switching tracking on brings back the stored uses of a held item; anything else begins at 1 of 1
 * and is removed when empty. Uses left can be typed only where the held item has none stored yet.
 */
function UsesFields({ uses, onTrack, onChange, itemName, held }: UsesFieldsProps) {
  /** The uses before a new maximum is typed: on the way to 10 it is 1, which must leave no trace. */
  const [start, setStart] = useState(uses)
  // Works from the uses at the time the field got the focus, not from the last keystroke. For a
  // new item at 5 of 5, typing 12 gives 1 of 1 and then 12 of 12; at 3 of 5 it gives 1 of 1 and
  // then 3 of 12.
  const setMax = (max: number) => {
    // `start` is undefined where nothing was tracked at the first draw; the field's focus fills it
    // in.
    if (!start) return
    // Only an item without stored uses is filled up along with its maximum. A held one at 5 of 5
    // becomes 5 of 12, because a higher maximum must not hand out charges.
    const wasFull = !held?.uses && start.current === start.max
    // The smaller of the two keeps uses left within the maximum, which `readItemForm` insists on:
    // 4 of 5 with a maximum of 3 becomes 3 of 3.
    onChange({ max, current: wasFull ? max : Math.min(start.current, max) })
  }
  return (
    <>
      <SwitchRow
        label="Track uses"
        hint="For wands, potions, scrolls and kits: Use spends one, Recharge refills."
        checked={uses !== undefined}
        onChange={(on) => onTrack(on ? (held?.uses ?? { current: 1, max: 1, whenEmpty: 'remove' }) : undefined)}
      />
      {uses && (
        <>
          <div className="grid grid-cols-2 gap-3">
            <NumberField
              label="Maximum uses"
              hint={`1 to ${maxItemUses} each.`}
              min={1}
              max={maxItemUses}
              value={uses.max}
              onFocus={() => setStart(held?.uses ?? uses)}
              onChange={setMax}
            />
            {!held?.uses && (
              <NumberField
                label="Uses left"
                hint={`0 to ${uses.max}.`}
                max={uses.max}
                value={uses.current}
                onChange={(current) => onChange({ current })}
              />
            )}
          </div>
          {held?.uses && (
            <p className="small">
              Uses left: {held.uses.current} of {held.uses.max}. Change them with Recharge, so the change has a receipt.
            </p>
          )}
          <div className="grid gap-1">
            <p className="label">When the last use of {itemName} is spent</p>
            <SegmentedControl
              label={`When the last use of ${itemName} is spent`}
              value={uses.whenEmpty}
              onChange={(whenEmpty) => onChange({ whenEmpty })}
              options={{ remove: 'Remove the item', keep: 'Keep it at 0' }}
            />
            <p className="small hint">
              {uses.whenEmpty === 'remove'
                ? 'A consumable: the last use removes it (one of a stack; the next starts full).'
                : 'Rechargeable: it stays at 0 uses until you recharge it.'}
            </p>
          </div>
        </>
      )}
    </>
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
  // Undefined while the field isn't in use, so it shows `value`. On focus it takes a copy: a
  // requirement can then be rubbed out to nothing on screen while the form already holds the
  // general wording, which appears once the field is left.
  const [typed, setTyped] = useState<string>()
  return (
    <TextField
      label={label}
      hint={hint}
      {...rest}
      autoComplete="off"
      value={typed ?? value}
      onFocus={() => setTyped(value)}
      onBlur={() => setTyped(undefined)}
      onChange={(text) => {
        // The raw text is kept here, since callers trim theirs: without it, the space after “By”
        // would vanish before the next word could be typed.
        setTyped(text)
        onText(text)
      }}
    />
  )
}
