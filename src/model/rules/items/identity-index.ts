import { sameCanonical } from '../../base/canonical-json.ts'
import { unfrozen } from '../../base/frozen.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { isUnidentified, toldHolding } from './told-holding.ts'

/** The truth about an item that players may not read, and what they read instead. */
export interface IdentityIndexEntry {
  trueName: string
  trueNotes: string
  trueCopper: number
  shown: Holding
}

/** By the id of the item, and by those of the items that merged into it. */
export type IdentityIndex = ReadonlyMap<string, IdentityIndexEntry>

export const unidentifiedHoldings = remembered((holdings: readonly Holding[]) =>
  unfrozen(holdings).filter((holding) => isUnidentified(holding)),
)

const identityOf = remembered((holding: Holding): IdentityIndexEntry => ({
  trueName: holding.name,
  trueNotes: holding.notes,
  trueCopper: holding.unitCopper,
  shown: toldHolding(holding),
}))

export const identityIndex = remembered((holdings: readonly Holding[]): IdentityIndex => {
  const index = new Map<string, IdentityIndexEntry>()
  for (const holding of unidentifiedHoldings(holdings)) {
    const entry = identityOf(holding)
    for (const id of [holding.id, ...(holding.unidentified?.ids ?? [])]) if (!index.has(id)) index.set(id, entry)
  }
  return index
})

/** Once players know an item, what was split off it and is still unidentified no longer covers it. */
export function withoutToldIds(holdings: readonly Holding[]): readonly Holding[] {
  if (!unidentifiedHoldings(holdings).some(({ unidentified }) => unidentified.ids)) return holdings
  const told = new Set(holdings.flatMap(({ id, unidentified }) => (unidentified ? [] : id)))
  const isOutdated = ({ unidentified }: Holding) => unidentified?.ids?.some((id) => told.has(id))
  if (!holdings.some(isOutdated)) return holdings
  return holdings.map((holding) => {
    if (!holding.unidentified || !isOutdated(holding)) return holding
    const { ids = [], ...cover } = holding.unidentified
    const left = ids.filter((id) => !told.has(id))
    return { ...holding, unidentified: { ...cover, ...(left.length > 0 && { ids: left }) } }
  })
}

/** No text that anybody wrote equals it: of an item that is gone, only the value stays covered. */
const noText = '\u0000'

const endedIdentities = remembered((events: readonly ActivityEvent[]) => {
  const ended = new Map<string, IdentityIndexEntry>()
  for (const { identityEnded: identity } of events) {
    if (!identity) continue
    const { holdingIds, unitCopper, value = 0 } = identity
    const shown: Holding = {
      id: holdingIds[0] ?? '',
      purseId: '',
      name: '',
      kind: 'item',
      quantity: 0,
      notes: '',
      unitCopper: value,
    }
    const entry = { trueName: noText, trueNotes: noText, trueCopper: unitCopper, shown }
    for (const id of holdingIds) if (!ended.has(id)) ended.set(id, entry)
  }
  return ended
})

/** What players may not read anywhere in the campaign: the unidentified items there are, and those that left. */
export function unidentifiedIndex(table: Pick<CampaignTable, 'holdings' | 'journal'>): IdentityIndex {
  return new Map([...endedIdentities(table.journal.events), ...identityIndex(table.holdings)])
}

/** Whether players can't tell two unidentified lots apart, nor the DM. */
export function sameUnidentifiedLot(a: Holding, b: Holding): boolean {
  const told = ({ name, notes, unitCopper, unidentified }: Holding) => {
    const { ids: _, ...cover } = unidentified ?? { name: '' }
    return { name, notes, unitCopper, cover }
  }
  return sameCanonical(told(a), told(b))
}
