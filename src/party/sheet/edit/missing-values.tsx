/*
 * Offers a button that looks up prices for equipment without a value and writes the matches into
 * the open sheet. The price list is loaded on demand, so the sheet may change between the press
 * and the result; the work is therefore done on the latest sheet. The outcome is kept to tell the
 * user what was filled and what had no match.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { emptyLine } from '#ledger/sheets/sheet-draft.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { refuse } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { SheetEquipmentLine } from '#model/records/characters/character-sheet.ts'
import { loadItemValuer } from '#model/rules/worth/load-item-valuer.ts'
import type { ValuedEquipment } from '#model/rules/worth/value-equipment.ts'
import { Button } from '#ui/controls/button.tsx'

interface MissingValuesProps {
  open: OpenSheet
  /** What stays as it is. */
  isClosed: (line: SheetEquipmentLine) => boolean
}

/** Gives equipment without a value its usual price, for the user to look through. */
export function MissingValues({ open, isClosed }: MissingValuesProps) {
  // Lets fill read the sheet as it is after the wait. The open of the render that was pressed
  // would overwrite edits made while the prices loaded.
  const latest = useRef(open)
  // Has no dependency list, so it runs after every commit.
  useLayoutEffect(() => {
    latest.current = open
  })
  const status = useRef<HTMLParagraphElement>(null)
  const [filled, setFilled] = useState<ValuedEquipment>()
  const fill = async () => {
    // A failed load ends fill here with a readable message, before the sheet is touched.
    const valuer = await loadItemValuer().catch(() =>
      refuse('The price list could not be loaded. Check your connection, then try again.'),
    )
    const { sheet, change } = latest.current
    const asked = sheet.equipment.filter((line) => !isClosed(line))
    const result = valuer(asked, sheet.edition)
    // Pairs each line with its result by position, so the valuer must keep the order of what it
    // was asked. The lines themselves are the keys: asked and the map below must use the same
    // sheet's objects. Closed lines are not in the map and stay as they are.
    const found = new Map(asked.map((line, index) => [line, result.equipment[index]]))
    if (result.valued.length > 0) change({ equipment: sheet.equipment.map((line) => found.get(line) ?? line) })
    setFilled(result)
    // The button goes with the last missing value.
    status.current?.focus()
  }
  // A value of 0 counts as missing, just like none at all. Property and closed lines never bring
  // up the button.
  const isMissing = open.sheet.equipment.some((line) => line.kind !== 'property' && !line.unitCopper && !isClosed(line))
  // The paragraph stays even when empty, so it can take the focus when the button goes. A notice
  // of filled values shows only while the sheet has unsaved changes.
  return (
    <>
      {isMissing && (
        <Button variant="secondary" onClick={() => void reportFailure(fill)}>
          Fill missing values from the SRD
        </Button>
      )}
      <p ref={status} role="status" tabIndex={-1} className="small hint basis-full">
        {filled && (open.isDirty || filled.valued.length === 0) && noticeOf(filled)}
      </p>
    </>
  )
}

function noticeOf({ valued, unmatched: left }: ValuedEquipment): string {
  // Lines still bearing the blank line's name are left out, since that name tells the user
  // nothing.
  const unmatched = left.filter((name) => name !== emptyLine.name)
  if (valued.length === 0) return 'No unpriced items matched the SRD.'
  const rest = unmatched.length > 0 ? ` No SRD match: ${unmatched.join(', ')}.` : ''
  return `Filled ${countOf(valued.length, 'value')} from the SRD.${rest} Review, then Save character.`
}
