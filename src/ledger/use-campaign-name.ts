import { useSyncExternalStore } from 'react'
import { campaignTitle } from '#rooms/campaign-names.ts'
import {
  getCampaignRegistry,
  getInitialCampaignRegistry,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { mainCampaign } from '#storage/state/campaign-entries.ts'
import { useRoomState } from './use-room-state.ts'

/** What the open campaign is called: here, or in the room that it is played in. */
export function useCampaignName(): string {
  const { campaigns, activeId } = useSyncExternalStore(
    subscribeCampaignRegistry,
    getCampaignRegistry,
    getInitialCampaignRegistry,
  )
  const { joined, role, code, campaignName } = useRoomState()
  const deviceName = campaigns.find(({ id }) => id === activeId)?.name ?? mainCampaign.name
  const libraryName = activeId.startsWith('account-') ? deviceName : undefined
  return campaignTitle({ deviceName, joined, role, code, roomName: campaignName, libraryName })
}
