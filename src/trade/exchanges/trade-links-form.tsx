/*
 * Offers two forms side by side: one ties an owned lot to a commodity, the other ties a line of
 * shop stock to an exchange and a commodity. They share the commodity chosen in the first form, so
 * changing it there also changes what the second one sends. Each command carries the link or
 * fingerprint of the record as it was seen, next to the new values.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { isServiceHolding } from '#model/rules/market/merchant-buys.ts'
import { stockLinkFingerprint } from '#model/rules/trade/trade-fingerprints.ts'
import { isTradeGoods } from '#model/rules/trade/trade-goods.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'

/** Ties what somebody owns already, and what shops sell, to the goods of the exchanges. */
export function TradeLinksForm({ economy: { commodities, exchanges } }: { economy: TradeEconomy }) {
  // Until the ledger gives a value the list is empty, and so is the choice of lots.
  const goods = useLedgerValue(({ holdings }) => holdings.filter(isTradeGoods)) ?? []
  // Lines that isServiceHolding matches are left out, so they cannot be linked from here.
  const stock = useLedgerValue((table) => table.stock.filter((line) => !isServiceHolding(line))) ?? []
  // Needed only for labels, as two shops may sell goods of the same name. A line whose shop is not
  // found reads "Shop".
  const shops = useLedgerValue((table) => table.shops) ?? []
  const [holdingId, setHolding] = useState('')
  // Starts on the first commodity, or on no choice when there are none. The initial value is taken
  // once, so a later change of the list does not move it.
  const [commodityId, setCommodity] = useState(commodities[0]?.id ?? '')
  const [stockId, setStock] = useState('')
  // An empty exchange clears the whole link, whatever commodity is chosen: with "iron" still
  // selected, both exchangeId and commodityId are sent as null. With an exchange chosen and no
  // commodity, only commodityId is null. Picking another stock line leaves both choices as they
  // are.
  const [exchangeId, setExchange] = useState(exchanges[0]?.id ?? '')
  // The id is looked up again on each render. If the lot is gone or no longer counts as trade
  // goods, this turns undefined, the field shows no choice and the submit button is disabled,
  // although the old id is still in state.
  const holding = findById(goods, holdingId)
  // Works like the lot above. The refusal inside submit covers the same case once more, so the
  // fingerprint is never taken from a missing line.
  const line = findById(stock, stockId)
  return (
    <div className="grid gap-4">
      <div className="grid gap-1">
        <p>
          Review the physical unit before linking existing goods. Shop links record seasonal activity and preserve
          custom shop prices.
        </p>
        <p className="small hint">
          For supplier deliveries, review the material and physical unit against any linked commodity. Purchases use the
          shop’s configured asking price and any applicable Charisma adjustment. A reviewed commodity and exchange link
          records goods demand once, when purchased. Delivery fees stay separate, and arrival does not record another
          trade.
        </p>
      </div>
      <div className="trade-link-forms">
        <WorldActionForm
          label="Link inventory commodity"
          edit={null}
          submitDisabled={!holding}
          submit={() => ({
            kind: 'trade-bind',
            holdingId,
            commodityId,
            before: (holding ?? refuse('Choose the goods to link.')).commodityId ?? null,
          })}
        >
          <SearchSelectField
            label="Existing goods"
            placeholder="Choose item lot"
            value={holding ? holdingId : ''}
            options={goods.map(({ id, name, quantity }) => ({ value: id, label: `${name} · ${quantity}` }))}
            onChange={setHolding}
          />
          <SelectField
            label="Goods commodity"
            required
            none="Choose commodity"
            options={commodities.map(({ id, name, unit }) => ({ value: id, label: `${name} · ${unit}` }))}
            value={commodityId}
            onChange={setCommodity}
          />
        </WorldActionForm>
        <WorldActionForm
          label="Link shop activity"
          edit={null}
          submitDisabled={!line}
          submit={() => ({
            kind: 'trade-stock-link',
            stockId,
            before: stockLinkFingerprint(line ?? refuse('Choose the stock to link.')),
            exchangeId: exchangeId || null,
            commodityId: (exchangeId && commodityId) || null,
          })}
        >
          <SearchSelectField
            label="Shop stock"
            placeholder="Choose stock line"
            value={line ? stockId : ''}
            options={stock.map(({ id, name, shopId }) => ({
              value: id,
              label: `${name} · ${findById(shops, shopId)?.name ?? 'Shop'}`,
            }))}
            onChange={setStock}
          />
          <SelectField
            label="Activity exchange"
            hint="Uses the goods commodity chosen above. Clear both selections to remove a shop link."
            none="Clear link (also clear commodity)"
            options={exchanges}
            value={exchangeId}
            onChange={setExchange}
          />
        </WorldActionForm>
      </div>
    </div>
  )
}
