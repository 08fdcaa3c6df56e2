/*
 * Tells the DM how many unidentified holdings the campaign has, as an area without switches or
 * rules.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { unidentifiedHoldings } from '#model/rules/items/identity-index.ts'
import type { VisibilityArea } from './visibility-area.ts'

/**
 * Used-up holdings stay in the records with quantity 0 and are left out. Holdings are counted, not
 * pieces: one of quantity 5 adds 1.
 */
export function itemsArea({ holdings }: CampaignTable): VisibilityArea {
  return {
    id: 'items',
    title: 'Items',
    switches: [],
    counts: [
      {
        id: 'unidentified',
        label: 'Unidentified items (players see the presented name)',
        count: unidentifiedHoldings(holdings).filter(({ quantity }) => quantity > 0).length,
        href: '/party?section=funds',
        where: 'Party › Funds & inventory › item › Identify',
      },
    ],
    rules: [],
  }
}
