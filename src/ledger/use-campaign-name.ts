import { useSyncExternalStore } from 'react'
import {
  getCampaignRegistry,
  getInitialCampaignRegistry,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { mainCampaign } from '#storage/state/campaign-entries.ts'

/** What the open campaign is called on this device. */
export function useCampaignName(): string {
  const { campaigns, activeId } = useSyncExternalStore(
    subscribeCampaignRegistry,
    getCampaignRegistry,
    getInitialCampaignRegistry,
  )
  return campaigns.find(({ id }) => id === activeId)?.name ?? mainCampaign.name
}
