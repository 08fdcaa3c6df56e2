import { useSyncExternalStore } from 'react'
import { campaignTitle } from '#rooms/campaign-names.ts'
import {
  getCampaignRegistry,
  getInitialCampaignRegistry,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import type { ActiveCampaign } from '#storage/state/active-campaign.ts'
import { useRoomState } from './use-room-state.ts'

export function useActiveCampaign(): ActiveCampaign {
  return useSyncExternalStore(subscribeCampaignRegistry, getCampaignRegistry, getInitialCampaignRegistry).active
}

/** What the open campaign is called: here, or in the room that it is played in. */
export function useCampaignName(): string {
  const { id, name: deviceName } = useActiveCampaign()
  const { joined, role, code, campaignName } = useRoomState()
  // A player's window has some campaign of the device behind the room, which may be another room's.
  const libraryName = id.endsWith(`-${code}`) ? deviceName : undefined
  return campaignTitle({ deviceName, joined, role, code, roomName: campaignName, libraryName })
}
