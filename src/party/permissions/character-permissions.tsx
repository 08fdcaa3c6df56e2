/*
 * Lets the DM tick which fields of a character's sheet the player may change. One grid of boxes
 * does the work and is used in two places: in a dialog for a single character, and in a list of
 * folds for the characters of the party. A tick sends a command, and the box changes when the
 * purse comes back changed from the ledger, so nothing is kept here that could differ from what is
 * stored.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import {
  sheetFieldLabels,
  type SheetPermissionKey,
  sheetPermissionKeys,
} from '#model/records/characters/sheet-permissions.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

interface PermissionsProps {
  purse: Purse
}

/**
 * The dialog, the fold and the group of boxes share this title, so the grid has the same name for
 * a screen reader wherever it stands.
 */
const permissionsTitle = ({ name }: Purse) => `${name} · Individual permissions`

/** What the player may change of this character's sheet, field by field. */
function CharacterPermissionGrid({ purse }: PermissionsProps) {
  const { command } = useLedgerActions()
  // While one permission is being saved the whole fieldset is disabled, so a second tick has to
  // wait for the first.
  const { isBusy: isSaving, report } = useAction()
  // The tick isn't set here. If the command fails, the message is shown and the box still says
  // what the purse says.
  const allow = (permission: SheetPermissionKey, allowed: boolean) =>
    report(
      () => command({ kind: 'character-permission', purseId: purse.id, permission, allowed }),
      'Could not save permission',
    )
  return (
    <>
      <p className="small hint mb-2">
        Allowed changes apply when the player saves. Currency and inventory grants allow immediate adjustments, recorded
        in the ledger. Rolls and normal gameplay remain available.
      </p>
      <fieldset className="grid gap-x-6 sm:grid-cols-2" aria-label={permissionsTitle(purse)} disabled={isSaving}>
        {sheetPermissionKeys.map((field) => (
          <CheckboxRow
            key={field}
            label={sheetFieldLabels[field]}
            aria-label={`${purse.name}: ${sheetFieldLabels[field]}`}
            checked={mayEditSheetField(purse, field)}
            onChange={(allowed) => void allow(field, allowed)}
          />
        ))}
      </fieldset>
    </>
  )
}

interface PermissionsDialogProps extends PermissionsProps {
  onClose: () => void
}

/**
 * Being mounted means being open: whoever shows the dialog must take it away in onClose. Since it
 * starts open, a change of that state can only be a wish to close it.
 */
export function PermissionsDialog({ purse, onClose }: PermissionsDialogProps) {
  return (
    <ThemedDialog open onOpenChange={onClose} title={permissionsTitle(purse)}>
      <CharacterPermissionGrid purse={purse} />
      <DialogFoot>
        <Button onClick={onClose}>Done</Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

/** One fold for each character of the party. */
export function CharacterPermissionsList() {
  const { role } = useSeat()
  // Funds are left out by their kind, and people outside the party by their mark.
  const characters = useLedgerValue(({ purses }) =>
    purses.filter(({ kind, nonParty }) => kind === 'character' && !nonParty),
  )
  // Stands below the hooks, because React needs them to run in the same order on each render,
  // whatever the role.
  if (role !== 'dm') return null
  return characters?.map((purse) => <CharacterPermissionsDetails key={purse.id} purse={purse} />)
}

function CharacterPermissionsDetails({ purse }: PermissionsProps) {
  // The grid is mounted only while its fold is open, so a long list of characters doesn't draw
  // every box at once. The state follows the element's own toggle event instead of steering it.
  const [isOpen, setOpen] = useState(false)
  return (
    <Disclosure
      summary={permissionsTitle(purse)}
      variant="inline"
      className="border-b border-line"
      onToggle={(event) => setOpen(event.currentTarget.open)}
    >
      {isOpen && <CharacterPermissionGrid purse={purse} />}
    </Disclosure>
  )
}
