import { byName } from '#ledger/whole-ledger.ts'
import { remembered } from '#model/base/remembered.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { compareNames } from '#model/base/compare-names.ts'

export type InventoryGrouping = 'holder' | 'category'
export type CategoryOf = (holding: Holding) => string

/** Goods of one holder that nothing tells apart, shown in one line. */
export interface InventoryStack {
  category: string
  holdings: Holding[]
  quantity: number
  copper: number
}

export interface InventoryGroup {
  key: string
  label: string
  /** Who holds it, where the goods stand under their holders. */
  purse: Purse | undefined
  stacks: InventoryStack[]
  quantity: number
  copper: number
}

/** What a list of thousands is made of: each line is drawn by itself. */
export type InventoryRow =
  | { group: InventoryGroup }
  | { stack: InventoryStack }
  | { holding: Holding; isInStack: boolean }

/** The goods of some purses, by name. */
export function heldBy(purses: readonly Purse[], holdings: readonly Holding[]): Holding[] {
  const ids = new Set(purses.map(({ id }) => id))
  return byName(holdings).filter(({ purseId }) => ids.has(purseId))
}

export function categoriesOf(holdings: readonly Holding[], categoryOf: CategoryOf): string[] {
  return [...new Set(holdings.map(categoryOf))].toSorted(compareNames)
}

/** All that a stack has in common but its category, which the catalog has a say in. */
const traitsOf = remembered((holding: Holding) => {
  const { purseId, name, unitCopper, kind, equipped, pool, custody, reservedFor, unidentified, attuned, uses } = holding
  return JSON.stringify([
    purseId,
    name.trim().toLowerCase(),
    unitCopper,
    kind,
    equipped === true,
    pool !== undefined,
    custody?.kind,
    reservedFor,
    Boolean(holding.deed ?? holding.property ?? holding.service),
    unidentified?.name,
    attuned === true,
    uses && [uses.current, uses.max, uses.whenEmpty],
  ])
})

/** A stack is unfolded by the ids of what is in it: they stay when something joins it, or the catalog renames its category. */
export function isUnfolded({ holdings }: InventoryStack, unfolded: ReadonlySet<string>): boolean {
  return unfolded.size > 0 && holdings.some(({ id }) => unfolded.has(id))
}

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

interface GroupOptions {
  purses: readonly Purse[]
  by: InventoryGrouping
  categoryOf: CategoryOf
}

/** Puts goods into groups, and what is alike into stacks, in one pass. */
export function groupInventory(
  holdings: readonly Holding[],
  { purses, by, categoryOf }: GroupOptions,
): InventoryGroup[] {
  const holders = new Map(purses.map((purse) => [purse.id, purse]))
  const groups = new Map<string, InventoryGroup>()
  /** Nearly always one for each text: whole keys would be put together anew for thousands of goods, with every purchase. */
  const stacks = new Map<string, InventoryStack[]>()
  for (const holding of holdings) {
    const { purseId, quantity } = holding
    const copper = quantity * holding.unitCopper
    const category = categoryOf(holding)
    const groupKey = by === 'holder' ? purseId : category.toLowerCase()
    let group = groups.get(groupKey)
    if (!group) {
      const purse = by === 'holder' ? holders.get(purseId) : undefined
      const label = by === 'holder' ? (purse?.name ?? 'Unassigned') : category
      group = { key: groupKey, label, purse, stacks: [], quantity: 0, copper: 0 }
      groups.set(groupKey, group)
    }
    group.quantity += quantity
    group.copper += copper

    const traits = traitsOf(holding)
    let alike = stacks.get(traits)
    if (!alike) stacks.set(traits, (alike = []))
    let stack = alike.find((other) => isSame(other.category, category))
    if (!stack) {
      stack = { category, holdings: [], quantity: 0, copper: 0 }
      alike.push(stack)
      group.stacks.push(stack)
    }
    stack.holdings.push(holding)
    stack.quantity += quantity
    stack.copper += copper
  }
  if (by === 'holder') return purses.flatMap(({ id }) => groups.get(id) ?? [])
  return [...groups.values()].toSorted((a, b) => compareNames(a.label, b.label))
}

/** The lines of the list, one under the other; an unfolded stack is followed by what is in it. */
export function inventoryRows(groups: readonly InventoryGroup[], unfolded: ReadonlySet<string>): InventoryRow[] {
  const rows: InventoryRow[] = []
  for (const group of groups) {
    rows.push({ group })
    for (const stack of group.stacks) {
      const isInStack = stack.holdings.length > 1
      if (isInStack) rows.push({ stack })
      if (!isInStack || isUnfolded(stack, unfolded))
        for (const holding of stack.holdings) rows.push({ holding, isInStack })
    }
  }
  return rows
}

export function rowKey(row: InventoryRow): string {
  if ('group' in row) return `group ${row.group.key}`
  return 'stack' in row ? `stack ${row.stack.holdings[0]?.id}` : row.holding.id
}
