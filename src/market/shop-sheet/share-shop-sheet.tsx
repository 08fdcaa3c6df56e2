import { FileDown } from 'lucide-react'
import { reportFailure } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { Button } from '#ui/controls/button.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { downloadShopSheet } from './download-shop-sheet.ts'
import './share-shop-sheet.css'

/** Hands out what the shop sells, as a list to print. */
export function ShareShopSheet({ shop }: { shop: Shop }) {
  const showDollars = useShowDollars()
  const share = async () => {
    const { table } = getSnapshot()
    if (table && (await downloadShopSheet({ table, shop, showDollars }))) toastWithActions('Shop sheet downloaded.')
  }
  return (
    <Button
      variant="secondary"
      className="share-sheet"
      onClick={() => void reportFailure(share, 'Could not share the shop sheet.')}
    >
      <FileDown aria-hidden />
      <span>Share as PDF</span>
    </Button>
  )
}
