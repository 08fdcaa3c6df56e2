import type { CampaignTable } from '../../records/campaign-table.ts'
import { type Deed, transferDeed } from '../../records/property/deed.ts'
import { hiddenName, publicName } from '../party/public-name.ts'

/** The deed as its new owner reads it: a first buyer whom players don't know isn't named on it. */
export function deedForNewOwner(
  table: CampaignTable,
  deed: Deed,
  ...transfer: [owner: { id: string; name: string }, transferId: string, at: number]
): Deed {
  const buyer = table.purses.find((purse) => purse.id === deed.buyerId)
  const isSecret = buyer !== undefined && publicName(table, buyer) === hiddenName
  return transferDeed(isSecret ? { ...deed, buyerName: hiddenName } : deed, ...transfer)
}
