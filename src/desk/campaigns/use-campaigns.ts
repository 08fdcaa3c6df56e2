import { useSyncExternalStore } from 'react'
import {
  campaignDeletionFailed,
  getCampaignRegistry,
  isDeletingCampaign,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { type CampaignEntry, mainCampaign } from '#storage/state/campaign-entries.ts'

interface Campaigns {
  open: CampaignEntry
  others: readonly CampaignEntry[]
  isDeleting: boolean
  /** An earlier deletion waits for the next load. */
  hasFailed: boolean
}

/** The campaigns of this device. */
export function useCampaigns(): Campaigns {
  const { campaigns, activeId } = useSyncExternalStore(subscribeCampaignRegistry, getCampaignRegistry)
  const isDeleting = useSyncExternalStore(subscribeCampaignRegistry, isDeletingCampaign)
  const hasFailed = useSyncExternalStore(subscribeCampaignRegistry, campaignDeletionFailed)
  const open = campaigns.find(({ id }) => id === activeId) ?? mainCampaign
  return { open, others: campaigns.filter((entry) => entry !== open), isDeleting, hasFailed }
}
