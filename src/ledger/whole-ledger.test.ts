/*
 * Holds the order that byName mends from an earlier list against a full sort of the same list, for
 * one kind of change after another.
 */
import { compareNames } from '#model/base/compare-names.ts'
import { expect, test } from 'vitest'
import { byName } from './whole-ledger.ts'

const record = (name: string) => Object.freeze({ name })
const names = ['Rope', 'Arrow 2', 'Torch', 'Arrow 10', 'Rope', 'Rope', 'Bell']

test.each([
  ['one is added', (list) => [...list, record('Rope')]],
  ['the first changes', ([, ...rest]) => [record('Rope'), ...rest]],
  ['the last goes', (list) => list.slice(0, -1)],
  ['one of a name changes', (list) => list.with(4, record('Rope'))],
  ['both ends change', (list) => [record('Wand'), ...list.slice(1, -1), record('Axe')]],
  ['two change places', ([first = record(''), second = first, ...rest]) => [second, first, ...rest]],
  ['all go', () => []],
] satisfies [string, (list: readonly { name: string }[]) => { name: string }[]][])(
  'a list keeps its order by name when %s',
  (_, change) => {
    const list = Object.freeze(names.map(record))
    // This sort is remembered under the first and last record. A list sharing either end starts
    // from it; with both ends new, all is sorted afresh.
    byName(list)
    const changed = Object.freeze(change(list))
    const anew = changed.toSorted((a, b) => compareNames(a.name, b.name))
    const sorted = byName(changed)
    expect(sorted).toHaveLength(anew.length)
    // Compared by identity, since several records are named Rope and a swap among them would not
    // show in the names.
    for (const [index, one] of sorted.entries()) expect(one).toBe(anew[index])
  },
)
