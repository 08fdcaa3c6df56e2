import { useEffect, useState, useSyncExternalStore } from 'react'
import type { SheetDetail } from '#contract/accounts/sheets.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { isChangedElsewhere, newItemId } from '#model/rules/characters/merge-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { createListeners } from '#platform/listeners.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { onCharacterSheetChange, notifyCharacterSheetChange } from '#rooms/account-service/character-sheet-change.ts'
import { askWithCopy } from '#storage/device/account-copies.ts'
import { failureText } from '#platform/failure-text.ts'
import { isLockedFor, maySeatChange, openSheet } from './open-sheet.ts'
import { keepSheet } from './sheet-keeper.ts'
import type { OpenSheet } from './sheet-requests.ts'
import { SheetRouter } from './sheet-router.ts'

/*
 * A sheet that the account service keeps: a character of the account, or one of a shared campaign in which it has a seat.
 */

interface ReadSheet {
  detail?: SheetDetail
  fault: string
}

function followSheet(id: string) {
  const { subscribe, notify } = createListeners()
  let read: ReadSheet = { fault: '' }
  let readings = 0
  const show = (next: Partial<ReadSheet>) => {
    read = { ...read, ...next }
    notify()
  }
  const refresh = async () => {
    readings += 1
    const reading = readings
    const ask = () => SheetRouter('sheets/detail', { id })
    const showCopy = (detail: SheetDetail) => {
      if (!read.detail) show({ detail })
    }
    try {
      const detail = await askWithCopy(`sheet ${id}`, ask, showCopy)
      if (reading === readings) show({ detail, fault: '' })
    } catch (error) {
      if (reading === readings) show({ fault: failureText(error) })
    }
  }
  const keeper = keepSheet({
    id,
    read: () => read.detail?.body,
    refresh,
    savedText: id.startsWith('campaign:') ? 'Character saved to its campaign.' : 'Character saved to your account.',
    isOfCampaign: false,
    isLocked(change) {
      const { campaign, body: sheet } = read.detail ?? {}
      if (!read.detail || !campaign || !sheet) return false
      const purse = purseOf(read.detail, campaign)
      return isLockedFor({ role: campaign.role, purseIds: [purse.id] }, { purse, sheet }, change)
    },
    save: async (save) => {
      const answer = await SheetRouter('sheets/save', { id, revision: read.detail?.revision ?? 0, ...save }).catch(
        async (error: unknown) => {
          // The user has heard of it: the next save goes on top of what is there now, field by field.
          if (isChangedElsewhere(error)) await refresh()
          throw error
        },
      )
      // A reading that began before knows nothing of this save.
      readings += 1
      const { revision } = answer
      if (read.detail)
        show({ detail: { ...read.detail, body: withItemIds(save), ...(revision !== undefined && { revision }) } })
      await refresh()
      notifyCharacterSheetChange()
      return answer
    },
  })
  return { id, subscribe, current: () => read, refresh, keeper }
}

/** New items have the ids that the server gives them: without one, the next save would bring them in again. */
function withItemIds({ sheet, requestKey }: { sheet: CharacterSheet; requestKey: string }): CharacterSheet {
  const equipment = sheet.equipment.map((line, index) => ({ ...line, id: line.id ?? newItemId(requestKey, index) }))
  return { ...sheet, equipment }
}

interface AccountSheet {
  detail: SheetDetail | undefined
  open: OpenSheet | undefined
  fault: string
  reload: () => Promise<void>
}

/** Such a sheet for a screen to play from. It keeps up with other devices. */
export function useAccountSheet(id: string): AccountSheet {
  const [kept, setKept] = useState(() => followSheet(id))
  const sheet = kept.id === id ? kept : followSheet(id)
  if (sheet !== kept) setKept(sheet)
  const { detail, fault } = useSyncExternalStore(sheet.subscribe, sheet.current)
  const changes = useSyncExternalStore(sheet.keeper.subscribe, sheet.keeper.current)
  const open = detail && openSheet(sheet.keeper, changes, givenBy(detail))

  const { refresh, keeper } = sheet
  useEffect(() => {
    const refreshShown = () => {
      if (!document.hidden) void refresh()
    }
    void refresh()
    const stops = [onCharacterSheetChange(refreshShown), whileSeen(refreshShown), keeper.followConnection()]
    return () => {
      for (const stop of stops) stop()
    }
  }, [refresh, keeper])
  useEffect(() => {
    if (detail) keeper.hear(detail.body, detail.campaign?.rests)
  }, [keeper, detail])
  return { detail, open, fault, reload: refresh }
}

/** What the service says of a sheet, as the screens of the open campaign know it. */
function givenBy(detail: SheetDetail) {
  const { body, revision, editable: isEditable, campaign } = detail
  const purse = campaign && purseOf(detail, campaign)
  const seat = { role: campaign?.role ?? 'player', purseIds: [detail.purse_id] }
  return {
    sheet: body,
    revision,
    purse,
    holdings: campaign?.holdings ?? [],
    isEditable,
    manualAllowed: campaign?.manualAllowed ?? true,
    mayChange: (field: keyof CharacterSheet) =>
      isEditable && field !== 'version' && (!purse || maySeatChange(seat, purse, field)),
  }
}

function purseOf({ purse_id: id, body }: SheetDetail, campaign: NonNullable<SheetDetail['campaign']>): Purse {
  const { coins, editingAllowed, permissions, attunementLimit } = campaign
  const known = { id, name: body.name, kind: 'character' as const, coins, editingAllowed, permissions }
  return { ...known, ...(attunementLimit !== undefined && { attunementLimit }) }
}
