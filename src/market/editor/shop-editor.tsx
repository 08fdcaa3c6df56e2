/*
 * Draws the editing side of one shop as three parts under tabs, with a line for saving below them.
 * What is typed into the details is held by useShopDrafts, and that one object feeds the form, the
 * save line and the lock on duplicating. Prices bypass the drafts and are saved on their own.
 * Drafts and a half-typed new item are reported together through onDirty. Copying and removing
 * work on the stored shop, and both leave the screen before they tell their message.
 */
import { askToRemove } from '#ledger/ask-to-remove.ts'
import { useRouter } from '@tanstack/react-router'
import { clsx } from 'clsx'
import { Copy, Trash2 } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { copyName } from '#ledger/duplicates.ts'
import { tellSaved } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import { longestShopName, type Shop, unnamedShop } from '#model/records/shops/shop.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { onePress } from '#platform/one-press.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { ShopEditorProps } from '../shop/shop-slots.ts'
import { EditStock } from './edit-stock.tsx'
import { ShopDetailsForm } from './shop-details-form.tsx'
import { ShopPricesForm } from './shop-prices-form.tsx'
import { type ShopDrafts, useShopDrafts } from './use-shop-drafts.ts'
import './shop-editor.css'

type Part = 'stock' | 'details' | 'prices'

/**
 * The DM's side of a shop: its shelves, and beside them what it is, asks and pays. Without room beside the shelves, each
 * of the three stands for itself.
 */
export function ShopEditor({ shop, onDirty, onRemoved, showsMaps }: ShopEditorProps) {
  // Ties the save button to the details form: the button stands outside of it, in the save line,
  // and submits it through its form attribute.
  const formId = useId()
  // Read on the first render only, so a shop that is given its name while it is open doesn't jump
  // to the shelves.
  const [part, setPart] = useState<Part>(shop.name === unnamedShop ? 'details' : 'stock')
  const drafts = useShopDrafts(shop)
  const [isAdding, setAdding] = useState(false)
  const hasDraft = drafts.isDirty || isAdding
  // Runs after the first render as well, so the owner hears false at the start and afterwards each
  // change.
  useEffect(() => onDirty(hasDraft), [hasDraft, onDirty])
  const count = useLedgerValue(({ stock }) => stockOfShop(stock, shop.id).length)
  // All three parts stay mounted, and those not chosen only get a class. What is typed in one
  // therefore survives a change of tab. The prefix has to be the one given to Tabs, or the tabs
  // would point to ids that don't exist.
  const partProps = (id: Part) => ({
    id: tabPanel('shop-part', id).id,
    className: clsx('shop-part', `shop-part--${id}`, id !== part && 'is-away'),
  })
  return (
    <section aria-label={`Edit ${shop.name}`}>
      <div className="shop-editor">
        <Tabs
          label="Part of the shop"
          prefix="shop-part"
          look="heads"
          current={part}
          onChange={setPart}
          tabs={[
            { id: 'stock', label: 'Stock', count },
            { id: 'details', label: 'Shop details' },
            { id: 'prices', label: 'Prices' },
          ]}
        />
        <div {...partProps('stock')}>
          <EditStock shop={shop} isDirty={drafts.isDirty} onAdding={setAdding} />
        </div>
        <div {...partProps('details')}>
          <h2 className="caps shop-part-name">Shop details</h2>
          <ShopDetailsForm id={formId} shop={shop} drafts={drafts} showsMaps={showsMaps} />
        </div>
        <div {...partProps('prices')}>
          <ShopPricesForm shop={shop} />
        </div>
        <div className={clsx('shop-last', part !== 'details' && 'is-away')}>
          <DuplicateShop shop={shop} isDirty={drafts.isDirty} />
          <RemoveShop shop={shop} onRemoved={onRemoved} />
          {drafts.isDirty && (
            <p className="small hint basis-full">Save the shop first: the copy is made from the saved shop.</p>
          )}
        </div>
      </div>
      <SaveLine formId={formId} drafts={drafts} />
    </section>
  )
}

/** What isn't saved stays in sight, with the button that saves it; without it, the line is only read aloud. */
function SaveLine({ formId, drafts }: { formId: string; drafts: ShopDrafts }) {
  const { edit, unsaved, isSaving, isImageBusy, isDirty, clashing, faults, waiting } = drafts
  // The first case that holds wins. A running save hides the list of unsaved parts, and a save
  // that still waits is told only when nothing newer is unsaved.
  const state = isSaving
    ? 'Saving…'
    : isImageBusy
      ? 'Preparing the image…'
      : unsaved.length > 0
        ? `Unsaved: ${unsaved.join(', ')}`
        : waiting || 'All changes saved'
  // During a clash the faults are held back and the button is disabled, so the choice between the
  // two versions comes first. The button also stays while a save is running, even if nothing is
  // dirty any more.
  return (
    <FootBar label="Save" className={clsx('reach--form shop-save', !isDirty && !isSaving && !waiting && 'is-clean')}>
      <p role="status" className="hint">
        {state}
      </p>
      <DraftNotice of={edit} clash={`Changed elsewhere, too: ${joinNames(clashing)}. Nothing was saved.`} />
      {!edit.isClashing && faults.map((fault) => <ErrorLine key={fault}>{fault}</ErrorLine>)}
      {(isDirty || isSaving) && (
        <Button
          type="submit"
          form={formId}
          disabled={isSaving || unsaved.length === 0 || isImageBusy || edit.isClashing}
        >
          Save changes
        </Button>
      )}
    </FootBar>
  )
}

/**
 * Locked while there are drafts: duplicateShop gets an id and a name, so nothing that is only
 * typed would reach the copy.
 */
function DuplicateShop({ shop, isDirty }: { shop: Shop; isDirty: boolean }) {
  const { duplicateShop } = useLedgerActions()
  const router = useRouter()
  // Needed for the message alone; the copying isn't told how many lines there are.
  const lines = useLedgerValue(({ stock }) => stockOfShop(stock, shop.id).length) ?? 0
  const shops = useLedgerValue((table) => table.shops) ?? []
  const { isBusy, report } = useAction()
  const duplicate = () =>
    report(async () => {
      // Worked out from the shop's name, the greatest length and all names in use, as “The Full
      // Sack” becomes “The Full Sack (copy)”.
      const name = copyName(
        shop.name,
        longestShopName,
        shops.map((other) => other.name),
      )
      // If this fails, neither the navigation nor the message below it happens, and report has the
      // sentence for the failure.
      const id = await duplicateShop(shop.id, name)
      navigateTo(router, `/shop/${encodeURIComponent(id)}`)
      // Messages leave with their screen: this one is for the next.
      tellSaved(`${name} created with ${countOf(lines, 'stock line')}.`)
    }, 'The shop could not be duplicated.')
  return (
    <Button variant="secondary" disabled={isBusy || isDirty} onClick={() => void onePress(duplicate)}>
      <Copy className="ico" aria-hidden />
      {isBusy ? 'Duplicating…' : 'Duplicate shop'}
    </Button>
  )
}

function RemoveShop({ shop, onRemoved }: { shop: Shop; onRemoved: () => void }) {
  const { deleteShop } = useLedgerActions()
  // Both a declined question and a deletion that reports no success end this early, so the screen
  // stays and no removal is claimed. onRemoved comes before the message, since a message told
  // earlier would leave with the old screen.
  const remove = async () => {
    // A purse that is missing or holds 0 adds no line to the question, as there is nothing in it
    // to lose.
    const question = {
      title: 'Remove this shop?',
      named: { shop: 1 },
      // A player's own shop has its takings there.
      also: shop.merchantPurse ? [`${formatCopper(shop.merchantPurse)} in its purse`] : [],
      body: 'Purchases already in the ledger stay.',
      alwaysAsks: true,
    }
    if (!(await askToRemove(({ removeShop }) => removeShop(shop.id), question))) return
    if (!(await deleteShop(shop.id))) return
    onRemoved()
    tellSaved('Shop removed.')
  }
  return (
    <Button variant="ghost" className="shop-remove" onClick={() => void remove()}>
      <Trash2 className="ico" aria-hidden />
      Remove shop
    </Button>
  )
}
