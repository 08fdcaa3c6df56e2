/*
 * Draws the character's details: names, level, experience, edition, portrait and the long texts.
 * Most inputs write straight into the open sheet through sheetInputs. The classes text does more:
 * on leaving the field, a level or spell ability newly read from it is copied to the sheet's own
 * fields. The portrait goes through a file input that turns the chosen picture into a string
 * before the sheet gets it.
 */
import { useRef, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { isUnnamedCharacter } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { usualProficiency, xpProgressText } from '#model/rules/characters/experience.ts'
import { levelFromClasses, spellAbilityFromClasses } from '#model/rules/sheet-import/sheet-from-reading.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { portraitFromFile } from '#platform/picture-file.ts'
import { WhoReadsSheet } from '../who-reads-sheet.tsx'
import { EditGroup } from './edit-group.tsx'
import { sheetInputs, SheetLongText, SheetNumber, SheetText } from './sheet-fields.tsx'

/**
 * Drawn in this order. The satisfies clause checks each key against the sheet while keeping the
 * literal names, which lets field(name) and sheet[name] know the exact type.
 */
const texts = [
  ['name', 'Character name'],
  ['species', 'Species'],
  ['classes', 'Classes / subclasses'],
  ['background', 'Background'],
  ['speed', 'Speed'],
] as const satisfies readonly [keyof CharacterSheet, string][]

/**
 * Drawn in this order in the second column, each as a long text field.
 */
const longTexts = [
  ['description', 'Personality & background'],
  ['features', 'Features, traits & custom content'],
  ['notes', 'Character notes'],
  ['source', 'Source credits'],
] as const satisfies readonly [keyof CharacterSheet, string][]

/**
 * The check goes one way: a value here must be an edition of the sheet, but an edition added to
 * the type and left out here raises no error.
 */
const editions = ['2014', '2024', 'custom'] as const satisfies readonly CharacterSheet['edition'][]

export function DetailsSection({ open }: { open: OpenSheet }) {
  const { sheet, change, mayChange } = open
  const { field } = sheetInputs(sheet, change, mayChange)
  const progress = xpProgressText(sheet)
  // Experience has no permission check of its own and follows the level. Where the level is
  // closed, the points show as a disabled field if the sheet has them and are left out if it has
  // none.
  const isLevelOpen = mayChange('level')
  // Only for the hint below the fields: it shows when the bonus differs from the usual one and the
  // edition is not custom. Nothing here corrects the bonus.
  const usualBonus = usualProficiency(sheet.level)
  /** On paper, one box says "Fighter 5". Only all of it tells the level: "Ranger 2024" begins with a 20. */
  const told = { level: levelFromClasses(sheet.classes), spellAbility: spellAbilityFromClasses(sheet.classes) }
  // Holds what the classes text told when its field got the focus. A ref is enough, because no
  // drawing depends on it.
  const toldBefore = useRef(told)
  // Runs when the classes field is left. If "Fighter 5" becomes "Fighter 6", the level told goes
  // from 5 to 6 and is written to the sheet. If only the spelling changes, the level told stays 5,
  // so a level set by hand to 7 is kept. A text that tells nothing leaves the sheet alone.
  const comeAlong = () => {
    // Each of the two is judged by itself, so a closed level does not keep the spell ability from
    // following.
    for (const name of ['level', 'spellAbility'] as const)
      if (told[name] !== undefined && told[name] !== toldBefore.current[name] && mayChange(name))
        change({ [name]: told[name] })
  }
  return (
    <div className="edit-columns">
      <EditGroup title="Character details">
        <div className="edit-fields">
          {texts.map(([name, label]) => (
            <SheetText
              key={name}
              label={label}
              {...field(name)}
              isAwaited={isUnnamedCharacter(sheet[name])}
              {...(name === 'classes' && { onFocus: () => void (toldBefore.current = told), onBlur: comeAlong })}
            />
          ))}
          <SheetNumber label="Character level" min={1} max={20} {...field('level')} />
          {(sheet.xp !== undefined || isLevelOpen) && (
            <SheetNumber
              label="Experience points"
              max={100_000_000}
              value={sheet.xp ?? 0}
              disabled={!isLevelOpen}
              onChange={(xp) => change({ xp })}
            />
          )}
          {sheet.milestoneLevel !== undefined && (
            <SheetNumber
              label="Milestone level"
              min={1}
              max={20}
              {...field('milestoneLevel')}
              value={sheet.milestoneLevel}
            />
          )}
          <SheetNumber isTotal={false} label="Proficiency bonus" max={20} {...field('proficiency')} />
          <SelectField label="Rules edition" options={editions} {...field('edition')} />
        </div>
        <p className="small hint">
          Stats and class features are editable. Level changes do not automatically change proficiency, HP, spells or
          features.
        </p>
        {sheet.edition !== 'custom' && sheet.proficiency !== usualBonus && (
          <p className="small">
            At level {sheet.level}, the proficiency bonus is usually {usualBonus}.
          </p>
        )}
        {progress && <p className="small">{progress}</p>}
        {mayChange('portrait') && (
          <div className="flex flex-wrap items-end gap-3">
            {/* The head, which shows it too, is out of sight here on a phone. */}
            <Person name={sheet.name} portrait={sheet.portrait} />
            <PortraitField onChoose={(portrait) => change({ portrait })} />
          </div>
        )}
      </EditGroup>
      <div className="edit-groups">
        {open.purse && <WhoReadsSheet purse={open.purse} />}
        {longTexts.map(([name, label]) => (
          <SheetLongText key={name} label={label} {...field(name)} />
        ))}
      </div>
    </div>
  )
}

/** Every save carries the portrait: it is cut to what a campaign can carry. */
function PortraitField({ onChoose }: { onChoose: (portrait: string) => void }) {
  const [error, setError] = useState('')
  // Takes the input element, not the event, because it is still needed after the wait for the
  // picture.
  const choose = async (input: HTMLInputElement) => {
    const file = input.files?.[0]
    // With no file chosen, the portrait and any message stay as they were.
    if (!file) return
    try {
      // The message is cleared only once a picture has been read and handed on, so an earlier
      // error stays in view during the next try.
      onChoose(await portraitFromFile(file))
      setError('')
    } catch (failure) {
      // A failure leaves the portrait alone, and the input is still emptied afterwards.
      setError(failureText(failure, 'That picture can’t be read.'))
    }
    // So that the same file can be chosen again.
    input.value = ''
  }
  return (
    <div className="min-w-0 flex-1">
      <FormField label="Portrait">
        <input
          type="file"
          className="input edit-file"
          aria-label="Character portrait"
          accept="image/png,image/jpeg,image/webp"
          onChange={({ currentTarget }) => void choose(currentTarget)}
        />
      </FormField>
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}
