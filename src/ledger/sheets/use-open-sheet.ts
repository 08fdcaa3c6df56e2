import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { listChange } from '#model/base/list-change.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { importedSheetOf, sheetToRead } from '#model/rules/characters/character-sheet-view.ts'
import { lastRests } from '#model/rules/characters/rest.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { getSeat } from '#storage/device/seat.ts'
import { getSnapshot, showNewest } from '../snapshot.ts'
import { useLedgerState, useLedgerValue, useRoomLink, useSeat } from '../use-ledger.ts'
import { useManualAllowed } from '../use-room-state.ts'
import { isEditableFor, isLockedFor, maySeatChange, openSheet } from './open-sheet.ts'
import { isEmpty } from './sheet-draft.ts'
import { keepSheet } from './sheet-keeper.ts'
import { type OpenSheet, partySheetId } from './sheet-requests.ts'
import { SheetRouter } from './sheet-router.ts'
import { ownsPurse } from '#model/records/actor.ts'

interface StoredSheet {
  purse: Purse
  sheet: CharacterSheet
}

function storedSheet(table: CampaignTable, purseId: string): StoredSheet | undefined {
  const purse = findById(table.purses, purseId)
  if (purse?.kind !== 'character') return undefined
  return { purse, sheet: sheetToRead(purse, table.holdings, importedSheetOf(table, purseId)) }
}

/**
 * The same for a screen that follows a character: as long as neither the purse nor its goods change, it is the very same
 * sheet. Others' purchases then cost next to nothing.
 */
function followSheet(purseId: string): (table: CampaignTable) => StoredSheet | undefined {
  let last: { table: CampaignTable; stored: StoredSheet | undefined } | undefined
  return (table) => {
    const isSame = last && !isTouched(purseId, last.table, table)
    last = { table, stored: isSame ? last?.stored : storedSheet(table, purseId) }
    return last.stored
  }
}

function isTouched(purseId: string, before: CampaignTable, after: CampaignTable): boolean {
  if (before.sheets !== after.sheets || findById(before.purses, purseId) !== findById(after.purses, purseId))
    return true
  const { added, removed } = listChange(before.holdings, after.holdings)
  const isOwn = (holding: Holding) => holding.purseId === purseId
  return added.some(isOwn) || removed.some(isOwn)
}

/** Keeps what a screen changes in the sheet of a character of the open campaign. */
export function keepPartySheet(purseId: string) {
  const id = partySheetId(purseId)
  const follow = followSheet(purseId)
  const read = () => {
    const { table } = getSnapshot()
    return table && follow(table)
  }
  return keepSheet({
    id,
    purseId,
    read: () => read()?.sheet,
    isLocked(change) {
      const stored = read()
      return stored !== undefined && isLockedFor(getSeat(), stored, change)
    },
    refresh: showNewest,
    save: ({ before, sheet, rests }) => SheetRouter('sheets/save', { id, before, sheet, rests }),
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
  const follow = useMemo(() => followSheet(purseId), [purseId])
  const stored = useLedgerValue(
    useCallback(
      (table: CampaignTable) => {
        const found = follow(table)
        return found && canViewSheet(table, found.purse, seat) ? found : undefined
      },
      [follow, seat],
    ),
  )
  const [kept, setKept] = useState(() => keepPartySheet(purseId))
  const keeper = kept.id === partySheetId(purseId) ? kept : keepPartySheet(purseId)
  if (keeper !== kept) setKept(keeper)
  const changes = useSyncExternalStore(keeper.subscribe, keeper.current)
  useEffect(() => keeper.followConnection(), [keeper])
  const rests = useLedgerValue(useCallback((table: CampaignTable) => lastRests(table, purseId), [purseId]))
  const current = stored?.sheet
  useEffect(() => {
    if (current) keeper.hear(current, rests)
  }, [keeper, current, rests])
  const { ready } = useLedgerState()
  const [last, setLast] = useState({ purseId, stored, role: seat.role })
  if (stored && stored !== last.stored) setLast({ purseId, stored, role: seat.role })
  const isOwn = ownsPurse(seat, purseId)
  const manualAllowed = useManualPermission(isOwn)
  // Whoever wrote in a sheet that the DM takes away still has the text before them.
  const isKept = !isEmpty(changes.draft) && last.purseId === purseId && last.role === seat.role
  const { purse, sheet } = stored ?? (isKept ? last.stored : undefined) ?? {}
  const isLost = ready && !stored
  if (!purse || !sheet) return undefined
  return openSheet(keeper, changes, {
    sheet,
    revision: purse.sheetRevision ?? 0,
    purse,
    isLost,
    isEditable: !isLost && isEditableFor(seat, purse),
    manualAllowed,
    mayChange: (field) => !isLost && maySeatChange(seat, purse, field),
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
