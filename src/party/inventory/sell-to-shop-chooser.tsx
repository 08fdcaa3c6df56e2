/*
 * Lists the open shops for one holding and links each to its counter, with the holding's id in the
 * address. Nothing is sold here; following a link only closes the dialog and moves on.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { merchantBuysFault } from '#model/rules/market/merchant-buys.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { shopsToSellAt } from '../shops-to-sell-at.ts'

interface SellToShopChooserProps {
  holding: Holding
  onClose: () => void
}

/** Leads to the counter that an item is to be sold at. */
export function SellToShopChooser({ holding, onClose }: SellToShopChooserProps) {
  const { id, name, purseId } = holding
  const seat = useSeat()
  // Near shops come before far ones, and the empty list stands in while the ledger gives no value.
  const shops =
    useLedgerValue((table) => {
      const { near, far } = shopsToSellAt(table, seat, purseId, [holding])
      return [...near, ...far].filter(({ closed }) => !closed)
    }) ?? []
  // Shops that refuse the item are still listed, with a note instead of their rate; a buyRate of
  // 0.5 reads as 50%. The dialog is open for as long as it is mounted, so onClose must make the
  // parent remove it.
  return (
    <ThemedDialog open onOpenChange={onClose} title={`Sell ${name}`}>
      <p className="small hint">
        Choose a shop. Its counter opens with this item chosen and shows the payout before you sell.
      </p>
      {shops.length === 0 ? (
        <p className="py-4">No shop is open to you here.</p>
      ) : (
        <ul className="my-2">
          {shops.map((shop) => (
            <li key={shop.id}>
              <AppLink
                href={`/shop/${encodeURIComponent(shop.id)}?sell=${encodeURIComponent(id)}#sell`}
                className="list-line shop-choice"
                onClick={onClose}
              >
                {shop.name}
                <small>
                  {shop.keeper && `${shop.keeper} · `}
                  {/* Its counter says why. */}
                  {merchantBuysFault(holding, shop) ? 'doesn’t buy this' : `buys at ${Math.round(shop.buyRate * 100)}%`}
                </small>
              </AppLink>
            </li>
          ))}
        </ul>
      )}
      <ArrowLink href="/market" onClick={onClose}>
        Open the Market
      </ArrowLink>
    </ThemedDialog>
  )
}
