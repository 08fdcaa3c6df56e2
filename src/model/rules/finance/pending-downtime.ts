import type { CampaignTable } from '../../records/campaign-table.ts'

/** Whether campaign days are prepared that the DM hasn't applied or cancelled yet: they were quoted as things stand. */
export function hasPendingDowntime({ journal }: Pick<CampaignTable, 'journal'>): boolean {
  return journal.finance?.downtime.some((receipt) => receipt.status === 'pending') ?? false
}
