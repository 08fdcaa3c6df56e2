/*
 * Shows one entry as a folded card and lets the DM turn an ownable one into a priced item. The
 * card builds its contents on first opening; the form inside starts from the listed category and
 * price, and both can be changed. On sending, the item goes either to the caller's `onSelect` or
 * into the device's catalog, never to both. The busy state belongs to the catalog path alone.
 */
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import type { Open5eEntry } from '#contract/open-rules/open5e-search.ts'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { shopCategoryOptions } from '#model/records/option-lists.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { Form } from '#ui/controls/form.tsx'
import { MoneyInput } from '#ui/money/money-input.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { isGood, open5eCatalogItem, open5eItemId } from './open5e-catalog-item.ts'

interface Open5eEntryCardProps {
  entry: Open5eEntry
  /** Takes what would otherwise go into the catalog. */
  onSelect?: ((item: CatalogItem) => void) | undefined
}

/** One entry of the open rules, to read and, for the DM, to take over. */
export function Open5eEntryCard({ entry, onSelect }: Open5eEntryCardProps) {
  const isDm = useSeat().role === 'dm'
  // Set on the first opening and never reset: a long list costs little at first, and a price typed
  // into the form survives closing the card.
  const [wasOpen, setWasOpen] = useState(false)
  const { kind, name, source, copper, facts, description, attribution } = entry
  // Only `null` means that no price is listed. A price of 0 is a real one and is formatted like
  // the others.
  const price = copper === null ? (isDm ? 'Set a price' : 'No listed price') : formatCopper(copper)
  return (
    <Disclosure
      className="open5e-entry"
      onToggle={({ currentTarget }) => currentTarget.open && setWasOpen(true)}
      summary={
        <>
          <FantasyIcon entry={entry} size={44} />
          <span>
            {name}
            <small>{isGood(entry) ? `${source} · ${price}` : source}</small>
          </span>
        </>
      }
    >
      {wasOpen && (
        <div className="sheet" data-tone="paper">
          <p className="caps">
            <FantasyIcon entry={entry} categoryOnly size={24} className="fantasy-icon--plain" />
            {facts.find((fact) => /^(?:School|Type):/.test(fact)) ?? kind}
          </p>
          {facts.length > 0 && (
            <ul className="small">
              {facts.map((fact) => (
                <li key={fact}>{fact}</li>
              ))}
            </ul>
          )}
          <p className="say whitespace-pre-line">{description || 'No description supplied.'}</p>
          {isDm && isGood(entry) && <TakeOver entry={entry} onSelect={onSelect} />}
          <p className="small hint">{attribution}</p>
        </div>
      )}
    </Disclosure>
  )
}

/** Whoever takes an item over says what it is worth in this campaign. */
function TakeOver({ entry, onSelect }: Open5eEntryCardProps) {
  const { addGoods } = useLedgerActions()
  const goods = useDeviceGoods()
  const [category, setCategory] = useState(entry.category ?? 'general')
  // The price is kept as text while it is edited. An entry without a listed price starts empty, so
  // the DM has to enter one before the button works.
  const [price, setPrice] = useState(entry.copper === null ? '' : formatCopper(entry.copper))
  const [isBusy, setBusy] = useState(false)
  const keepFocus = useKeptFocus(isBusy)
  const { copper } = readMoney(price, 'gp')
  // Compares with `undefined` because 0 copper is a price too; a plain truth test would refuse
  // free items.
  const isPriced = copper !== undefined
  // With `onSelect` the same item may be chosen again and again, so the catalog is not consulted.
  // Until the device's goods are there this is `undefined`, and the button is not held back by it.
  const isImported = !onSelect && goods?.catalog.some(({ id }) => id === open5eItemId(entry))

  const take = async (form: HTMLFormElement) => {
    // Sending the form can bypass the look of the button, so the same conditions are checked here;
    // this also narrows `copper` to a number.
    if (!isPriced || isBusy) return
    const item = open5eCatalogItem(entry, copper, category)
    // The caller takes the item from here: nothing is saved, and the form never becomes busy.
    if (onSelect) return onSelect(item)
    // The button is disabled while saving, and stays so once the item is in the catalog, so the
    // card's summary is named as the place for the focus.
    keepFocus(form.closest('details')?.querySelector('summary'))
    setBusy(true)
    await reportFailure(async () => {
      // The count of added goods decides the message: 0 means that the catalog took nothing, which
      // is told as a name already present and not as a failure.
      const isNew = (await addGoods([item])) > 0
      toast(
        isNew
          ? 'Added to your catalog. Available when stocking shops.'
          : 'An item with this name is already in your catalog.',
      )
    }, 'Could not save this item.')
    setBusy(false)
  }

  return (
    <Form className="open5e-take" onSend={take}>
      <SelectField
        label={onSelect ? 'Item category' : 'Catalog category'}
        options={shopCategoryOptions}
        value={category}
        onChange={setCategory}
      />
      <FormField label={onSelect ? 'Loot value per item' : 'Shop list price'}>
        <MoneyInput placeholder="For example, 50 gp" value={price} onChange={setPrice} />
      </FormField>
      <Button type="submit" disabled={!isPriced || isBusy || isImported}>
        {onSelect ? 'Use this loot' : isBusy ? 'Saving…' : isImported ? 'Already in catalog' : 'Add to catalog'}
      </Button>
      {entry.copper === null && (
        <p className="small hint">No reliable listed price. Choose your campaign&apos;s price before importing.</p>
      )}
    </Form>
  )
}
