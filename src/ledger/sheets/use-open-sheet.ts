import { useCallback, useState, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { sheetPermissionKeys } from '#model/records/characters/sheet-permissions.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import type { Seat } from '#storage/device/seat.ts'
import { getSnapshot } from '../snapshot.ts'
import { useLedgerValue, useSeat } from '../use-ledger.ts'
import { hasEdits, withDraft } from './sheet-draft.ts'
import { keepSheet } from './sheet-keeper.ts'
import { type OpenSheet, partySheetId } from './sheet-requests.ts'

interface StoredSheet {
  purse: Purse
  sheet: CharacterSheet
}

function storedSheet(table: CampaignTable, purseId: string): StoredSheet | undefined {
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return undefined
  return { purse, sheet: characterSheetView(purse, table.holdings, importedSheetOf(table, purseId)) }
}

function keeperOf(purseId: string) {
  return keepSheet(purseId, () => {
    const { table } = getSnapshot()
    return table && storedSheet(table, purseId)?.sheet
  })
}

/**
 * A character's sheet for a screen to play from; undefined for what this seat may not see. Call it once for a screen and
 * hand it on: each call keeps changes of its own. The screen guards them with `useDraftGuard(isDirty, 'character')`.
 */
export function useOpenSheet(purseId: string): OpenSheet | undefined {
  const seat = useSeat()
  const stored = useLedgerValue(
    useCallback(
      (table: CampaignTable) => {
        const found = storedSheet(table, purseId)
        return found && canViewSheet(table, found.purse, seat) ? found : undefined
      },
      [purseId, seat],
    ),
  )
  const [kept, setKept] = useState(() => keeperOf(purseId))
  const keeper = kept.purseId === purseId ? kept : keeperOf(purseId)
  if (keeper !== kept) setKept(keeper)
  const { draft, sent, isSaving, error, notice } = useSyncExternalStore(keeper.subscribe, keeper.current)
  if (!stored) return undefined
  const { purse } = stored
  const mayChange = (field: keyof CharacterSheet) => maySeatChange(seat, purse, field)
  const isEditable = isEditableFor(seat, purse)
  return {
    id: partySheetId(purseId),
    purse,
    sheet: withDraft({ ...stored.sheet, ...sent?.fields }, draft),
    revision: purse.sheetRevision ?? 0,
    isEditable,
    isLocked: isEditable && !sheetPermissionKeys.some(mayChange),
    mayChange,
    // Presses of the quick buttons save themselves, unless that failed.
    isDirty: hasEdits(draft) || (sent && hasEdits(sent.draft)) || (draft.taps.length > 0 && !isSaving),
    isSaving,
    error,
    notice,
    change: keeper.change,
    changeHitPoints: keeper.changeHitPoints,
    save: keeper.save,
    discard: keeper.discard,
  }
}

function isEditableFor({ role, purseIds }: Seat, { id, sheetReadOnlyForDm }: Purse): boolean {
  return role === 'dm' ? !sheetReadOnlyForDm : purseIds.includes(id)
}

function maySeatChange(seat: Seat, purse: Purse, field: keyof CharacterSheet): boolean {
  if (!isEditableFor(seat, purse) || field === 'version') return false
  const isAward = field === 'xp' || field === 'milestoneLevel'
  return seat.role === 'dm' || mayEditSheetField(purse, isAward ? 'level' : field)
}
