/*
 * Takes an order to buy or sell one commodity at one exchange, shows its price and sends it as a
 * command. The outer component holds what must outlast a change of terms, and the inner one, keyed
 * by the fingerprint of those terms, holds the rest of the order. From the chosen account follow
 * the places it trades from, the lots it can sell and the stores it can fill. The DM may override
 * the distance to the exchange; a player must be in reach.
 */
import { useState } from 'react'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { usePriceWhy } from '#market/price-why.tsx'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Commodity } from '#model/records/trade/commodity.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import { isAtProperty } from '#model/rules/estates/property-storage.ts'
import { canAccessPropertyStorage } from '#model/rules/estates/storage-access.ts'
import { seatStandpoints, purseStandpoints } from '#model/rules/party/group-members.ts'
import {
  exchangeQuoteBreakdown,
  maxTradeQuantity,
  offerOf,
  type TradeDirection,
  unitsText,
} from '#model/rules/trade/exchange-offer.ts'
import { exchangeReachable, isBesideExchange, noTradeOnPlayerLink } from '#model/rules/trade/exchange-reach.ts'
import { tradeQuoteFingerprint } from '#model/rules/trade/trade-fingerprints.ts'
import { isTradeGoods } from '#model/rules/trade/trade-goods.ts'
import { asMerchandise, joinLikeLots } from '#model/rules/items/like-lots.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { type CommandForm, useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { GreatWorth } from '#ui/money/worth.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'

interface TradeOrderFormProps {
  economy: TradeEconomy
  exchange: TradeExchange
  commodity: Commodity
}

/** Buys or sells a good on the season's terms. */
export function TradeOrderForm(props: TradeOrderFormProps) {
  const table = useTable()
  // Both stay when the terms change: whoever is told so and presses again must not buy what they came to sell.
  const [direction, setDirection] = useState<TradeDirection>('buy')
  // Kept out here so that a message about changed terms survives the very change it speaks of.
  const form = useCommandForm()
  // The hook in the condition runs on each render, as nothing returns before it. Other hooks
  // belong above this line, or their order would differ between a player's copy and the rest.
  if (useIsPlayerCopy()) return <p className="quote-closed">{noTradeOnPlayerLink}</p>
  const { economy, exchange, commodity } = props
  // Other terms: what was filled in was meant for the old ones.
  const key = tradeQuoteFingerprint(economy, exchange, commodity)
  // Nothing is drawn without a table. A new key mounts a fresh inner form, so account, quantity,
  // lot, destination and override start again, while direction and command state are handed back
  // in.
  return table && <OrderForm key={key} {...props} {...{ table, direction, setDirection, form }} />
}

/**
 * Every blank draft is this same object, so it must not be changed in place. An empty holdingId
 * means no lot chosen yet, an empty propertyId means the goods are carried.
 */
const newOrder = { quantity: 1, holdingId: '', propertyId: '' }

interface OrderFormProps extends TradeOrderFormProps {
  table: CampaignTable
  direction: TradeDirection
  setDirection: (direction: TradeDirection) => void
  form: CommandForm
}

function OrderForm({ table, economy, exchange, commodity, direction, setDirection, form }: OrderFormProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // Purses marked nonParty are left out even for the DM. Players see only the purses of their own
  // seat, the DM all that remain.
  const accounts = table.purses.filter(({ id, nonParty }) => !nonParty && (isDm || seat.purseIds.includes(id)))
  const [chosenId, setAccount] = useState('')
  const edit = useDraft({ form: undefined, subject: 'trade order', blank: () => newOrder })
  const { change } = edit
  const { quantity, holdingId, propertyId } = edit.draft
  const [isOverridden, setOverridden] = useState(false)
  // The stored choice is checked against the accounts there are now, so a purse that has gone is
  // not sent. The result may be empty, and everything below has to cope with that.
  const purseId = chosenOrOnly(accounts, chosenId)?.id ?? ''
  // Reach depends on the account and not just on the seat, so another choice under "Who trades"
  // can open or close the exchange.
  const isReached = exchangeReachable(table, exchange, groupsOf(table, seat, purseId))
  const offer = offerOf(exchange, commodity.id)
  // Only whole numbers from 1 to maxTradeQuantity are priced. For 2.5 or 0 there is no breakdown,
  // and the total reads 0.
  const isTradable = Number.isInteger(quantity) && quantity >= 1 && quantity <= maxTradeQuantity
  // An exchange that makes no offer for this commodity has no breakdown either, whatever the
  // quantity.
  const breakdown = offer && isTradable ? exchangeQuoteBreakdown(offer, direction, quantity) : undefined
  const why = usePriceWhy({ breakdown, dm: isDm })
  const total = breakdown?.total ?? 0
  const label = direction === 'buy' ? 'Buy commodity' : 'Sell commodity'
  // Built from the props of the current render. The fingerprint in before is made from the same
  // three values as the form's key, so it stands for the terms on screen.
  const command = (): DeviceCommand => {
    const terms = {
      exchangeId: exchange.id,
      commodityId: commodity.id,
      quantity,
      before: tradeQuoteFingerprint(economy, exchange, commodity),
      overrideLocation: isDm && isOverridden,
    }
    // A purchase names the purse, and a store only if one is chosen, because spreading an empty
    // string adds no field. A sale names the lot and leaves the purse out.
    return direction === 'buy'
      ? { kind: 'trade-buy', ...terms, purseId, ...(propertyId && { propertyId }) }
      : { kind: 'trade-sell', ...terms, holdingId }
  }
  // Reach or the DM's override is enough. A DM far away is blocked until the box is ticked; a
  // player far away stays blocked, as the role is tested along with the box. The override only
  // lifts the distance here, and the command says that it was used.
  const isBlocked = !(isReached || (isDm && isOverridden))
  // Feeds both the choice of lots and the hint that explains why there are none for the chosen
  // account.
  const forSale = goodsForSale(table, purseId, commodity)
  return (
    <Form
      aria-label={label}
      className="contents"
      onInput={form.hush}
      onSend={() => !isBlocked && form.send(command, edit.discard)}
    >
      <fieldset disabled={form.isBusy} className="quote-order">
        <SelectField
          label="Trade direction"
          options={{ buy: 'Buy', sell: 'Sell' }}
          value={direction}
          onChange={setDirection}
        />
        <SelectField
          label="Who trades"
          required
          options={accounts.map(({ id, name, coins }) => ({
            value: id,
            label: `${name} · ${formatCopper(coinsToCopper(coins))}`,
          }))}
          value={purseId}
          onChange={(id) => {
            setAccount(id)
            // The lots on offer belong to one purse, so a lot picked for the former account must
            // not stay in the order.
            change({ holdingId: '' })
          }}
        />
        {direction === 'sell' ? (
          <SelectField
            label="Commodity lot"
            hint={
              // Whoever brewed or found some has it in the bag, and no idea why it isn't here.
              purseId && forSale.length === 0
                ? `Nothing they own counts as ${commodity.name}. The DM can link goods to it in “Trade Exchanges”.`
                : undefined
            }
            required
            none="Choose owned goods"
            options={joinLikeLots(forSale, (id) => id === holdingId).map((holding) => ({
              value: holding.id,
              label: `${holding.name} · ${unitsText(holding.quantity, commodity.unit)} · ${whereabouts(table, holding)}`,
            }))}
            {...edit.field('holdingId')}
          />
        ) : (
          <SelectField
            label="Purchase destination"
            none="Carried inventory"
            options={storesInReach(table, seat, purseId, isOverridden ? undefined : exchange).map(({ id, name }) => ({
              value: id,
              label: `${name} · property storage`,
            }))}
            {...edit.field('propertyId')}
          />
        )}
        <NumberField label="Trade quantity" min={1} max={maxTradeQuantity} {...edit.field('quantity')} />
        {!isReached && (
          <p role="status" className="small">
            {exchange.locationId === null
              ? 'The global exchange is closed here. Visit a city to trade.'
              : "Visit this exchange's location to trade."}
          </p>
        )}
      </fieldset>
      <div className="quote-foot">
        <div className="quote-sign">
          <p className="quote-total">
            <span className="caps">Total</span>{' '}
            <GreatWorth copper={total} className={total < 10_000 ? 'great--mid' : 'is-long'} />
          </p>
          <Button type="submit" disabled={form.isBusy || isBlocked}>
            {form.isBusy ? 'Saving…' : label}
          </Button>
          <FormMessages {...form} />
        </div>
        <div className="say hint">
          Stock, storage, ownership and funds are checked together when committed. {why.toggle}
          {why.panel && (
            <div ref={showWhole} className="quote-why">
              {why.panel}
            </div>
          )}
        </div>
      </div>
      {isDm && (
        <CheckboxRow
          className="quote-override"
          label="DM override: allow exchange visit from another location"
          checked={isOverridden}
          onChange={setOverridden}
        />
      )}
    </Form>
  )
}

/** What opens at the sheet's lower end would be out of sight. */
function showWhole(lines: HTMLElement | null) {
  // Used as a ref: React calls it with the element when the panel appears and with null when it
  // goes, hence the optional call. It stands outside the component to stay the same function
  // between renders; a new one each time would be called again and scroll again. With "nearest" a
  // panel already in full view does not move.
  lines?.scrollIntoView({ block: 'nearest' })
}

/** The groups from whose places an account trades; while none is chosen, those of the seat. */
function groupsOf(table: CampaignTable, seat: Seat, purseId: string): string[] {
  // For the DM no list of purses is passed along; for a player it is the seat's own, so the answer
  // takes into account which purses the seat holds.
  return purseId
    ? purseStandpoints(table, purseId, seat.role === 'dm' ? undefined : seat.purseIds)
    : seatStandpoints(table, seat)
}

function goodsForSale({ holdings }: CampaignTable, purseId: string, commodity: Commodity) {
  // The commodity is read from what toldHolding returns, while the other tests use the holding
  // itself. Pooled goods are left out, stored ones are not, which is why each label tells the
  // whereabouts. The change to merchandise comes last, so the filter still sees the holdings as
  // recorded.
  return holdings
    .filter(
      (holding) =>
        holding.purseId === purseId &&
        toldHolding(holding).commodityId === commodity.id &&
        !holding.pool &&
        isTradeGoods(holding),
    )
    .map(asMerchandise)
}

/** Merchants have stores in several cities. */
function whereabouts({ holdings }: CampaignTable, { custody }: Holding): string {
  // Goods without custody count as carried. With custody at a store named Mill the label reads
  // "stored · Mill", and just "stored" if that property is not found, since the missing name is
  // filtered out.
  const store = findById(holdings, custody?.propertyId ?? '')
  return [custody ? 'stored' : 'carried', store?.name].filter(Boolean).join(' · ')
}

/** Where goods can go that are bought at an exchange, or wherever the DM buys them from afar. */
function storesInReach(table: CampaignTable, seat: Seat, purseId: string, exchange?: TradeExchange) {
  // Read once for all holdings, as the filter below needs it for each property.
  const operations = readPropertyOperations(table.journal.propertyOperations)
  // All tests must hold, and the cheap one on kind comes first to spare other holdings the rest.
  // Without an exchange, as under the DM's override, only the last test falls away: the store must
  // still be open to the seat and pass isAtProperty for the purse.
  return table.holdings.filter(
    (holding) =>
      holding.kind === 'property' &&
      canAccessPropertyStorage(table, operations, holding.id, seat) &&
      isAtProperty(table, holding, purseId, seat) &&
      (!exchange || isBesideExchange(readMarket(table.journal.market), exchange, holding)),
  )
}
