/*
 * Checks that pasted text yields both the names of things and the ids of their owners. The
 * expected result is built alongside the text from the same random picks, so many mixtures of
 * names, things and notations are covered without being written out.
 */
import type { ClipboardEvent } from 'react'
import { expect, test } from 'vitest'
import { seededRandom } from '#model/rules/names/seeded-random.ts'
import { purse } from '#model/testing/campaign.ts'
import { pastedGoods } from '#shell/pasted-goods.ts'
import { ownersAmong } from './owners-of-goods.ts'

const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party' })
const people = ['Ana Flint', 'Bo', 'Goran Reed'].map((name) => purse({ id: name, name }))
const owners = ownersAmong([fund, ...people], fund)

/**
 * What is written, and the owner id it must lead to: a first name is enough for Ana Flint, and
 * "party" finds the fund.
 */
const called = { Ana: 'Ana Flint', Bo: 'Bo', 'Goran Reed': 'Goran Reed', party: 'fund' }
/**
 * Counts and prices come off the name, but the +1 of a sword stays.
 */
const things = {
  cloak: 'cloak',
  '2 rings 9 gp': 'rings',
  'ruby (50 gp)': 'ruby',
  'lamp 5 gp': 'lamp',
  '3x potion': 'potion',
  'sword +1': 'sword +1',
  'opal worth 100 gp': 'opal',
}
/** How people write Whose Things are; & is another one. */
const ways =
  'W: T|W - T|W – T|T -> W|T → W|T (W)|T (for W)|T - W|T, W|T – for W|T @W|W: T, &|T (W), & -> W|W:\nT\n&'.split('|')

function read(text: string) {
  const event = { clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent
  const goods = pastedGoods(event, { notes: '', category: '', owner: '' }, false, owners)
  return goods?.map(({ name, owner }) => [name, owner])
}

test('whose a thing is may stand before it, behind it or above it', () => {
  // The fixed seed repeats the same rounds on every run.
  const random = seededRandom(7)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  for (let round = 0; round < 1500; round++) {
    const way = pick(ways)
    const lines = Array.from({ length: pick([1, 2, 4]) }, () => {
      const [[whose, id], thing, other] = [
        pick(Object.entries(called)),
        pick(Object.entries(things)),
        pick(Object.entries(things)),
      ]
      // "W: T, &" may become "Ana: cloak, lamp 5 gp", where both things are expected to be Ana
      // Flint's.
      const text = way.replaceAll(/[WT&]/g, (sign) => ({ W: whose, T: thing[0] })[sign] ?? other[0])
      return { text, goods: (way.includes('&') ? [thing, other] : [thing]).map(([, name]) => [name, id]) }
    })
    const text = lines.map((line) => line.text).join('\n')
    expect(read(text), text).toEqual(lines.flatMap((line) => line.goods))
  }
})

// With no thing beside it, "45 gp" stays whole as a name.
test('a column of names needs no heading', () => {
  expect(read('Ana\tcloak\nBo\t45 gp')).toEqual([
    ['cloak', 'Ana Flint'],
    ['45 gp', 'Bo'],
  ])
})
