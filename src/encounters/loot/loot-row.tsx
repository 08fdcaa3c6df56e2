/*
 * Renders one loot line with its name, quantity, value and recipient, and folds the rarer details
 * away. The row keeps no copy of the line: edits are functions that `change` applies to the line
 * with the same id in the current encounter. A value being typed is the exception, as its text
 * stays local until it can be read. Pasting a list into the name replaces the line with several,
 * and their values may be filled in a moment later by an asynchronous lookup, unless the lines
 * were altered meanwhile.
 */
import { type ClipboardEvent, memo, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { countOf } from '#model/base/text.ts'
import { formatGoldDecimal } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { type EncounterLoot, newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { lootAsCoins, lootValueEcho, reassignLoot } from '#model/rules/encounters/loot-review.ts'
import { namesMoney, sumNamed } from '#model/rules/items/names-money.ts'
import { itemDetails, itemDetailsLabel } from '#model/rules/items/item-details.ts'
import { ownersAmong } from '#party/actions/owners-of-goods.ts'
import { ItemDetailsFields } from '#party/items/item-details-fields.tsx'
import { valueByRules } from '#party/items/value-by-rules.ts'
import { toast } from '#platform/toasts.ts'
import { pastedGoods } from '#shell/pasted-goods.ts'
import { asTyped } from '#ui/controls/as-typed.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { selectOnArrival } from '#ui/controls/select-on-arrival.ts'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { FormEntry } from '../form-entry.tsx'
import { lootFromPasted, mostLootValue } from './catalog-loot.ts'
import { RecipientSelect, toPool } from './recipient-select.tsx'

/** Where the recipient of a line is chosen. */
export const lootNameFieldId = (lootId: string) => `loot-name-${lootId}`
export const recipientFieldId = (lootId: string) => `recipient-${lootId}`

interface LootRowProps {
  line: EncounterLoot
  /** Counted from 1. */
  place: number
  purses: readonly Purse[]
  /**
   * Name of the fund behind the treasure pool, or null where there is none.
   */
  poolFund: string | null
  isSelected: boolean
  /**
   * Gets the id as an argument, so one function serves all rows and the memoized row isn't
   * rendered again for a new closure.
   */
  onSelect: (id: string, isSelected: boolean) => void
  /** It has to be decided by now who receives it. */
  isInReview: boolean
  /**
   * Returns the whole line and not just the name, since naming may touch other fields too. Both
   * typing and pasting go through it.
   */
  nameLoot: (line: EncounterLoot, name: string) => EncounterLoot
  /** How many more things the encounter could hold. */
  room: number
  change: OpenEncounter['change']
}

/**
 * The function gets the line as it is when the change is applied, so two edits in a row build on
 * each other and not on the rendered line.
 */
type Edit = (next: (line: EncounterLoot) => EncounterLoot) => void

/** One thing that the party finds, and who gets it. */
export const LootRow = memo(function LootRow(props: LootRowProps) {
  const { line, place, purses, poolFund, isSelected, onSelect, isInReview, nameLoot, room, change } = props
  const { id, name, quantity, unitCopper, purseId, pool, catalogId, notes } = line
  // Other lines are passed on as the same objects, which spares their rows a new `line` prop. If
  // the line has been removed meanwhile, no id matches and no line is altered.
  const edit: Edit = (next) =>
    change((now) => ({ ...now, loot: now.loot.map((other) => (other.id === id ? next(other) : other)) }))
  const value = useTypedValue(unitCopper, (copper) => edit((now) => ({ ...now, unitCopper: copper })))
  // Works in two steps: the pasted rows go in at once with the values they came with, and better
  // values follow when the rules have been loaded. The clipboard has to be read before the first
  // `await`, because its data is available only while the event is being handled.
  const paste = async (event: ClipboardEvent) => {
    // The first party purse, or undefined if there is none; it is passed on for working out
    // owners.
    const [fund] = purses.filter(({ kind }) => kind === 'party')
    const goods = pastedGoods(event, { name, notes, owner: '' }, false, ownersAmong(purses, fund)) ?? []
    // Each remaining good gets a fresh id and is named like a typed one. The good is kept beside
    // its row, because the lookup further down needs it again.
    const found = goods
      .map((good) => ({ good, fields: lootFromPasted(good) }))
      // Lists of what somebody has also name what is used up.
      .filter(({ fields }) => fields.quantity > 0)
      .map(({ good, fields }) => ({ good, row: nameLoot({ ...newLootRow(randomId()), ...fields }, fields.name) }))
    // Nothing that reads as goods leaves the loot as it is.
    if (found.length === 0) return
    // One more than `room` fits, because the line that was pasted into gives up its own place.
    // With room for 3, pasting 4 items replaces 1 and adds 3, while 5 are refused as a whole.
    if (found.length > room + 1)
      return toast.warning(`There is room for ${countOf(room + 1, 'more item')} here, and you pasted ${found.length}.`)
    const rows = found.map(({ row }) => row)
    // The new rows take the place of this line, in the pasted order, and the lines around them
    // stay where they are.
    change((now) => ({ ...now, loot: now.loot.flatMap((other) => (other.id === id ? rows : other)) }))
    // A failed lookup is no reason to lose the paste: `byRules` is then undefined, and the loop
    // falls back to each good as it was pasted.
    const byRules = await valueByRules().catch(() => undefined)
    for (const { good, row } of found) {
      // Value and notes come from the same reading, so they are replaced together and the notes
      // can't describe another value.
      const { unitCopper: worth, notes: source } = lootFromPasted(byRules?.(good) ?? good)
      // Somebody may have written in it by now.
      const isAsPasted = (now: EncounterLoot) =>
        now.id === row.id && now.name === row.name && now.notes === row.notes && now.unitCopper === row.unitCopper
      // The comparison happens inside the updater, on the line as it is by then. Name, notes and
      // value have to be untouched; quantity and recipient aren't compared, and a change to them
      // survives because only the value and the notes are overwritten.
      if (worth !== row.unitCopper)
        change((now) => ({
          ...now,
          loot: now.loot.map((one) => (isAsPasted(one) ? { ...one, unitCopper: worth, notes: source } : one)),
        }))
    }
  }
  // Covers a line without a recipient as well as one whose purse isn't among the choices. Before
  // the review neither is marked, and a line for the pool needs no purse.
  const isLost = isInReview && !pool && !purses.some((purse) => purse.id === purseId)
  return (
    <li className="award-item">
      <input
        type="checkbox"
        className="checkbox-box"
        aria-label={`Select ${name.trim() || `item ${place}`}`}
        checked={isSelected}
        onChange={({ currentTarget }) => onSelect(id, currentTarget.checked)}
      />
      <span className="award-place figure" aria-hidden>
        {place}
      </span>
      <FantasyIcon entry={{ kind: 'items', name, catalogId, notes }} size={40} className="award-emblem" />
      <FormEntry label="Item name" className="award-called">
        <TextInput
          id={lootNameFieldId(id)}
          required
          aria-invalid={name === ''}
          maxLength={120}
          value={name}
          onPaste={(event) => void paste(event)}
          onChange={(text) => edit((now) => nameLoot(now, text))}
        />
      </FormEntry>
      <FormEntry label="Quantity" className="award-many">
        <NumberInput
          min={1}
          max={100_000}
          value={quantity}
          onChange={(count) => edit((now) => ({ ...now, quantity: count }))}
        />
      </FormEntry>
      <FormEntry label="Value each (gp)" className="award-value">
        <TextInput {...asTyped} {...value.field} {...selectOnArrival({})} />
      </FormEntry>
      <RecipientSelect
        label="Recipient"
        className="award-to"
        id={recipientFieldId(id)}
        aria-label={`Recipient for item ${place}`}
        aria-invalid={isLost}
        purses={purses}
        poolFund={poolFund}
        value={pool ? toPool : purseId}
        onChange={(to) =>
          change((now) => ({
            ...now,
            loot: reassignLoot(now.loot, new Set([id]), to === toPool ? { pool: true } : { purseId: to }),
          }))
        }
      />
      <div className="award-item-more">
        <p className="small hint figure" aria-live="polite">
          {value.fault ? (
            <span key={value.field.value} className="input-fault">
              {value.fault}
            </span>
          ) : (
            lootValueEcho(unitCopper, quantity)
          )}
        </p>
        <Details line={line} place={place} edit={edit} change={change} />
      </div>
      {(unitCopper > 0 || sumNamed(name) !== undefined) && namesMoney(name) && (
        <p className="award-doubt small">
          Is it money? An item has to be sold first, for less.{' '}
          <Button variant="ghost" onClick={() => change((now) => lootAsCoins(now, id))}>
            Add as coins
          </Button>
        </p>
      )}
    </li>
  )
})

/** A value as it is typed. While the text is refused, the value from before the typing holds, and no piece of the text. */
function useTypedValue(copper: number, onChange: (copper: number) => void) {
  // Undefined when nobody is typing, and the field then shows the stored value as formatted.
  // `before` is the value from before the first keystroke and stays the same until the text is
  // given up on blur.
  const [typing, setTyping] = useState<{ text: string; before: number }>()
  // Reads a bare number as gold and returns copper, with `mostLootValue` as the limit.
  const read = (text: string) => readMoney(text, 'gp', mostLootValue)
  const fault = typing && read(typing.text).fault
  return {
    fault,
    field: {
      value: typing?.text ?? formatGoldDecimal(copper),
      'aria-invalid': fault !== undefined,
      // Hands the fault to the browser's own form validation, so a check of the surrounding form
      // finds it. The ref is new at each render and so keeps up with the text; an empty string
      // clears the fault.
      ref: (input: HTMLInputElement | null) => input?.setCustomValidity(fault ?? ''),
      onChange: (text: string) => {
        // Starting from 5 gp (500 copper), typing “12” stores 1,200. If the next keystroke makes
        // the text unreadable, the value returns to 500 and not to 1,200, because `before` was
        // kept from the first keystroke.
        const before = typing?.before ?? copper
        setTyping({ text, before })
        const next = read(text).copper ?? before
        // Skips the update when the amount is the same, so retyping “5” as “5.0” doesn't count as
        // an edit.
        if (next !== copper) onChange(next)
      },
      // What can't be read waits to be mended.
      onBlur: () => fault === undefined && setTyping(undefined),
    },
  }
}

interface DetailsProps {
  line: EncounterLoot
  place: number
  edit: Edit
  change: OpenEncounter['change']
}

/** Notes, charges and what players see of it; most things have none of them. */
function Details({ line, place, edit, change }: DetailsProps) {
  // Stays true after the first opening. The fields aren't built for rows that nobody opens, but
  // once built they outlast closing the fold.
  const [wasOpen, setWasOpen] = useState(false)
  const { id, name, notes, unitCopper, unidentified } = line
  // Hints for the closed fold. Empty parts are dropped before the separator is added, so a line
  // with only notes reads “ · has notes”, and blank notes count as none.
  const about = [notes.trim() && 'has notes', itemDetailsLabel(line)].filter(Boolean).map((text) => ` · ${text}`)
  const set = (fields: Partial<EncounterLoot>) => edit((now) => ({ ...now, ...fields }))
  // What `ItemDetailsFields` returns replaces both values: the old pair is taken off the line
  // first, so one that is left out of the answer is really gone.
  const { uses, requiresAttunement } = itemDetails(line)
  // The order of the spreads matters: an empty name as the base, then what is there, then the
  // change. A field set to undefined is removed, so { name: 'Odd ring', value: 500 } with { value:
  // undefined } becomes { name: 'Odd ring' }.
  const setCover = (cover: Partial<NonNullable<EncounterLoot['unidentified']>>) =>
    edit((now) => ({ ...now, unidentified: defined({ name: '', ...now.unidentified, ...cover }) }))
  return (
    <Disclosure
      variant="inline"
      className="award-details encounter-fold"
      summary={
        <>
          Details<span className="hint">{about}</span>
        </>
      }
      onToggle={({ currentTarget }) => currentTarget.open && setWasOpen(true)}
    >
      {wasOpen && (
        <div className="award-stack">
          <div className="form-entries">
            <FormEntry label="Value each (cp)" width="half">
              <CoinInput max={mostLootValue} value={unitCopper} onChange={(copper) => set({ unitCopper: copper })} />
            </FormEntry>
            <FormEntry label="Item notes" width="all">
              <TextArea
                rows={2}
                maxLength={16_000}
                aria-label={`Notes for item ${place}`}
                value={notes}
                onChange={(notes) => set({ notes })}
              />
            </FormEntry>
          </div>
          <CheckboxRow
            label="Award unidentified"
            checked={unidentified !== undefined}
            onChange={(isCovered) =>
              edit(({ unidentified: _, ...now }) =>
                isCovered ? { ...now, unidentified: { name: 'Unidentified item' } } : now,
              )
            }
          />
          {unidentified && (
            <div className="form-entries">
              <FormEntry label="Name players see" width="half">
                <TextInput
                  maxLength={120}
                  aria-label={`Name players see for item ${place}`}
                  value={unidentified.name}
                  onChange={(name) => setCover({ name })}
                />
              </FormEntry>
              <FormEntry label="Value players see (cp, empty for unknown)" width="half">
                <CoinInput
                  aria-label={`Value players see for item ${place} (cp, empty for unknown)`}
                  nullable
                  value={unidentified.value}
                  onChange={(copper) => setCover({ value: copper })}
                />
              </FormEntry>
              <FormEntry label="Description players see" width="all">
                <TextArea
                  rows={2}
                  maxLength={4000}
                  aria-label={`Description players see for item ${place}`}
                  value={unidentified.description ?? ''}
                  onChange={(description) => setCover({ description: description || undefined })}
                />
              </FormEntry>
            </div>
          )}
          <ItemDetailsFields
            identification={false}
            itemName={name}
            value={defined({ uses, requiresAttunement })}
            onChange={(details) => edit(({ uses: _u, requiresAttunement: _r, ...now }) => ({ ...now, ...details }))}
          />
          <Button
            variant="remove"
            className="justify-self-start"
            onClick={() => change((now) => ({ ...now, loot: now.loot.filter((other) => other.id !== id) }))}
          >
            Remove item<span className="read-aloud"> {name}</span>
          </Button>
        </div>
      )}
    </Disclosure>
  )
}

/** Without the fields that were emptied. */
function defined<T extends object>(fields: T): { [Key in keyof T]: Exclude<T[Key], undefined> } {
  // Drops undefined alone; 0, false, null and empty text stay. It looks at the top level only. The
  // cast is needed because `Object.fromEntries` loses the types of the single keys.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as never
}
