/*
 * Draws one spell of the sheet as a fold: the prepare box and the summary stay visible, and the
 * fields exist only while it is open. The row keeps no copy of the spell, so each edit is sent up
 * with the row's index. While the spell still has its starting name, a list pasted into the name
 * is split into several spells, the first for this row and the rest for new ones.
 */
import { type ClipboardEvent, memo, useState } from 'react'
import type { SheetSpell } from '#model/records/characters/character-sheet.ts'
import { spellsInList, unreadSpell } from '#model/rules/sheet-import/sheet-lists.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { SheetRoll } from '../sheet-roll.tsx'
import { sheetInputs, SheetLongText, SheetNumber, SheetText } from './sheet-fields.tsx'
import type { SheetRows } from './use-sheet-rows.ts'

/**
 * The name doubles as a mark: a row mounted with it starts open, and the name field takes pasted
 * lists only while it is unchanged.
 */
export const newSpell: SheetSpell = {
  name: 'New spell',
  level: 0,
  prepared: false,
  description: '',
  formula: '',
  source: 'Custom content',
}

interface SpellRowProps {
  spell: SheetSpell
  index: number
  disabled: boolean
  /** Whoever plays the character prepares spells, whatever the DM has locked. */
  canPrepare: boolean
  /**
   * The index is an argument so that one function can serve all rows and stay the same between
   * renders; a closure made for each row would defeat the memo below.
   */
  onChange: (index: number, changes: Partial<SheetSpell>) => void
  onRemove: (index: number) => void
  onSpread: SheetRows<SheetSpell>['spread']
}

/** A character may know two hundred spells: the fields are there only while the row is open. */
export const SpellRow = memo(function SpellRow(props: SpellRowProps) {
  const { spell, index, disabled, canPrepare, onChange, onRemove, onSpread } = props
  const { name, level, prepared, formula, source } = spell
  // Whoever has just added it goes on in its name.
  const [isNew] = useState(name === newSpell.name)
  const [isOpen, setOpen] = useState(isNew)
  const change = (changes: Partial<SheetSpell>) => onChange(index, changes)
  // Closes all the fields alike. The prepare box goes past this and calls change itself, because
  // it follows canPrepare.
  const { field } = sheetInputs(spell, change, () => !disabled)
  const paste = (event: ClipboardEvent) => {
    const text = event.clipboardData.getData('text/plain')
    // One spell, with all that its book tells of it.
    if (/^casting time/im.test(text)) return
    // Spells from a list get the custom source, and the marker for an unread description is
    // swapped for the starting one, so it does not end up in the sheet.
    const [first, ...others] = spellsInList(text).map((told) => ({
      ...told,
      description: told.description === unreadSpell ? newSpell.description : told.description,
      source: newSpell.source,
    }))
    // A single spell or plain words return before preventDefault, so the browser pastes them into
    // the name as usual. A list of three makes this row the first and adds two at the end.
    if (!first || others.length === 0) return
    event.preventDefault()
    onSpread(index, first, others)
  }
  return (
    <div className="edit-spell">
      {/* Outside of the fold: many prepare a dozen anew each morning. */}
      <label>
        <input
          type="checkbox"
          className="checkbox-box"
          aria-label={`Prepare ${name}`}
          checked={prepared}
          disabled={!canPrepare}
          onChange={({ currentTarget }) => change({ prepared: currentTarget.checked })}
        />
      </label>
      <Disclosure
        open={isNew}
        onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
        summary={
          <>
            <FantasyIcon entry={{ kind: 'spells', name, source }} size={28} />
            <span>
              {name}
              <span className="hint font-normal">
                {' · '}
                {level === 0 ? 'Cantrip' : `Level ${level}`}
                {prepared && ' · Prepared'}
              </span>
            </span>
          </>
        }
      >
        {isOpen && (
          <div className="edit-entry edit-spell-fields">
            <SheetText
              label={`Spell ${index + 1} name`}
              {...field('name')}
              onPaste={name === newSpell.name ? paste : undefined}
            />
            <SheetNumber of={name} label="level" max={9} {...field('level')} />
            <SheetText of={name} label="roll formula" {...field('formula')} />
            <SheetLongText of={name} label="description" {...field('description')} />
            <p className="small hint whitespace-pre-line">{source}</p>
            <div className="edit-rolls">
              {formula && <SheetRoll kind="spell" of={index} label={`Roll ${name}`} />}
              {!disabled && (
                <Button variant="remove" onClick={() => onRemove(index)}>
                  Remove spell<span className="read-aloud"> {name}</span>
                </Button>
              )}
            </div>
          </div>
        )}
      </Disclosure>
    </div>
  )
})
