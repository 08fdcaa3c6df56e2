/*
 * Shows the campaign's shop lists as cards, one of which can give way to an open form. `inHand`
 * holds the id of the list in that form, and while it is set the other cards can't be edited and
 * the button for a new list is gone. The editor reports back through `onDone`, which closes the
 * form and tells the outcome. Deleting goes by a command of its own, after a question, and carries
 * a fingerprint of the list as it was shown.
 */
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { useEffect, useRef, useState } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { ownField } from '#model/base/own-field.ts'
import { readShopLists, type ShopList } from '#model/records/shops/shop-lists.ts'
import { shopListFingerprint } from '#model/rules/market/shop-lists.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ShopListEditor } from './shop-list-editor.tsx'
import { itemsText } from './shop-list-rows.ts'
import './shop-lists.css'

/**
 * One shared array, so that the fallback is the same object on every render; `never[]` lets it
 * stand in for lists and names alike.
 */
const none: readonly never[] = []

/** The library of lists that shops can be stocked from. */
export function ShopListsPanel() {
  const lists = useLedgerValue(({ journal }) => readShopLists(journal.shopLists).lists) ?? none
  /** The list whose form is open; a new one has its id already. */
  const [inHand, setInHand] = useState<string>()
  const newButton = useRef<HTMLButtonElement>(null)
  const isEditing = inHand !== undefined
  // Remembers the previous state for the effect below. A ref does this without causing another
  // render.
  const wasEditing = useRef(false)
  // The form that had the focus is gone: whoever uses the keyboard would begin at the top again.
  useEffect(() => {
    // Acts only when a form has just closed and the focus fell back to the body; focus that has
    // gone elsewhere is left alone. The button is mounted again by then, because effects run after
    // the refs are set.
    if (wasEditing.current && !isEditing && document.activeElement === document.body) newButton.current?.focus()
    wasEditing.current = isEditing
  }, [isEditing])

  // A list that was deleted elsewhere keeps its form, with what was typed there.
  const ids = lists.map(({ id }) => id)
  // A new list isn't stored yet, so its id is added at the end: with a and b stored and c in hand,
  // the ids are a, b, c. Once c is stored it comes from `ids`, under the same key, and isn't shown
  // twice.
  const shown = isEditing && !ids.includes(inHand) ? [...ids, inHand] : ids
  return (
    <div className="grid gap-4">
      <p className="small hint">
        Named stock lists you can swap into any shop, such as Winter goods or Post-siege. Swapping saves the shop's
        current stock as a list, so you can swap back. Save a shop's stock as a list from the shop's Edit mode.
      </p>
      {shown.length === 0 && <p className="hint">No shop lists yet.</p>}
      <ul className="empty:hidden">
        {shown.map((id) => {
          // Undefined for a list that is new or was deleted elsewhere; the editor still opens for
          // it by id.
          const list = findById(lists, id)
          return (
            <li key={id} className="shop-list">
              {id === inHand ? (
                <ShopListEditor
                  listId={id}
                  list={list}
                  onDone={(told) => {
                    // The form closes in either case; without an outcome, nothing is told.
                    setInHand(undefined)
                    if (told) tellOutcome(told, told.text)
                  }}
                />
              ) : (
                list && <ShopListCard list={list} disabled={isEditing} onEdit={() => setInHand(id)} />
              )}
            </li>
          )
        })}
      </ul>
      {!isEditing && (
        <Button
          ref={newButton}
          variant="secondary"
          className="justify-self-start"
          onClick={() => setInHand(randomId())}
        >
          New shop list
        </Button>
      )}
    </div>
  )
}

interface ShopListCardProps {
  list: ShopList
  /** Another list is being edited. */
  disabled: boolean
  onEdit: () => void
}

/**
 * Shows one stored list with the shops that have it as their active one. Editing is left to the
 * panel, which holds the id in hand, while deleting is done from here.
 */
function ShopListCard({ list, disabled, onEdit }: ShopListCardProps) {
  const { id, name, note, items } = list
  const users =
    useLedgerValue(({ shops, journal }) => {
      const { active } = readShopLists(journal.shopLists)
      // `active` gives a list's id for a shop's id. If it holds w for shop s1, the card of list w
      // names s1, and the other cards don't.
      return shops.filter((shop) => ownField(active, shop.id) === id).map((shop) => shop.name)
    }) ?? none
  return (
    <div className="shop-list-card">
      <div className="min-w-0">
        <p className="font-semibold">{name}</p>
        <p className="small hint">
          {itemsText(items)}
          {users.length > 0 && ` · in ${users.join(', ')}`}
        </p>
        {note && <p className="small">{note}</p>}
      </div>
      <Button variant="ghost" aria-label={`Edit ${name}`} disabled={disabled} onClick={onEdit}>
        Edit
      </Button>
      <DeleteShopListButton list={list} />
    </div>
  )
}

function DeleteShopListButton({ list }: { list: ShopList }) {
  // Taken from the list as it is rendered, so the command says which content the user meant to
  // delete.
  const before = shopListFingerprint(list)
  const { isBusy, error, send } = useLocationCommand(`shop-list-delete|${list.id}|${before}`)
  const remove = async () => {
    const isSure = await askConfirm({
      title: `Delete ${list.name}?`,
      body: 'The list leaves the library. Shops keep the stock they have now.',
      tone: 'danger',
      copy: ledgerActions.download,
      confirmLabel: 'Delete list',
    })
    if (!isSure) return
    // The card disappears together with its list, so success is told outside of it; only an error
    // is shown beside the button.
    await send({ kind: 'shop-list-delete', listId: list.id, before }, 'Shop list deleted.', (told) =>
      tellOutcome(told, told.text),
    )
  }
  return (
    <>
      <TextButton
        className="text-alarm"
        aria-label={`Delete ${list.name}`}
        disabled={isBusy}
        onClick={() => void remove()}
      >
        Delete
      </TextButton>
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}
