/*
 * Scans a library book for printed prices, lets the user correct and tick the rows found, and adds
 * the ticked ones to a new or an existing shop. The rows live in a draft kept per book, which the
 * upper component owns; the list changes single rows of it, and the shop bar below works on the
 * same rows when its button is pressed. The draft is settled once the goods are saved. Choosing
 * another book or scanning again gives up the rows at hand, so both ask first when there are
 * edits.
 */
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { useLibrary } from '#ledger/library/use-library.ts'
import { tellSaved } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { confirmDiscard } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { useAction } from '#shell/use-action.ts'
import { listBookArticles } from '#storage/db/library.ts'
import { mostItems } from '#storage/rules/book-reading/extract-book-items.ts'
import { printedStockLine } from '#storage/rules/printed-price.ts'
import { Button } from '#ui/controls/button.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { PriceFindList, type PriceFindWords } from './price-find-list.tsx'
import { chosenPrices, findPrices, type PriceFind, showFaultyFind } from './price-finds.ts'
import { useFinds } from './use-finds.ts'

const none: readonly never[] = []
const newShop = 'new'

const words: PriceFindWords = {
  include: (name) => `Import ${name.trim() || 'this item'}`,
  name: (name) => `Name of ${name}`,
  price: (name) => `Price of ${name}`,
  conflict: 'Conflicting prices. Choose the correct entry.',
}

/** Fills a shop with what a book of the library names a price for. */
export function BookPriceImport({ bookId: firstBookId }: { bookId: string }) {
  const books = useLibrary()
  const [bookId, setBookId] = useState(firstBookId)
  const subject = 'book prices'
  const { edit, rows, show, change, isEdited, settle } = useFinds<PriceFind>(`book-prices/${bookId}`, subject)
  const { isBusy, report } = useAction()
  const mayClear = async () => !isEdited || confirmDiscard([subject])

  const choose = async (id: string) => {
    if (!(await mayClear())) return
    edit.discard()
    setBookId(id)
  }
  const read = async () => {
    if (!(await mayClear())) return
    await report(async () => {
      // The snapshot is read after the articles have arrived, so the stock handed over is that of
      // this moment and not of the click.
      const finds = findPrices(await listBookArticles(bookId), getSnapshot().table?.stock)
      // An empty result is shown too: it replaces an earlier list, and without rows the list and
      // the shop bar go away.
      show(finds)
      if (finds.length === 0) toast('No printed prices in that book. Add items by hand instead.')
    }, 'That book could not be read.')
  }

  if (!books) return <p role="status">Loading…</p>
  if (books.length === 0) return <p className="hint">Import a PDF from Books first.</p>
  const book = findById(books, bookId)
  return (
    <div className="grid gap-4">
      <div className="price-finds-book">
        <SearchSelect
          label="Book to scan"
          value={book ? bookId : ''}
          options={[
            { value: '', label: 'Choose a book' },
            ...books.map(({ id, title }) => ({ value: id, label: title })),
          ]}
          disabled={isBusy}
          onChange={(id) => void choose(id)}
        />
        <Button variant="secondary" disabled={isBusy || !book} onClick={() => void read()}>
          {isBusy ? 'Reading…' : 'Find prices'}
        </Button>
      </div>
      {rows.length > 0 && (
        <div>
          {rows.length === mostItems && (
            <p className="small hint">
              Up to {mostItems} item candidates are shown. Add them to a shop, and find prices again for the next ones.
            </p>
          )}
          <PriceFindList label="Prices from a book" finds={rows} words={words} onChange={change} />
          <DraftNotice of={edit} />
          <StockShop finds={rows} bookTitle={book?.title} onDone={settle} />
        </div>
      )}
    </div>
  )
}

interface StockShopProps {
  finds: readonly PriceFind[]
  /**
   * Undefined when the chosen book isn't in the library any more; the notes then say "a PDF" in
   * place of its title.
   */
  bookTitle: string | undefined
  onDone: () => void
}

/** Puts the chosen goods on the shelves of a shop, which may be a new one. */
function StockShop({ finds, bookTitle, onDone }: StockShopProps) {
  const { openShelf, stockFromPrices } = useLedgerActions()
  const shops = useLedgerValue((table) => table.shops) ?? none
  const [chosenShop, setChosenShop] = useState(shops[0]?.id ?? newShop)
  // A shop can vanish while it is chosen, and one just opened may not be in the table yet. As long
  // as its id isn't found there, the choice falls back to a new shop.
  const shopId = findById(shops, chosenShop) ? chosenShop : newShop
  const [name, setName] = useState('Imported shop')
  const { isBusy, report } = useAction()
  const add = async () => {
    // Undefined means that a ticked row lacks its name or a readable price, an empty list that
    // nothing is ticked. Unticked rows may be faulty without blocking the rest.
    const prices = chosenPrices(finds, bookTitle)?.map(({ price }) => price)
    if (!prices) {
      showFaultyFind()
      return toast.error('Check selected item names and prices.')
    }
    if (prices.length === 0) return toast('Select at least one price.')
    await report(async () => {
      if (shopId === newShop) {
        const lines = prices.map(printedStockLine)
        // The new id becomes the choice, so a second press goes to the same shop instead of
        // opening another one.
        setChosenShop(await openShelf({ name: name.trim() || 'Imported shop', lines }))
        tellAdded(lines.length)
      } else tellAdded(await stockFromPrices(shopId, prices))
      // Reached only when saving didn't throw; after a failure the draft is not settled, and the
      // same rows can be tried again.
      onDone()
    }, 'Could not add those items.')
  }
  return (
    <FootBar label="Shop for the chosen prices" className="price-finds-shop">
      <Select
        aria-label="Shop for the chosen prices"
        options={[{ value: newShop, label: 'New shop' }, ...shops]}
        value={shopId}
        onChange={setChosenShop}
      />
      {shopId === newShop && (
        <TextInput
          aria-label="New shop name"
          placeholder="New shop name"
          autoComplete="off"
          value={name}
          onChange={setName}
        />
      )}
      <Button disabled={isBusy} onClick={() => void add()}>
        Add selected items to shop
      </Button>
    </FootBar>
  )
}

/**
 * Only an existing shop can lead to 0, since a new one gets at least one line.
 */
function tellAdded(count: number): void {
  tellSaved(count === 0 ? 'Those items are already in that shop.' : `Added ${countOf(count, 'item')}.`)
}
