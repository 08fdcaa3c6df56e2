/*
 * Lays out the magic of a sheet: the slots for each spell level, the casting ability with its
 * bonuses, and the list of spells. Both lists are edited through useSheetRows, which builds a
 * whole new list for each edit and passes it to the sheet's change. Spending a slot and preparing
 * a spell need only isEditable, while altering the lists themselves needs mayChange for that
 * field. Spells can come from three places: a custom row, a list pasted into such a row, or the
 * Open5e search.
 */
import { useState } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { abilityKeys, signedNumber } from '#model/records/characters/abilities.ts'
import type { SheetSpell } from '#model/records/characters/character-sheet.ts'
import { spellNumbers } from '#model/rules/characters/trained-bonus.ts'
import { listHint } from '#shell/pasted-lines.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { Notches } from '../notches.tsx'
import { SheetRoll } from '../sheet-roll.tsx'
import { EditGroup } from './edit-group.tsx'
import { sheetInputs, SheetNumber } from './sheet-fields.tsx'
import { newSpell, SpellRow } from './spell-row.tsx'
import { useSheetRows } from './use-sheet-rows.ts'

/**
 * The dynamic import keeps the search code out of this module, and the named export is picked by
 * hand because that module has no default one.
 */
const Open5eSpellSearch = lazyPart(async () => (await import('./open5e-spell-search.tsx')).Open5eSpellSearch, '')

export function SpellsSection({ open }: { open: OpenSheet }) {
  return (
    <div className="edit-columns">
      <EditGroup title="Spell slots">
        <SlotRows open={open} />
      </EditGroup>
      <EditGroup title="Spellcasting">
        <CastingFields open={open} />
        <Spells open={open} />
      </EditGroup>
    </div>
  )
}

const slotLevels = [1, 2, 3, 4, 5, 6, 7, 8, 9]

function SlotRows({ open }: { open: OpenSheet }) {
  const { sheet, change, mayChange, isEditable } = open
  const { slots } = sheet
  const rows = useSheetRows(slots, (next) => change({ slots: next }))
  // The lowest level without a row is the next to be added: with 1, 2 and 4 present it is 3, and
  // the new row goes to the end of the list. With all nine present it is undefined and the button
  // disappears. A new row has a maximum of 0, so its use button stays closed until that is raised.
  const missing = slotLevels.find((level) => !slots.some((slot) => slot.level === level))
  const disabled = !mayChange('slots')
  // The used field may go up to 99 whatever the maximum is, so the notches are held at zero: 3
  // used of 2 would otherwise give -1 left.
  return (
    <>
      <ul className="edit-entries">
        {slots.map(({ level, max, used }, index) => (
          <li key={rows.keys[index]} className="edit-entry edit-slot">
            <p className="font-semibold">
              Level {level}
              <Notches left={Math.max(0, max - used)} max={max} />
            </p>
            <Button
              variant="secondary"
              disabled={!isEditable || used >= max}
              onClick={() => rows.change(index, { used: used + 1 })}
            >
              Use level {level} slot
            </Button>
            <SheetNumber
              of={`Level ${level} slots`}
              label="used"
              max={99}
              value={used}
              disabled={!isEditable}
              onChange={(number) => rows.change(index, { used: number })}
            />
            <SheetNumber
              of={`Level ${level} slots`}
              label="maximum"
              max={99}
              value={max}
              disabled={disabled}
              onChange={(number) => rows.change(index, { max: number })}
            />
          </li>
        ))}
      </ul>
      {!disabled && missing !== undefined && (
        <Button variant="secondary" onClick={intoNewRow(() => rows.add({ level: missing, max: 0, used: 0 }))}>
          Add spell slot level
        </Button>
      )}
      <p className="small hint">
        Spend slots explicitly, including for upcasting. Spell rolls do not spend slots or apply effects automatically.
      </p>
    </>
  )
}

function CastingFields({ open }: { open: OpenSheet }) {
  const { sheet, change, mayChange } = open
  const { field } = sheetInputs(sheet, change, mayChange)
  // Worked out anew from the whole sheet at each render, so attack and save DC follow a changed
  // ability or extra bonus at once.
  const { attack, saveDc } = spellNumbers(sheet)
  return (
    <>
      <div className="edit-fields edit-fields--casting">
        <SelectField
          label="Spellcasting ability"
          options={abilityKeys.map((ability) => ({ value: ability, label: ability.toUpperCase() }))}
          {...field('spellAbility')}
        />
        <SheetNumber label="Spell attack extra bonus" min={-100} {...field('spellAttackExtra')} />
        <SheetNumber label="Spell DC extra bonus" min={-100} {...field('spellDcExtra')} />
      </div>
      <div className="edit-fields edit-fields--roll">
        <SheetRoll kind="spellAttack" label={`Spell attack ${signedNumber(attack)}`} />
        <p className="self-center">
          Spell save DC: <strong>{saveDc}</strong>
        </p>
      </div>
    </>
  )
}

function Spells({ open }: { open: OpenSheet }) {
  const { spells } = open.sheet
  const rows = useSheetRows(spells, (next) => open.change({ spells: next }))
  // As they are when this is opened: whoever types a level goes on in the same place.
  const [levels] = useState(() => new Map(rows.keys.map((key, index) => [key, spells[index]?.level])))
  // The index is noted before sorting, because change, remove and spread work on positions in the
  // sheet's own list and not on the order shown. Rows added since the opening have no entry in
  // levels and count as 10, behind level 9; the sort is stable, so they stay in the order they
  // came. Levels 3 and 0 with a new row thus show as 0, 3, new.
  const byLevel = spells
    .map((spell, index) => ({ spell, index, key: rows.keys[index] ?? 0 }))
    .toSorted((a, b) => (levels.get(a.key) ?? 10) - (levels.get(b.key) ?? 10))
  const disabled = !open.mayChange('spells')
  // Cantrips are left out even when ticked: one ticked cantrip and two ticked spells of level 1
  // give 2.
  const chosen = spells.filter(({ level, prepared }) => level > 0 && prepared).length
  // A thumb taps twice, and who learns a level's spells one by one loses count.
  const learn = (spell: SheetSpell) => {
    // Name and source must both match for a spell to be skipped, so one of the same name from
    // another source still gets in. Custom rows call rows.add directly and may repeat.
    if (!spells.some(({ name, source }) => name === spell.name && source === spell.source)) rows.add(spell)
  }
  return (
    <>
      {spells.length > 0 && (
        <p className="small hint">
          Tick a spell to prepare it. <span aria-live="polite">{chosen} prepared.</span>
        </p>
      )}
      <div>
        {byLevel.map(({ spell, index, key }) => (
          <SpellRow
            key={key}
            spell={spell}
            index={index}
            disabled={disabled}
            canPrepare={open.isEditable}
            onChange={rows.change}
            onRemove={rows.remove}
            onSpread={rows.spread}
          />
        ))}
      </div>
      {!disabled && (
        <>
          <div className="flex flex-wrap items-center gap-3">
            <Button variant="secondary" onClick={intoNewRow(() => rows.add(newSpell))}>
              Add custom spell
            </Button>
            <span className="small hint">{listHint}</span>
          </div>
          <Open5eSpellSearch onAdd={learn} />
        </>
      )}
    </>
  )
}
