import { compareNames } from '../base/compare-names.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { Shop } from '../records/shops/shop.ts'

const byName = <T extends { readonly name: string }>(list: readonly T[]): readonly T[] =>
  Object.freeze(list.toSorted((a, b) => compareNames(a.name, b.name)))

const pursesByName = remembered(byName<Purse>)
const shopsByName = remembered(byName<Shop>)

/**
 * The campaign as screens read it: people and shops stand by name. The table has them in the order of their ids, which is
 * chance to whoever reads a list.
 */
export const listedByName = remembered((table: CampaignTable): CampaignTable =>
  Object.freeze({ ...table, purses: pursesByName(table.purses), shops: shopsByName(table.shops) }),
)
