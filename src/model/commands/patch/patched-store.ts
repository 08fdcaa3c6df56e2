import { isAsSeen } from '../../base/as-seen.ts'
import { sameCanonical } from '../../base/canonical-json.ts'
import { isRecord } from '../../base/is-record.ts'
import { mergeChanges } from '../../base/merge-changes.ts'
import { must, refuse } from '../../base/refusal.ts'
import { listContains } from '../../base/text.ts'
import type { CampaignTable, FrozenLists, TableRecords } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { readImportedSheets } from '../../records/lists/imported-sheets.ts'
import { readLoanRecords } from '../../records/lists/loan-record.ts'
import { normalizeHandouts } from '../../records/notes/handout.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { isEditedStockField, stockConflictText, stockLineGone } from '../../rules/market/stock-conflict.ts'
import { type PatchChange, type PatchedList, recordKey } from '../../rules/patch/diff-to-patch.ts'
import type { CommandContext } from '../command-context.ts'

type Entry = TableRecords[PatchedList]

/** One store under a patch. Thousands of changes find their records by key, and the others stay the very same. */
export class PatchedStore {
  readonly #name: PatchedList
  readonly #records: Map<string, Entry>
  readonly #isPricedAnew: boolean

  constructor(table: CampaignTable, name: PatchedList, isPricedAnew = false) {
    this.#isPricedAnew = isPricedAnew && name === 'stock'
    const lists: FrozenLists = table
    const list: readonly Entry[] = lists[name]
    this.#name = name
    this.#records = new Map(list.map((record) => [recordKey(record), record]))
  }

  apply(change: PatchChange, writeEvent: CommandContext['writeEvent']): void {
    const { id } = change
    const name = this.#name
    const current = this.#records.get(id) ?? null
    if (name === 'shops' || name === 'stock') tell(change, name, writeEvent)
    const { before, after: wanted } = name === 'purses' ? withExperience(change, current as Purse | null) : change
    if (this.has(id, wanted)) return
    const isSeen = isStillSeen(name, current, { before, after: wanted })
    if (this.#isPricedAnew && !isSeen && isRecord(before) && isRecord(wanted)) {
      // It only follows how a shop sets its prices: one that was set by hand stays, and what was removed is gone.
      if (current) this.#records.set(id, mergeChanges<object>(before, wanted, current, (_, now) => now) as Entry)
      return
    }
    const after = isSeen
      ? wanted
      : (withEditedFields(name, current, before, wanted) ?? refuse(conflictText(name, change, current)))

    this.#records.delete(id)
    const record = after === null ? null : kept(name, current, read(name, after))
    if (!record) return
    must(recordKey(record) === id, 'A patched record must keep its id.')
    this.#records.set(id, record)
  }

  has(id: string, record: unknown): boolean {
    return isAsSeen(this.#records.get(id), record)
  }

  list(): Entry[] {
    return [...this.#records.values()]
  }
}

/** Others trade, fight and write while the DM edits these, or the DM does so on another device. */
const editedInParts: ReadonlySet<PatchedList> = new Set(['purses', 'holdings', 'shops', 'stock'])

/** Who moves or counts goods has decided on all that they are. */
const decidesOnAll: Partial<Record<PatchedList, readonly string[]>> = { holdings: ['purseId', 'quantity', 'kind'] }

/** What each purchase moves in a shop: whoever takes the shop or its goods away loses nothing by it. */
const movedByTrade: Partial<Record<PatchedList, string>> = { shops: 'merchantPurse', stock: 'quantity' }

function isStillSeen(name: PatchedList, current: unknown, { before, after }: Pick<PatchChange, 'before' | 'after'>) {
  const moved = after === null ? movedByTrade[name] : undefined
  if (!moved || !isRecord(current) || !isRecord(before)) return isAsSeen(current, before)
  return isAsSeen({ ...current, [moved]: before[moved] }, before)
}

/** The record as it is by now, with the fields that were edited; nothing if somebody else changed one of them, too. */
function withEditedFields(name: PatchedList, current: unknown, before: unknown, after: unknown): object | undefined {
  if (!editedInParts.has(name) || !isRecord(current) || !isRecord(before) || !isRecord(after)) return undefined
  const edited = Object.keys({ ...before, ...after }).filter((field) => !sameCanonical(before[field], after[field]))
  const isFree = (field: string) => !decidesOnAll[name]?.includes(field) && isAsSeen(current[field], before[field])
  if (!edited.every(isFree)) return undefined
  const next = { ...current, ...Object.fromEntries(edited.map((field) => [field, after[field]])) }
  return Object.fromEntries(Object.entries(next).filter(([, value]) => value !== undefined))
}

/** What stored campaigns hold of these is mended as it is read; what is sent is taken in the same way. */
const readers: Partial<Record<PatchedList, (stored: unknown) => Entry[]>> = {
  loans: readLoanRecords,
  sheets: readImportedSheets,
  handouts: normalizeHandouts,
}

function read(name: PatchedList, after: unknown): Entry {
  const reader = readers[name]
  if (!reader) return after as Entry
  return (
    reader([after])[0] ??
    refuse(`${listContains(name, 'invalid or missing data')} The current campaign was not changed.`)
  )
}

function tell({ id, before, after }: PatchChange, name: 'shops' | 'stock', writeEvent: CommandContext['writeEvent']) {
  if (name === 'shops') {
    const [was, is] = [before, after] as [Shop | null, Shop | null]
    writeEvent({ summary: is ? `Shop updated: ${is.name}` : `Shop removed: ${was?.name}`, shopId: id })
    return
  }
  const [was, is] = [before, after] as [StockLine | null, StockLine | null]
  if (!was || !is || was.copper === is.copper) return
  writeEvent({
    kind: 'prices',
    summary: `${is.name}: ${was.copper} cp → ${is.copper} cp`,
    shopId: is.shopId,
    change: { entity: 'stock', entityId: id, before: { copper: was.copper }, after: { copper: is.copper } },
  })
}

/** Clients that don't know experience leave it out of a sheet; that neither conflicts nor takes it away. */
function withExperience({ before, after }: PatchChange, current: Purse | null): Pick<PatchChange, 'before' | 'after'> {
  if (!current || !before) return { before, after }
  const complete = (record: unknown) => {
    if (!record) return record
    const completed = { ...(record as Purse) }
    for (const field of ['sheet', 'editBaseline'] as const) {
      const [stored, seen] = [current[field], (before as Purse)[field]]
      if (!stored || !seen || !completed[field]) continue
      const { xp, milestoneLevel } = stored
      completed[field] = {
        ...completed[field],
        ...(seen.xp === undefined && xp !== undefined && { xp }),
        ...(seen.milestoneLevel === undefined && milestoneLevel !== undefined && { milestoneLevel }),
      }
    }
    return completed
  }
  return { before: complete(before), after: complete(after) }
}

/** A record as it is to be, with what a change by hand can't take away. */
function kept(name: PatchedList, current: Entry | null, after: Entry): Entry {
  if (current && name === 'holdings') return keptHolding(current as Holding, after as Holding)
  if (current && name === 'purses') {
    const [stored, next] = [current as Purse, after as Purse]
    must(
      !stored.sheetReadOnlyForDm ||
        (sameCanonical(stored.sheet, next.sheet) &&
          stored.profileId === next.profileId &&
          next.sheetReadOnlyForDm === true),
      'Only the profile owner can edit this character sheet.',
    )
  }
  return after
}

function keptHolding(current: Holding, after: Holding): Holding {
  must(
    !current.pool || after.purseId === current.purseId,
    'This item is in the treasure pool. The DM resolves it from Review Inbox, or takes it out of the pool first.',
  )
  const stays = current.attuned && after.purseId === current.purseId && after.kind === 'item'
  const text = after.requiresAttunement ?? current.requiresAttunement
  return {
    ...after,
    ...(current.pool && !after.pool && { pool: current.pool }),
    ...(current.unidentified && !after.unidentified && { unidentified: current.unidentified }),
    ...(stays && { attuned: true, ...(text !== undefined && { requiresAttunement: text }) }),
  }
}

function conflictText(name: PatchedList, { before, after }: PatchChange, current: Entry | null): string {
  if (name === 'stock' && before && after) {
    const [was, is] = [before as StockLine, after as StockLine]
    const now = current as StockLine | null
    if (!now) return stockLineGone
    const moved = Object.keys(is)
      .filter(isEditedStockField)
      .find((field) => !sameCanonical(was[field], is[field]) && !sameCanonical(was[field], now[field]))
    if (moved) return stockConflictText(was.name, moved, now)
  }
  const what = nameOfChange({ before, after }) ?? 'This'
  return `${what} was ${current ? 'changed' : 'removed'} elsewhere meanwhile. Nothing was saved; look at it and try again.`
}

/** What the record of a change is called. */
export function nameOfChange({ before, after }: Pick<PatchChange, 'before' | 'after'>): string | undefined {
  const { name, title } = Object(before ?? after) as { name?: unknown; title?: unknown }
  return [name, title].find((text) => typeof text === 'string' && text !== '') as string | undefined
}
