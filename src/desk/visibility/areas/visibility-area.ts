import type * as toggles from '#model/rules/visibility/toggle-commands.ts'
import type { referencePolicyCommand } from '../../settings/reference-policy-command.ts'

type Toggles = typeof toggles

/** What the DM decides for the whole campaign. */
export interface VisibilitySwitch {
  id: string
  label: string
  /** How it stands, in a word. */
  state: string
  on: boolean
  /** What pressing it does. */
  action: string
  /** Turns it over; none while that would change nothing. */
  command?: ReturnType<Toggles[keyof Toggles] | typeof referencePolicyCommand>
  note?: string
  /** What players lack for as long as it stands like this. */
  hides?: string | false
  /** Where its own control is, as an address and in words. */
  href: string
  where: string
}

/** How many records of a kind players don't know of, or only in part, and where they are hidden and shown. */
export interface VisibilityCount {
  id: string
  label: string
  count: number
  /** Players see all of them. */
  isShown?: boolean
  note?: string
  href: string
  where: string
}

/** What nobody can change. */
interface VisibilityRule {
  label: string
  href: string
  where: string
}

/** A part of the campaign, with all that decides what players see of it. */
export interface VisibilityArea {
  id: 'people' | 'market' | 'maps' | 'quests' | 'items' | 'reference'
  title: string
  switches: VisibilitySwitch[]
  counts: VisibilityCount[]
  rules: VisibilityRule[]
}

export function onOrOff(isOn: boolean): string {
  return isOn ? 'On' : 'Off'
}

/** Whether the DM keeps a mark on a map to themselves. */
export function isForDm({ visibility }: { readonly visibility: string }): boolean {
  return visibility === 'dm'
}
