import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { getSnapshot, showNewest } from '../snapshot.ts'
import { useLedgerValue, useRoomLink, useSeat } from '../use-ledger.ts'
import { useManualAllowed } from '../use-room-state.ts'
import { isEditableFor, maySeatChange, openSheet } from './open-sheet.ts'
import { keepSheet } from './sheet-keeper.ts'
import { type OpenSheet, partySheetId } from './sheet-requests.ts'
import { SheetRouter } from './sheet-router.ts'

interface StoredSheet {
  purse: Purse
  sheet: CharacterSheet
}

function storedSheet(table: CampaignTable, purseId: string): StoredSheet | undefined {
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return undefined
  return { purse, sheet: characterSheetView(purse, table.holdings, importedSheetOf(table, purseId)) }
}

/** Keeps what a screen changes in the sheet of a character of the open campaign. */
export function keepPartySheet(purseId: string) {
  const id = partySheetId(purseId)
  return keepSheet({
    id,
    read: () => {
      const { table } = getSnapshot()
      return table && storedSheet(table, purseId)?.sheet
    },
    refresh: showNewest,
    save: ({ before, sheet }) => SheetRouter('sheets/save', { id, before, sheet }),
    savedText: 'Character saved to this campaign.',
    isOfCampaign: true,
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
  const [kept, setKept] = useState(() => keepPartySheet(purseId))
  const keeper = kept.id === partySheetId(purseId) ? kept : keepPartySheet(purseId)
  if (keeper !== kept) setKept(keeper)
  const changes = useSyncExternalStore(keeper.subscribe, keeper.current)
  useEffect(() => keeper.followConnection(), [keeper])
  const isOwn = seat.role === 'dm' || seat.purseIds.includes(purseId)
  const manualAllowed = useManualPermission(isOwn)
  if (!stored) return undefined
  const { purse, sheet } = stored
  return openSheet(keeper, changes, {
    sheet,
    revision: purse.sheetRevision ?? 0,
    purse,
    isEditable: isEditableFor(seat, purse),
    manualAllowed,
    mayChange: (field) => maySeatChange(seat, purse, field),
  })
}

/**
 * Whether totals of the player's own dice count. In a shared campaign only the room knows: the sheet lies on this device
 * and shows at once, and such totals stay closed until the room has answered.
 */
function useManualPermission(isOwn: boolean): boolean | undefined {
  const { joined } = useRoomLink()
  const isAllowed = useManualAllowed()
  return joined && isOwn ? isAllowed : isOwn
}
