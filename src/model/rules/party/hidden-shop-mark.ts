import { findById } from '../../base/index-of-id.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { isPlayerCharacter } from './character-placement.ts'
import { partyStandpoints, purseStandpoints } from './group-members.ts'
import { shopVisitable } from './reach.ts'

const anybody = { role: 'player', purseIds: [] } as const

/**
 * The mark of a trade that the purse's own group couldn't have made: other players don't learn the shop's name. Several
 * may look after the party's fund, and count a companion's money: what these pay where a hidden group is, the others read,
 * too.
 */
export function hiddenShopMark(
  table: CampaignTable,
  { shopId, purseId }: Pick<LedgerLine, 'shopId' | 'purseId'>,
): Pick<LedgerLine, 'hiddenShop'> {
  const shop = shopId === null ? undefined : findById(table.shops, shopId)
  const purse = findById(table.purses, purseId)
  const isShared = purse?.kind === 'party' || (purse?.control === 'npc' && !purse.nonParty)
  const standpoints = isShared ? partyStandpoints(table, anybody) : purseStandpoints(table, purseId)
  return !shop || shopVisitable(shop, table, standpoints) ? {} : { hiddenShop: true }
}

/**
 * Who orders where only a hidden group is, with the party's money: the order is theirs alone, since it names the shop and its
 * place to whoever reads it.
 */
export function hiddenCustomer(
  table: CampaignTable,
  { role, purseIds }: Actor,
  { shopId, purseId }: Pick<LedgerLine, 'shopId' | 'purseId'>,
): { askedBy?: string } {
  const shop = findById(table.shops, shopId ?? '')
  const isShared = findById(table.purses, purseId)?.kind === 'party'
  if (!shop || !isShared || !hiddenShopMark(table, { shopId, purseId }).hiddenShop) return {}
  const customers =
    role === 'dm' ? table.purses.filter((purse) => isPlayerCharacter(table, purse)).map(({ id }) => id) : purseIds
  const askedBy = customers.find((id) => id !== purseId && shopVisitable(shop, table, purseStandpoints(table, id)))
  return askedBy === undefined ? {} : { askedBy }
}

/** Whose players hear of an order. */
export const customerOf = ({ purseId, askedBy = purseId }: { purseId: string; askedBy?: string | undefined }) => askedBy
