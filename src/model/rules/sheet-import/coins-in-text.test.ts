/*
 * Runs `coinsInText` on short sheet excerpts, through a helper that flattens its result into one
 * array. The first group varies layout and spelling and expects counts alone; the later tests
 * cover names without a count, amounts that are a price or ambiguous, and the choice between
 * several purses.
 */
import { describe, expect, test } from 'vitest'
import { coinsInText } from './coins-in-text.ts'

const read = (text: string) => {
  const { counts, others } = coinsInText(text)
  // The counts share the first slot and each leftover text gets its own after it, so `['']` means
  // that nothing was counted and nothing named.
  return [Array.from(counts, ([coin, count]) => `${coin} ${count}`).join(', '), ...others]
}

describe('the coins of a sheet are told', () => {
  // In the last row, 16 and 30 belong to no coin, so `readRun` finds a reading only after leaving
  // out both outer lines.
  test.each([
    ['names before counts', 'CP 12\nSP 7\nGP 150\nPP 3'],
    ['the same in one line', 'CP 12 SP 7 GP 150 PP 3'],
    ['beside other facts', 'STR 16 (+3)   CP 12\nStealth +5   SP 7\nAC 14   GP 150\nHP 24/30   PP 3'],
    ['beside scores with their modifiers', 'Strength: 16 3\nCP: 12\nDexterity: 10 0\nSP: 7\nCON 9 -1\nGP: 150\nPP: 3'],
    ['counts before names', '12 cp, 7 sp, 150 gp and 3 pp'],
    ['as cash', 'Cash in hand: 12 cp, 7 sp, 150 gp, 3 pp'],
    ['in words', 'Money pouch: 12 copper pieces\n7 silver, 150 gold, and 3 platinum'],
    ['each twice', 'Copper (CP): 12\nSilver (SP): 7\nGold: 150 gp\nPlatinum: 3 pp'],
    ['each in two lines', 'CP\n12\nSP\n7\nGP\n150\nPP\n3'],
    ['each in two lines, counts first', '12\nCP\n7\nSP\n150\nGP\n3\nPP'],
    ['in a table', '| CP | SP | GP | PP |\n|---|---|---|---|\n| 12 | 7 | 150 | 3 |'],
    ['counts above names', '12 7 150 3\nCP SP GP PP'],
    ['by where they are', 'Copper coins: 12\nSilver (carried): 7\nGold on hand: 150\nPlatinum in pouch 3'],
    ['below a bag that holds other things', 'Bag of holding\nCP 12\nSP 7\nGP 150\nPP 3'],
    ['below skills', 'Stealth, Perception\n12 cp\n7 sp\n150 gp\n3 pp'],
    ['in brackets', 'Coins (12 cp, 7 sp, 150 gp and 3 pp)'],
    ['in brackets below other things', 'Rope (50 ft)\nMoney: (CP 12; SP 7; GP 150; PP 3)'],
    ['before the next of a list', '12 cp, 7 sp, 150 gp, 3 pp, b) rope'],
    ['between other numbers', '16\nCP 12\nSP 7\nGP 150\nPP 3\n30'],
  ])('%s', (_, text) => expect(read(text)).toEqual(['cp 12, sp 7, gp 150, pp 3']))

  // Counts stay text, with their own separators. In the last row no single direction fits both
  // lines, so each is read alone: sp 1, then gp 20.
  test.each([
    ['1 250 gp', 'gp 1 250'],
    ['GP = 12.5', 'gp 12.5'],
    ['GP 1.250,50, SP 7', 'gp 1.250,50, sp 7'],
    ['5g 3s', 'gp 5, sp 3'],
    ['GP: 150\nGP: 150', 'gp 150'],
    ['- Rope\n- 1 sp\n\nGold: 20', 'sp 1, gp 20'],
  ])('as they are written: %s', (text, coins) => expect(read(text)).toEqual([coins]))
})

test('a name without a count is named, too: it may not have been recognised', () => {
  expect(read('CP: 12 SP: 7 EP: GP: 150 PP: 3')).toEqual(['cp 12, sp 7, gp 150, pp 3', 'EP'])
  expect(read('CP\n12\nSP\n7\nEP\nGP\n150')).toEqual(['cp 12, sp 7, gp 150', 'EP'])
  expect(read('CP SP EP GP PP')).toEqual(['', 'CP SP EP GP PP'])
})

// A second value is given where the text comes back changed, such as with line breaks turned into
// spaces. Five names above four counts stay unread, since `readRows` needs as many of one as of
// the other.
test.each([
  ['Ruby worth 500 gp'],
  ['Ring (gold band, 25 gp)'],
  ['Necklace (gold, 25 gp)'],
  ['Dagger (2 gp, 5 sp)'],
  ['a gold ring for\n25 gp', 'a gold ring for 25 gp'],
  ['Diamond    5,000 gp', 'Diamond 5,000 gp'],
  ['Mira owes me 3 gp.'],
  ['Potion, 50 gp (each)', '50 gp (each)'],
  ['GP l50'],
  ['Gold in bank: 1,200'],
  ['GP -5'],
  ['CP SP 7 EP GP 150 PP'],
  ['CP SP EP GP PP\n12 7 150 3', 'CP SP EP GP PP 12 7 150 3'],
  ['150 gp\n500 gp', '150 gp 500 gp'],
  ['CP\nSP\nEP\nGP\nPP\n1,250', 'CP SP EP GP PP 1,250'],
])('“%s” is no purse, or not surely, and named', (text, named = text) => expect(read(text)).toEqual(['', named]))

test('a purse of its own counts, and coins among the equipment do only without one', () => {
  expect(read('Rope, 15 gp 4 sp, 10 gp pearl')).toEqual(['gp 15, sp 4', '10 gp pearl'])
  expect(read('Rope, 15 gp, torch\nGP 150')).toEqual(['gp 150', 'Rope 15 gp'])
  expect(read('Rope, a pouch containing 15 gp, 3 sp')).toEqual(['gp 15, sp 3'])
  expect(read('Savings 45 gp, 3 sp')).toEqual(['', 'Savings 45 gp 3 sp'])
  // Two listed purses and none of its own: neither is preferred, so both are named.
  expect(read('Rope, 1 gp, torch, 1 cp')).toEqual(['', 'Rope 1 gp', 'torch 1 cp'])
  expect(read('Gold Dragon ancestry\n2 silver daggers\nD&D 5e')).toEqual([''])
  // A count from the boxes wins, and the differing 15 gp of the text is named instead of added.
  expect(coinsInText('Pouch: 15 gp', new Map([['gp', '150']]))).toMatchObject({ others: ['15 gp'] })
})
