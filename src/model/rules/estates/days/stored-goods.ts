import { sameParts } from '../../../base/same-parts.ts'
import { byId } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { PropertyGoods } from '../estate-work.ts'

type FrozenHoldings = CampaignTable['holdings']

/** What days made of a campaign's goods. */
export interface GoodsChanges {
  /** As they are by now, and whatever is new. */
  changed: readonly Holding[]
  goneIds: readonly string[]
}

/** Copies of all properties and of what they store, found by property: years of days look for materials in them. */
export class StoredGoods implements PropertyGoods {
  readonly #before: FrozenHoldings
  readonly #all: Map<string, Holding>
  readonly #stored: Map<string, Holding[]>
  #count: number

  constructor(holdings: FrozenHoldings) {
    this.#before = holdings
    this.#count = holdings.length
    const own = holdings.flatMap((holding) => (isOfProperties(holding) ? { ...holding } : []))
    this.#all = new Map(own.map((holding) => [holding.id, holding]))
    this.#stored = Map.groupBy(own.toSorted(byId), storeOf)
  }

  at(propertyId: string): readonly Holding[] {
    return this.#stored.get(propertyId) ?? []
  }

  find(holdingId: string): Holding | undefined {
    return this.#all.get(holdingId)
  }

  add(holding: Holding): void {
    this.#all.set(holding.id, holding)
    this.#count += 1
    const store = this.#stored.get(storeOf(holding))
    if (store) store.splice(store.findLastIndex((other) => byId(other, holding) < 0) + 1, 0, holding)
    else this.#stored.set(storeOf(holding), [holding])
  }

  remove(holdingIds: readonly string[]): void {
    for (const holdingId of holdingIds) {
      const holding = this.#all.get(holdingId)
      if (!holding) continue
      this.#all.delete(holdingId)
      this.#count -= 1
      const store = this.#stored.get(storeOf(holding)) ?? []
      store.splice(store.indexOf(holding), 1)
    }
  }

  count(): number {
    return this.#count
  }

  changes(): GoodsChanges {
    const old = new Map(this.#before.flatMap((holding) => (isOfProperties(holding) ? [[holding.id, holding]] : [])))
    return {
      changed: [...this.#all.values()].filter((holding) => !sameParts(holding, old.get(holding.id))).toSorted(byId),
      goneIds: [...old.keys()].filter((holdingId) => !this.#all.has(holdingId)),
    }
  }
}

const isOfProperties = ({ kind, custody }: Readonly<Holding>) => kind === 'property' || custody !== undefined

/** Goods on their way lie nowhere yet. */
const storeOf = ({ custody }: Holding) => (custody?.kind === 'property' ? custody.propertyId : '')
