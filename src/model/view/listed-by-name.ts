import { compareNames } from '../base/compare-names.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { Shop } from '../records/shops/shop.ts'
import { isInParty } from '../rules/party/character-placement.ts'

const byName = <T extends { readonly name: string }>(list: readonly T[]): readonly T[] =>
  Object.freeze(list.toSorted((a, b) => compareNames(a.name, b.name)))

/**
 * Those who travel with the party come first: in years, the characters who died or went their own way become many more. The
 * list stays the very same object while that changes nothing.
 */
const pursesInOrder = remembered((purses: readonly Purse[]) => {
  const named = byName(purses)
  let last = named
  return (table: CampaignTable) => {
    const isHere = (purse: Purse) => isInParty(table, purse)
    const next = [...named.filter(isHere), ...named.filter((purse) => !isHere(purse))]
    if (next.some((purse, index) => purse !== last[index])) last = Object.freeze(next)
    return last
  }
})
const shopsByName = remembered(byName<Shop>)

/**
 * The campaign as screens read it: people and shops stand by name. The table has them in the order of their ids, which is
 * chance to whoever reads a list.
 */
export const listedByName = remembered((table: CampaignTable): CampaignTable =>
  Object.freeze({ ...table, purses: pursesInOrder(table.purses)(table), shops: shopsByName(table.shops) }),
)
