/*
 * Edits a shop list as rows of plain text and turns them into items only on saving. The rows live
 * in a draft together with a fingerprint of the list as it was read, and that fingerprint goes
 * along with the save command. Typing, pasting, adding and removing all replace the draft's rows
 * through `change`. Parsing faults stay in the form, while the outcome of a save comes back
 * through the command and, on success, settles the draft before the caller hears of it.
 */
import { type ClipboardEvent, useEffect, useRef, useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { randomId } from '#contract/cryptography.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import { mostListItems, type ShopList } from '#model/records/shops/shop-lists.ts'
import { shopListFingerprint } from '#model/rules/market/shop-lists.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { pastedGoods } from '#shell/pasted-goods.ts'
import { listHint } from '#shell/pasted-lines.ts'
import { parseShopListRows, shopListEditorRow, type ShopListRow } from './shop-list-rows.ts'

interface ShopListEditorProps {
  listId: string
  /** Undefined: a new one. */
  list: ShopList | undefined
  /** Hears what there is to tell; nothing after "Cancel". */
  onDone: (told?: ToldOutcome) => void
}

/**
 * The random key lets a row keep its identity, and so its inputs, while rows before it come and
 * go.
 */
const newRow = (): ShopListRow => ({ key: randomId(), name: '', price: '', quantity: '' })

interface WrittenList {
  name: string
  note: string
  rows: readonly ShopListRow[]
  /** The list as it was read. */
  before: string | null
}

/**
 * Makes the starting draft for both cases. A new list gets one blank row to type into and null as
 * its fingerprint; a stored list without items keeps an empty set of rows.
 */
function startOf(list: ShopList | undefined): WrittenList {
  const { name = '', note = '', items } = list ?? {}
  return {
    name,
    note,
    rows: items?.map(shopListEditorRow) ?? [newRow()],
    before: list ? shopListFingerprint(list) : null,
  }
}

/** Writes or changes one list of goods. */
export function ShopListEditor({ listId, list, onDone }: ShopListEditorProps) {
  // Fixed at the first render. If the list appears in the ledger or disappears while the form is
  // open, the draft's key, the button and the message stay with what was begun.
  const [isNew] = useState(!list)
  // Fixed as well, so a new name in the ledger doesn't change the heading during the edit.
  const [title] = useState(list ? `Edit ${list.name}` : 'New shop list')
  // New lists share the draft key "shop-list/new" whatever their id, while each stored list has a
  // key of its own.
  const edit = useDraft<WrittenList>({
    form: `shop-list/${isNew ? 'new' : listId}`,
    subject: 'shop list',
    stored: list && startOf(list),
    blank: () => startOf(undefined),
  })
  const { draft, change } = edit
  const { name, note, rows, before } = draft
  const [problem, setProblem] = useState('')
  // The key covers the whole draft, so any edit, even of one quantity, makes it a different one.
  const { isBusy, error, notice, send } = useLocationCommand(
    `shop-list-save|${listId}|${before}|${JSON.stringify(draft)}`,
  )
  const nameField = useRef<HTMLInputElement>(null)
  useEffect(() => nameField.current?.focus(), [])

  const addRow = () => change({ rows: [...rows, newRow()] })
  // Rows are found by key and copied, as the draft is read-only. The others keep their identity,
  // which `paste` relies on when it compares rows.
  const changeRow = (key: string, fields: Partial<ShopListRow>) =>
    change({ rows: rows.map((row) => (row.key === key ? { ...row, ...fields } : row)) })
  const paste = (event: ClipboardEvent, row: ShopListRow) => {
    // The pasted price is kept beside the editable one. For a row without a base,
    // `parseShopListRows` later hands it to `typedPrice` for comparison.
    const goods = pastedGoods(event)?.map((fields) => ({ ...newRow(), ...fields, pasted: fields.price }))
    if (!goods) return
    const isBlank = !(row.name || row.price || row.quantity)
    // A blank row is replaced, so it doesn't count: 3 goods pasted into the blank one of 5 rows
    // make 7, but into a filled one 8.
    const isTooLong = goods.length + rows.length - (isBlank ? 1 : 0) > mostListItems
    setProblem(
      isTooLong
        ? `A shop list holds at most ${mostListItems} items. You pasted ${formatCount(goods.length)}: add them in parts, to several lists.`
        : '',
    )
    // A paste that is too long is refused whole, so no part of it gets in unnoticed. A paste that
    // fits has just cleared any earlier problem.
    if (isTooLong) return
    // Goods take the place of a blank row, or follow straight after a filled one, keeping their
    // pasted order.
    change({ rows: rows.flatMap((other) => (other !== row ? other : isBlank ? goods : [row, ...goods])) })
  }
  const save = async () => {
    const items = parseShopListRows(rows)
    // A string is the message about the first bad row. Rows are checked before the list's name,
    // and one problem is shown at a time.
    if (typeof items === 'string') return setProblem(items)
    if (!name.trim()) return setProblem('Give the list a name.')
    setProblem('')
    // A blank note is left out of the command altogether, not sent as an empty text.
    const text = note.trim()
    await send(
      { kind: 'shop-list-save', listId, before, list: { name: name.trim(), ...(text && { note: text }), items } },
      isNew ? 'Shop list created.' : 'Shop list saved.',
      (told) => {
        edit.settle()
        onDone(told)
      },
    )
  }
  return (
    <Form aria-label={title} className="grid gap-4 pt-2 pb-4" onSend={save}>
      <h3 className="subheading">{title}</h3>
      <div className="shop-list-about">
        <TextField
          label="List name"
          ref={nameField}
          maxLength={80}
          placeholder="Winter goods"
          {...edit.field('name')}
        />
        <TextField
          label="Note"
          hint="Optional; only you see it."
          aria-label="List note"
          maxLength={500}
          {...edit.field('note')}
        />
      </div>
      <div>
        {rows.map((row, index) => {
          // Counts from 1 and names the fields for screen readers, since the visible labels are
          // the same in every row. Later rows are renumbered after a removal.
          const place = `Item ${index + 1}`
          return (
            <div key={row.key} className="shop-list-row">
              <TextField
                label="Item"
                aria-label={`${place} name`}
                maxLength={200}
                value={row.name}
                onPaste={(event) => paste(event, row)}
                onChange={(name) => changeRow(row.key, { name })}
              />
              <MoneyField
                label="Price"
                aria-label={`${place} price`}
                placeholder="2 gp"
                value={row.price}
                onChange={(price) => changeRow(row.key, { price })}
              />
              <NumberTextField
                label="Quantity"
                aria-label={`${place} quantity`}
                placeholder="Unlimited"
                value={row.quantity}
                onChange={(text) => changeRow(row.key, { quantity: text })}
              />
              <Button
                variant="remove"
                aria-label={`Remove ${row.name.trim() || `item ${index + 1}`}`}
                onClick={({ currentTarget: { parentElement: line } }) => {
                  // The button goes with its row: the neighbour's takes the focus.
                  const neighbour = line?.nextElementSibling ?? line?.previousElementSibling
                  // Has to come before the change, while both rows are still in the document. The
                  // following row is preferred, and the last row falls back on the one before. A
                  // sole row has no neighbour, and removing it leaves the list without rows.
                  neighbour?.querySelector('button')?.focus()
                  change({ rows: rows.filter(({ key }) => key !== row.key) })
                }}
              >
                Remove
              </Button>
            </div>
          )
        })}
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <Button variant="ghost" disabled={rows.length >= mostListItems} onClick={intoNewRow(addRow)}>
          Add item
        </Button>
        <span className="small hint">{listHint}</span>
      </div>
      {/* Until a room has answered, the list that was just sent stands beside what was typed, and looks like another's. */}
      {!isBusy && <DraftNotice of={edit} />}
      <FormMessages error={problem || error} notice={notice} />
      <div className="flex flex-wrap gap-3">
        <Button type="submit" disabled={isBusy || edit.isClashing}>
          {isNew ? 'Create list' : 'Save list'}
        </Button>
        <Button
          variant="secondary"
          disabled={isBusy}
          onClick={() => {
            // Unlike a save, this throws the draft away and reports no outcome.
            edit.discard()
            onDone()
          }}
        >
          Cancel
        </Button>
      </div>
    </Form>
  )
}
