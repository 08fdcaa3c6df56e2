import { useRef } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { useAction } from '#shell/use-action.ts'
import type { EarlierCharacter } from '#storage/ops/character-edits.ts'
import { useMayLeave } from './use-may-leave.ts'
import type { SheetLibrary } from './use-sheet-library.ts'

const blank = blankCharacterSheet()

/** Makes characters. Those of the DM go into the campaign, unless asked otherwise, and a player's to the account. */
export function useNewCharacter({ hasAccount, reload }: SheetLibrary, onCreated: (id: string) => void) {
  const isDm = useSeat().role === 'dm'
  const { joined, mine } = useRoomLink()
  const { createCharacter } = useLedgerActions()
  const { isBusy, fault: error, carryOut } = useAction()
  // Until there is an answer, another try makes the same character.
  const asked = useRef<{ sheet?: CharacterSheet; requestKey: string }>({ requestKey: '' })
  const mayLeave = useMayLeave()
  const createForAccount = async (sheet: CharacterSheet = blank) => {
    if (asked.current.sheet !== sheet) asked.current = { sheet, requestKey: randomId() }
    const { id } = await SheetRouter('sheets/save', { sheet, requestKey: asked.current.requestKey })
    asked.current = { requestKey: '' }
    reload()
    return id
  }
  const create = async (sheet?: CharacterSheet, isAccountOnly = !isDm, earlier?: EarlierCharacter) => {
    if (!(await mayLeave({ title: 'Discard unsaved changes?', body: 'You are about to open a new character.' }))) return
    onCreated(isAccountOnly ? await createForAccount(sheet) : partySheetId(await createCharacter(sheet, earlier)))
  }
  const createBlank = (isAccountOnly?: boolean) => carryOut(() => create(undefined, isAccountOnly))
  const isOff = isBusy || (isDm ? joined && !mine : !hasAccount)
  return { create, createBlank, isBusy, isOff, error }
}
