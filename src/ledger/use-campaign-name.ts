import { useSyncExternalStore } from 'react'
import { campaignTitle } from '#rooms/campaign-names.ts'
import {
  getCampaignRegistry,
  getInitialCampaignRegistry,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { useRoomState } from './use-room-state.ts'

/** What the open campaign is called: here, or in the room that it is played in. */
export function useCampaignName(): string {
  const { active } = useSyncExternalStore(subscribeCampaignRegistry, getCampaignRegistry, getInitialCampaignRegistry)
  const { joined, role, code, campaignName } = useRoomState()
  const deviceName = active.name
  const libraryName = active.id.startsWith('account-') ? deviceName : undefined
  return campaignTitle({ deviceName, joined, role, code, roomName: campaignName, libraryName })
}
