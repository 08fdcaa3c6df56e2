import { type Coin, coinNames } from '../../base/money/coins.ts'
import { readMoney } from '../../base/money/read-money.ts'
import { listMark } from '../../base/text.ts'
import { abilityKeys, skillNames } from '../../records/characters/abilities.ts'

type Counts = ReadonlyMap<Coin, string>

/** Coins that stand together. */
interface Purse {
  /** Each count as it is written. */
  counts: Counts
  text: string
  /** Stands behind a comma, after something else. */
  isListed: boolean
}

/** The name of a coin, or a count. */
interface Token {
  text: string
  coin: Coin | undefined
  /** From the one before it. */
  gap: number
}

/** How far apart things stand. */
const [touching, near, comma, column, line] = [0, 1, 2, 3, 4] as const

const metal = '(?:copper|silver|electrum|gold|platinum)'
const coinName = String.raw`(?<![a-z])(?:[csegp]p|${metal}(?: (?:piece|coin)s?)?|(?<=\d)[gsc])(?![a-z])`
const token = new RegExp(String.raw`(${coinName})|\d+(?:[.,'’]\d+)*`, 'gi')

/** Speaks of coins, and not of a gold ring. */
const mention = new RegExp(
  String.raw`(?<![a-z])(?:[csegp]p|${metal} (?:piece|coin)s?)(?![a-z])|\d ?${metal}(?![a-z]| [a-z])|\b${metal}(?:\s*[:=]| [a-z ]{1,20}[:=]\s*\d)`,
  'i',
)

const facts = [
  ...abilityKeys,
  ...skillNames,
  'hit dice|strength|dexterity|constitution|intelligence|wisdom|charisma|ac|hp|xp|speed|climb|swim|fly|level|armou?r class|hit points?',
  String.raw`initiative|darkvision|proficiency bonus|spell save dc|spell attack(?: bonus)?|wisdom \(perception\)`,
].join('|')

/** Its number may stand below it, but "45 gp" there are coins. */
const fact = String.raw`\b(?:passive |max |current )?(?:${facts})(?: save| max(?:imum)?)?(?!\n\d[\d.,]* ?${coinName})(?:[^\S\n]?[:=]|[^\S\n]-(?=\s))?\s?[+-]?\d+(?: ?/ ?[+-]?\d+|d\d+)?(?: ?\([+-]?\d+\)| ?(?:ft|feet)\b\.?| [+-]\d{1,2}| \d{1,2}(?=[^\S\n]*$))?(?![\w.,]\d|\w)`
const onlyFacts = new RegExp(String.raw`^\s*(?:${fact}(?: ?\([^()a-z]*[a-z][^()]*\))?[\s,;|/]*)+$`, 'i')

/** "Passive Perception 11", "AC 14, HP 9 / 12": neither something that somebody carries nor the end of a sentence. */
export const isFact = (text: string) => onlyFacts.test(text)

/** What stands beside coins without a word about them: a title such as "Money pouch:", and facts. */
const aside = new RegExp(
  [
    String.raw`^[^\S\n]*(?:(?!${metal} )[a-z]+ ){0,2}(?:coins?|money|currency|wealth|treasure|purse|pouch|funds|cash)(?: (?:in|on) (?:hand|me))?(?=[^\S\n]*(?:[:=\u2013\u2014-]|$|\d|${coinName})):?`,
    // "Gold: 45 gp, 12 sp": it stands for money.
    String.raw`^[^\S\n]*gold[^\S\n]*[:=]?(?=[^\S\n]*\d[\d.,]* ?gp\b.*\d)`,
    fact,
  ].join('|'),
  'gim',
)

/**
 * What parts one thing from the next. A comma between digits belongs to their number, and what stands in brackets to what
 * is before them: "Ring (gold band, 25 gp)" is no purse.
 */
const parting =
  /(\s*\n\s*|\t\s*|[^\S\n]{2,}| ?[|•·] ?|(?: ?[;/] ?|(?:(?<!\d),(?!\d{3}(?!\d))|,(?!\d)) ?(?:and )?| (?:and|&|\+) )(?:(?<!\([^()\n]{0,200})|(?![^()\n]{0,200}\))))/i

/** Ends a line that goes on with what something is worth. */
const leadsOn = /\b(?:worth|costs?|price|value|for|of|at|about|with|containing|(?<!\bof )holding|owes?(?: me)?)$/i

/** What follows such a price may belong to it: "Savings 45 gp, 3 sp" holds no purse of 3 sp. */
const endsInCoins = new RegExp(String.raw`\d ?${coinName}$`, 'i')

/** "Gold on hand: 45", "Silver (carried): 3". */
const atHand = new RegExp(
  String.raw`(${coinName}) \(?(?:carried|(?:in|on|at) (?:hand|me|purse|pouch))\)?(?=\s*[:=]|[^\S\n]+\d)`,
  'gi',
)

/** "A pouch containing 15 gp". */
const filledPurse = /\b(purse|pouch|bag|sack|wallet) (?:with|containing|holding|of) (?=\d)/gi

const purseTitle = '(?:(?:[a-z]+ ){0,2}(?:coins?|money|currency|wealth|treasure|purse|pouch|funds|cash):?)?[^\\S\\n]*'

/** "Coins (CP 12, SP 7)", and not "Ring (gold, 25 gp)". */
const bracketedPurse = new RegExp(
  String.raw`^([^\S\n]*${purseTitle})\((?=[^()\n]*${coinName}[^()\n]*${coinName})((?:${coinName}|and|[^a-z()\n])+)\)`,
  'gim',
)

/** "Gold: 23 (lent 10 to Nia)": what is noted behind a purse is another thing. */
const notedBehind = new RegExp(
  String.raw`(?<=^[^\S\n]*${purseTitle}(?:${coinName}|and|[^a-z()\n])+)(?=\([^()\n]*[a-z]{3}[^()\n]*\)$)`,
  'gim',
)

/**
 * Tells the coins in a purse from a sheet's text, whichever way round it writes them: "GP 150", "150 gp", or all names
 * before all counts. `others` is whatever else the text says of coins: what things are worth, and what can be meant in two
 * ways. `boxes` are the counts that the sheet has a place for: where there are any, its other texts hold no purse.
 */
export function coinsInText(source: string, boxes: Counts = new Map()): { counts: Counts; others: string[] } {
  const { purses, others } = pursesIn(source)
  const own = purses.filter(({ isListed }) => !isListed)
  // Coins among the things that somebody carries are the purse where it has no place of its own.
  const isOnlyOne = own.length === 0 && purses.length === 1
  const counted = boxes.size > 0 ? [{ counts: boxes, text: '' }] : isOnlyOne ? purses : own
  const left = purses.filter(({ counts }) => !counted.some((purse) => isSame(purse.counts, counts)))

  const counts = new Map(counted.flatMap((purse) => [...purse.counts]))
  for (const [coin, count] of counts) {
    const told = counted.filter((purse) => purse.counts.has(coin))
    if (told.every((purse) => isSameCount(purse.counts.get(coin), count, coin))) continue
    counts.delete(coin)
    others.push(...told.map(({ text }) => text))
  }
  return { counts, others: [...new Set([...others, ...left.map(({ text }) => text)])] }
}

/** Goes through a text part by part. What stands together and tells of nothing but coins is a purse. */
function pursesIn(source: string): { purses: Purse[]; others: string[] } {
  const purses: Purse[] = []
  const others: string[] = []
  let run: { tokens: Token[]; text: string; place: 'own' | 'listed' | 'price' } | undefined
  const endRun = () => {
    const { tokens = [], text = '', place } = run ?? {}
    run = undefined
    if (!tokens.some(({ coin }) => coin)) return
    const counts = place === 'price' ? undefined : readRun(tokens)
    if (!counts) {
      if (text.startsWith(others.at(-1) ?? text)) others.pop()
      return void others.push(text)
    }
    purses.push({ counts, text, isListed: place === 'listed' })
    // Names without a count may be blank, or not have been recognised.
    others.push(...tokens.filter(({ coin }) => coin && !counts.has(coin)).map((name) => name.text))
  }

  /** What else was said just before. */
  let words = ''
  for (const { text, gap } of partsOf(source)) {
    const tokens = tokensOf(text, gap)
    if (!tokens) {
      endRun()
      if (mention.test(text)) others.push(text)
      words = text
    } else if (tokens.length > 0) {
      if (gap === line && run?.place !== 'own') endRun()
      const isPrice = gap === column ? !tokens[0]?.coin : gap === line ? leadsOn.test(words) : endsInCoins.test(words)
      const place = words && isPrice ? 'price' : words && gap < column ? 'listed' : 'own'
      run ??= { tokens: [], text: place === 'own' ? '' : words, place }
      run.tokens.push(...tokens)
      run.text = `${run.text} ${text}`.trim()
      words = ''
    }
  }
  endRun()
  return { purses, others }
}

/** The parts of a text, each with how far it stands from the one before it. */
function partsOf(source: string): { text: string; gap: number }[] {
  const text = source
    .normalize('NFKC')
    .replaceAll('\u2212', '-')
    .replaceAll(listMark, '')
    .replaceAll(atHand, '$1')
    .replaceAll(filledPurse, '$1, ')
    .replaceAll(notedBehind, '\n')
    .replaceAll(bracketedPurse, '$1 $2')
  let gap: number = line
  return text
    .replace(aside, (fact) => fact.replaceAll(/[^\n]/g, '\t'))
    .split(parting)
    .flatMap((part, index) => {
      if (index % 2 === 1) gap = Math.max(gap, gapOf(part))
      if (index % 2 === 1 || !part.trim()) return []
      const found = { text: part.trim(), gap }
      gap = touching
      return [found]
    })
}

function gapOf(between: string): number {
  if (between.includes('\n')) return line
  return /^(?:\t|\s{2}| ?[|•·])/.test(between) ? column : comma
}

/** The tokens of a part, unless it says anything else. */
function tokensOf(part: string, gap: number): Token[] | undefined {
  if (/[^\s:=()[\].\u2013\u2014_-]/.test(part.replaceAll(token, '')) || /(?:^|[\s(])[\u2013-]\d/.test(part))
    return undefined
  const found = [...part.matchAll(token)]
  return found.map(({ 0: text, 1: name, index }, at) => {
    const last = found[at - 1]
    const between = last && part.slice(last.index + last[0].length, index)
    return {
      text,
      coin: name ? (`${name.charAt(0).toLowerCase()}p` as Coin) : undefined,
      gap: between === undefined ? gap : /^$|[:=([]/.test(between) ? touching : near,
    }
  })
}

/**
 * What tokens that stand together say. Each way to read them is tried, and counts if it is the only one that explains them
 * all, except for numbers in the lines around, which may be another thing's.
 */
function readRun(tokens: readonly Token[]): Counts | undefined {
  const lines: Token[][] = []
  for (const each of tokens) {
    if (each.gap === line || lines.length === 0) lines.push([])
    lines.at(-1)?.push(each)
  }
  const hasCoin = (row: readonly Token[]) => row.some(({ coin }) => coin)
  // No more of them can be counts of coins.
  const above = Math.min(coinNames.length, lines.findIndex(hasCoin))
  const below = Math.min(coinNames.length, lines.length - 1 - lines.findLastIndex(hasCoin))
  lines.splice(0, lines.findIndex(hasCoin) - above)
  lines.splice(lines.findLastIndex(hasCoin) + 1 + below)
  for (let left = 0; left <= above + below; left += 1) {
    const ways: Counts[] = []
    for (let first = Math.max(0, left - below); first <= Math.min(above, left); first += 1)
      ways.push(...waysToRead(lines.slice(first, lines.length - left + first).flat()))
    const [way] = ways
    if (way) return ways.every((other) => isSame(other, way)) ? way : undefined
  }
  // "1 sp" below a rope, and then "Gold: 20": each line has its own way.
  const alone = lines.map((row) => waysToRead(row))
  const isTold = alone.every(([way, ...others]) => way && others.every((other) => isSame(other, way)))
  return isTold ? countsOf(alone.flatMap(([way = []]) => [...way])) : undefined
}

function waysToRead(tokens: readonly Token[]): Counts[] {
  return [tokens, withoutRepeats(tokens)]
    .flatMap((all) => [all, withThousands(all)])
    .flatMap((all) => [readBeside(all, -1), readBeside(all, 1), readRows(all)])
    .filter((way) => way !== undefined)
}

/** "Gold (gp): 150" and "Gold: 150 gp" name one coin twice. */
function withoutRepeats(tokens: readonly Token[]): Token[] {
  return tokens.filter(({ coin }, at) => {
    const [before, last] = [tokens[at - 2], tokens[at - 1]]
    return !coin || (last?.coin ?? before?.coin) !== coin
  })
}

/** "1 250" may be one number. */
function withThousands(tokens: readonly Token[]): Token[] {
  const joined: Token[] = []
  for (const each of tokens) {
    const last = joined.at(-1)
    const goesOn = /^\d{3}$/.test(each.text) && each.gap === near && /^[1-9]\d{0,2}(?: \d{3})*$/.test(last?.text ?? '')
    if (last && goesOn) joined.splice(-1, 1, { ...last, text: `${last.text} ${each.text}` })
    else joined.push(each)
  }
  return joined
}

/** Each count with the name before it, or behind it; but a name that is nearer to something else isn't its own. */
function readBeside(tokens: readonly Token[], side: -1 | 1): Counts | undefined {
  // A column of names and one count below them: it may be any coin's.
  const names = tokens.findIndex(({ coin }) => !coin)
  const isEven = new Set(tokens.slice(1).map(({ gap }) => gap)).size === 1
  if (isEven && names > tokens.length - names && tokens.slice(names).every(({ coin }) => !coin)) return undefined
  const gapOn = (at: number, where: number) => (tokens[at + where] && tokens[Math.max(at, at + where)]?.gap) ?? line
  const pairs = tokens.flatMap(({ text, coin }, at) => {
    const gap = gapOn(at, side)
    const isOwn = gap <= gapOn(at, -side) && gap <= gapOn(at + side, side)
    return coin ? [] : [[isOwn ? tokens[at + side]?.coin : undefined, text] as const]
  })
  return countsOf(pairs)
}

/** All names, in a line or a column, and then all counts; or the other way round. */
function readRows(tokens: readonly Token[]): Counts | undefined {
  const [coins, counts] = [tokens.filter(({ coin }) => coin), tokens.filter(({ coin }) => !coin)]
  const turns = tokens.filter(({ coin }, at) => at > 0 && !coin !== !tokens[at - 1]?.coin)
  if (turns.length !== 1 || coins.length !== counts.length) return undefined
  return countsOf(counts.map(({ text }, at) => [coins[at]?.coin, text]))
}

function countsOf(pairs: readonly (readonly [Coin | undefined, string])[]): Counts | undefined {
  const counts = new Map<Coin, string>()
  for (const [coin, text] of pairs) {
    if (!coin || (counts.get(coin) ?? text) !== text) return undefined
    counts.set(coin, text)
  }
  return counts.size > 0 ? counts : undefined
}

function isSame(one: Counts, other: Counts): boolean {
  return one.size === other.size && [...one].every(([coin, count]) => isSameCount(other.get(coin), count, coin))
}

function isSameCount(one: string | undefined, other: string, coin: Coin): boolean {
  return one === other || (one !== undefined && readMoney(one, coin).copper === readMoney(other, coin).copper)
}
