import { useSyncExternalStore } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { getSeat, type Seat, subscribeSeat } from '#storage/device/seat.ts'
import { type RoomLink, roomLink, subscribeRoomLink } from '#storage/state/room-link.ts'
import { purseActions } from './actions/purses.ts'
import { catalogActions } from './actions/catalog.ts'
import { characterActions } from './actions/characters.ts'
import { goodsActions } from './actions/goods.ts'
import { moneyActions } from './actions/money.ts'
import { playerFileActions } from './actions/player-files.ts'
import { sessionActions } from './actions/session.ts'
import { shopActions } from './actions/shops.ts'
import { tradingActions } from './actions/trading.ts'
import { wholeCampaignActions } from './actions/whole-campaign.ts'
import { runBatch, runCommand } from './run.ts'
import { getSnapshot, type Snapshot, subscribeSnapshot } from './snapshot.ts'

/** Whether the campaign is there, and why not. */
export function useLedgerState(): Pick<Snapshot, 'ready' | 'fault'> {
  const ready = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().ready)
  const fault = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().fault)
  return { ready, fault }
}

/**
 * One part of the open campaign. The screen draws again only when that part is another object, so select records and
 * lists as they are, and derive from them afterwards.
 */
export function useLedgerValue<T>(select: (table: CampaignTable) => T): T | undefined {
  return useSyncExternalStore(subscribeSnapshot, () => {
    const { table } = getSnapshot()
    return table && select(table)
  })
}

/** Who uses this device in the open campaign. */
export function useSeat(): Seat {
  return useSyncExternalStore(subscribeSeat, getSeat)
}

/** The shared room, as far as it decides who may act. */
export function useRoomLink(): RoomLink {
  return useSyncExternalStore(subscribeRoomLink, roomLink)
}

/** What screens can do to the open campaign, by name. They stay the same objects for the page's life. */
export const ledgerActions = {
  ...purseActions,
  ...characterActions,
  ...goodsActions,
  ...moneyActions,
  ...sessionActions,
  ...shopActions,
  ...tradingActions,
  ...catalogActions,
  ...wholeCampaignActions,
  ...playerFileActions,
  /** Sends any command; a refusal throws with the sentence for the user. */
  command: runCommand,
  /** Sends several as one: all or none. */
  commandBatch: runBatch,
}

export function useLedgerActions(): typeof ledgerActions {
  return ledgerActions
}
