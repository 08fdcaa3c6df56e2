import { type Coin, coinWorth } from '#model/base/money/coins.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { listMark } from '#model/base/text.ts'
import { fightColumns } from '#model/rules/items/fight-columns.ts'
import { collapseSpaces } from './collapse-spaces.ts'

/** A printed price, what seems to be sold for it, and the passage where both stand. */
export interface PriceMention {
  name: string
  copper: number
  quote: string
}

/** "1,200", "2.5", and "1.200,50" for half of Europe. */
const count = String.raw`\d{1,6}(?:[.,’']\d{3})*(?:[.,]\d+)?`

/** Nobody prints a tenth of a copper: in "1.200 gp", the point parts thousands. */
const thousands = /[.,’'](?=\d{3}(?!\d))/g
const coin = String.raw`[pgesc]p|(?:gold|silver|copper|electrum|platinum)\s+pieces?`

const startsWithPrice = new RegExp(String.raw`^${count}\s*(?:${coin})(?=[.,\s]|$)`, 'i')

/** Below the name of a magic item: "Wondrous item, rare, 250 gp". */
const kindWithPrice = new RegExp(
  String.raw`^(?:wondrous item|(?:weapon|armou?r|potion|ring|rod|staff|wand|scroll)(?: \([^()]*\))?, (?:(?:un)?common|(?:very )?rare|legendary))\b[^.\d]{0,60}(?=(?<!\d)${count}\s*(?:${coin})\b)`,
  'i',
)

/** Brings names and their prices together where a table was read line by line. */
export function joinPriceLines(text: string): string {
  const lines = text
    .replaceAll(listMark, '')
    .split(/[\r\n]+/)
    .map((line) => line.trim())
  const joined: string[] = []
  for (let at = 0; at < lines.length; at += 1) {
    const [line = '', next = ''] = lines.slice(at, at + 2)
    const isName =
      line.length > 2 && line.length < 48 && !/(?<!\blbs?)[.?!]$/i.test(line) && !/\b[pgesc]p\b/i.test(line)
    const price = next.replace(kindWithPrice, '')
    if (isName && startsWithPrice.test(price)) {
      joined.push(`${line} ${price}`)
      at += 1
    } else joined.push(line)
  }
  return joined.filter(Boolean).join('\n')
}

/** A range such as 5–10 gp is no price, and neither is what coins are worth: "10 cp = 1 sp". */
const amounts = new RegExp(String.raw`(?<![\w.,–-]|=\s?)${count}\s*(${coin})\b(?!\s*=)`, 'gi')

/** The row of dots between a name and its price, which often touches it. */
const leader = /(?:\s?[.·…_]){4,}\s*/g

export function findPriceMentions(text: string): PriceMention[] {
  return text
    .split(/[\r\n]+/)
    .flatMap((line) => line.split(/(?<=[.!?])\s+(?=[A-Z])/))
    .flatMap(mentionsIn)
}

function mentionsIn(passage: string): PriceMention[] {
  const quote = collapseSpaces(passage.replace(leader, ' … '))
  const mentions: PriceMention[] = []
  let end = 0
  let smallest = 0
  for (const { 0: match, 1: word = '', index } of quote.matchAll(amounts)) {
    const worth = coinWorth[coinOf(word)]
    // What can't be read makes the whole price unreadable.
    const { copper = Number.NaN } = readMoney(match.replace(thousands, ''), 'gp')
    const between = quote.slice(end, index)
    const last = mentions.at(-1)
    // "1 gp, 5 sp" is one price.
    if (last && worth < smallest && /^,? (?:and )?$/.test(between)) last.copper += copper
    else mentions.push({ name: soldFor(between), copper, quote })
    end = index + match.length
    smallest = worth
  }
  return mentions.filter(({ copper }) => copper > 0)
}

function coinOf(word: string): Coin {
  return word.length === 2 ? (word.toLowerCase() as Coin) : (`${word.charAt(0).toLowerCase()}p` as Coin)
}

/** What newer books tell of weapons and armor before the price, or a weight. */
const columns = new RegExp(String.raw` ${fightColumns}.*|[\s(–—-]+[\d½¼.,/⁄]+\s*(?:lbs?|kg)\.?\)?[\s.…·–—-]*$`, 'i')

/** What stands before a price, without what leads from one to the other. */
function soldFor(before: string): string {
  return before
    .slice(-200)
    .replace(/^(?: (?:each|apiece)\b)?[\s,;.)]*(?:(?:and|or) )?/i, '')
    .trimEnd()
    .replace(columns, '')
    .replace(/[\s.…·:;,(–—-]+$/, '')
    .replace(/ (?:for|at)$/i, '')
}
