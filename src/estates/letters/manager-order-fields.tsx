/*
 * Renders the controls with which an order to a property manager is put together. The order itself
 * lives with the caller: it comes in as `value`, and each edit goes back through `set` as a
 * complete new order. Choosing another kind replaces the order by a fresh one from `firstOrder`,
 * while the fields below the choice copy the present order and change part of it. Which fields
 * appear depends on the order's kind; supplies and market trade have their own components, as they
 * need more of the ledger or more fields.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { ManagerOrder } from '#model/records/estates/manager-order.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readTradeEconomy, type TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { exchangeServes } from '#model/rules/trade/exchange-reach.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { costText } from '../supplies/delivery-form.tsx'
import { useSupplierOptions } from '../supplies/supplier-terms.tsx'
import { firstOrder, managedRecords, type ManagedRecords, suppliedBy } from './first-order.ts'

/**
 * The labels of the kind choice. `Record` makes the type check fail if a kind of order has no
 * label, and the order of the keys here is the order in which the kinds are offered.
 */
const instructions: Record<ManagerOrder['kind'], string> = {
  message: 'Deliver a letter',
  report: 'Send a property report',
  project: 'Manage approved work',
  rent: 'Manage approved tenancy',
  staff: 'Manage approved staff contract',
  supply: 'Order reviewed material supplies',
  market: 'Trade stored commodities at a local exchange',
}

interface OrderFieldsProps {
  holding: Holding
  state: PropertyOperationsState
  value: ManagerOrder
  /**
   * Takes the whole order, not just what changed, so each handler below spreads `value` first.
   */
  set: (order: ManagerOrder) => void
}

/** What the manager of a property shall do. */
export function ManagerOrderFields({ holding, state, value, set }: OrderFieldsProps) {
  const economy = useLedgerValue(({ journal }) => readTradeEconomy(journal.tradeEconomy))
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // A property counts as a ship when a vessel of the fleet carries its id. While the ledger gives
  // no answer this is falsy, and the property is treated like one on land.
  const isShip = useLedgerValue(({ journal }) =>
    readFleet(journal.fleet).vessels.some(({ propertyId }) => propertyId === holding.id),
  )
  // This has to stay below the hooks above, as React needs the same hooks in the same order on
  // each render. From here on both records are known to be there.
  if (!economy || !market) return null
  // A captain may be told what to trade in another port.
  const exchanges = economy.exchanges.filter(
    (exchange) =>
      isShip ||
      exchangeServes(market, exchange, holding.locationId ?? null) ||
      (value.kind === 'market' && value.exchangeId === exchange.id),
  )
  // Trading is offered only while the trade economy is enabled. An order that already is a market
  // order still gets its fields further down, because those look at the order's kind alone.
  const kinds = (Object.keys(instructions) as ManagerOrder['kind'][]).filter(
    (kind) => kind !== 'market' || economy.settings.enabled,
  )
  // The jobs, staff and suppliers that belong to this property. They serve both as options below
  // and as the material from which `firstOrder` fills in a new order.
  const own = managedRecords(holding.id, state)
  // In the first handler `value` is the newly chosen kind, not the order. `firstOrder` isn't given
  // the old order, so a letter's text, for instance, is gone once another kind is chosen. It gets
  // the filtered exchanges, the same ones that the market fields offer.
  return (
    <>
      <SelectField
        label="Manager instruction"
        options={kinds.map((kind) => ({ value: kind, label: instructions[kind] }))}
        value={value.kind}
        onChange={(value) => set(firstOrder(value, own, { ...economy, exchanges }))}
      />
      {value.kind === 'message' && (
        <div className="work-wide">
          <LongTextField
            label="Letter text"
            required
            rows={5}
            maxLength={2000}
            className="letter-text"
            value={value.text}
            onChange={(text) => set({ ...value, text })}
          />
        </div>
      )}
      {value.kind === 'project' && (
        <SearchSelectField
          label="Reviewed project"
          required
          value={value.jobId}
          placeholder="Choose approved work"
          options={own.jobs}
          onChange={(jobId) => set({ ...value, jobId })}
        />
      )}
      {value.kind === 'staff' && (
        <SearchSelectField
          label="Reviewed staff contract"
          required
          value={value.staffId}
          placeholder="Choose approved staff"
          options={own.staff}
          onChange={(staffId) => set({ ...value, staffId })}
        />
      )}
      {(value.kind === 'project' || value.kind === 'rent' || value.kind === 'staff') && (
        <CheckboxRow
          label="Activate (clear to pause)"
          checked={value.active}
          onChange={(active) => set({ ...value, active })}
        />
      )}
      {value.kind === 'supply' && (
        <SupplyFields purseId={holding.purseId} suppliers={own.suppliers} value={value} set={set} />
      )}
      {value.kind === 'market' && <MarketFields economy={{ ...economy, exchanges }} value={value} set={set} />}
    </>
  )
}

/**
 * Picks the one member of the union with that kind, so that `Kind<'supply'>` has `stockId`,
 * `materialKey` and `quantity` without a further check.
 */
type Kind<K extends ManagerOrder['kind']> = Extract<ManagerOrder, { kind: K }>

interface SupplyFieldsProps {
  /** The owner's, who pays. */
  purseId: string
  suppliers: ManagedRecords['suppliers']
  value: Kind<'supply'>
  /**
   * Accepts an order of whatever kind, so the parent can hand on its own `set` unchanged.
   */
  set: (order: ManagerOrder) => void
}

/**
 * An order names its supplier by stock line and material, while the select field works with the
 * supplier's own id. This component translates between the two in both directions.
 */
function SupplyFields({ purseId, suppliers, value, set }: SupplyFieldsProps) {
  const options = useSupplierOptions(suppliers)
  // Reckoned anew from the ledger for the quantity now entered, and charged to the owner's purse.
  // When there is no text, the line under the fields is left out.
  const cost = useLedgerValue((table) => costText(table, value, { purseId, quantity: value.quantity }))
  // Both parts have to match: with the same `stockId` but another `materialKey`, it is a different
  // choice. If no supplier matches, the field gets an empty value and shows its placeholder.
  const chosen = suppliers.find(
    ({ stockId, materialKey }) => stockId === value.stockId && materialKey === value.materialKey,
  )
  // What `suppliedBy` returns is spread last, so it replaces the supplier's part of the order. It
  // also has to cope with undefined, which it gets when the id belongs to none of the suppliers.
  return (
    <>
      <SearchSelectField
        label="Reviewed material supplier"
        required
        value={chosen?.id ?? ''}
        placeholder="Choose a reviewed supplier"
        options={options}
        onChange={(id) => set({ ...value, ...suppliedBy(suppliers.find((supplier) => supplier.id === id)) })}
      />
      <NumberField
        label="Supply quantity"
        min={1}
        max={100_000}
        value={value.quantity}
        onChange={(quantity) => set({ ...value, quantity })}
      />
      {cost && <p className="small hint work-wide">{cost}</p>}
    </>
  )
}

interface MarketFieldsProps {
  /**
   * Its exchanges are already narrowed down to those this property may use, so they are offered
   * here without another filter.
   */
  economy: TradeEconomy
  value: Kind<'market'>
  set: (order: ManagerOrder) => void
}

function MarketFields({ economy, value, set }: MarketFieldsProps) {
  const isPlayer = useSeat().role === 'player'
  // `field` ties an input to the property of the order with that name. What an input changes is
  // merged over the present order, which keeps its kind and the other entries.
  const { field } = inputsFor(value, (changes) => set({ ...value, ...changes }))
  // `limitCopper` is one number with two meanings. With 50, a purchase pays at most 50 cp per
  // unit, while a sale takes at least 50 cp per unit; the label follows the direction so that the
  // reader knows which one holds.
  return (
    <>
      <SearchSelectField
        label="Property exchange"
        required
        {...field('exchangeId')}
        placeholder="Choose an exchange"
        options={economy.exchanges}
      />
      {isPlayer && (
        <p className="small">You know the exchanges where you are. Ask the DM to order trade at any other one.</p>
      )}
      <SearchSelectField
        label="Trade commodity"
        required
        {...field('commodityId')}
        placeholder="Choose a commodity"
        options={economy.commodities.map(({ id, name, unit }) => ({ value: id, label: `${name} · ${unit}` }))}
      />
      <SelectField
        label="Manager trade direction"
        options={{ buy: 'Buy into property storage', sell: 'Sell stored goods' }}
        {...field('direction')}
      />
      <NumberField label="Commodity quantity" min={1} max={100_000} {...field('quantity')} />
      <CoinAmountField
        label={value.direction === 'buy' ? 'Maximum purchase price per unit (cp)' : 'Minimum sale price per unit (cp)'}
        {...field('limitCopper')}
      />
      <p className="small hint work-wide">
        The exchange must serve this property’s location. The supplies duty, staff wages, manager budget, treasury,
        stock and storage are rechecked at execution. Sales use the owner’s stored, unreserved goods.
      </p>
    </>
  )
}
