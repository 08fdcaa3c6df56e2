import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import type { Holding } from '../../records/items/holding.ts'
import { usesForNewLot } from '../items/lot-uses.ts'
import { toldHolding } from '../items/told-holding.ts'
import type { EstateWork, PropertyGoods } from './estate-work.ts'
import { jobStages } from './job-stages.ts'
import { isStoredAt } from './property-storage.ts'

/** Some of a lot as a lot of its own, or the lot itself when all of it is meant. */
export function takeFromLot(goods: Pick<PropertyGoods, 'add'>, lot: Holding, quantity: number, newId: string): Holding {
  const left = lot.quantity - quantity
  if (left <= 0) return lot
  const uses = usesForNewLot(lot, left)
  const taken = { ...lot, id: newId, quantity, ...(uses && { uses }) }
  lot.quantity = left
  goods.add(taken)
  return taken
}

/** A project may use what its payer and the party have stored, unless something else has claimed it. */
function mayUse(table: CampaignTable, job: PropertyJob, { kind, purseId, reservedFor }: Holding): boolean {
  return (
    kind === 'item' && !reservedFor && (purseId === job.purseId || findById(table.purses, purseId)?.kind === 'party')
  )
}

/** How much of a material is there for a project. */
export function storedMaterial(table: CampaignTable, job: PropertyJob, materialKey: string): number {
  const lots = table.holdings.filter(
    (lot) => isStoredAt(lot, job.propertyId) && toldHolding(lot).materialKey === materialKey && mayUse(table, job, lot),
  )
  return lots.reduce((sum, { quantity }) => sum + quantity, 0)
}

/**
 * Sets aside what a project's stage needs, out of what its payer and the party have stored at the property. Where
 * something is missing, the project says so, and keeps what there was.
 */
export function reserveStageMaterials(
  { table, operations, goods }: Pick<EstateWork, 'table' | 'operations' | 'goods'>,
  job: PropertyJob,
  idPrefix: string,
): boolean {
  const needed = jobStages(job)[job.stage]?.materials ?? []
  for (const { materialKey, quantity } of needed) {
    // A copy: what is split off a lot joins them meanwhile.
    const lots = [...goods.ofMaterial(job.propertyId, materialKey)]
    let missing = lots.reduce((left, lot) => (lot.reservedFor === job.id ? left - lot.quantity : left), quantity)
    for (const lot of lots) {
      if (missing <= 0) break
      if (!mayUse(table, job, lot) || toldHolding(lot).materialKey !== materialKey) continue
      const taken = takeFromLot(goods, lot, missing, derivedId(idPrefix, `-reserve-${goods.count()}`))
      taken.reservedFor = job.id
      missing -= taken.quantity
    }
    if (missing > 0) {
      const name = operations.materials.find(({ key }) => key === materialKey)?.name ?? materialKey
      job.message = `Waiting for ${missing} ${name}.`
      return false
    }
  }
  return true
}

/** What was set aside for a project can be used for other things again. */
export function releaseMaterials({ goods }: Pick<EstateWork, 'goods'>, { id, propertyId }: PropertyJob): void {
  for (const lot of goods.at(propertyId)) if (lot.reservedFor === id) delete lot.reservedFor
}

/** What was set aside for a project is used up. */
export function consumeMaterials({ goods }: Pick<EstateWork, 'goods'>, { id, propertyId }: PropertyJob): void {
  goods.remove(goods.at(propertyId).flatMap((lot) => (lot.reservedFor === id ? lot.id : [])))
}
