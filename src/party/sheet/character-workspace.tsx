import { useLocation, useNavigate } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { AllSheets } from './all-sheets.tsx'
import { CharacterSheets } from './character-sheets.tsx'
import { useChosenCharacter } from './use-chosen-character.ts'
import { useSheetLibrary } from './use-sheet-library.ts'

/** The page of the character sheets. The DM has a list of all, and whoever plays begins with their own. */
export function CharacterWorkspace() {
  const library = useSheetLibrary()
  const choice = useChosenCharacter(library)
  const isDm = useSeat().role === 'dm'
  const isAsked = useLocation({
    select: ({ search, hash }) => Boolean((search as { id?: string }).id) || hash === 'dice',
  })
  const navigate = useNavigate()
  // The way back from a new sheet leads to the list, as from any other.
  const openNew = (id: string) => {
    choice.keep(id)
    void navigate({ to: '/characters', search: { id } })
  }
  const isUnknown = library.characters !== undefined && !choice.chosen
  const isList = isDm && (!isAsked || isUnknown)
  return (
    // The list and a sheet are two screens: whoever uses the keyboard begins each at its top.
    <AppShell key={isList ? 'list' : 'sheet'}>
      {isList ? (
        <AllSheets library={library} onCreated={openNew} onOpen={choice.keep} />
      ) : (
        <CharacterSheets library={library} {...choice} />
      )}
    </AppShell>
  )
}
