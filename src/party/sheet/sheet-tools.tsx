/*
 * Offers what can be done with a character sheet as a whole: export, print, import, switch to
 * another character and reload. The dialog's visibility belongs to the parent, and `close` is the
 * way each path here shuts it. Importing is a component of its own that can also stand outside the
 * dialog; it merges a file into the sheet's draft and leaves the saving to its user.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { reportFailure } from '#ledger/run.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { sheetToTakeAlong } from '#model/rules/characters/character-sheet-view.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { Button } from '#ui/controls/button.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { downloadCharacter } from './download-character.ts'
import { mergeImportedSheet } from './import/merge-imported-sheet.ts'
import { SheetImport } from './import/sheet-import.tsx'

interface SheetToolsProps {
  open: OpenSheet
  isShown: boolean
  onShow: (isShown: boolean) => void
  /** A file's values wait in the sheet to be looked through. */
  onImported: () => void
  /** Opens the choice of characters, where there is one. */
  onLibrary: (() => void) | undefined
}

/** Puts a file's values into the open sheet, as far as its user may change it. */
export function ImportIntoSheet({
  open,
  label,
  onImported,
}: Pick<SheetToolsProps, 'open' | 'onImported'> & { label: string }) {
  const { sheet, isEditable, isLocked, isDirty, isSaving, mayChange, change } = open
  // Import waits until nothing is unsaved, being saved or locked, so a file is never merged over a
  // draft that is still open.
  return (
    <SheetImport
      label={label}
      into={sheet}
      purseId={open.purse?.id}
      purse={{
        now: sheet.coins,
        // A trial merge that changes nothing, only to tell what the purse would hold. If the merge
        // leaves the coins alone, the present ones are the answer.
        after: (imported, supplied) => mergeImportedSheet(sheet, imported, supplied, mayChange).coins ?? sheet.coins,
        // Merges as if everything were allowed, then keeps the fields that aren't. If a file would
        // change name and coins and only coins are barred, the result is `coins`.
        locked: (imported, supplied) => {
          const all = mergeImportedSheet(sheet, imported, supplied, () => true)
          return (Object.keys(all) as (keyof typeof all)[]).filter((field) => !mayChange(field))
        },
      }}
      disabled={!isEditable || isLocked || isDirty || isSaving}
      onImport={(imported, supplied) => {
        // The values must be in the draft before `onImported` sends the user to look through them.
        change(mergeImportedSheet(sheet, imported, supplied, mayChange))
        onImported()
      }}
    />
  )
}

export function SheetTools({ open, isShown, onShow, onImported, onLibrary }: SheetToolsProps) {
  const { sheet, holdings, isDirty, isSaving, discard } = open
  // Remembers how the dialog was last closed, because that decides where the focus goes
  // afterwards.
  const [isChoosing, setChoosing] = useState(false)
  // Sets the choice anew each time, so a plain close after an earlier “choose” doesn't send the
  // focus to the character list again.
  const close = (next?: 'choose') => {
    setChoosing(next === 'choose')
    onShow(false)
  }
  // Holdings that the sheet doesn't bring are read from the ledger at the moment of the click, and
  // count as none if there is no table.
  const download = () => downloadCharacter(sheetToTakeAlong(sheet, holdings ?? getSnapshot().table?.holdings ?? []))
  // React would otherwise put off the closing until after this handler, and `print` would come
  // first.
  const print = () => {
    // An open dialog would be printed instead.
    flushSync(() => close())
    window.print()
  }
  const reload = async () => {
    // A sheet that is locked out asks as well, even with nothing unsaved. Declining returns early
    // and leaves both the dialog and the draft as they were.
    if (isDirty || open.lockedOut) {
      const title = 'Discard unsaved changes and reload this character?'
      if (!(await askConfirm({ title, tone: 'discard' }))) return
    }
    close()
    discard()
  }
  return (
    <ThemedDialog
      open={isShown}
      onOpenChange={() => close()}
      title="Sheet tools"
      // With the focus, the page would go back to the top of the sheet, far from the choice.
      {...(isChoosing && { returnFocus: '.character-library select' })}
    >
      <p className="small hint">
        Export includes your current draft, with unidentified items as players know them. Reload replaces unsaved edits
        only after confirmation.
        {open.isLocked
          ? ' To import, ask your DM to allow character editing first.'
          : isDirty && ' To import, save this character first, or take a wrong file back with “Reload sheet”.'}
      </p>
      <div className="mt-4 grid gap-2">
        <Button variant="secondary" onClick={() => void reportFailure(download)}>
          Export sheet / draft
        </Button>
        <Button variant="secondary" onClick={print}>
          Print sheet
        </Button>
        <ImportIntoSheet
          open={open}
          label="Import into this character"
          onImported={() => {
            // Closes these tools first, so that the parent's next step isn't covered by them.
            close()
            onImported()
          }}
        />
        {onLibrary && (
          <Button
            variant="secondary"
            onClick={() => {
              // The word makes the focus go to the character list that `onLibrary` opens, instead
              // of back to the top of the sheet.
              close('choose')
              onLibrary()
            }}
          >
            My characters · choose, create or import
          </Button>
        )}
        <Button variant="secondary" disabled={isSaving} onClick={() => void reload()}>
          Reload sheet
        </Button>
      </div>
    </ThemedDialog>
  )
}
