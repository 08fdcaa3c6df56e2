/*
 * Draws the equipment as a long list of editable rows, with the total weight and the buttons for
 * adding lines and filling in values. A line whose id matches a holding of the purse is paired
 * with it, and that holding decides the picture, how many a player may enter and whether the item
 * may be described. Rows report changes by index to the row hook, which hands the whole list to
 * the sheet. Pasting into a name can fill several lines at once.
 */
import { type ClipboardEvent, type KeyboardEvent, memo, useMemo } from 'react'
import { emptyLine } from '#ledger/sheets/sheet-draft.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { SheetEquipmentLine } from '#model/records/characters/character-sheet.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isDeed } from '#model/rules/characters/sheet-locks.ts'
import { isSum } from '#model/rules/items/line-of-list.ts'
import { isUnidentified, toldHolding } from '#model/rules/items/told-holding.ts'
import { toast } from '#platform/toasts.ts'
import { pastedGoods } from '#shell/pasted-goods.ts'
import { listHint } from '#shell/pasted-lines.ts'
import { readPasted } from '#shell/read-pasted.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { LedgerArt } from '../../ledger-art.tsx'
import { MissingValues } from './missing-values.tsx'
import { FieldLabel, sheetInputs, SheetLongText, SheetNumber, SheetText } from './sheet-fields.tsx'
import { type SheetRows, useSheetRows } from './use-sheet-rows.ts'

interface EquipmentRowsProps {
  open: OpenSheet
  /** The campaign's goods that the purse holds. */
  held: readonly Holding[]
}

export function EquipmentRows({ open, held }: EquipmentRowsProps) {
  const { sheet, change, mayChange, isEditable } = open
  const { equipment } = sheet
  // Each edit replaces the sheet's equipment with a whole new list.
  const rows = useSheetRows(equipment, (next) => change({ equipment: next }))
  // Saves searching all holdings for each row. A line without an id, or with one the purse does
  // not hold, gets no holding.
  const byId = useMemo(() => new Map(held.map((holding) => [holding.id, holding])), [held])
  const mayEdit = mayChange('equipment')
  const { add } = rows
  // Keeps its identity as long as add does. The last row gets it as onNext, and a new function on
  // every render would make that memoized row draw again.
  const addNew = useMemo(() => intoNewRow(() => add(emptyLine)), [add])
  // Every line counts, equipped or not: 2 at 3 and 1 at 10 make 16. A line with weight 0 adds
  // nothing, which is why such lines are counted apart.
  const weight = equipment.reduce((sum, line) => sum + line.quantity * line.weight, 0)
  // Loot and most goods come without one: "0" beside a suit of plate would be no weight at all.
  const unweighed = equipment.filter(({ kind, weight: each }) => kind !== 'property' && each === 0).length
  return (
    <>
      <LongList
        items={equipment.map((line, index) => ({ line, index }))}
        keyOf={({ index }) => String(rows.keys[index])}
        rowHeight={100}
        label="Equipment"
      >
        {({ line, index }) => (
          <EquipmentRow
            line={line}
            index={index}
            holding={line.id === undefined ? undefined : byId.get(line.id)}
            isEditable={isEditable}
            mayEdit={mayEdit}
            onChange={rows.change}
            onRemove={rows.remove}
            onSpread={rows.spread}
            onNext={mayEdit && index === equipment.length - 1 ? addNew : undefined}
          />
        )}
      </LongList>
      <p>
        Loadout weight: <strong>{weight.toLocaleString('en')}</strong>
        {unweighed > 0 && <span className="hint"> · {countOf(unweighed, 'entry', 'entries')} without a weight</span>}
      </p>
      {mayEdit && (
        <div className="flex flex-wrap items-center gap-3">
          <Button variant="secondary" onClick={addNew}>
            Add equipment
          </Button>
          <span className="small hint">{listHint}</span>
          <MissingValues open={open} isClosed={({ id = '' }) => isUnidentified(byId.get(id))} />
        </div>
      )}
    </>
  )
}

interface EquipmentRowProps {
  line: SheetEquipmentLine
  index: number
  holding: Holding | undefined
  isEditable: boolean
  mayEdit: boolean
  /**
   * The handlers take the row's index, so all rows can share the same functions instead of each
   * getting a new closure.
   */
  onChange: SheetRows<SheetEquipmentLine>['change']
  onRemove: SheetRows<SheetEquipmentLine>['remove']
  onSpread: SheetRows<SheetEquipmentLine>['spread']
  /** Begins the next one, where this is the last. */
  onNext: ((event: KeyboardEvent<HTMLElement>) => void) | undefined
}

/**
 * Memoized, so that a row whose props are unchanged is not drawn again when another line is
 * edited. That works only while the list passes the same line objects and handlers.
 */
const EquipmentRow = memo(function EquipmentRow(props: EquipmentRowProps) {
  const { line, index, holding, isEditable, mayEdit, onChange, onRemove, onSpread, onNext } = props
  const { name, quantity, unitCopper, notes } = line
  // The DM alone says what it is, and elsewhere.
  const mayDescribe = mayEdit && !isUnidentified(holding)
  // Adds this row's index, so the fields below need to name only what changes.
  const change = (changes: Partial<SheetEquipmentLine>) => onChange(index, changes)
  // Whoever may describe the item has every field. For an unidentified item, even an editor gets
  // only quantity and equipped. Those two are also open to someone without the equipment
  // permission, if the sheet is editable and the line is not a deed.
  const { field, tick } = sheetInputs(line, change, (part) => {
    const isUse = part === 'quantity' || part === 'equipped'
    return mayDescribe || (isUse && (mayEdit || (isEditable && !isDeed(line))))
  })
  // Text that yields no goods leaves the sheet alone. Otherwise sums of money are set aside with a
  // warning and the first real good goes into this row. Three goods and one sum give this row the
  // first good, two further lines, and a message naming the sum.
  const paste = (event: ClipboardEvent) => {
    const pasted = pastedGoods(event, { name, notes, weight: '' }) ?? []
    // Taken after the sums are filtered out, so a sum at the top of the pasted list does not use
    // up this row.
    const [first, ...others] = pasted.filter((good) => !isSum(good.name))
    const sums = pasted.filter((good) => isSum(good.name)).map((good) => good.name)
    if (sums.length > 0) toast.warning(`Coins have fields of their own, and were left out: ${joinNames(sums)}.`)
    if (first)
      onSpread(
        index,
        readPasted(first),
        others.map((good) => ({ ...emptyLine, ...readPasted(good) })),
      )
  }
  // What players have, they can use up, but not add to.
  const most = mayEdit ? Number.MAX_SAFE_INTEGER : (holding?.quantity ?? quantity)
  // For a player, a line with a holding is capped at what the holding has: 5 held can go down to 3
  // and back up to 5. Without a holding the cap is the line's own quantity, so once it is lowered
  // from 5 to 3 the cap is 3 as well.
  return (
    <div className="edit-entry edit-item">
      {holding ? <LedgerArt holding={toldHolding(holding)} size={36} /> : <FantasyIcon entry={{ name }} size={36} />}
      <SheetText
        label={`Item ${index + 1} name`}
        {...field('name')}
        onPaste={paste}
        onEnter={name === emptyLine.name ? undefined : onNext}
      />
      <SheetNumber of={name} label="quantity" max={most} {...field('quantity')} />
      <SheetNumber of={name} label="unit weight" step="any" {...field('weight')} />
      <CheckboxRow
        label={
          <>
            Equip<span className="read-aloud"> {name}</span>
          </>
        }
        {...tick('equipped')}
      />
      {!mayDescribe && unitCopper !== undefined && unitCopper > 0 && (
        <p className="small hint">Value each: {formatCopper(unitCopper)}</p>
      )}
      {mayDescribe && (
        <div className="edit-item-value">
          <CoinAmountField
            label={<FieldLabel of={name} label="value each (cp)" />}
            required={false}
            nullable
            value={unitCopper}
            onChange={(copper) => change({ unitCopper: copper })}
          />
        </div>
      )}
      {(mayDescribe || notes) && <SheetLongText small of={name} label="notes" {...field('notes')} />}
      {mayEdit && (
        <Button variant="remove" onClick={() => onRemove(index)}>
          Remove item<span className="read-aloud"> {name}</span>
        </Button>
      )}
    </div>
  )
})
