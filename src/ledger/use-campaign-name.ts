import { useSyncExternalStore } from 'react'
import {
  getCampaignRegistry,
  getInitialCampaignRegistry,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { campaignTitle } from '#rooms/campaign-names.ts'
import { getRoomState, subscribeRoomState } from '#rooms/room-state-store.ts'
import { getDefaultRoomState } from '#storage/state/room-state.ts'
import { mainCampaign } from '#storage/state/campaign-entries.ts'

/** What the open campaign is called; a shared one, by what its room tells. */
export function useCampaignName(): string {
  const { campaigns, activeId } = useSyncExternalStore(
    subscribeCampaignRegistry,
    getCampaignRegistry,
    getInitialCampaignRegistry,
  )
  const {
    joined,
    code,
    role,
    campaignName: roomName,
  } = useSyncExternalStore(subscribeRoomState, getRoomState, getDefaultRoomState)
  const { id, name: deviceName } = campaigns.find((entry) => entry.id === activeId) ?? mainCampaign
  // The device's copy of an account's shared campaign was named by the library.
  const libraryName = id.startsWith('account-') ? deviceName : undefined
  return joined ? campaignTitle({ deviceName, joined, code, role, roomName, libraryName }) : deviceName
}
