import { must } from '#model/base/refusal.ts'
import type { ViewSection } from '#contract/rooms/room-answers.ts'

export type ViewTable = Readonly<Record<string, unknown>>

const unreadable = "The campaign's section list is unreadable."
const unfinished = 'Part of the campaign has not finished loading.'
const reserved = new Set(['__proto__', 'constructor', 'prototype'])

/** Puts a seat's view together: the members that came with the answer, and those that are held as sections. */
export function assembleViewSections(
  table: ViewTable,
  entries: readonly ViewSection[],
  held: ReadonlyMap<string, unknown>,
): ViewTable {
  const members: Record<string, unknown> = {}
  const sections: Record<string, unknown> = {}
  const place = ({ p: [member = '', section] }: ViewSection, value: unknown) => {
    if (section === undefined) members[member] = value
    else sections[section] = value
  }

  const cut = new Map<string, { entry: ViewSection; slices: (readonly unknown[])[] }>()
  for (const entry of entries) {
    const { h, p, c, n = 0 } = entry
    must(held.has(h), unfinished)
    must(isViewPath(p), unreadable)
    const value = held.get(h)
    if (c === undefined) {
      place(entry, value)
      continue
    }
    const path = p.join('/')
    const list = cut.get(path) ?? { entry, slices: [] }
    cut.set(path, list)
    must(Array.isArray(value) && Number.isSafeInteger(c) && c >= 0 && c < n && n === list.entry.n, unreadable)
    list.slices[c] = value
  }
  for (const { entry, slices } of cut.values()) {
    // A slice that is missing in the middle is a hole, which only a full count notices.
    must(Object.keys(slices).length === entry.n, unfinished)
    place(entry, slices.flat())
  }

  if (Object.keys(sections).length > 0) {
    const journal = members['journal'] ?? table['journal']
    members['journal'] = { ...(journal as ViewTable | undefined), ...sections }
  }
  return { ...table, ...members }
}

function isViewPath(path: unknown): path is readonly string[] {
  if (!Array.isArray(path) || path.some((part) => typeof part !== 'string' || reserved.has(part))) return false
  return path.length === 1 || (path.length === 2 && path[0] === 'journal')
}

/** What an earlier view had in the same place. */
export function valueAt(table: ViewTable | undefined, [member = '', section]: readonly string[]): unknown {
  const value = table?.[member]
  return section === undefined ? value : (value as ViewTable | undefined)?.[section]
}
