/*
 * Gathers what the campaign panel needs from the device's registry: the open campaign, the others
 * this user may see, and how deletions stand. Three subscriptions share one source, so a change of
 * the registry's list or of either deletion flag renders the caller again.
 */
import { useSyncExternalStore } from 'react'
import {
  campaignDeletionFailed,
  getCampaignRegistry,
  isDeletingCampaign,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import type { ActiveCampaign } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { whoseCampaign } from '#storage/device/whose.ts'

interface Campaigns {
  open: ActiveCampaign
  others: readonly CampaignEntry[]
  isDeleting: boolean
  /** An earlier deletion waits for the next load. */
  hasFailed: boolean
}

/** The campaigns that this user has on this device. */
export function useCampaigns(): Campaigns {
  const { campaigns, active: open } = useSyncExternalStore(subscribeCampaignRegistry, getCampaignRegistry)
  const isDeleting = useSyncExternalStore(subscribeCampaignRegistry, isDeletingCampaign)
  const hasFailed = useSyncExternalStore(subscribeCampaignRegistry, campaignDeletionFailed)
  // The open campaign is recognised by its db, not its id. Only “else” is filtered out, so
  // “locked” campaigns stay listed, and claim in OtherCampaigns can handle them.
  const others = campaigns.filter((entry) => entry.db !== open.db && whoseCampaign(entry.id) !== 'else')
  return { open, others, isDeleting, hasFailed }
}
