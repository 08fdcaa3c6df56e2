/*
 * Makes random commands about the people around the holding `mill`: staff, tenants, suppliers,
 * deliveries, letters, standing orders and a change of owner. The makers take the mill's records
 * from `atMill` and send the one they saw as `before`, or null for something new. Letters and
 * standing orders are addressed to `greta`, and deliveries and supplies share the same `terms`.
 * `besideShop` first returns the steps that open a shop and move the mill there, one for each
 * call, before its maker gets a turn.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ManagerOrder } from '../../records/estates/manager-order.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { greta } from '../staffed-mill.ts'
import type { Chance } from './chance.ts'
import { type Attempt, type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { type OpeningKind, openForBusiness } from './open-for-business.ts'

/** What goes on at the party's mill: others may be secret. */
const atMill = ({ journal }: CampaignTable) => {
  const { staff, rentals, suppliers, shipments, letters, standingOrders, postal } = readPropertyOperations(
    journal.propertyOperations,
  )
  const { day, rules } = parseFinance(journal.finance)
  const here = <T extends { propertyId: string }>(records: readonly T[]) =>
    records.filter(({ propertyId }) => propertyId === 'mill')
  // Greta isn't among the hands, so the staff commands below can't pause or dismiss the manager
  // whom letters and orders need. Of shipments and letters the last three count, which keeps picks
  // on recent ones in a long run.
  return {
    day,
    rules: rules.filter(({ holdingId }) => holdingId === 'mill'),
    hands: here(staff).filter(({ id }) => id !== greta.id),
    rental: here(rentals)[0] ?? null,
    suppliers: here(suppliers),
    shipments: here(shipments).slice(-3),
    letters: here(letters).slice(-3),
    orders: here(standingOrders),
    postal,
  }
}

/** The mill stands beside an open shop, and the party is there. */
const besideShop =
  <Made>(maker: (table: CampaignTable, chance: Chance) => Made) =>
  (table: CampaignTable, chance: Chance): Made | Attempt<OpeningKind | 'property-profile'> => {
    const step = openForBusiness(table, chance)
    // A step of the kind 'npc-save' is taken as the sign that the shop is open; it is dropped, and
    // the mill's place is looked at instead. Other steps go out first.
    if (step.kind !== 'npc-save') return step
    const locationId = table.shops.find(({ id }) => id === 'shop')?.locationId ?? null
    const mill = table.holdings.find(({ id }) => id === 'mill')
    if (!mill || mill.locationId === locationId) return maker(table, chance)
    const before = { locationId: mill.locationId ?? null, property: mill.property ?? null }
    // Once this is applied, the places match, and the next call reaches the maker.
    return { kind: 'property-profile', holdingId: 'mill', before, locationId, property: before.property }
  }

const terms = { stockId: 'lantern', materialKey: 'timber', deliveryDays: 1, deliveryCopper: 5 }

/**
 * The list has four entries and the draw gives 0 to 3, so the report after `??` is there for the
 * type alone.
 */
const someOrder = (chance: Chance): ManagerOrder =>
  chance.pick<ManagerOrder>([
    { kind: 'report' },
    { kind: 'message', text: 'All well?' },
    { kind: 'rent', active: true },
    { kind: 'supply', quantity: 2, ...terms },
  ]) ?? { kind: 'report' }

/**
 * `byPlayersAlone` marks this function itself, while `besideShop` returns another one that stays
 * unmarked, so the list can hold both.
 */
const someLetter: CommandMaker<'estate-letter'> = ({ purses }, chance) => ({
  kind: 'estate-letter',
  propertyId: 'mill',
  senderId: chance.pick(purses)?.id,
  managerId: greta.id,
  budgetCopper: chance.below(3000),
  order: someOrder(chance),
})

/** Who works at a mill, who lives there, what it gets sent, and how its owner is heard from afar. */
export const randomEstatePeopleCommands = [
  (table, chance) => {
    const { day, hands } = atMill(table)
    // Half the draws hire somebody new, and so do the others while there are no hands yet.
    const before = chance.below(2) ? (chance.pick(hands) ?? null) : null
    // The new hand copies Greta, but with an id of its own, no manager's post, and a budget that
    // starts on the current day.
    const hired = { ...greta, id: `hand-${chance.below(1_000_000)}`, name: 'Hans', manager: false, budgetStartDay: day }
    const status = chance.pick(['proposed', 'active', 'paused', 'dismissed'] as const)
    return { kind: 'estate-staff', before, staff: { ...(before ?? hired), status } }
  },
  (table, chance) => {
    // Income goes up to 89 and upkeep up to 8999, so the mill usually costs more than it brings
    // in.
    const rental = {
      propertyId: 'mill',
      tenant: 'A miller',
      occupied: chance.below(3) > 0,
      active: chance.below(3) > 0,
      incomeCopper: chance.below(90),
      upkeepCopper: chance.below(9000),
      periodDays: 7,
      notes: '',
    }
    return { kind: 'estate-rent', before: atMill(table).rental, rental }
  },
  (table, chance) => {
    const rule = chance.pick(atMill(table).rules.filter(({ arrears }) => arrears > 0))
    // Pays from 1 up to all that is owed: arrears of 40 give 1 to 40. With no rule in arrears, 1
    // copper goes to the rule 'none'.
    return { kind: 'estate-arrears', ruleId: rule?.id ?? 'none', copper: 1 + chance.below(rule?.arrears ?? 1) }
  },
  (table, chance) => {
    const before = chance.pick(atMill(table).suppliers) ?? null
    const supplier = { ...terms, id: 'supplier', propertyId: 'mill', weight: chance.below(9) }
    // A known supplier is removed one time in six. The id is fixed, so otherwise the same one is
    // written again with another weight.
    return { kind: 'estate-supplier', before, supplier: before && chance.below(6) === 0 ? null : supplier }
  },
  besideShop(({ purses }, chance) => ({
    kind: 'estate-delivery' as const,
    ...terms,
    propertyId: 'mill',
    purseId: chance.pick(purses)?.id,
    quantity: 1 + chance.below(2),
  })),
  (table, chance) => ({
    kind: 'estate-shipment',
    shipmentId: chance.pick(atMill(table).shipments)?.id ?? 'none',
    action: chance.pick(['retry', 'return'] as const),
    ...(chance.below(2) && { override: true }),
  }),
  (table, chance) => {
    const postal = { feeCopper: chance.below(9), deliveryDays: 2, offices: [{ shopId: 'shop', allowTown: true }] }
    return { kind: 'estate-postal', before: atMill(table).postal, postal }
  },
  besideShop(someLetter),
  byPlayersAlone(someLetter),
  (table, chance) => ({ kind: 'estate-letter-cancel', letterId: chance.pick(atMill(table).letters)?.id ?? 'none' }),
  (table, chance) => {
    const { day, orders } = atMill(table)
    const before = chance.pick(orders) ?? null
    // With its fixed id this is the same standing order each time, next due on the day after the
    // current one.
    const order = {
      id: 'again',
      propertyId: 'mill',
      managerId: greta.id,
      order: someOrder(chance),
      budgetCopper: 900,
      periodDays: 7,
      nextDay: day + 1,
      active: chance.below(3) > 0,
      receipt: '',
    }
    return { kind: 'estate-order', before, order }
  },
  ({ purses, holdings }, chance) => {
    const isPartys = holdings.some(({ id, purseId }) => id === 'mill' && purseId === 'fund')
    // A mill that the fund owns goes to a picked purse, which may be the fund itself; from others
    // it comes back to the fund, so it can change hands again and again.
    const toId = isPartys ? chance.pick(purses)?.id : 'fund'
    return { kind: 'estate-handover', propertyId: 'mill', toId, reason: 'A wager' }
  },
] as const satisfies readonly CommandMaker[]
