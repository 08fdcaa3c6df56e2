import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'

/**
 * Nobody wears what a fund holds, and nobody could take it off there: it could never be sold or divided. Only `changed`
 * is looked at.
 */
export function takenOffInFunds(
  { purses, holdings }: Pick<CampaignTable, 'purses' | 'holdings'>,
  changed: readonly Holding[] = holdings,
): readonly Holding[] {
  const equipped = changed.filter((holding) => holding.equipped)
  if (equipped.length === 0) return holdings
  const funds = new Set(purses.filter(({ kind }) => kind === 'party').map(({ id }) => id))
  const worn = new Set(equipped.filter(({ purseId }) => funds.has(purseId)))
  if (worn.size === 0) return holdings
  return holdings.map((holding) => {
    const { equipped: _, ...rest } = holding
    return worn.has(holding) ? rest : holding
  })
}
