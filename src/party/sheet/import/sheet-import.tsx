import { FileUp } from 'lucide-react'
import { useId, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { FileButton } from '#ui/controls/file-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { sheetFileTypes } from './read-character-sheet-file.ts'
import { type ReviewedSheet, reviewSheetFile } from './review-sheet-file.ts'
import { SheetReview } from './sheet-review.tsx'

interface SheetImportProps {
  /**
   * Takes the sheet that the user has reviewed; what it throws is shown in the review, which then stays open. `supplied`
   * names the fields that the file held, or is absent where it held all of them. A new character takes the sheet as it
   * is; an open one takes `mergeImportedSheet(open.sheet, sheet, supplied, open.mayChange)` through `open.change`.
   */
  onImport: (sheet: CharacterSheet, supplied?: readonly string[]) => Promise<void> | void
  disabled?: boolean
  label?: string
  /** Of the button. */
  className?: string
}

/** Brings in a character from a filled PDF, a picture or a JSON file. */
export function SheetImport(props: SheetImportProps) {
  const { onImport, disabled = false, label = 'Import character sheet', className = '' } = props
  const id = useId()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const [reviewed, setReviewed] = useState<ReviewedSheet>()
  const attempt = async (action: () => Promise<void>, fallback: string) => {
    setBusy(true)
    setError('')
    try {
      await action()
    } catch (cause) {
      setError(failureText(cause, fallback))
    }
    setBusy(false)
  }
  const read = (file: File) => attempt(async () => setReviewed(await reviewSheetFile(file)), 'Unable to read sheet')
  const use = ({ sheet, supplied }: ReviewedSheet) =>
    attempt(async () => {
      await onImport(sheet, supplied)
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
        <span>{isBusy && !reviewed ? 'Reading character sheet…' : label}</span>
      </FileButton>
      {!reviewed && <ErrorLine>{error}</ErrorLine>}
      {reviewed && (
        <SheetReview
          {...reviewed}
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
