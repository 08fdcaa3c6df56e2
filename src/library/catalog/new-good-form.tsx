/*
 * Adds one item at a time to the catalog from a draft form, and works through a pasted list in
 * turn. A paste puts its first entry into the fields and the rest into the draft's queue; each
 * successful add then brings up the next entry. Fields and queue share one draft, so they change
 * together. Faults stay in local state and are cleared by typing or by taking a new entry.
 */
import { useRef, useState } from 'react'
import { clsx } from 'clsx'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { typedPrice } from '#market/editor/typed-stock.ts'
import { rarityOptions, shopCategoryOptions } from '#model/records/option-lists.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { type PastedGoods, pastedQueue } from '#shell/pasted-goods.ts'
import { listHint } from '#shell/pasted-lines.ts'
import { PastedWaiting } from '#shell/pasted-waiting.tsx'
import { useAction } from '#shell/use-action.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { asTyped } from '#ui/controls/as-typed.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface NewGood extends Pick<CatalogItem, 'rarity' | 'category'> {
  name: string
  /**
   * The text as typed. It becomes a number of copper only when the item is added.
   */
  price: string
  /** The rest of a pasted list. */
  next?: readonly PastedGoods[]
}

/** Adds an item by hand. A phone has the form folded: the wares come first. */
export function NewGoodForm() {
  const { addGoods } = useLedgerActions()
  const edit = useDraft<NewGood>({
    form: 'new-good',
    subject: 'catalog item',
    // An undefined "next" is left out here and read as an empty queue below.
    blank: () => ({ name: '', price: '', rarity: 'common', category: 'general' }),
    // The next one is often of the same kind.
    isSame: (a, b) => a.name.trim() === b.name.trim() && a.price.trim() === b.price.trim(),
  })
  const { name, price, rarity, category, next = [] } = edit.draft
  // The form has no quantity, yet the paste helpers expect one, so it is passed as empty text.
  const inFields = { name, price, quantity: '' }
  const take = ([first, ...waiting]: readonly PastedGoods[]) => {
    // An empty list means there is nothing to take, and the draft stays untouched.
    if (!first) return
    edit.change({ name: first.name, price: first.price, next: waiting })
    // Filling the fields from code raises no input event, so the form's onInput wouldn't clear the
    // old message.
    setFault('')
  }
  const [fault, setFault] = useState('')
  const { isBusy, report } = useAction()
  const [isUnfolded, setOpen] = useState<boolean>()
  // Until the fold button is used the choice is undefined, and the form opens by itself for a
  // draft that was brought back. After that the choice wins: false is kept by ??, so a form folded
  // by hand stays folded.
  const isOpen = isUnfolded ?? edit.isBroughtBack
  const nameField = useRef<HTMLInputElement>(null)

  const add = async () => {
    if (isBusy) return
    if (!name.trim()) return nameField.current?.focus()
    const baseCopper = typedPrice(price)
    // typedPrice answers with a number, or with a string that is the message to show. On a message
    // nothing is sent and the draft stays.
    if (typeof baseCopper === 'string') return setFault(baseCopper)
    await report(async () => {
      const item = { id: randomId(), name: name.trim(), category, rarity, baseCopper, notes: '', service: false }
      if ((await addGoods([{ ...item, origin: 'hand' }])) > 0) {
        // With A in the fields and B and C waiting, adding A moves B into the fields and leaves C;
        // adding B brings C with an empty queue; adding C settles the draft with blank fields.
        // Category and rarity carry over each time.
        const [following, ...waiting] = next
        if (following) edit.goOnWith({ ...edit.draft, name: following.name, price: following.price, next: waiting })
        else edit.settle({ ...edit.draft, name: '', price: '', next: [] })
      } else setFault('That item is already in the catalog.')
      // Runs after an add and after a duplicate alike, ready for the next name or a correction. If
      // addGoods throws, this line is skipped.
      nameField.current?.focus()
    }, 'That item could not be added.')
  }

  return (
    <section className="disclosure disclosure-section new-good-fold">
      <FoldButton className="disclosure-summary" isOpen={isOpen} onFold={setOpen}>
        <span className="disclosure-title">New item</span>
      </FoldButton>
      <Form
        className={clsx('sheet new-good', isOpen && 'is-open')}
        data-tone="paper"
        onSend={add}
        onInput={() => setFault('')}
      >
        <TextField
          label="New item"
          ref={nameField}
          autoComplete="off"
          placeholder="New item"
          {...edit.field('name')}
          onPaste={(event) => take(pastedQueue(event, inFields, next))}
        />
        <TextField label="List price" {...asTyped} placeholder="List price, 2 gp" {...edit.field('price')} />
        <SelectField label="Category" options={shopCategoryOptions} {...edit.field('category')} />
        <SelectField label="Rarity" options={rarityOptions} {...edit.field('rarity')} />
        <p className="small hint col-span-full">{listHint}</p>
        <PastedWaiting inFields={inFields} waiting={next} isBusy={isBusy} onTake={take} />
        <DraftNotice of={edit} />
        <ErrorLine>{fault}</ErrorLine>
        <Button type="submit" disabled={isBusy}>
          Add to the catalog
        </Button>
      </Form>
    </section>
  )
}
