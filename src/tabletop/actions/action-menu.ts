import type { LucideIcon } from 'lucide-react'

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
