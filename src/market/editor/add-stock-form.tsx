/*
 * Renders the row in which a new item for one shop is typed, and works through a pasted list one
 * item at a time. The draft holds the item in the fields and, in `next`, the rows still waiting; a
 * paste or a pick from the waiting rows replaces both through `take`. Sending the form checks the
 * texts, saves the item, and only then moves the first waiting row into the fields. A ref beside
 * the draft keeps the price text a pasted row came with, so it has to change whenever another row
 * enters the fields.
 */
import { Plus } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { PastedWaiting } from '#shell/pasted-waiting.tsx'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { Form } from '#ui/controls/form.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { MoneyInput } from '#ui/money/money-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { type PastedGoods, pastedQueue } from '#shell/pasted-goods.ts'
import { typedPrice, typedQuantity } from './typed-stock.ts'

const goods = { name: '', price: '', quantity: '' }
/** `next` are the other rows of a spreadsheet: one after the other takes the place of what was added. */
const empty = { ...goods, next: [] as (typeof goods)[] }

interface AddStockFormProps {
  shopId: string
  /** Hears whether something is typed here that isn't on the shelves yet. */
  onAdding: (isAdding: boolean) => void
}

/** Puts something new on the shelves. */
export function AddStockForm({ shopId, onAdding }: AddStockFormProps) {
  const { addStock } = useLedgerActions()
  // The shop's id is part of the draft's name, so what is typed for one shop doesn't turn up in
  // the form of another.
  const edit = useDraft({ form: `new-stock/${shopId}`, subject: 'shop item', blank: () => empty })
  const { draft, isDirty: isTyped } = edit
  const { isBusy, fault: error, setFault: setError, carryOut } = useAction()
  const nameField = useRef<HTMLInputElement>(null)
  /** The price that a pasted row came with. */
  const pasted = useRef('')
  const stock = useLedgerValue((table) => table.stock) ?? []
  /** A list may be pasted again. */
  const linesOf = ({ name }: PastedGoods) => stock.filter((line) => line.shopId === shopId && line.name === name.trim())
  // The first line of this shop with the same name, or undefined. Only the typed name is trimmed
  // here and case counts, so " Rope " finds "Rope" but "rope" doesn't. It feeds the hint below the
  // fields and doesn't stop the item from being added.
  const [there] = linesOf(draft)
  useEffect(() => onAdding(isTyped), [isTyped, onAdding])
  const add = async () => {
    if (isBusy) return
    if (!draft.name.trim()) return nameField.current?.focus()
    // A string from `typedPrice` or `typedQuantity` is the message to show; anything else is the
    // value to save. The test is on the type because a falsy value, such as a quantity of 0, isn't
    // a fault.
    const copper = typedPrice(draft.price, pasted.current)
    if (typeof copper === 'string') return setError(copper)
    const quantity = typedQuantity(draft.quantity)
    if (typeof quantity === 'string') return setError(quantity)
    await carryOut(async () => {
      await addStock({ shopId, name: draft.name.trim(), copper, quantity })
      // Runs only once the item is saved, so a failed save leaves the fields and the waiting rows
      // as they were. With B and C waiting, B goes into the fields and C alone stays in `next`;
      // with nothing waiting the form becomes blank.
      const [following, ...next] = draft.next
      pasted.current = following?.price ?? ''
      if (following) edit.goOnWith({ ...following, next })
      else edit.settle(empty)
      // The next item begins with its name.
      nameField.current?.focus()
    }, 'Item save failed. Your draft is retained.')
  }
  // Each change of the fields also takes away the last error, which spoke of the old text.
  const type = (part: Partial<typeof empty>) => {
    edit.change(part)
    setError('')
  }
  const { field } = inputsFor(draft, type)
  const inFields = { name: draft.name, price: draft.price, quantity: draft.quantity }
  // An empty list changes nothing, so a paste that yields no goods leaves the draft alone.
  // Otherwise the first row fills the fields and the rest replace the waiting ones.
  const take = ([first, ...next]: readonly PastedGoods[]) => {
    if (!first) return
    pasted.current = first.price
    type({ ...first, next })
  }
  return (
    <Form className="edit-stock edit-stock--new" onSend={add}>
      <Plus className="ico" aria-hidden />
      <TextInput
        ref={nameField}
        aria-label="New item"
        placeholder="New item, or paste a list"
        autoComplete="off"
        {...field('name')}
        onPaste={(event) => take(pastedQueue(event, inFields, draft.next))}
      />
      <MoneyInput aria-label="New price" placeholder="2 gp" {...field('price')} />
      <NumberText aria-label="New quantity" placeholder="Unlimited" {...field('quantity')} />
      <Button type="submit" variant="secondary" disabled={isBusy}>
        Add item
      </Button>
      <PastedWaiting
        inFields={inFields}
        waiting={draft.next}
        isBusy={isBusy}
        isThere={there !== undefined}
        lacking={(good) =>
          linesOf(good).some(({ copper }) => !good.price || typedPrice(good.price) === copper) ? undefined : good
        }
        onTake={(goods) => (goods.length > 0 ? take(goods) : edit.settle(empty))}
      />
      {there && (
        <p role="status" className="small hint col-span-full py-1">
          {there.name} is on the shelves already, for {formatCopper(there.copper)}.
        </p>
      )}
      <DraftNotice of={edit} />
      <ErrorLine>{error}</ErrorLine>
    </Form>
  )
}
