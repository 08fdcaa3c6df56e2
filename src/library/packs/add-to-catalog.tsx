/*
 * Offers one item of a resource pack for the DM's own catalog, with a price field and a button.
 * The price belongs to the parent and is only passed through; on sending, the entry is turned into
 * a catalog item and handed to the ledger's addGoods. The number that comes back decides which
 * notice appears.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { must } from '#model/base/refusal.ts'
import type { ResourcePack, ResourcePackEntry } from '#model/records/library/resource-pack.ts'
import { rarities } from '#model/records/shops/stock-line.ts'
import { marketCategories } from '#model/records/trade/market-category.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'

type ItemEntry = Extract<ResourcePackEntry, { kind: 'item' }>

interface AddToCatalogProps {
  pack: ResourcePack
  entry: ItemEntry
  catalog: readonly CatalogItem[]
  /**
   * Undefined means that no price is set yet; zero is a price like any other.
   */
  price: number | undefined
  onPrice: (price: number | undefined) => void
}

const addedText =
  'Item added to this device’s catalog. Stock and inventory are unchanged. Once a shop has it, players can read its text.'
const knownText = 'This item already exists in the catalog; no duplicate was added.'
/**
 * Makes names comparable: " Rope " and "rope" count as the same item.
 */
const plainName = (name: string) => name.trim().toLowerCase()

/** Takes an item of a pack among the DM's own goods, at the price that the DM has looked at. */
export function AddToCatalog({ pack, entry, catalog, price, onPrice }: AddToCatalogProps) {
  const { name } = entry
  const { addGoods } = useLedgerActions()
  const [notice, setNotice] = useState('')
  const form = useCommandForm({ done: '', failed: 'The item could not be added.' })
  const isKnown = catalog.some((item) => plainName(item.name) === plainName(name))
  const add = () =>
    form.run(async () => {
      // Clears the last notice first, so that an old success does not stand beside a new error.
      setNotice('')
      // The item is built inside the form's run, so a refusal over a missing price is raised there
      // and not in the event handler.
      const added = await addGoods([catalogItem(pack, entry, price)])
      // The button is already disabled for names known at the last render, but the count from
      // addGoods has the last word.
      setNotice(added > 0 ? addedText : knownText)
      return { status: 'committed' }
    })
  return (
    <Form className="packs-price" noValidate onSend={add}>
      <label>
        <span className="small hint">Catalog price in copper</span>
        <CoinInput
          nullable
          aria-label={`Price for ${name}`}
          placeholder="DM review required"
          value={price}
          onChange={onPrice}
        />
      </label>
      <Button type="submit" variant="secondary" disabled={isKnown || form.isBusy}>
        Add {name} to catalog
      </Button>
      <FormMessages error={form.error} notice={notice} />
    </Form>
  )
}

function catalogItem({ title }: ResourcePack, entry: ItemEntry, price: number | undefined): CatalogItem {
  // Refuses only a missing price, and narrows the type to a number for the lines below.
  must(price !== undefined, 'Enter a nonnegative whole-number price in copper before adding this item.')
  // Trimmed and lower-cased to be compared with the known lists. A category that is not found
  // there becomes 'general', and a rarity 'magic', so an unusual entry is still taken in.
  const [category, rarity] = [entry.category, entry.rarity].map(plainName)
  // Sources on pages 12 and 14 give "PDF p. 12, PDF p. 14", which ends the notes after the pack's
  // title.
  const pages = entry.sources.map(({ pdfPage }) => `PDF p. ${pdfPage}`).join(', ')
  return {
    id: `resource-${randomId()}`,
    name: entry.name,
    category: marketCategories.find((known) => known === category) ?? 'general',
    rarity: rarities.find((known) => known === rarity) ?? 'magic',
    baseCopper: price,
    notes: `${entry.text}\nSource: ${title}; ${pages}`,
    origin: 'hand',
    service: false,
  }
}
