import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { Button } from '#ui/controls/button.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { SheetRoll } from '../sheet-roll.tsx'
import { SheetLongText, SheetNumber, SheetText } from './sheet-fields.tsx'
import { useSheetRows } from './use-sheet-rows.ts'

export function AttackRows({ open }: { open: OpenSheet }) {
  const { sheet, mayChange } = open
  const rows = useSheetRows(sheet.attacks, (attacks) => open.change({ attacks }))
  const disabled = !mayChange('attacks')
  return (
    <>
      <ul className="edit-entries">
        {sheet.attacks.map(({ name, bonus, damage, notes }, index) => {
          const field = { of: name, disabled }
          return (
            <li key={rows.keys[index]} className="edit-entry edit-attack">
              <SheetText
                label={`Attack ${index + 1} name`}
                value={name}
                disabled={disabled}
                onChange={(text) => rows.change(index, { name: text })}
              />
              <SheetNumber
                {...field}
                label="attack bonus"
                min={-100}
                value={bonus}
                onChange={(number) => rows.change(index, { bonus: number })}
              />
              <SheetText
                {...field}
                label="damage dice"
                value={damage}
                onChange={(text) => rows.change(index, { damage: text })}
              />
              <SheetLongText
                {...field}
                small
                label="notes"
                value={notes}
                onChange={(text) => rows.change(index, { notes: text })}
              />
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
