import { CampaignRecords } from '#encounters/records/campaign-records.tsx'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { PlayerFinances } from './player-finances.tsx'

/** What a player's characters own and owe; the DM, who has none, reads the campaign's records. */
export function FinancesScreen({ dm }: FeatureProps) {
  return dm ? <CampaignRecords isScreen /> : <PlayerFinances />
}
