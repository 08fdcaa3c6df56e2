import { deepFreeze } from '../../base/frozen.ts'
import { isRecord } from '../../base/is-record.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'

/**
 * Of an archived campaign only what sums are made of: maps and goods are nearly all of its text, and checking them would
 * take many times as long.
 */
export function parseForFigures(snapshot: string): { table: CampaignTable; fairness: unknown } {
  const { purses, ledger, journal, holdings, fairness } = JSON.parse(snapshot) as Record<string, unknown>
  if (!Array.isArray(purses) || !Array.isArray(ledger)) throw new TypeError('No campaign.')
  const { events = [], world, tradeEconomy, fleet, finance } = isRecord(journal) ? journal : {}
  const pick = (section: unknown, ...names: string[]) =>
    isRecord(section) ? Object.fromEntries(names.map((name) => [name, section[name]])) : undefined
  const setting = deepFreeze({
    purses,
    journal: {
      sessions: [],
      requests: [],
      events,
      world: pick(world, 'characterPositions', 'npcs'),
      tradeEconomy: pick(tradeEconomy, 'exchanges'),
      fleet: pick(fleet, 'aboard'),
      finance,
    },
  })
  const table = { ...setting, ledger, holdings: Array.isArray(holdings) ? holdings : [] }
  return { table: table as unknown as CampaignTable, fairness }
}
