/*
 * Puts what was read from a character file into a dialog, so that somebody can compare it with
 * their original and then cancel or go on. All of it comes in through the props and nothing is
 * stored here: choosing another character, closing and using the sheet go back to the caller as
 * callbacks. Before drawing, SheetReview works out which coin texts were left uncounted and which
 * fields the file didn't give. The purse and the item values have small components of their own,
 * which appear only if the caller passes data for them.
 */
import { countOf, joinNames } from '#model/base/text.ts'
import { type AbilityKey, abilityKeys } from '#model/records/characters/abilities.ts'
import { formatCoins, formatCopper } from '#model/base/money/money-text.ts'
import { type Coins, sameCoins } from '#model/base/money/coins.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { sheetFieldNames } from '#model/records/characters/sheet-permissions.ts'
import { sheetAbilities } from '#model/rules/sheet-import/sheet-fields.ts'
import type { ValuedEquipment } from '#model/rules/worth/value-equipment.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AbilityMarks } from './ability-marks.tsx'
import type { ReviewedSheet } from './review-sheet-file.ts'
import { SheetTexts } from './sheet-texts.tsx'

/**
 * What was read from the file comes by way of ReviewedSheet; the fields here are added by whoever
 * opens the dialog.
 */
interface SheetReviewProps extends ReviewedSheet {
  /** Of the character that the file is for. */
  purse: { now: Coins; after: Coins } | undefined
  /** What the file has for the character, and only the DM may change. */
  locked: readonly (keyof CharacterSheet)[]
  /**
   * While true, Cancel and "Use reviewed character" are disabled, and a request of the dialog to
   * close is ignored, so that onClose isn't called in the middle of the work.
   */
  isBusy: boolean
  error: string
  /** Takes another one of those in the file. */
  onChoose: (sheet: CharacterSheet) => void
  /**
   * Gets no sheet: the caller has to know which one is open, and so must pass the one from
   * onChoose back in as `sheet`.
   */
  onUse: () => void
  onClose: () => void
  returnFocus: string
}

/** Shows what a file would bring, before anything of it is taken over. */
export function SheetReview(props: SheetReviewProps) {
  // `unclear` may be missing and then counts as empty; `supplied` keeps its undefined, which means
  // something else than an empty list further down.
  const { sheet, among, supplied, unclear = [], reading, purse, locked, warnings, pricing } = props
  const { isBusy, error, onChoose, onUse, onClose, returnFocus } = props
  const { name, classes, species, hp, maxHp, ac, attacks, spells, equipment, resources, coins } = sheet
  // What a thing is worth came with it.
  const priced = equipment.flatMap(({ unitCopper, notes }) => (unitCopper === undefined ? [] : [notes]))
  // A text is dropped here if a thing with a price has exactly "Imported: " and that text as its
  // notes. With "Ruby 50 gp" uncounted and a ruby whose notes are "Imported: Ruby 50 gp", the
  // review stays silent, as the value came along with the ruby. Without a unitCopper on the thing,
  // the text is still listed.
  const uncounted = reading?.uncounted?.filter((text) => !priced.includes(`Imported: ${text}`)) ?? []
  // Without `supplied` nobody knows what the file said, so nothing is called missing; an empty
  // list would name every field instead. Fields that weren't understood count as supplied, or they
  // would be named twice: as "Not understood" and as "Not found".
  const missing = supplied ? missingFields([...supplied, ...unclear.map(({ field }) => field)]) : []
  return (
    <ThemedDialog
      open
      title="Review imported character"
      returnFocus={returnFocus}
      onOpenChange={(open) => !open && !isBusy && onClose()}
    >
      <div className="grid gap-4">
        <p className="small">
          Compare these values with your original. Scans can misread numbers; missing fields use editor defaults. You
          can correct every tab before saving an existing character. Campaign permissions still apply.
        </p>
        {among && (
          <SelectField
            label="Character in this file"
            options={among.map((one) => ({ value: one.purse.id, label: one.sheet.name }))}
            value={among.find((one) => one.sheet === sheet)?.purse.id}
            onChange={(id) => onChoose(among.find(({ purse }) => purse.id === id)?.sheet ?? sheet)}
          />
        )}
        {warnings.length > 0 && (
          <ul className="banner grid gap-1">
            {warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
        <section className="sheet grid gap-3" data-tone="paper">
          <div>
            <h3 className="subheading">{name}</h3>
            <p>{[classes, species, `HP ${hp}/${maxHp}`, `AC ${ac}`].filter(Boolean).join(' · ')}</p>
          </div>
          <AbilityMarks score={(ability) => sheet.scores[ability]} />
          <p className="small">
            {countOf(attacks.length, 'attack')} · {countOf(spells.length, 'spell')} with explicit levels ·{' '}
            {countOf(equipment.length, 'inventory entry', 'inventory entries')} ·{' '}
            {countOf(resources.length, 'resource')} · {formatCoins(coins)}
          </p>
          {purse && <PurseChange {...purse} />}
          {locked.length > 0 && (
            <p>
              Left out, as only your DM may change it: {joinNames(locked.map((field) => `“${sheetFieldNames[field]}”`))}
              . To bring it along, ask them to open it first: “Permissions…” in the character’s menu on their Party
              screen.
            </p>
          )}
          {uncounted.length > 0 && (
            <p className="small">Not counted among the coins: {uncounted.map((text) => `“${text}”`).join(', ')}.</p>
          )}
          {unclear.length > 0 && (
            <p className="small">
              Not understood: {unclear.map(({ label, text }) => `${label} “${text}”`).join(', ')}. Enter it once the
              character is there.
            </p>
          )}
          {missing.length > 0 && (
            <p className="small hint">
              Not found in the file{purse && ', and left as the character has it'}: {missing.join(', ')}.
            </p>
          )}
        </section>
        {pricing && <ItemValues {...pricing} />}
        <FoldSection title="All extracted fields">
          <SheetTexts sheet={sheet} />
        </FoldSection>
        <ErrorLine>{error}</ErrorLine>
      </div>
      <DialogFoot>
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isBusy} onClick={onUse}>
          Use reviewed character
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

/**
 * Shows both amounts only if they differ, so that an unchanged purse doesn't look like a change
 * from 45 gp to 45 gp.
 */
function PurseChange({ now, after }: { now: Coins; after: Coins }) {
  if (sameCoins(now, after)) return <p className="small">The purse stays as it is: {formatCoins(now)}.</p>
  return (
    <p>
      In the purse: {formatCoins(now)} → <strong>{formatCoins(after)}</strong>
    </p>
  )
}

/**
 * Both lists together are the things that were looked up: 3 valued and 2 unmatched give "3 of 5".
 * With neither, the whole section is left out, and with no match at all it starts folded.
 */
function ItemValues({ valued, unmatched }: ValuedEquipment) {
  const count = valued.length + unmatched.length
  if (count === 0) return null
  return (
    <FoldSection
      title={`Item values: ${valued.length} of ${countOf(count, 'unpriced item')} matched the SRD`}
      defaultOpen={valued.length > 0}
    >
      <div className="grid gap-3">
        <p className="small hint">
          Prices come from the System Reference Document (SRD 5.1 and 5.2), preferring this sheet’s edition. Magic items
          without a listed price use the SRD 5.2.1 value for their rarity. Values you already entered are kept, and
          every value can be changed after saving.
        </p>
        {valued.length > 0 && (
          <ul className="grid gap-1">
            {valued.map(({ item, srd, copper, basis }, index) => (
              <li key={index}>
                {item}: {formatCopper(copper)} each
                {srd.toLowerCase() !== item.toLowerCase() && ` (SRD “${srd}”)`}
                {basis === 'rarity' && ' · rarity value'}
              </li>
            ))}
          </ul>
        )}
        {unmatched.length > 0 && <p>No SRD match, left without a value: {unmatched.join(', ')}</p>}
      </div>
    </FoldSection>
  )
}

/**
 * Keys as they stand in `supplied`, with the words to show for them. Scores are written as a path,
 * such as "scores.dex", and a key must be the same to the letter to count as found. The order here
 * is that of the printed list.
 */
const shownFields: readonly (readonly [field: keyof CharacterSheet | `scores.${AbilityKey}`, label: string])[] = [
  ['name', 'Name'],
  ['classes', 'Class'],
  ['species', 'Race'],
  ['maxHp', 'Hit points'],
  ['ac', 'Armor class'],
  ...abilityKeys.map((ability) => [`scores.${ability}`, sheetAbilities[ability]] as const),
  // What stands under a title that isn't known is in the notes alone.
  ['equipment', 'Equipment'],
]

/** What the review shows without the file having said so. */
function missingFields(supplied: readonly string[]): string[] {
  // With only "name" and "coins.gp" supplied, all labels but "Name" remain, from "Class" to
  // "Equipment".
  const missing = shownFields.filter(([field]) => !supplied.includes(field)).map(([, label]) => label)
  // Coins have no row in shownFields, since any one kind is enough: "coins.gp" alone means that
  // the file told of money. Otherwise "Coins" comes last.
  return supplied.some((field) => field.startsWith('coins.')) ? missing : [...missing, 'Coins']
}
