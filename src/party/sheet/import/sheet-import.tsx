import { FileUp } from 'lucide-react'
import { useId, useState } from 'react'
import type { Coins } from '#model/base/money/coins.ts'
import { plainText, searchTerms } from '#model/base/search.ts'
import { joinNames } from '#model/base/text.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { isBlankSheet } from '#model/rules/characters/character-sheet-view.ts'
import { useAction } from '#shell/use-action.ts'
import type { EarlierCharacter } from '#storage/ops/character-edits.ts'
import { FileButton } from '#ui/controls/file-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { countedOtherwise } from './merge-imported-sheet.ts'
import { sheetFileTypes } from './read-character-sheet-file.ts'
import { type ReviewedSheet, reviewSheetFile } from './review-sheet-file.ts'
import { SheetReview } from './sheet-review.tsx'

interface SheetImportProps {
  /**
   * Takes the sheet that the user has reviewed; what it throws is shown in the review, which then stays open. `supplied`
   * names the fields that the file held, or is absent where it held all of them. A new character takes the sheet as it
   * is; an open one takes `mergeImportedSheet(open.sheet, sheet, supplied, open.mayChange)` through `open.change`.
   * `reading` is what the file says in its own words, where the application didn't write it. `earlier` is who it was in the
   * campaign whose copy it is.
   */
  onImport: (
    sheet: CharacterSheet,
    supplied?: readonly string[],
    reading?: SheetReading,
    earlier?: EarlierCharacter,
  ) => Promise<void> | void
  /** The coins of the character that the file is for, and what would become of them. */
  purse?: {
    now: Coins
    after: (sheet: CharacterSheet, supplied?: readonly string[]) => Coins
    /** What the file has for the character, and only the DM may change. */
    locked?: (sheet: CharacterSheet, supplied?: readonly string[]) => readonly (keyof CharacterSheet)[]
  }
  /** The character that the file is for, where there is one. */
  into?: CharacterSheet
  /** Who that is in the campaign. */
  purseId?: string | undefined
  /** Whom the campaign has, where a new character joins them. */
  others?: readonly { name: string }[]
  disabled?: boolean
  label?: string
  /** Of the button, where it says more than the label. */
  text?: string
  /** Of the button. */
  className?: string
}

/** "Ana" and "Ana Flint" are one. */
function shareWord(one: string, other: string): boolean {
  const words = new Set(searchTerms(one))
  return searchTerms(other).some((word) => words.has(word))
}

/** Brings in a character from a filled PDF, a picture or a JSON file. */
export function SheetImport(props: SheetImportProps) {
  const {
    onImport,
    purse,
    into,
    purseId,
    others = [],
    disabled = false,
    label = 'Import character sheet',
    text = label,
    className = '',
  } = props
  const id = useId()
  const { isBusy, fault: error, setFault: setError, carryOut } = useAction()
  const [reviewed, setReviewed] = useState<ReviewedSheet>()
  const review = (next: ReviewedSheet) => {
    const namesake = others.find(({ name }) => plainText(name) === plainText(next.sheet.name))
    const { name } = next.reading ?? next.sheet
    const isOfAnother = into && !isBlankSheet(into) && name && !shareWord(into.name, name)
    const kept = into && next.supplied ? countedOtherwise(into, next.sheet) : []
    const warnings = [
      namesake &&
        `${namesake.name} is here already: this makes a second one. To renew a sheet, open it and choose “Import into this character” under “Sheet tools”.`,
      isOfAnother &&
        `This is the file of ${name}. It goes into the sheet of ${into.name}, whose things and notes stay.`,
      kept.length > 0 && `Left in the number that is carried, not that of the file: ${joinNames(kept)}.`,
      ...next.warnings,
    ]
    setReviewed({ ...next, warnings: warnings.filter((warning) => typeof warning === 'string') })
  }
  const read = (file: File) =>
    carryOut(async () => {
      const found = await reviewSheetFile(file)
      // Out of a whole party's copy, a sheet is mended with its own, whatever it says by now.
      const own = found.among?.find(({ purse: { id: ownId } }) => ownId === purseId)
      review({ ...found, ...(own && { sheet: own.sheet }) })
    }, 'Unable to read sheet')
  const use = ({ sheet, among, supplied, reading }: ReviewedSheet) =>
    carryOut(async () => {
      await onImport(
        sheet,
        supplied,
        reading,
        among?.find((one) => one.sheet === sheet),
      )
      setReviewed(undefined)
    }, 'Import failed')
  return (
    <div id={id} className="grid gap-1">
      <FileButton
        label={label}
        accept={sheetFileTypes}
        className={className}
        disabled={disabled || isBusy}
        onChoose={(file) => void read(file)}
      >
        <FileUp className="ico" aria-hidden />
        <span>{isBusy && !reviewed ? 'Reading character sheet…' : text}</span>
      </FileButton>
      {!reviewed && <ErrorLine>{error}</ErrorLine>}
      {reviewed && (
        <SheetReview
          {...reviewed}
          onChoose={(sheet) => review({ sheet, among: reviewed.among, warnings: [] })}
          purse={purse && { now: purse.now, after: purse.after(reviewed.sheet, reviewed.supplied) }}
          locked={purse?.locked?.(reviewed.sheet, reviewed.supplied) ?? []}
          // The button lost it while the file was read.
          returnFocus={`[id="${id}"] button`}
          isBusy={isBusy}
          error={error}
          onUse={() => void use(reviewed)}
          onClose={() => {
            setReviewed(undefined)
            setError('')
          }}
        />
      )}
    </div>
  )
}
