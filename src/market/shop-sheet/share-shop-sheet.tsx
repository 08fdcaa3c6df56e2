/*
 * Offers a shop's price list as a PDF and keeps the same list in the page for printing. Pressing
 * the button asks about unsaved changes, takes a snapshot of the ledger, saves the file and then
 * tells of it. If the PDF had to replace letters, the message also offers to print the page. The
 * PDF and the markup get their contents from the same two functions, `shopTerms` and
 * `goodsForSale`.
 */
import { FileDown } from 'lucide-react'
import { reportFailure } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { Button } from '#ui/controls/button.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { PrintedPage } from '#ui/printed-page.tsx'
import type { ShareProps } from '../shop/shop-slots.ts'
import { downloadShopSheet } from './download-shop-sheet.ts'
import { goodsForSale, shopTerms } from './price-list.ts'
import { lacksLetters } from './sheet-text.ts'
import './share-shop-sheet.css'
import './printed-price-list.css'

/** Hands out what the shop sells, as a list to print. */
export function ShareShopSheet({ shop, isDirty }: ShareProps) {
  const showDollars = useShowDollars()
  const share = async () => {
    const question = {
      title: 'Share it without what isn’t saved?',
      body: 'The list is made from the saved shop: what you typed since would be missing.',
      confirmLabel: 'Share as PDF',
    }
    // A clean shop skips the question; declining it ends here, before any file is made.
    if (isDirty && !(await askConfirm(question))) return
    // Read after the question is answered, so the table is the one current at that moment and not
    // the one from the render.
    const { table } = getSnapshot()
    if (!table) return
    const options = { table, shop, showDollars }
    // False means that the user gave up saving, so no message claims a download.
    if (!(await downloadShopSheet(options))) return
    // Gathers the texts that the sheet prints, to test them in one go. A good called "Łuk" is
    // printed as "Luk", which differs, so the message gets its Print button.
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

/** The same list as in the PDF, in all letters that the device has. */
function PrintedPriceList({ shop }: { shop: Shop }) {
  const showDollars = useShowDollars()
  const table = useTable()
  const { owner, kind, terms, notes } = shopTerms(shop)
  // Without a table no prices can be worked out, so the goods stay empty while the shop's own
  // texts are shown.
  const goods = table ? goodsForSale({ table, shop, showDollars }) : []
  return (
    <>
      <h1 className="title">{shop.name || 'Shop'}</h1>
      <p>{owner}</p>
      <p>{kind}</p>
      <p className="hint">{terms}</p>
      <p className="whitespace-pre-line">{notes}</p>
      <h2 className="subheading mt-4">For sale</h2>
      {goods.length === 0 && <p>No items.</p>}
      <ul>
        {goods.map(({ id, name, price, details }) => (
          <li key={id} className="printed-good">
            <span>{name}</span>
            <span>{price}</span>
            <span className="hint">{details}</span>
          </li>
        ))}
      </ul>
    </>
  )
}
