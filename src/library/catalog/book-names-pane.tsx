/*
 * Reads the stored articles of a chosen book, proposes names and priced items found in them, and
 * saves the rows that stay selected. Finds live in two drafts, one for names and one for items,
 * each with its own save button and its own settling. Choosing another book or reading again would
 * replace both, so either step first asks when one of them was edited. Reading and saving all run
 * through the same action, whose busy state disables the controls.
 */
import { type ReactNode, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { randomId } from '#contract/cryptography.ts'
import { useLibrary } from '#ledger/library/use-library.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { PriceFindList, type PriceFindWords } from '#market/book-prices/price-find-list.tsx'
import { chosenPrices, findPrices, type PriceFind, showFaultyFind } from '#market/book-prices/price-finds.ts'
import { useFinds } from '#market/book-prices/use-finds.ts'
import { countOf } from '#model/base/text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { confirmDiscard } from '#platform/dialogs.ts'
import { DraftNotice, type NoticedDraft } from '#shell/drafts/draft-notice.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { useAction } from '#shell/use-action.ts'
import { listBookArticles } from '#storage/db/library.ts'
import { listCatalog } from '#storage/ops/catalog.ts'
import { extractBookNames } from '#storage/rules/book-reading/extract-book-names.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { type NameFind, NameFindList } from './name-find-list.tsx'

/**
 * Name and price fields are labelled by their place alone, so their labels don't depend on a name
 * that can be edited or that two rows share.
 */
const words: PriceFindWords = {
  include: (name) => `Include ${name}`,
  name: (_, place) => `Item name ${place}`,
  price: (_, place) => `Price of item ${place}`,
  conflict: 'Different prices found for this name. Choose the correct entry.',
}

/** Proposes the names and the prices that stand in a book, for the DM to correct and to save. */
export function BookNamesPane() {
  const { addGoods, addNames } = useLedgerActions()
  const books = useLibrary()
  const [bookId, setBookId] = useState('')
  // Opens the lists after a reading, even if nothing was found. Edited finds open them too,
  // without a new reading.
  const [isRead, setRead] = useState(false)
  const subject = 'book review'
  // The key holds the book as well as the sort of find: for the book "tolls" the two are
  // book-names/tolls and book-items/tolls. With no book chosen, the part after the slash is empty.
  const names = useFinds<NameFind>(`book-names/${bookId}`, subject)
  const items = useFinds<PriceFind>(`book-items/${bookId}`, subject)
  const { isBusy, report } = useAction()
  const isEdited = names.isEdited || items.isEdited

  // Goes ahead without a question when neither draft was edited. Both share one subject, so a
  // single question covers the two.
  const mayClear = async () => !isEdited || confirmDiscard([subject])
  const choose = async (id: string) => {
    if (!(await mayClear())) return
    // The discards come before the new bookId, since the drafts at hand are still those under the
    // old book's keys.
    for (const { edit } of [names, items]) edit.discard()
    setBookId(id)
    setRead(false)
  }
  const read = async () => {
    if (!(await mayClear())) return
    await report(async () => {
      const articles = await listBookArticles(bookId)
      const found = extractBookNames(articles)
      // Kind and name together make the row's id, so one name found under two kinds gives two
      // separate rows. Each name starts selected.
      names.show(found.map((name) => ({ ...name, id: `${name.kind}|${name.name}`, on: true })))
      items.show(findPrices(articles, await listCatalog()))
      // Comes last, so the book counts as read only once its articles and the catalog were both
      // fetched.
      setRead(true)
    }, 'That book could not be read.')
  }
  const saveNames = async () => {
    const chosen = names.rows.filter(({ on }) => on)
    if (chosen.length === 0) return toast('Select at least one name.')
    return report(async () => {
      // Only the fields to be stored are passed on, without the row's id and its selection, and
      // the book is added as the source. The count that comes back decides the message: zero means
      // that each chosen name was there before.
      const count = await addNames(chosen.map(({ name, kind, notes }) => ({ name, kind, notes, bookId })))
      toast.success(count === 0 ? 'Those names are already saved.' : `Saved ${countOf(count, 'name')}.`)
      // Reached only if saving succeeded. After a failure the draft is not settled, and the DM can
      // try again.
      names.settle()
    }, 'Could not save names.')
  }
  const saveItems = async () => {
    // The result has three cases: nothing at all when a selected row is faulty, an empty list when
    // no row is selected, and otherwise the rows to add. The const book is declared further down,
    // which works because this runs on a press, after a render that got past that line.
    const chosen = chosenPrices(items.rows, book?.title)
    if (!chosen) {
      showFaultyFind()
      return toast.error('Check the selected item names and prices.')
    }
    if (chosen.length === 0) return toast('Select at least one item.')
    return report(async () => {
      // The price's copper becomes baseCopper, and its other fields are spread first so that the
      // ones named here win. Category and rarity come from the find itself.
      const count = await addGoods(
        chosen.map(({ find: { category, rarity }, price: { copper, ...price } }) => ({
          ...price,
          id: randomId(),
          category,
          rarity,
          baseCopper: copper,
          origin: 'pdf',
          service: false,
        })),
      )
      toast.success(count === 0 ? 'Those items are already in the catalog.' : `Added ${countOf(count, 'item')}.`)
      items.settle()
    }, 'Could not save items.')
  }

  if (!books) return <Waits />
  if (books.length === 0) return <p className="hint">Import a PDF from Books first.</p>
  // Undefined while none is chosen, and also when the chosen id is no longer in the library. The
  // select then falls back to its empty choice and reading is disabled.
  const book = findById(books, bookId)
  return (
    <div className="book-names">
      <p className="small hint">
        Review detected names and items before saving. Conflicting prices start unselected. Re-import older PDFs to use
        the improved line reader. Up to 200 item candidates are shown. Save them, and read the book again for the next
        ones.
      </p>
      <div className="book-choice">
        <SelectField
          label="Book"
          none="Choose a book"
          options={books.map(({ id, title }) => ({ value: id, label: title }))}
          value={book ? bookId : ''}
          disabled={isBusy}
          onChange={(value) => void choose(value)}
        />
        <Button variant="secondary" disabled={isBusy || !book} onClick={() => void read()}>
          {isBusy ? 'Reading…' : 'Read this book'}
        </Button>
      </div>
      {(isRead || isEdited) && (
        <>
          <DetectedList
            title="Names and places"
            edit={names.edit}
            empty={names.rows.length === 0 && 'No names were found. Add them yourself.'}
            save={
              <Button variant="secondary" disabled={isBusy} onClick={() => void saveNames()}>
                Save selected names
              </Button>
            }
          >
            <NameFindList finds={names.rows} onChange={names.change} />
          </DetectedList>
          <DetectedList
            title="Items with detected prices"
            edit={items.edit}
            empty={items.rows.length === 0 && 'No printed prices in that book.'}
            save={
              <Button disabled={isBusy} onClick={() => void saveItems()}>
                Add selected items to catalog
              </Button>
            }
          >
            <PriceFindList
              label="Items with detected prices"
              finds={items.rows}
              words={words}
              onChange={items.change}
            />
          </DetectedList>
        </>
      )}
    </div>
  )
}

interface DetectedListProps {
  title: string
  edit: NoticedDraft
  /** Stands in place of a list that has no rows. */
  empty: string | false
  children: ReactNode
  save: ReactNode
}

/**
 * The callers pass false as soon as there are rows. With a text instead, the footer is left out
 * along with the list, so there is no save button for nothing.
 */
function DetectedList({ title, edit, empty, children, save }: DetectedListProps) {
  return (
    <section>
      <h2 className="heading mb-3">{title}</h2>
      {empty ? (
        <p className="hint">{empty}</p>
      ) : (
        <>
          {children}
          <FootBar label={title} className="justify-items-end">
            <DraftNotice of={edit} />
            {save}
          </FootBar>
        </>
      )}
    </section>
  )
}
