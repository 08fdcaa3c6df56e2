import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { useRequestKey } from '#ledger/use-request-key.ts'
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
  const { keyFor, settled } = useRequestKey()
  const mayLeave = useMayLeave()
  const createForAccount = async (sheet: CharacterSheet = blank) => {
    const { id } = await SheetRouter('sheets/save', { sheet, requestKey: keyFor(sheet) })
    settled()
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
