import { FileDown } from 'lucide-react'
import { reportFailure } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { Button } from '#ui/controls/button.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { PrintedPage } from '#ui/printed-page.tsx'
import type { ShareProps } from '../shop/shop-slots.ts'
import { downloadShopSheet } from './download-shop-sheet.ts'
import { goodsForSale, shopTerms } from './price-list.ts'
import { PrintedPriceList } from './printed-price-list.tsx'
import { lacksLetters } from './sheet-text.ts'
import './share-shop-sheet.css'

/** Hands out what the shop sells, as a list to print. */
export function ShareShopSheet({ shop, isDirty }: ShareProps) {
  const showDollars = useShowDollars()
  const share = async () => {
    const question = {
      title: 'Share it without what isn’t saved?',
      body: 'The list is made from the saved shop: what you typed since would be missing.',
      confirmLabel: 'Share as PDF',
    }
    if (isDirty && !(await askConfirm(question))) return
    const { table } = getSnapshot()
    if (!table) return
    const options = { table, shop, showDollars }
    if (!(await downloadShopSheet(options))) return
    const texts = [shop.name, ...Object.values(shopTerms(shop)), ...goodsForSale(options).flatMap(Object.values)]
    toastWithActions('Shop sheet downloaded.', {
      next: lacksLetters(texts.join(' '))
        ? {
            reason: 'The PDF can’t show all letters as they are written. Printed from here, the list has them.',
            label: 'Print',
            onClick: () => window.print(),
          }
        : undefined,
    })
  }
  return (
    <>
      <Button
        variant="secondary"
        className="as-icon share-sheet"
        onClick={() => void reportFailure(share, 'Could not share the shop sheet.')}
      >
        <FileDown aria-hidden />
        <span>Share as PDF</span>
      </Button>
      <PrintedPage>
        <PrintedPriceList shop={shop} />
      </PrintedPage>
    </>
  )
}
