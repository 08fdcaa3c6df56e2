import { recordsById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { Holding } from '../../records/items/holding.ts'
import { indexCampaign } from '../world/campaign-index.ts'

const keysOf = remembered((records: readonly { readonly key: string }[]) => new Set(records.map(({ key }) => key)))

/** Whether a purse is that of somebody who can work, or be let in. */
export function isCharacter(table: CampaignTable, purseId: string): boolean {
  const { purses, npcs } = indexCampaign(table)
  const purse = purses.get(purseId)
  return purse?.kind === 'character' && (!purse.nonParty || npcs.has(purseId))
}

/** What records of properties refer to. */
export function indexProperties(table: CampaignTable) {
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const properties = new Map<string, Holding>()
  const goods: Holding[] = []
  for (const holding of table.holdings) {
    if (holding.kind === 'property' && holding.quantity > 0) properties.set(holding.id, holding)
    if (isForProperties(holding)) goods.push(holding)
  }
  return {
    operations,
    purses: indexCampaign(table).purses,
    properties,
    goods,
    sites: new Set(operations.sites.map(({ propertyId }) => propertyId)),
    templates: keysOf(operations.templates),
    materials: keysOf(operations.materials),
    jobs: recordsById(operations.jobs),
    shipments: recordsById(operations.shipments),
    isCharacter: (purseId: string) => isCharacter(table, purseId),
  }
}

/** Whether a table is only what a player gets of one: somebody's goods can be there without the property that they lie in. */
export function isPlayersCopy({ journal }: CampaignTable): boolean {
  return !journal.propertyOperations || journal.world?.partyCharacters !== undefined
}

export type PropertyIndex = ReturnType<typeof indexProperties>

/** Whether goods lie in a property, are on their way there or count as something to build with. */
export function isForProperties({ custody, reservedFor, materialKey }: Holding): boolean {
  return custody !== undefined || reservedFor !== undefined || materialKey !== undefined
}

/** Its materials stay set aside. */
export const keepsMaterials = ({ status }: Pick<PropertyJob, 'status'>) =>
  ['active', 'paused', 'blocked'].includes(status)
