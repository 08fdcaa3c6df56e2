/*
 * Shows a character's hit dice and limited resources, with buttons to use them up and to rest.
 * Edits of a row go through useSheetRows into change, while the two rests compute a new state from
 * the present sheet and hand it to spend. Two permissions run side by side: name, maximum and
 * recovery follow mayChange('resources'), but what remains follows isEditable, so a seat may count
 * down where the list itself is locked.
 */
import { Trash2 } from 'lucide-react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import type { SheetResource } from '#model/records/characters/character-sheet.ts'
import { afterLongRest, afterShortRest } from '#model/rules/characters/rest.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { useFullTotal } from '#ui/use-full-total.ts'
import { sheetInputs, SheetNumber, SheetText } from './sheet-fields.tsx'
import { useSheetRows } from './use-sheet-rows.ts'

/**
 * The satisfies check compares each word with the sheet's type but would not notice one missing
 * here: a new kind of recovery has to be added to this list to be offered.
 */
const recoveries = ['short', 'long', 'manual'] as const satisfies readonly SheetResource['recovery'][]

/** What is used up and comes back with a rest. */
export function ResourceRows({ open }: { open: OpenSheet }) {
  const { sheet, change, spend, mayChange, isEditable } = open
  // Each row edit arrives here as a whole new list, and only the resources field is passed on to
  // change.
  const rows = useSheetRows(sheet.resources, (resources) => change({ resources }))
  const disabled = !mayChange('resources')
  // One helper serves all rows. Focusing a maximum hands it that row's current and max; each new
  // maximum is then written in one change with the current that follow returns, so both reach the
  // sheet together.
  const full = useFullTotal()
  const rest = async () => {
    const isYes = await askConfirm({
      title: 'Take a long rest?',
      body: 'HP, spell slots, and short/long-rest resources are restored.',
      confirmLabel: 'Long rest',
    })
    // A declined dialog leaves the sheet alone. The short rest asks nothing and goes straight to
    // spend.
    if (isYes) spend(afterLongRest(sheet))
  }
  // Use takes one off, so 3 becomes 2, and it is closed at 0, so this button cannot bring the
  // count below zero.
  return (
    <>
      <div className="edit-fields edit-fields--roll">
        <SheetText label="Hit dice" {...sheetInputs(sheet, change, mayChange).field('hitDice')} />
        {!disabled && (
          <div className="flex flex-wrap gap-2">
            <Button variant="secondary" onClick={() => spend(afterShortRest(sheet))}>
              Restore short-rest resources
            </Button>
            <Button variant="secondary" onClick={() => void rest()}>
              Long rest
            </Button>
          </div>
        )}
      </div>
      <ul className="edit-entries">
        {sheet.resources.map(({ name, current, max, recovery }, index) => (
          <li key={rows.keys[index]} className="edit-entry edit-resource">
            <SheetText
              label={`Resource ${index + 1} name`}
              value={name}
              disabled={disabled}
              onChange={(text) => rows.change(index, { name: text })}
            />
            <SheetNumber
              of={name}
              label="remaining"
              value={current}
              disabled={!isEditable}
              onChange={(number) => rows.change(index, { current: number })}
            />
            <SheetNumber
              of={name}
              label="maximum"
              value={max}
              disabled={disabled}
              onFocus={() => full.onFocus(current, max)}
              onChange={(number) => rows.change(index, { max: number, current: full.follow(current, max, number) })}
            />
            <SelectField
              label="Recovery"
              aria-label={`${name} recovery`}
              options={recoveries}
              value={recovery}
              disabled={disabled}
              onChange={(recovery) => rows.change(index, { recovery })}
            />
            <Button
              variant="secondary"
              disabled={!isEditable || current <= 0}
              onClick={() => rows.change(index, { current: current - 1 })}
            >
              Use<span className="read-aloud"> {name}</span>
            </Button>
            {!disabled && (
              <IconButton className="btn--remove" label={`Remove resource ${name}`} onClick={() => rows.remove(index)}>
                <Trash2 className="ico" aria-hidden />
              </IconButton>
            )}
          </li>
        ))}
      </ul>
      {!disabled && (
        <Button
          variant="secondary"
          onClick={intoNewRow(() => rows.add({ name: 'New resource', current: 1, max: 1, recovery: 'long' }))}
        >
          Add resource
        </Button>
      )}
      <p className="small hint">
        {/* Where nothing else waits, a rest saves itself. */}
        {open.isDirty
          ? 'Hit dice, conditions and custom rules are managed manually. Save after resting.'
          : 'Hit dice, conditions and custom rules are managed manually.'}
      </p>
    </>
  )
}
