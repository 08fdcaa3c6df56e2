/*
 * Shows a button that opens the permissions dialog for one character, and loads the dialog's code
 * when it is first opened.
 */
import { lazy, Suspense, useState } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import { Button } from '#ui/controls/button.tsx'

/**
 * React's lazy wants a module with a default export, so the named one is wrapped as such.
 */
const PermissionsDialog = lazy(async () => ({
  default: (await import('./character-permissions.tsx')).PermissionsDialog,
}))

/** Stands on a character's card. */
export function CharacterPermissionsButton({ purse }: { purse: Purse }) {
  // Closing unmounts the dialog, so each opening starts afresh.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button variant="secondary" aria-haspopup="dialog" onClick={() => setOpen(true)}>
        Permissions…
      </Button>
      {isOpen && (
        <Suspense>
          <PermissionsDialog purse={purse} onClose={() => setOpen(false)} />
        </Suspense>
      )}
    </>
  )
}
