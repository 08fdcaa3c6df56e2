import { useSyncExternalStore } from 'react'
import {
  campaignDeletionFailed,
  getCampaignRegistry,
  isDeletingCampaign,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { type CampaignEntry, mainCampaign } from '#storage/state/campaign-entries.ts'
import { belongsToSomebodyElse } from '#storage/state/campaign-owner.ts'

interface Campaigns {
  open: CampaignEntry
  others: readonly CampaignEntry[]
  isDeleting: boolean
  /** An earlier deletion waits for the next load. */
  hasFailed: boolean
}

/** The campaigns that this user has on this device. */
export function useCampaigns(): Campaigns {
  const { campaigns, activeId } = useSyncExternalStore(subscribeCampaignRegistry, getCampaignRegistry)
  const isDeleting = useSyncExternalStore(subscribeCampaignRegistry, isDeletingCampaign)
  const hasFailed = useSyncExternalStore(subscribeCampaignRegistry, campaignDeletionFailed)
  const open = campaigns.find(({ id }) => id === activeId) ?? mainCampaign
  const others = campaigns.filter((entry) => entry !== open && !belongsToSomebodyElse(entry.id))
  return { open, others, isDeleting, hasFailed }
}
