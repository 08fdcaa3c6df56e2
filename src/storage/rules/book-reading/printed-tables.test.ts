/*
 * Prints known price tables in many layouts, as pieces of text with positions, and reads them
 * back. The pieces are joined to lines, the lines go through the item reader, and the pairs of
 * name and copper must equal those of the table.
 */
import { expect, test } from 'vitest'
import { textItemsToLines } from '#platform/reading/page-lines.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { extractBookItems } from './extract-book-items.ts'

/** Name, price in copper, weight, and what else books tell of it, in their columns. */
const tables = [
  `Backpack|200|5 lb.; Rope, hempen (50 feet)|100|10 lb.; Candle|1|—; Mace +1|50000|4 lb.; Potion of healing|5000|½ lb.; Arrows (20)|100|1 lb.`,
  `Longsword|1500|3 lb.|1d8 slashing|Versatile (1d10)|Sap; Dagger|200|1 lb.|1d4 piercing|Finesse, light, thrown (range 20/60)|Nick;
  Light crossbow|2500|5 lb.|1d8 piercing|Ammunition (range 80/320), loading, two-handed|Slow;
  Club|10|2 lb.|1d4 bludgeoning|Light|Slow; Mace|500|4 lb.|1d6 bludgeoning|—|Sap`,
  `Leather|1000|10 lb.|11 + Dex modifier|—|—; Chain mail|7500|55 lb.|16|Str 13|Disadvantage; Shield|1000|6 lb.|+2|—|—;
  Half plate|75000|40 lb.|15 + Dex modifier (max 2)|—|Disadvantage; Plate|150000|65 lb.|18|Str 15|Disadvantage`,
].map((table) => table.split(/;\s+/).map((row) => row.split('|')))

test('a book’s table of prices sells the same goods, however it is printed', () => {
  const chance = new Chance(7)
  // The first table has 3 column orders and the others 5 each. With 2 coin styles, 3 gaps and 2
  // row heights, that makes 156 layouts for 600 rounds.
  for (let round = 0; round < 600; round++) {
    const table = chance.pick(tables) ?? []
    // Places of the columns: older books have the price behind the name, newer ones at the end.
    const columns = chance.pick(
      table[0]?.length === 3 ? ['01', '012', '021'] : ['01', '0132', '01324', '034521', '0321'],
    )
    const [isLoud, space, row] = [chance.below(2), chance.pick([13, 24, 60]), chance.pick([11, 14])]
    // Takes the largest coin that fits: 1500 becomes "15 gp", 10 becomes "1 sp", and 150000 gets a
    // comma as "1,500 gp".
    const priceOf = (copper: number) => {
      const [worth, coin] = copper >= 100 ? [100, 'gp'] : copper >= 10 ? [10, 'sp'] : [1, 'cp']
      return `${(copper / worth).toLocaleString('en')} ${isLoud ? coin.toUpperCase() : coin}`
    }
    // Each digit is the place of a cell in the row, so "021" prints name, weight, price, and "01"
    // leaves out the weight.
    const cells = table.map((goods) =>
      Array.from(columns, (at) => (at === '1' ? priceOf(Number(goods[1])) : (goods[Number(at)] ?? ''))),
    )
    const widths = Array.from(columns, (_, at) => Math.max(...cells.map((texts) => 4 * (texts[at]?.length ?? 0))))
    const items = cells.flatMap((texts, line) =>
      texts.map((str, at) => {
        // Columns start behind the widest cell before them: a longest name of 22 letters takes 88,
        // so with a gap of 13 the next column begins at 54 + 88 + 13 = 155.
        const x = 54 + widths.slice(0, at).reduce((sum, width) => sum + width + space, 0)
        return { str, x, y: 700 - row * line, width: 4 * str.length, height: 8 }
      }),
    )
    const text = textItemsToLines(items, 1)
      .map((line) => line.text)
      .join('\n')
    const sold = extractBookItems([{ title: 'Wares', text }]).map(({ name, copper }) => [name, `${copper}`])
    // Both sides are sorted because only the pairs count, and the message shows the layout that
    // failed.
    expect(sold.toSorted(), `${columns}\n${text}`).toEqual(table.map((goods) => goods.slice(0, 2)).toSorted())
  }
})
