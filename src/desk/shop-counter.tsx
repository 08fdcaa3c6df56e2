/*
 * Lists one shop's stock with prices worked out for a given purse, and lets that purse buy one
 * piece at a time. `ShopCounter` picks the shop's lines, and each `Offer` reads its own price from
 * the ledger through `unitPrice`. That price decides what is shown, whether the button works, and
 * what the purchase command expects. After a purchase, the outcome is shown in a toast, with an
 * undo for the DM.
 */
import { useMemo } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useLedger } from '#ledger/whole-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { quotePurchase } from '#model/rules/market/quote-purchase.ts'
import { negotiatorFor } from '#model/rules/prices/negotiator.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { outcomeMessage } from '#rooms/command-outcome.ts'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { Button } from '#ui/controls/button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { Worth } from '#ui/money/worth.tsx'

/** What a shop sells, each thing with its price for whoever pays. */
export function ShopCounter({ shop, payer }: { shop: Shop; payer: Purse }) {
  const { stock } = useLedger()
  // Memoized so that the stock is filtered again just when it or the shop changes.
  const lines = useMemo(() => stock.filter((line) => line.shopId === shop.id), [stock, shop.id])
  return (
    <section aria-labelledby="shop" className="mt-6">
      <h2 id="shop" className="heading">
        {shop.name}
      </h2>
      <p className="small hint mb-2">{[shop.keeper, shop.place].filter(Boolean).join(' · ')}</p>
      <LongList items={lines} keyOf={(line) => line.id} rowHeight={57} label="Offers">
        {(line) => <Offer line={line} shop={shop} payer={payer} />}
      </LongList>
    </section>
  )
}

/** What one costs here; undefined when no purse could hold that much, as with a dear item at a dear shop. */
function unitPrice(table: CampaignTable, shop: Shop, line: StockLine, payer: Purse): number | undefined {
  // The price can depend on who pays, so the negotiator is found from the purse and the campaign's
  // sheets.
  const negotiator = negotiatorFor(payer, table.sheets)
  const price = attempt(() => quotePurchase(table, { shop, line, negotiator }))
  // `attempt` turns a refusal into its text, so a string here means there is no price.
  return typeof price === 'string' ? undefined : price.unit
}

function Offer({ line, shop, payer }: { line: StockLine; shop: Shop; payer: Purse }) {
  const actions = useLedgerActions()
  const isDm = useSeat().role === 'dm'
  const unit = useLedgerValue((table) => unitPrice(table, shop, line, payer))
  // The id belongs to this payer, line and price, since a purchase at another price is a different
  // command.
  const { commandId, renew } = useCommandId(`${payer.id} ${line.id} ${unit}`)
  // A quantity of `null` means the stock isn't counted, so it never sells out. The price must be
  // no more than the purse's worth in copper: at 150, a purse of 150 can buy and one of 149 can't.
  const outOfReach = line.quantity === 0 || unit === undefined || unit > coinsToCopper(payer.coins)

  async function buy() {
    if (unit === undefined) return
    await reportFailure(async () => {
      // Sends along the price and name the buyer was shown, so that the command carries what they
      // agreed to.
      const expect = { unit, name: line.name }
      const outcome = await actions.buy({ commandId, stockId: line.id, purseId: payer.id, quantity: 1, expect })
      // Reached only once the purchase has an answer; a thrown failure skips it. The undo below
      // still refers to the purchase just made, because this call's `commandId` constant keeps the
      // old id.
      renew()
      toastWithActions(outcomeMessage(outcome, 'Purchase recorded.'), {
        ...(isDm && outcome.status === 'committed' && { undo: () => void actions.undoPurchase(commandId) }),
      })
    }, 'That purchase could not be recorded.')
  }

  return (
    <div className="flex min-h-14 items-center gap-3 border-b border-line">
      <FantasyIcon entry={{ name: line.name, category: itemCategory(line.name), notes: line.notes }} size={40} />
      <div className="grow">
        <p className="font-semibold">{line.name}</p>
        <p className="small hint">{line.quantity === null ? '' : `${line.quantity} left`}</p>
      </div>
      {unit === undefined ? <span className="small hint">More than a purse holds</span> : <Worth copper={unit} />}
      <Button variant="secondary" disabled={outOfReach} onClick={() => void buy()}>
        Buy
      </Button>
    </div>
  )
}
