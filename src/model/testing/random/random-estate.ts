/*
 * Draws a mill with timber, shipments, staff, wages and projects, all from one source of chance.
 * Timber and shipments are made first and then joined, and the wage rules are derived from the
 * staff, so those steps have to keep their order. A draw added anywhere shifts whatever is drawn
 * after it.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Shipment } from '../../records/estates/estate-post.ts'
import type { StandingOrder } from '../../records/estates/manager-order.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import type { PropertyRecipe } from '../../records/estates/property-recipe.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { wageRuleId } from '../../rules/estates/operating-readiness.ts'
import { holding } from '../campaign.ts'
import { inMill } from '../estate.ts'
import { manager, project, recipe, workingMill } from '../working-mill.ts'
import type { Chance } from './chance.ts'

function list<T>(length: number, make: (index: number) => T): T[] {
  return Array.from({ length }, (_, index) => make(index))
}

/** A mill where a lot goes on at once; without orders, nothing of it depends on when the DM looks. */
export function randomEstate(
  chance: Chance,
  { copper, hasOrders }: { copper: number; hasOrders: boolean },
): CampaignTable {
  const goods = list(6, (index) =>
    holding({
      id: `timber-${index}`,
      purseId: chance.pick(['ana', 'fund']) ?? 'ana',
      name: 'Timber',
      materialKey: 'timber',
      weight: 1,
      quantity: 1 + chance.below(12),
      custody: inMill,
    }),
  )
  // Shipments 0 to 2 carry timber-0 to timber-2, so there must be at least as many lots as
  // shipments. One may be due on day 0, the day it is sent.
  const shipments = list(3, (index): Shipment => ({
    id: `ship-${index}`,
    propertyId: 'mill',
    ownerId: 'ana',
    holdingId: `timber-${index}`,
    sentDay: 0,
    dueDay: chance.below(20),
    status: 'in-transit',
    message: '',
  }))
  // Lot and shipment have to agree: the lot goes to Ana, who owns the shipment, even if it was
  // drawn for the fund, and its custody names the shipment. The lot is changed in place, but its
  // custody is a new object, as the other lots share `inMill`.
  for (const { id: shipmentId, holdingId } of shipments) {
    const lot = goods.find(({ id }) => id === holdingId)
    Object.assign(lot ?? {}, { purseId: 'ana', custody: { ...inMill, kind: 'transit', shipmentId } })
  }
  // Only staff-0 is a manager, and the standing order below relies on that id.
  const staff = list(3, (index) =>
    manager({
      id: `staff-${index}`,
      wageCopper: 1 + chance.below(9),
      manager: index === 0,
      budgetCopper: chance.below(2000),
    }),
  )
  // The wage stands both with the person and in a rule, which is found by the id made from theirs.
  // Somebody hired at 4 cp has a rule over 4 cp for each seven days.
  const rules = staff.map(({ id, name, wageCopper }): FinanceRule => ({
    id: wageRuleId(id),
    name: `${name}: Steward`,
    purseId: 'ana',
    kind: 'expense',
    copper: wageCopper,
    periodDays: 7,
    holdingId: 'mill',
    active: true,
    estateOperation: 'wage',
    carryDays: 0,
    arrears: 0,
  }))
  // Shared by the supplier and the order, so that what is ordered is what the supplier sells, on
  // the same terms.
  const supplier = { stockId: 'beams', materialKey: 'timber', deliveryDays: 2, deliveryCopper: 5 }
  // Drawn even when there are to be no orders: the projects that follow then get the same numbers
  // either way, and two estates from equal chances differ only in the order.
  const order: StandingOrder = {
    id: 'order',
    propertyId: 'mill',
    managerId: 'staff-0',
    order: { kind: 'supply', ...supplier, quantity: 1 + chance.below(6) },
    budgetCopper: 400,
    periodDays: 1 + chance.below(5),
    nextDay: 0,
    active: true,
    receipt: '',
  }
  return workingMill({
    copper,
    goods,
    shipments,
    staff,
    jobs: list(5, (index) => randomProject(chance, index)),
    isPartyAway: chance.below(3) === 0,
    suppliers: [{ ...supplier, id: 'supplier', propertyId: 'mill', weight: 1 }],
    standingOrders: hasOrders ? [order] : [],
    journal: { finance: { ...emptyFinance(), rules } },
  })
}

/**
 * One to three stages, of which about two in three need timber, up to nine each. All projects draw
 * on the same few lots, so they can run short of it. One in five is paused.
 */
function randomProject(chance: Chance, index: number): PropertyJob {
  const stages = list(1 + chance.below(3), (stage) => ({
    name: `Stage ${stage}`,
    laborDays: 1 + chance.below(6),
    laborCostCopper: chance.below(400),
    materials: chance.below(3) ? [{ materialKey: 'timber', quantity: 1 + chance.below(9) }] : [],
    requirement: '',
  }))
  const output: PropertyRecipe['output'] = { name: 'Table', quantity: 1 + chance.below(3), unitCopper: 90, weight: 5 }
  return project({
    id: `job-${index}`,
    name: `Project ${index}`,
    recipe: recipe({ stages, ...(chance.below(2) && { output }) }),
    assignments: chance.below(2) ? [{ purseId: 'ana', share: 1 + chance.below(20) }] : [],
    paidWorkers: chance.below(3),
    status: chance.below(5) ? 'active' : 'paused',
  })
}
