import { useRef, useSyncExternalStore } from 'react'
import { settled } from '#model/base/settled.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { getSeat, type Seat, subscribeSeat } from '#storage/device/seat.ts'
import { type RoomLink, roomLink, subscribeRoomLink } from '#storage/state/room-link.ts'
import { getSnapshot, type Snapshot, subscribeSnapshot } from './snapshot.ts'

/** Whether the campaign is there, and why not. */
export function useLedgerState(): Omit<Snapshot, 'table'> {
  const ready = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().ready)
  const fault = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().fault)
  const isStale = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().isStale)
  return { ready, fault, isStale }
}

/**
 * What a screen selects from the open campaign: a record as it is, or a list or object made of several. The screen
 * draws again only when something in it differs.
 */
export function useLedgerValue<T>(select: (table: CampaignTable) => T): T | undefined {
  const last = useRef<{ table: CampaignTable; select: unknown; value: T }>(undefined)
  return useSyncExternalStore(subscribeSnapshot, () => {
    const { table } = getSnapshot()
    if (!table) return undefined
    const before = last.current
    if (before?.table === table && before.select === select) return before.value
    const selected = select(table)
    // The table's own records are frozen, and another object only when they changed: there is nothing to compare.
    const value = Object.isFrozen(selected) ? selected : settled(selected, before?.value)
    last.current = { table, select, value }
    return value
  })
}

const whole = (table: CampaignTable) => table

/** All of the open campaign: for what reads much of it, since it draws again with each change. */
export const useTable = (): CampaignTable | undefined => useLedgerValue(whole)

/** Who uses this device in the open campaign. */
export function useSeat(): Seat {
  return useSyncExternalStore(subscribeSeat, getSeat)
}

/** The shared room, as far as it decides who may act. */
export function useRoomLink(): RoomLink {
  return useSyncExternalStore(subscribeRoomLink, roomLink)
}
