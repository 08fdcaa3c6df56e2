import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { purseStandpoints } from '#model/rules/party/group-members.ts'
import { shopVisitable } from '#model/rules/party/reach.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

interface SellToShopChooserProps {
  holding: Holding
  onClose: () => void
}

/** Leads to the counter that an item is to be sold at. */
export function SellToShopChooser({ holding: { id, name, purseId }, onClose }: SellToShopChooserProps) {
  const { role, shopIds, purseIds } = useSeat()
  const shops =
    useLedgerValue((table) => {
      const standpoints = purseStandpoints(table, purseId, purseIds)
      return table.shops.filter(
        (shop) =>
          !shop.closed && (role === 'dm' || (shopIds.includes(shop.id) && shopVisitable(shop, table, standpoints))),
      )
    }) ?? []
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
                className="shop-choice"
                onClick={onClose}
              >
                {shop.name}
                <small>
                  {shop.keeper && `${shop.keeper} · `}buys at {Math.round(shop.buyRate * 100)}%
                </small>
              </AppLink>
            </li>
          ))}
        </ul>
      )}
      <AppLink href="/market" className="link" onClick={onClose}>
        Open the Market <span className="arrow">→</span>
      </AppLink>
    </ThemedDialog>
  )
}
