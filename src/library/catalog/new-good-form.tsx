import { ChevronDown } from 'lucide-react'
import { type SubmitEvent, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { toast } from '#platform/toasts.ts'
import { randomId } from '#contract/cryptography.ts'
import { failureText } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { typedPrice } from '#market/editor/typed-stock.ts'
import { rarityOptions, shopCategoryOptions } from '#model/records/option-lists.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/** Adds an item by hand. A phone has the form folded: the wares come first. */
export function NewGoodForm() {
  const { addGoods } = useLedgerActions()
  const [name, setName] = useState('')
  const [price, setPrice] = useState('')
  const [rarity, setRarity] = useState<CatalogItem['rarity']>('common')
  const [category, setCategory] = useState<CatalogItem['category']>('general')
  const [fault, setFault] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [isOpen, setOpen] = useState(false)
  const nameField = useRef<HTMLInputElement>(null)
  useDraftGuard(Boolean(name.trim() || price.trim()), 'catalog item')

  const add = async (event: SubmitEvent) => {
    event.preventDefault()
    if (isBusy) return
    if (!name.trim()) return nameField.current?.focus()
    const baseCopper = typedPrice(price)
    if (typeof baseCopper === 'string') return setFault(baseCopper)
    setBusy(true)
    try {
      const item = { id: randomId(), name: name.trim(), category, rarity, baseCopper, notes: '', service: false }
      if ((await addGoods([{ ...item, origin: 'hand' }])) > 0) {
        setName('')
        setPrice('')
      } else setFault('That item is already in the catalog.')
      nameField.current?.focus()
    } catch (error) {
      toast.error(failureText(error, 'That item could not be added.'))
    }
    setBusy(false)
  }

  return (
    <section className="disclosure disclosure-section new-good-fold">
      <button type="button" className="disclosure-summary" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <span className="disclosure-title">New item</span>
        <ChevronDown className="ico disclosure-chevron" aria-hidden />
      </button>
      <form
        className={clsx('sheet new-good', isOpen && 'is-open')}
        data-tone="paper"
        onSubmit={(event) => void add(event)}
        onInput={() => setFault('')}
      >
        <FormField label="New item">
          <TextInput
            ref={nameField}
            autoComplete="off"
            placeholder="New item"
            value={name}
            onChange={({ currentTarget }) => setName(currentTarget.value)}
          />
        </FormField>
        <FormField label="List price">
          <TextInput
            autoComplete="off"
            placeholder="List price, 2 gp"
            value={price}
            onChange={({ currentTarget }) => setPrice(currentTarget.value)}
          />
        </FormField>
        <FormField label="Category">
          <Select options={shopCategoryOptions} value={category} onChange={setCategory} />
        </FormField>
        <FormField label="Rarity">
          <Select options={rarityOptions} value={rarity} onChange={setRarity} />
        </FormField>
        <ErrorLine>{fault}</ErrorLine>
        <Button type="submit" disabled={isBusy}>
          Add to the catalog
        </Button>
      </form>
    </section>
  )
}
