import { Check, ChevronLeft, Ellipsis, type LucideIcon } from 'lucide-react'

/*
 * What can be done at a spot of the map, or with tokens. Menu, sheet, wheel and dock show the same entries, so that an
 * action is written once and is offered everywhere in the same state.
 */

export interface ActionEntry {
  id: string
  icon: LucideIcon
  label: string
  /** On the wheel, where there is little room. */
  short?: string | undefined
  /** As it is shown ("⇧A") and as it is announced ("Shift+A"). */
  shortcut?: string | undefined
  keys?: string | undefined
  /** More about it, or why it can't be done. */
  hint?: string | undefined
  /** Told on the wheel alone, where what the menu shows beside it can't be seen. */
  note?: string | undefined
  disabled?: boolean | undefined
  danger?: boolean | undefined
  /** With true or false, it is a choice that can be ticked; the menu stays open. */
  checked?: boolean | undefined
  run?: (() => void) | undefined
  submenu?: readonly ActionGroup[] | undefined
}

export interface ActionGroup {
  label?: string
  entries: readonly ActionEntry[]
}

export interface ActionMenu {
  title: string
  subtitle: string
  /** Read aloud when it opens. */
  announce: string
  groups: readonly ActionGroup[]
  /** The wheel's entries, by their ids: of several that share a place, the first that can be done. */
  wheel: readonly (readonly string[])[]
}

/** Leads nowhere, or can't be done now. */
export function isIdle({ disabled, run, submenu }: ActionEntry): boolean {
  return disabled === true || (!run && !submenu?.some(({ entries }) => entries.length > 0))
}

export const entriesOf = (groups: readonly ActionGroup[]) => groups.flatMap(({ entries }) => entries)

/** What the wheel shows of a menu. */
export function wheelEntries({ groups, wheel }: ActionMenu): ActionEntry[] {
  const all = entriesOf(groups)
  return wheel.flatMap((ids) => {
    const candidates = ids.flatMap((id) => all.filter((entry) => entry.id === id))
    return candidates.find((entry) => !isIdle(entry)) ?? candidates[0] ?? []
  })
}

/** The entries of the wheel, or of the submenu that it has turned into. */
export function ringOf(menu: ActionMenu, ring: string | undefined, hasMore: boolean): ActionEntry[] {
  const parent = entriesOf(menu.groups).find(({ id }) => id === ring)
  if (!parent) return hasMore ? [...wheelEntries(menu), more] : wheelEntries(menu)
  // Choices that only tick something belong to the list, but for sizes, which are nothing else.
  const inside = entriesOf(parent.submenu ?? []).filter(({ checked }) => checked === undefined || ring === 'size')
  return [...inside.map(withShortName), back]
}

const more: ActionEntry = { id: 'more', icon: Ellipsis, label: 'More', hint: 'Every map action', run: () => {} }
const back: ActionEntry = { id: 'back', icon: ChevronLeft, label: 'Back', run: () => {} }

/** "Oldwater - Lower market" is known by its end; a long name by its first word that tells something. */
function withShortName(entry: ActionEntry): ActionEntry {
  const end = entry.label.split(/\s[-–—]\s/).at(-1) ?? entry.label
  const name = end.trim()
  const short = name.length > 12 ? name.replace(/^(?:the|an?) /iu, '') : name
  return {
    ...entry,
    short: short.length > 12 ? short.split(' ')[0] : short,
    ...(entry.checked && { icon: Check }),
  }
}
