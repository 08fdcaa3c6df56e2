/*
 * Lists the attacks of the open sheet with fields to edit them and buttons to roll attack and
 * damage. `useSheetRows` turns adding, changing and removing a row into a new list for
 * `open.change`. Whoever may not change attacks can still roll them.
 */
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { Button } from '#ui/controls/button.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { SheetRoll } from '../sheet-roll.tsx'
import { sheetInputs, SheetLongText, SheetNumber, SheetText } from './sheet-fields.tsx'
import { useSheetRows } from './use-sheet-rows.ts'

export function AttackRows({ open }: { open: OpenSheet }) {
  const { sheet, mayChange } = open
  // Attacks carry no id and may share a name, so rows are changed and removed by position, and
  // React gets its keys from here.
  const rows = useSheetRows(sheet.attacks, (attacks) => open.change({ attacks }))
  const disabled = !mayChange('attacks')
  return (
    <>
      <ul className="edit-entries">
        {sheet.attacks.map((attack, index) => {
          const { name } = attack
          // Binds the fields to this one attack: an edit arrives as the changed part and goes to
          // the row at `index`. One permission covers all its fields.
          const { field } = sheetInputs(
            attack,
            (part) => rows.change(index, part),
            () => !disabled,
          )
          return (
            <li key={rows.keys[index]} className="edit-entry edit-attack">
              <SheetText label={`Attack ${index + 1} name`} {...field('name')} />
              <SheetNumber of={name} label="attack bonus" min={-100} {...field('bonus')} />
              <SheetText of={name} label="damage dice" {...field('damage')} />
              <SheetLongText of={name} small label="notes" {...field('notes')} />
              <div className="edit-rolls">
                <SheetRoll kind="attack" of={index} label={`Roll ${name} attack`} />
                <SheetRoll kind="damage" of={index} label={`Roll ${name} damage`} />
                {!disabled && (
                  <Button variant="remove" onClick={() => rows.remove(index)}>
                    Remove attack<span className="read-aloud"> {name}</span>
                  </Button>
                )}
              </div>
            </li>
          )
        })}
      </ul>
      {!disabled && (
        <Button
          variant="secondary"
          onClick={intoNewRow(() => rows.add({ name: 'New attack', bonus: 0, damage: '1d6', notes: '' }))}
        >
          Add attack
        </Button>
      )}
    </>
  )
}
