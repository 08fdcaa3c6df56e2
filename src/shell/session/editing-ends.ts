import type { CampaignTable } from '#model/records/campaign-table.ts'

/** To be told before a session ends, or the DM believes on the next evening that everybody can still edit. */
export function editingEnds({ purses }: Pick<CampaignTable, 'purses'>): string {
  return purses.some(({ editingAllowed }) => editingAllowed)
    ? ' “Allow character editing” goes off for everybody then.'
    : ''
}
