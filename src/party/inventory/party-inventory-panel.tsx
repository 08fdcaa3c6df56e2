/*
 * Runs the party's working inventory: filtering, grouping, stacking, selecting, and opening the
 * dialogs for single goods. Deferred purses and holdings go through heldBy, then the filter, then
 * groupInventory, then inventoryRows, and draw turns each resulting row into a head, a stack or a
 * single entry. What is unfolded, ticked, open or revealed is kept in the panel as ids and keys,
 * and rows report back through the shared tools object. An address that leads to a holding resets
 * the filter and reveals that holding.
 */
import { useLocation } from '@tanstack/react-router'
import { useCallback, useDeferredValue, useMemo, useState } from 'react'
import { clsx } from 'clsx'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { holdingAnchorId } from '#shell/links/anchors.ts'
import { ChipButton } from '#ui/controls/chips.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { Worth } from '#ui/money/worth.tsx'
import { ItemDialog, type ItemFormId } from '../items/item-dialog.tsx'
import { ResumeBanner } from './bulk/resume-banner.tsx'
import { SelectionBar } from './bulk/selection-bar.tsx'
import { HoldingRow, HoldingStack, type InventoryTools, notesKey } from './holding-row.tsx'
import { everything, type InventoryFilter, InventoryFilters, passes, useInventoryFilter } from './inventory-filters.tsx'
import {
  groupInventory,
  heldBy,
  type InventoryGroup,
  type InventoryRow,
  inventoryRows,
  isUnfolded,
  rowKey,
} from './inventory-groups.ts'
import { SellToShopChooser } from './sell-to-shop-chooser.tsx'
import { useInventoryCategory } from './use-inventory-category.ts'
import './inventory.css'

interface PartyInventoryPanelProps {
  purses: readonly Purse[]
  holdings: readonly Holding[]
  readOnly: boolean
  /** Whether goods are being selected; what stands beside the list makes room for it. */
  isSelecting: boolean
  onSelecting: (isSelecting: boolean) => void
  onGive: (holding: Holding) => void
}

/**
 * Starting value of both sets and the one that clears the ticks. It must not be changed in place,
 * which withChanged avoids by copying.
 */
const nothing: ReadonlySet<string> = new Set()

/** The same set with some of its members changed. */
function withChanged(set: ReadonlySet<string>, ids: readonly string[], isIn: boolean): ReadonlySet<string> {
  // A new set lets React notice the change. With a and b in the set, turning b and c on gives a,
  // b, c; turning them off leaves a.
  const next = new Set(set)
  for (const id of ids) {
    if (isIn) next.add(id)
    else next.delete(id)
  }
  return next
}

/** What the party carries, and all that can be done with it. */
export function PartyInventoryPanel(props: PartyInventoryPanelProps) {
  const { readOnly, isSelecting, onSelecting, onGive } = props
  // Sorting thousands of goods waits until the screen shows what changed.
  const [purses, holdings] = [useDeferredValue(props.purses), useDeferredValue(props.holdings)]
  // Counts, selection and dialogs go by held, the goods before filtering; the rows and the
  // selection bar's shown go by the filter.
  const held = useMemo(() => heldBy(purses, holdings), [purses, holdings])
  const { categoryOf, isKnown } = useInventoryCategory()
  const choices = useInventoryFilter({ held, purses, categoryOf, isKnown })
  // The filter controls get the undeferred choices, so they answer at once while the rows catch
  // up.
  const [filter, by] = [useDeferredValue(choices.filter), useDeferredValue(choices.by)]
  const shown = useMemo(() => held.filter(passes(filter, categoryOf)), [held, filter, categoryOf])
  const groups = useMemo(() => groupInventory(shown, { purses, by, categoryOf }), [shown, purses, by, categoryOf])

  // Only rows in sight are there: what is unfolded or selected is kept beside them.
  const [unfolded, setUnfolded] = useState(nothing)
  const [ticked, setTicked] = useState(nothing)
  const rows = useMemo(() => inventoryRows(groups, unfolded), [groups, unfolded])
  // Ids of goods that have gone may linger in ticked, but going through held drops them. Ticked
  // goods that the filter hides stay selected.
  const selected = useMemo(
    () => (isSelecting ? held.filter(({ id }) => ticked.has(id)) : []),
    [isSelecting, held, ticked],
  )
  const select = (isOn: boolean) => {
    setTicked(nothing)
    onSelecting(isOn)
  }
  // The updater form needs no dependency, so the callback keeps its identity and several calls in
  // one go build on each other.
  const onTick = useCallback(
    (ids: readonly string[], isTicked: boolean) => setTicked((last) => withChanged(last, ids, isTicked)),
    [],
  )
  const onUnfold = useCallback(
    (keys: readonly string[], isOpen: boolean) => setUnfolded((last) => withChanged(last, keys, isOpen)),
    [],
  )

  const [open, setOpen] = useState<{ dialog: ItemFormId | 'sell'; id: string }>()
  // Goods that leave the party while a dialog is open are no longer found, and the dialog
  // disappears.
  const opened = open && held.find(({ id }) => id === open.id)
  const onOpen = useCallback((dialog: ItemFormId | 'sell', { id }: Holding) => setOpen({ dialog, id }), [])
  const close = () => setOpen(undefined)

  const isDm = useSeat().role === 'dm'
  const estimate = useDollarEstimate()
  const tools = useMemo<InventoryTools>(
    () => ({ isDm, readOnly, estimate, onGive, onOpen, onTick, onUnfold }),
    [isDm, readOnly, estimate, onGive, onOpen, onTick, onUnfold],
  )

  const [revealed, setRevealed] = useState<string>()
  // Calls choices.change directly, since the change in filters below would clear revealed again.
  // The reset to everything is needed because the current filter might hide the linked goods.
  useLinkedHolding(held, (holding) => {
    setRevealed(holding.id)
    choices.change(everything)
    onUnfold([holding.id], true)
  })
  const filters = {
    ...choices,
    change: (part: Partial<InventoryFilter>) => {
      setRevealed(undefined)
      choices.change(part)
    },
  }

  const units = held.reduce((sum, { quantity }) => sum + quantity, 0)
  // Also takes undefined, for a stack without entries; a purse that is not found reads as
  // Unassigned too.
  const holderName = (holding: Holding | undefined) =>
    purses.find(({ id }) => id === holding?.purseId)?.name ?? 'Unassigned'
  const draw = (row: InventoryRow) => {
    if ('group' in row) return <GroupHead group={row.group} />
    const isIn = ({ id }: Holding) => ticked.has(id)
    // A stack takes its holder from the first entry. Its ticked is a count, such as 2 of 3, and
    // undefined outside selecting, which is not the same as 0.
    if ('stack' in row) {
      const entries = row.stack.holdings
      return (
        <HoldingStack
          stack={row.stack}
          holder={holderName(entries[0])}
          isUnfolded={isUnfolded(row.stack, unfolded)}
          ticked={isSelecting ? entries.filter(isIn).length : undefined}
          tools={tools}
        />
      )
    }
    const { holding, isInStack } = row
    return (
      <HoldingRow
        holding={holding}
        holder={holderName(holding)}
        category={categoryOf(holding)}
        isInStack={isInStack}
        isUnfolded={unfolded.has(notesKey(holding))}
        isTicked={isSelecting ? isIn(holding) : undefined}
        tools={tools}
      />
    )
  }

  return (
    <section aria-labelledby="inventory" className={clsx('inventory', by === 'holder' && 'inventory--by-holder')}>
      <div className="section-head">
        <h2 className="heading" id="inventory">
          Inventory
        </h2>
        <p className="small hint">
          {countOf(units, 'unit')} · {countOf(held.length, 'entry', 'entries')}
        </p>
        {(held.length > 1 || isSelecting) && (
          <ChipButton pressed={isSelecting} onClick={() => select(!isSelecting)}>
            {isSelecting ? 'Done selecting' : 'Select'}
          </ChipButton>
        )}
      </div>
      <ResumeBanner holdings={holdings} readOnly={readOnly} onFinished={() => select(false)} />
      {held.length > 0 && <InventoryFilters {...filters} />}
      {isSelecting && (
        <SelectionBar
          shown={shown}
          selected={selected}
          readOnly={readOnly}
          onTick={onTick}
          onFinished={() => select(false)}
        />
      )}
      {rows.length === 0 ? (
        <p className="hint py-4">
          {held.length > 0 ? 'No matching holdings.' : 'No items yet.'}
          {isDm && filter.search.trim() && <HeldElsewhere search={filter.search} />}
        </p>
      ) : (
        <LongList items={rows} keyOf={rowKey} rowHeight={56} label="Goods" reveal={revealed}>
          {draw}
        </LongList>
      )}
      {opened && open.dialog === 'sell' && <SellToShopChooser holding={opened} onClose={close} />}
      {opened && open.dialog !== 'sell' && <ItemDialog form={open.dialog} holding={opened} onClose={close} />}
    </section>
  )
}

/** The DM is asked for the key of somebody who has left the party, or isn't there tonight. */
function HeldElsewhere({ search }: { search: string }) {
  // Searches the whole table instead of the party's purses, and finds nothing until the table is
  // there.
  const { purses = [], holdings = [] } = useTable() ?? {}
  const matches = passes({ ...everything, by: 'holder', search }, String)
  const found = holdings.filter(matches).flatMap(({ name, purseId }) => {
    const holder = findById(purses, purseId)
    return holder ? `${name} (${holder.name})` : []
  })
  // Repeats are dropped before the cut to five, so two keys of one name with the same holder take
  // one place. Without a match the result is false, which React draws as nothing.
  return found.length > 0 && ` Elsewhere: ${joinNames([...new Set(found)].slice(0, 5))}.`
}

/** Tells of the entry that the page's address leads to, once for each address, as soon as it is there. */
function useLinkedHolding(held: readonly Holding[], onLinked: (holding: Holding) => void): void {
  // Runs while rendering rather than in an effect, so the state it sets applies before anything is
  // painted. The check against followed keeps it from repeating.
  const hash = useLocation({ select: (location) => location.hash })
  const [followed, setFollowed] = useState('')
  if (hash === followed) return
  const isLink = hash.startsWith('holding-')
  const linked = isLink ? held.find(({ id }) => holdingAnchorId(id) === hash) : undefined
  // The hash is not marked as followed yet, so a holding that arrives later is still found.
  if (isLink && !linked) return
  // Other hashes are marked as well: after leaving holding-a for an empty hash, coming back to
  // holding-a counts as new.
  setFollowed(hash)
  if (linked) onLinked(linked)
}

function GroupHead({ group: { label, purse, quantity, copper } }: { group: InventoryGroup }) {
  return (
    <header className="group">
      {purse ? (
        <AccountPicture account={purse} small />
      ) : (
        <FantasyIcon entry={{ name: label, category: label }} size={28} />
      )}
      <h3 className="caps">{label}</h3>
      <span className="small hint">{countOf(quantity, 'unit')}</span>
      <Worth copper={copper} ruled />
      <span />
    </header>
  )
}
