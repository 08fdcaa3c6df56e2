/*
 * Draws the combat part of the sheet editor: hit points, defence, death saves, initiative, attacks
 * and limited-use resources. Plain inputs are bound through sheetInputs, built from the sheet, its
 * change function and its permission check, so an edit lands in the open sheet at once. Damage and
 * healing go through changeHitPoints instead, and that control remembers the last amount so that
 * it can be taken back. Attacks are edited as rows, and the row hook hands a whole attack list
 * back to the sheet's change function.
 */
import { useRef, useState } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import { initiativeBonus } from '#model/rules/characters/trained-bonus.ts'
import { withHitPoints } from '#model/rules/characters/hit-points.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { HeardHitPoints } from '#ui/heard-hit-points.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { LastHit } from '#ui/last-hit.tsx'
import { useFullTotal } from '#ui/use-full-total.ts'
import { SheetRoll } from '../sheet-roll.tsx'
import { EditGroup } from './edit-group.tsx'
import { ResourceRows } from './resource-rows.tsx'
import { sheetInputs, SheetLongText, SheetNumber, SheetText } from './sheet-fields.tsx'
import { useSheetRows } from './use-sheet-rows.ts'

export function CombatSection({ open }: { open: OpenSheet }) {
  const { sheet, change, mayChange, isEditable } = open
  const { field, tick } = sheetInputs(sheet, change, mayChange)
  // Links the current hit points to the maximum while the maximum is being typed. Focus notes both
  // values as they stand, and each change then asks follow for the hit points that suit the new
  // maximum. Both go out in one change, so the sheet never holds the new maximum with hit points
  // still waiting to follow.
  const full = useFullTotal()
  return (
    <div className="edit-columns">
      <EditGroup title="Health & defense">
        <div className="edit-fields">
          <SheetNumber isVital label="Current HP" {...field('hp')} />
          <SheetNumber
            isVital
            label="Maximum HP"
            value={sheet.maxHp}
            disabled={!mayChange('maxHp')}
            onFocus={() => full.onFocus(sheet.hp, sheet.maxHp)}
            onChange={(maxHp) => change({ maxHp, hp: full.follow(sheet.hp, sheet.maxHp, maxHp) })}
          />
          <SheetNumber label="Temporary HP" {...field('tempHp')} />
          <SheetNumber label="Armor class" {...field('ac')} />
        </div>
        <DamageHealControl open={open} disabled={!isEditable} />
        <SheetText label="Conditions" {...field('conditions')} />
        <div className="edit-fields">
          <SheetNumber label="Death save successes" max={3} {...field('deathSuccesses')} />
          <SheetNumber label="Death save failures" max={3} {...field('deathFailures')} />
        </div>
        <SheetRoll kind="death" label="Roll death saving throw" />
        <p className="small hint">
          Record the outcome in the counters above; rolls do not apply death-save rules automatically.
        </p>
        <CheckboxRow label="Inspiration" {...tick('inspiration')} />
      </EditGroup>
      <div className="edit-groups">
        <EditGroup title="Initiative & attacks">
          <div className="edit-fields edit-fields--roll">
            <SheetRoll kind="initiative" label={`Initiative ${signedNumber(initiativeBonus(sheet))}`} />
            <SheetNumber label="Initiative extra bonus" min={-100} {...field('initiative')} />
          </div>
          <AttackRows open={open} />
        </EditGroup>
        <EditGroup title="Limited-use resources">
          <ResourceRows open={open} />
        </EditGroup>
      </div>
    </div>
  )
}

type HitPoints = Pick<OpenSheet['sheet'], 'hp' | 'tempHp'>

/**
 * Temporary hit points count in full: 10 hp with 5 temporary is 15. A hit that takes only
 * temporary points therefore still shows as a loss.
 */
const allOf = ({ hp, tempHp }: HitPoints) => hp + tempHp
/**
 * Compares the numbers, not the objects, since a sheet that has been changed or saved may be a new
 * object with the same hit points.
 */
const hasSame = (one: HitPoints, other: HitPoints) => one.hp === other.hp && one.tempHp === other.tempHp

/**
 * The offer to take back stands only while the sheet still has the hit points noted as after; any
 * other change to hp or tempHp hides it by passing 0. Going from 12 + 3 to 10 + 0 gives 15 - 10 =
 * 5 lost, while healing from 10 to 14 gives -4.
 */
function DamageHealControl({ open, disabled }: { open: OpenSheet; disabled: boolean }) {
  const { sheet, isDirty, change, changeHitPoints, save } = open
  const [amount, setAmount] = useState(1)
  // Marks the element whose fields reportFault looks at before an amount is applied.
  const part = useRef<HTMLDivElement>(null)
  /** The hit points before the last amount, and after it: as long as they are so, it can be taken back. */
  const [last, setLast] = useState<Record<'before' | 'after', HitPoints>>()
  const apply = (sign: 1 | -1) => {
    // A reported fault ends it here, before the sheet or the remembered hit is touched.
    if (reportFault(part.current)) return
    changeHitPoints(sign * amount)
    // The same signed amount is worked out again on the sheet of this render, which
    // changeHitPoints cannot alter within this call. So sheet is still the state before: an amount
    // of 7 as damage passes -7 to both.
    const after = withHitPoints(sheet, sign * amount)
    // Who was down already lost no more: the hit before can still be taken back.
    if (!hasSame(after, sheet)) setLast({ before: sheet, after })
  }
  const takeBack = () => {
    // Both numbers are put back as they were, not by adding the amount again, which could miss
    // points that a limit had cut off. Other fields of the sheet stay as they are now.
    if (!last) return
    const { hp, tempHp } = last.before
    change({ hp, tempHp })
    // As the hit was, unless something else waits.
    if (!isDirty) void save()
    // Forgotten once used, so one hit cannot be taken back twice.
    setLast(undefined)
  }
  return (
    <div ref={part} className="edit-harm">
      <SheetNumber
        isTotal={false}
        label="Damage / healing amount"
        value={amount}
        disabled={disabled}
        onChange={setAmount}
      />
      <Button variant="secondary" className="tap tap--loss" disabled={disabled} onClick={() => apply(-1)}>
        Apply damage
      </Button>
      <Button variant="secondary" className="tap tap--gain" disabled={disabled} onClick={() => apply(1)}>
        Heal
      </Button>
      <LastHit
        lost={last && !disabled && hasSame(last.after, sheet) ? allOf(last.before) - allOf(last.after) : 0}
        onTakeBack={takeBack}
      />
      <HeardHitPoints name={sheet.name} hp={sheet.hp} max={sheet.maxHp} temporary={sheet.tempHp} />
    </div>
  )
}

function AttackRows({ open }: { open: OpenSheet }) {
  const { sheet, mayChange } = open
  // The hook works on the whole list: whatever row is changed, added or removed, the sheet gets a
  // complete attacks array. Its keys, not the index, identify the rows to React, because an index
  // passes to another attack when one above it is removed.
  const rows = useSheetRows(sheet.attacks, (attacks) => open.change({ attacks }))
  const disabled = !mayChange('attacks')
  return (
    <>
      <ul className="edit-entries">
        {sheet.attacks.map((attack, index) => {
          const { name } = attack
          // Binds the inputs to one attack instead of the sheet. A change carries just the edited
          // part and the row's index, and one permission for the whole list decides for each
          // field.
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
