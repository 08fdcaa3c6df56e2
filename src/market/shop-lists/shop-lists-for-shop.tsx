/*
 * Shows two forms for one shop: one swaps its stock for a saved list, the other saves its stock as
 * a new list. The parent takes a single fingerprint of the stock and hands it to both as `before`,
 * so each command names the stock that the user was looking at. Both forms read the campaign
 * through `useLedgerValue` and change it only by sending a command. While `disabled` is set,
 * neither button can be used. A swap is first planned, and the user confirms a text made from that
 * plan.
 */
import { useRef, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf, cutText } from '#model/base/text.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { readShopLists, type ShopList } from '#model/records/shops/shop-lists.ts'
import { planShopListSwap, type ShopListSwap, swapSavedName } from '#model/rules/market/plan-shop-list-swap.ts'
import { activeShopList, shopListFingerprint, shopStockFingerprint } from '#model/rules/market/shop-lists.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { formatDay } from '#platform/format-moment.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { itemsText } from './shop-list-rows.ts'
import './shop-lists.css'

interface ShopListsForShopProps {
  shop: Shop
  /** Something about the shop isn't saved yet. */
  disabled: boolean
}

/** Keeps a shop's stock as a list, and swaps it for another one's. */
export function ShopListsForShop({ shop, disabled }: ShopListsForShopProps) {
  // Selects just the name; undefined, when no list is active, picks the other hint below.
  const active = useLedgerValue(({ journal }) => activeShopList(journal, shop.id)?.name)
  const before = useLedgerValue((table) => shopStockFingerprint(table, shop.id)) ?? ''
  return (
    <div className="grid gap-6">
      <p className="small hint">
        {active === undefined ? 'No shop list swapped in yet.' : `Stock last swapped to ${active}.`}
      </p>
      {disabled && (
        <p className="banner">Save the shop’s changes first: a list can be saved or swapped in only after that.</p>
      )}
      <SwapStock shop={shop} disabled={disabled} before={before} />
      <SaveStock shop={shop} disabled={disabled} before={before} />
    </div>
  )
}

interface StockFormProps extends ShopListsForShopProps {
  /** The stock as it is seen here: what happens to it meanwhile refuses the command. */
  before: string
}

/**
 * Saves the present stock under a typed name. The field keeps the text as typed, spaces included,
 * while the trimmed `name` goes into the command and the notice.
 */
function SaveStock({ shop, disabled, before }: StockFormProps) {
  // Without a value the stock counts as empty, which keeps saving blocked until it can be read.
  const isEmpty = useLedgerValue(({ stock }) => !stock.some(({ shopId }) => shopId === shop.id)) ?? true
  // Worked out once, when the form appears, so a later change of the shop's name doesn't overwrite
  // what was typed. The limit of 80 matches the field's `maxLength`, and `trimEnd` drops a space
  // left at the cut.
  const [typed, setTyped] = useState(() => cutText(`${shop.name} stock`, 80).trimEnd())
  const name = typed.trim()
  const { isBusy, error, notice, send } = useLocationCommand(`shop-list-capture|${shop.id}|${before}|${name}`)
  // `save` tests this too, so a submit that doesn't come from the button sends nothing either.
  const isReady = !disabled && !isBusy && !isEmpty && name !== ''
  const save = () =>
    isReady && send({ kind: 'shop-list-capture', shopId: shop.id, before, name }, `Stock saved as ${name}.`)
  return (
    <Form className="shop-list-stock" onSend={save}>
      <TextField
        label="Save stock as list"
        hint="Copies this shop's current stock into your shop lists; the shop doesn't change."
        aria-label="New list name"
        maxLength={80}
        value={typed}
        onChange={setTyped}
      />
      <Button type="submit" variant="secondary" disabled={!isReady}>
        Save stock as list
      </Button>
      <FormMessages error={error} notice={notice} />
    </Form>
  )
}

function SwapStock({ shop, disabled, before }: StockFormProps) {
  const lists = useLedgerValue(({ journal }) => readShopLists(journal.shopLists).lists) ?? []
  const [listId, setListId] = useState('')
  // Looked up again on each render. If the chosen list is deleted meanwhile, this is undefined:
  // the field falls back to no choice and the button is disabled.
  const list = findById(lists, listId)
  const listBefore = list ? shopListFingerprint(list) : ''
  // Kept in state so that the day, and with it `savedName`, stays the same while the form is open,
  // even past midnight.
  const [today] = useState(() => formatDay(Date.now()))
  const savedName = swapSavedName(shop.name, list?.name ?? '', today)
  // Planned with the same `savedName` that the command carries, so the name in the question is the
  // one that is sent.
  const plan = useLedgerValue((table) => planShopListSwap(table, shop.id, listId, savedName))
  const command = useLocationCommand(`shop-list-swap|${shop.id}|${listId}|${before}|${listBefore}`)
  const { isBusy, error, notice, send } = command
  const choice = useRef<HTMLSelectElement>(null)
  const swap = async () => {
    if (!list || !plan) return
    const title = `Swap ${shop.name}'s stock to ${list.name}?`
    // The answer may take a while. `before` and `listBefore` are still those of the render whose
    // button was pressed, so the command describes what the user agreed to and not what came
    // later.
    if (!(await askConfirm({ title, body: swapText(list, plan), confirmLabel: 'Swap stock' }))) return
    // A null `save` means that the plan stores no new list, so the notice leaves that part out.
    const kept = plan.save === null ? '' : `; the previous stock is saved as ${plan.save}`
    await send(
      { kind: 'shop-list-swap', shopId: shop.id, listId, before, listBefore, savedName },
      `Stock swapped to ${list.name}${kept}.`,
      () => {
        // With no list chosen the button is disabled, so a second press can't repeat the swap.
        setListId('')
        // The button has nothing to swap any more, and can't keep the focus.
        choice.current?.focus()
      },
    )
  }
  return (
    <div className="shop-list-stock">
      <SelectField
        label="Swap stock to…"
        ref={choice}
        aria-label="Swap stock to"
        disabled={lists.length === 0}
        none={lists.length === 0 ? 'No shop lists yet' : 'Choose a list'}
        options={lists.map(({ id, name, items }) => ({ value: id, label: `${name} · ${itemsText(items)}` }))}
        value={list ? listId : ''}
        onChange={setListId}
      />
      <Button variant="secondary" disabled={disabled || isBusy || !list} onClick={() => void swap()}>
        Swap stock
      </Button>
      <FormMessages error={error} notice={notice} />
    </div>
  )
}

/** Exactly what a swap will do. */
function swapText({ name, items }: ShopList, { outgoing, save, keptIn }: ShopListSwap): string {
  const incoming = `the ${itemsText(items)} of ${name}`
  // Names six lines at most: for 8 outgoing lines it lists the first six and adds " and 2 more".
  const more = outgoing.length > 6 ? ` and ${outgoing.length - 6} more` : ''
  const names = outgoing.slice(0, 6).map((item) => item.name)
  const lines = `${countOf(outgoing.length, 'stock line')} (${names.join(', ')}${more})`
  // Parts that don't apply come out as false or undefined; the filter drops them before the rest
  // are joined into one paragraph.
  return [
    outgoing.length > 0
      ? `Replaces the current ${lines} with ${incoming}, at the list's prices and quantities.`
      : `Stocks the shop with ${incoming}.`,
    save !== null && `The current stock will be saved as "${save}", so you can swap back.`,
    keptIn && `The current stock is already saved as "${keptIn.name}".`,
    "Coins, the merchant purse, what the shop buys and items characters own don't change.",
  ]
    .filter(Boolean)
    .join(' ')
}
