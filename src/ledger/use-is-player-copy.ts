import { isPlayerCopy } from '#storage/device/seat.ts'
import { useRoomLink, useSeat } from './use-ledger.ts'

/** Whether this device has only a player's part of a campaign: what concerns others, the DM's device has to do. */
export function useIsPlayerCopy(): boolean {
  // The device's own seat counts: a DM who previews as a player has all of the campaign.
  useSeat()
  const { joined } = useRoomLink()
  return !joined && isPlayerCopy()
}
