import { sameParts } from '../../../base/same-parts.ts'
import { byId } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { PropertyGoods } from '../estate-work.ts'

/** What days made of a campaign's goods. */
export interface GoodsChanges {
  /** As they are by now, and whatever is new. */
  changed: readonly Holding[]
  goneIds: readonly string[]
}

/**
 * Copies of all properties and of what they store, found by property and material: every day of every project looks for
 * some among thousands.
 */
export class StoredGoods implements PropertyGoods {
  readonly #before: ReadonlyMap<string, Readonly<Holding>>
  readonly #all = new Map<string, Holding>()
  /** By property, and by property and material, in the order of their ids. */
  readonly #stores = new Map<string, Holding[]>()
  #count: number

  constructor(holdings: CampaignTable['holdings']) {
    const own = holdings.filter(({ kind, custody }) => kind === 'property' || custody !== undefined)
    this.#before = new Map(own.map((holding) => [holding.id, holding]))
    for (const holding of own.toSorted(byId)) this.add({ ...holding })
    this.#count = holdings.length
  }

  at(propertyId: string): readonly Holding[] {
    return this.#stores.get(propertyId) ?? []
  }

  ofMaterial(propertyId: string, materialKey: string): readonly Holding[] {
    return this.#stores.get(`${propertyId} ${materialKey}`) ?? []
  }

  find(holdingId: string): Holding | undefined {
    return this.#all.get(holdingId)
  }

  add(holding: Holding): void {
    this.#all.set(holding.id, holding)
    this.#count += 1
    for (const name of storesOf(holding)) {
      const store = this.#stores.get(name)
      if (store) store.splice(store.findLastIndex((other) => byId(other, holding) < 0) + 1, 0, holding)
      else this.#stores.set(name, [holding])
    }
  }

  remove(holdingIds: readonly string[]): void {
    for (const holdingId of holdingIds) {
      const holding = this.#all.get(holdingId)
      if (!holding) continue
      this.#all.delete(holdingId)
      this.#count -= 1
      for (const name of storesOf(holding)) {
        const store = this.#stores.get(name) ?? []
        store.splice(store.indexOf(holding), 1)
      }
    }
  }

  count(): number {
    return this.#count
  }

  changes(): GoodsChanges {
    return {
      changed: [...this.#all.values()]
        .filter((holding) => !sameParts(holding, this.#before.get(holding.id)))
        .toSorted(byId),
      goneIds: [...this.#before.keys()].filter((holdingId) => !this.#all.has(holdingId)),
    }
  }
}

/** Goods on their way lie in no store yet. */
function storesOf({ custody, materialKey }: Holding): string[] {
  if (custody?.kind !== 'property') return []
  const { propertyId } = custody
  return materialKey === undefined ? [propertyId] : [propertyId, `${propertyId} ${materialKey}`]
}
