/*
 * Adds what was found to a purse, as a holding or, if its name reads as money, as coins. The draft
 * holds the thing in the fields and, in `next`, the pasted goods that wait behind it. Submitting
 * runs `add`, which checks the fields, may ask about money, stores the thing and lets `follow`
 * bring up the next one. Owner, attunement and usual category are worked out from the draft at
 * each render and not written back, so they keep up with every edit.
 */
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { attunementFromNotes } from '#model/rules/items/attunement.ts'
import { type ItemDetails, itemDetailsError } from '#model/rules/items/item-details.ts'
import { namesMoney, sumNamed } from '#model/rules/items/names-money.ts'
import { defaultItemCategory } from '#model/rules/items/told-holding.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { onePress } from '#platform/one-press.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { isWorthTold, type PastedGoods, pastedQueue } from '#shell/pasted-goods.ts'
import { listHint } from '#shell/pasted-lines.ts'
import { PastedWaiting } from '#shell/pasted-waiting.tsx'
import { useAction } from '#shell/use-action.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import { useInventoryCategory } from '../inventory/use-inventory-category.ts'
import { ItemDetailsFields } from '../items/item-details-fields.tsx'
import { valueByRules } from '../items/value-by-rules.ts'
import { useFoundCoins } from '../split/use-found-coins.ts'
import { FoundCoinsForm } from './found-coins-form.tsx'
import { ownersAmong } from './owners-of-goods.ts'
import type { LinkedActionProps } from './party-actions.ts'

const Open5eBrowser = lazyPart(
  async () => (await import('#shell/open-rules/open5e-browser.tsx')).Open5eBrowser,
  'Loading…',
)

/**
 * The text fields at their start. The keys also type the draft and the helpers `named` and `text`,
 * so a new text field begins here.
 */
const empty = { name: '', value: '', quantity: '1', category: '', notes: '' }
/** What stays for the next thing. */
interface Choices {
  ownerId: string
  kind: Holding['kind']
  isPooled: boolean
}
interface LootDraft extends Choices, Record<keyof typeof empty, string> {
  details: ItemDetails
  next: readonly PastedGoods[]
}
/**
 * The keys count as well: `isSame` passes over them, so a form in which only the owner, the kind
 * or the pool was chosen holds nothing worth keeping.
 */
const choices: Choices = { ownerId: '', kind: 'item', isPooled: false }
const blank = (): LootDraft => ({ ...empty, details: {}, next: [], ...choices })
/** Whose it will be is worth nothing without a thing. */
const isSame = (one: LootDraft, other: LootDraft) => sameParts(one, other, (name) => name in choices)
/** A row of a spreadsheet, or what went back among them with the details that somebody had entered. */
type WaitingGoods = PastedGoods & { details?: ItemDetails }
/**
 * Turns a waiting good into draft fields. One with only the name Pearl and the price 9 gp gets
 * quantity 1 and blank notes and category. Owner and details are left out when the good has none,
 * so spreading the result over a draft keeps those that are there. Whoever wants the details gone
 * has to put `details: {}` in front.
 */
const pasted = ({ name, price, quantity, notes = '', category = '', owner, details }: WaitingGoods) => ({
  name,
  value: price,
  quantity: quantity || '1',
  notes,
  category,
  ...(owner && { ownerId: owner }),
  ...(details && { details }),
})

/** Puts what the party found into a purse, or into the treasure pool for everybody to claim. */
export function AddLootForm(props: LinkedActionProps) {
  const { purses } = props
  const { addHolding } = useLedgerActions()
  const funds = useLedgerValue(partyFunds) ?? []
  const [source, setSource] = useState<'custom' | 'open5e' | 'coins'>('custom')
  const edit = useDraft({ form: 'loot', subject: 'loot', blank, isSame })
  const { draft, change } = edit
  const { details, kind, ownerId, isPooled } = draft
  // Empties the fields but keeps the choices, so the next thing goes the same way as the last.
  const clear = () => edit.settle({ ...blank(), ownerId, kind, isPooled })
  /** The user said it by hand: the notes have no say any more. */
  const [isAttunementTouched, setAttunementTouched] = useState(false)
  const { isBusy, whileBusy, fault: error, setFault: setError, carryOut } = useAction()
  /** Marks the fields that kept it from being added. */
  const [isRefused, setRefused] = useState(false)
  /** The name of which the user was asked whether it is money. */
  const [doubted, setDoubted] = useState('')
  // Kept here rather than in `FoundCoinsForm`, because that form is mounted only while the coins
  // are shown, and coins can also be received from this one.
  const [receivedIds, setReceivedIds] = useState<readonly string[]>([])
  const form = useRef<HTMLFormElement>(null)
  const { categoryOf } = useInventoryCategory()

  // The first fund stands in while nobody has been chosen.
  const owner = chosenOrOnly(purses, ownerId, funds[0]?.id)
  const isFund = (purse: { id: string }) => funds.some(({ id }) => id === purse.id)
  // Funds come from the ledger and purses from the props, so a fund counts only if it can be
  // chosen here.
  const shared = funds.find(({ id }) => purses.some((purse) => purse.id === id))
  // The tick itself stays in the draft when another owner or kind is chosen. That is why `add`
  // asks for both this and the tick.
  const mayPool = kind === 'item' && owner !== undefined && isFund(owner)
  const told = attunementFromNotes(draft.notes).requiresAttunement
  // An attunement that was entered wins over the notes. What the notes tell is only laid over the
  // details and not stored in the draft, so it goes away again when the line is deleted.
  const shown =
    isAttunementTouched || details.requiresAttunement !== undefined || !told
      ? details
      : { ...details, requiresAttunement: told }
  const changeDetails = (next: ItemDetails) => {
    // Compares whether there is an attunement, not how it is worded. Switching it on or off is the
    // user's say; a change to another detail is not.
    if ((next.requiresAttunement === undefined) !== (shown.requiresAttunement === undefined)) setAttunementTouched(true)
    change({ details: next })
  }

  const name = draft.name.trim()
  // The thing in the fields, in the shape of a waiting good, so that it can go back among the
  // others when a list or another row takes its place.
  const inFields = {
    name,
    price: draft.value,
    quantity: draft.quantity,
    notes: draft.notes,
    category: draft.category,
    details,
    // Where things have their own owners, so has this one.
    owner: draft.next.some((good) => good.owner) ? (owner?.id ?? '') : '',
  }
  const holdings = useLedgerValue((table) => table.holdings) ?? []
  /** A list may be pasted again. */
  const countThere = (sought: string, price = '', purseId = '') =>
    holdings
      .filter((lot) => lot.purseId === (purseId || owner?.id) && lot.name === sought)
      .filter((lot) => !price || lot.unitCopper === readMoney(price, 'gp').copper)
      .reduce((sum, lot) => sum + lot.quantity, 0)
  const there = countThere(name)
  // A blank value may be told by the name, as with `12 gp`. Text that can't be read as money stays
  // undefined, so it is reported as a fault and not replaced.
  const { copper: unitCopper = draft.value ? undefined : sumNamed(name) } = readMoney(draft.value, 'gp')
  const quantity = readNumber(draft.quantity, { min: 1 }).number
  const coins = useFoundCoins(owner?.id ?? '', (unitCopper ?? 0) * (quantity ?? 0))
  // In the order of the fields, since the first fault gets the focus. The words are also the
  // `name` attributes by which `focusField` finds the inputs.
  const faults = [!name && 'name', unitCopper === undefined && 'value', quantity === undefined && 'quantity']
  // Merchants buy by category: what has none could never be sold.
  const known = categoryOf({ name, kind })
  // A category equal to the kind says nothing more than that it is an item, so the default takes
  // its place. This is the placeholder, and `add` stores it when the field is blank.
  const usualCategory = kind === 'property' ? '' : known === kind ? defaultItemCategory : known
  const focusField = (field: string | false | undefined) => {
    const input = form.current?.querySelector<HTMLInputElement>(`[name='${field}']`)
    input?.focus()
    // What is typed then takes the place of what is there, as after the Tab key.
    input?.select()
  }

  // Something worth nothing is no money, whatever its name says.
  const mayBeMoney = kind === 'item' && unitCopper !== 0 && namesMoney(name)
  // Tied to the name that was asked about, so a change of the name takes the question back.
  const isDoubted = mayBeMoney && doubted === name
  const receive = (lineId: string) => setReceivedIds((ids) => [...ids, lineId])
  /** Loot comes in heaps: the next thing follows. Tells whether a pasted one does. */
  const follow = (): boolean => {
    const [following, ...next] = draft.next
    // The order of the spreads counts: the choices fill the blank draft, and the good comes last,
    // so one with its own owner goes there while the others keep the owner chosen before.
    if (following) edit.goOnWith({ ...blank(), ownerId, kind, isPooled, ...pasted(following), next })
    else clear()
    setAttunementTouched(false)
    focusField('name')
    return following !== undefined
  }
  const addCoins = () =>
    whileBusy(async () => {
      const lineId = await coins.receive()
      // Without a line id nothing was received, so the draft stays and the list doesn't move on.
      if (lineId === undefined) return
      receive(lineId)
      // With no pasted thing left, the coins view opens, which is given the ids of what was
      // received.
      if (!follow()) setSource('coins')
    })
  // For a name like `12 gp` the default is false: the first press only asks, and the second adds
  // coins. The button for adding it as an item passes true and skips the question.
  const add = async (isItem = !mayBeMoney) => {
    if (isBusy) return
    if (!owner || !name || unitCopper === undefined || quantity === undefined) {
      setRefused(true)
      setError('Enter a name, value, recipient, and a positive whole-number quantity.')
      // When only the owner is missing, no fault is found and the focus stays where it is.
      focusField(faults.find(Boolean))
      return
    }
    setRefused(false)
    setError('')
    // A hasty second press must not answer the question.
    if (!isItem) return isDoubted ? addCoins() : onePress(async () => setDoubted(name))
    // Properties have no such details, so any that were entered before the kind was changed are
    // left out.
    const made = kind === 'item' ? shown : {}
    const fault = itemDetailsError(kind, made)
    if (fault) {
      setError(fault)
      return
    }
    await carryOut(async () => {
      const category = draft.category.trim() || usualCategory
      const about = { notes: draft.notes, ...(category && { category }), ...made }
      await addHolding({ purseId: owner.id, name, kind, quantity, unitCopper, ...about, pooled: mayPool && isPooled })
      // Runs only after the holding was stored. If that fails, the draft isn't touched and the
      // same thing can be sent again.
      follow()
    }, 'Could not add loot. Your draft has been kept.')
  }
  // Counts the thing in the fields too, but only while others wait. The offer to enter 0 gp
  // appears from two on; a single one can be typed as quickly.
  const unvalued = draft.next.length > 0 ? [inFields, ...draft.next].filter((good) => !isWorthTold(good)).length : 0
  /** What the rules don't know is asked for, unless somebody says that the `rest` is worth nothing. */
  const fillValues = async (rest = '') => {
    // If the rules can't be loaded, the goods keep what they have, and `rest` still applies.
    const byRules = await valueByRules().catch(() => undefined)
    const valued = (good: PastedGoods) => {
      const told = byRules?.(good) ?? good
      return isWorthTold(told) ? told : { ...told, price: rest }
    }
    // Works on the draft as it is once the rules have arrived. The list may have moved on
    // meanwhile, and the draft of the render that started this would bring back things already
    // added.
    edit.setDraft((now) => ({ ...now, ...pasted(valued({ ...now, price: now.value })), next: now.next.map(valued) }))
  }
  const take = ({ name: found, baseCopper, notes, category }: CatalogItem) => {
    // An attunement entered for the previous thing must not stick to this one, whose own notes
    // decide.
    const { requiresAttunement: _, ...others } = details
    change({ kind: 'item', name: found, value: formatCopper(baseCopper), notes, category, details: others })
    setAttunementTouched(false)
    setError('')
    setRefused(false)
    // The fields aren't mounted while the catalog is shown. Without rendering at once,
    // `form.current` would be null and the focus would go nowhere.
    flushSync(() => setSource('custom'))
    focusField('quantity')
  }
  const named = (field: keyof typeof empty, label: string) => ({
    name: field,
    'aria-label': label,
    'aria-invalid': isRefused && faults.includes(field),
    value: draft[field],
  })
  const text = (field: keyof typeof empty, label: string) => ({
    ...named(field, label),
    onChange: (text: string) => change({ [field]: text }),
  })

  const sources = (
    <SegmentedControl
      label="Loot source"
      value={source}
      // At once, so that whoever goes through them by arrow keys keeps the focus here.
      onChange={(next) => flushSync(() => setSource(next))}
      options={{ custom: 'Custom loot', open5e: 'Open5e loot', coins: 'Coins' }}
    />
  )
  // The early returns stand below all hooks, so React sees the same ones whichever source is
  // chosen.
  if (source === 'open5e')
    return (
      <div className="grid gap-4">
        {sources}
        <Open5eBrowser onSelect={take} />
      </div>
    )
  if (source === 'coins')
    return (
      <div className="grid gap-4">
        {sources}
        <FoundCoinsForm {...props} receivedIds={receivedIds} onReceived={receive} />
      </div>
    )
  const submit = () => {
    void add()
  }
  return (
    <Form ref={form} className="grid gap-4" onSend={submit}>
      {sources}
      <SegmentedControl label="Holding kind" {...edit.field('kind')} options={{ item: 'Item', property: 'Property' }} />
      <TextField
        label="Name"
        hint={there && owner && !isBusy ? `${owner.name} has ${there} of these already.` : listHint}
        data-autofocus
        maxLength={200}
        {...text('name', 'Holding name')}
        onPaste={(event) => {
          const goods = pastedQueue(event, inFields, draft.next, ownersAmong(purses, shared))
          // Once some are somebody's, the one before doesn't say whose the next is.
          const areOwned = goods.some((good) => good.owner)
          // Once one good has an owner, those without get the one chosen now. Otherwise they would
          // take on the owner of whatever was added before them.
          const [first, ...next] = areOwned ? goods.map((good) => ({ ...good, owner: good.owner || owner?.id })) : goods
          if (!first) return
          change({ ...pasted({ ...(draft.next.length === 0 && { category: draft.category }), ...first }), next })
          // Only a list with gaps needs the rules. Prices that were pasted are left alone.
          if ([first, ...next].some(({ price }) => !price)) void fillValues()
        }}
      />
      <div className="grid grid-cols-2 gap-3">
        <MoneyField
          label="Value"
          hint="Each, for example 80 gp."
          placeholder="80 gp"
          {...named('value', 'Holding value')}
          onChange={(value) => change({ value })}
        />
        <NumberTextField
          label="Quantity"
          min={1}
          {...named('quantity', 'Holding quantity')}
          onChange={(quantity) => change({ quantity })}
        />
      </div>
      <SelectField
        label="Owner"
        hint={
          owner?.kind === 'character' &&
          shared &&
          `${owner.name} gets it. Choose ${shared.name} for what belongs to all.`
        }
        required
        aria-label="Holding owner"
        options={purses}
        value={owner?.id}
        onChange={(id) => change({ ownerId: id })}
      />
      <PastedWaiting
        inFields={inFields}
        waiting={draft.next}
        ownerOf={(good) => purses.find(({ id }) => id === good.owner)?.name ?? owner?.name}
        isBusy={isBusy}
        lacking={(good) => {
          const there = countThere(good.name, good.price, good.owner)
          // Of 4 silks with 1 there, 3 are lacking and stay in the list. Of 2 rubies with 2 there,
          // none is, and the row is dropped. A quantity that can't be read counts as one.
          const more = (readNumber(good.quantity, { min: 1 }).number ?? 1) - there
          if (there === 0) return good
          return more > 0 ? { ...good, quantity: String(more) } : undefined
        }}
        onTake={([first, ...next]) => (first ? change({ details: {}, ...pasted(first), next }) : clear())}
      />
      {unvalued > 1 && (
        <p className="small hint">
          {unvalued} of them have no value.{' '}
          <LinkButton onClick={() => void fillValues('0 gp')}>Enter 0 gp for those</LinkButton>
        </p>
      )}
      {mayPool && (
        <CheckboxRow
          label="Put in the treasure pool"
          hint="The party can mark Need, Greed or Pass. It stays in the party fund until you resolve it in Review Inbox."
          {...edit.tick('isPooled')}
        />
      )}
      {!shared && (
        <p className="small hint">
          The treasure pool lives in a party fund. This campaign has none, so “Put in the treasure pool” is not offered.
        </p>
      )}
      <TextField
        label="Category"
        hint="Optional."
        maxLength={80}
        placeholder={usualCategory}
        {...text('category', 'Holding category')}
      />
      <LongTextField
        label="Notes & source"
        hint="Players read them, unless the item is unidentified."
        rows={2}
        {...text('notes', 'Holding notes')}
      />
      {kind === 'item' && <ItemDetailsFields value={shown} onChange={changeDetails} itemName={draft.name} />}
      <DialogFoot>
        <DraftNotice of={edit} />
        <ErrorLine>{error}</ErrorLine>
        {isDoubted && (
          <>
            <p role="status" className="small mr-auto max-sm:basis-full">
              Is it money? An item has to be sold first, for less.
            </p>
            <Button variant="secondary" disabled={isBusy} onClick={() => void add(true)}>
              Add as an item
            </Button>
          </>
        )}
        <Button type="submit" disabled={isBusy || purses.length === 0}>
          {isBusy ? 'Adding…' : isDoubted ? 'Add as coins' : 'Add loot'}
        </Button>
      </DialogFoot>
    </Form>
  )
}
