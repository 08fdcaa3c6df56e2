import { type Coin, coinWorth, maxCopper } from './coins.ts'
import { formatCopper } from './money-text.ts'
import { plainFigures, readingsOf, readNumber } from './read-number.ts'

/** Whole copper, or the sentence that says why the text is none. */
type ReadMoney = { copper: number; fault?: undefined } | { copper?: undefined; fault: string }

/** A number with its coin, perhaps with what leads on to the next: "2 gp, 5 sp", "2gp5sp", "2 gold and 5 silver". */
const countedCoin =
  /\s*([\d.,]+(?:[' ][\d.,]+)*(?:k(?=\s*[a-z]{2}))?)\s*([csegp]p?|(?:copper|silver|electrum|gold|platinum)(?:s| (?:coin|piece)s?)?)(?![a-z])\.?\s*[,;+&]?\s*(?:and\b|plus\b)?/giy

/**
 * Reads money as people write it, typed or pasted. A number without a coin counts those of `bare`, which its field names.
 * What can be meant in two ways is never guessed.
 */
export function readMoney(text: string, bare: Coin, most = maxCopper): ReadMoney {
  const [copper, other] = [text, inOtherBooks(text)].flatMap((written) => (written ? sumsOf(written, bare) : []))
  if (copper === undefined) return { fault: 'Enter a valid amount, such as 1 gp 5 sp.' }
  if (other !== undefined)
    return { fault: `${text.trim()} can mean ${formatCopper(copper)} or ${formatCopper(other)}: write which.` }
  return copper > most ? { fault: `Enter at most ${formatCopper(most)}.` } : { copper }
}

function sumsOf(text: string, bare: Coin): number[] {
  let sums = [0]
  for (const [count, coin] of partsOf(text, bare)) {
    const readings = readingsOf(count).flatMap((reading) => wholeCopper(reading, coinWorth[coin]) ?? [])
    // Two are enough to ask which one is meant.
    sums = sums.flatMap((sum) => readings.map((copper) => sum + copper)).slice(0, 2)
  }
  return sums
}

/**
 * Some coins have another worth across the border: "5 sm" is silver for Germans, whose books have "5 SM", and copper for
 * Poles, and the "mp" of "3 mo 5 mp" platinum for Italians and silver for Spaniards.
 */
function inOtherBooks(text: string): string | undefined {
  const coins = new Set(text.toLowerCase().match(/\p{L}+/gu))
  if (coins.size === 1 && text.includes('sm')) return text.replaceAll('sm', 'cp')
  return coins.size === 2 && coins.has('mo') && coins.has('mp')
    ? text.replaceAll(/m[op]/gi, (coin) => (/o/i.test(coin) ? 'gp' : 'sp'))
    : undefined
}

/** How many coins of one kind there are. No coin has a fraction, so that "1.250" can only be a thousand and more. */
export function readCoinCount(text: string, coin: Coin): number | undefined {
  const [[count, counted], ...others] = partsOf(text, coin)
  return counted === coin && others.length === 0 ? readNumber(count).number : undefined
}

/** Coins with their count on either side: "30 po", "PO: 30". */
const besideCount = (coin: string, flags: string) =>
  new RegExp(
    String.raw`(?<=\d[^\S\n]{0,9})(?:${coin})(?!\p{L})|(?<!\p{L})(?:${coin})(?=[^\S\n]{0,9}[:=]?[^\S\n]{0,9}\d)`,
    flags,
  )
const ourCoin = besideCount('[csegp]p', 'giu')
/** In small letters, "km" is a distance. */
const germanCoin = besideCount('[GSKEP]M', 'gu')
const romanceCoin = besideCount('ppt|p[aceolp]', 'giu')
/** Polish, Italian, Russian and Czech ones, each with its gold first. */
const otherCoins = [
  { coin: besideCount('s[zsmep]', 'giu'), names: { sz: 'gp', ss: 'sp', sm: 'cp', se: 'ep', sp: 'pp' } },
  { coin: besideCount('m[oarep]', 'giu'), names: { mo: 'gp', ma: 'sp', mr: 'cp', me: 'ep', mp: 'pp' } },
  // Small coins stand behind the gold: before it, a mirror has 10 cm.
  {
    coin: besideCount(String.raw`[зэп]м|[см]м(?![^\d\n,;]{1,3}\d+ ?зм)`, 'giu'),
    names: { зм: 'gp', см: 'sp', мм: 'cp', эм: 'ep', пм: 'pp' },
  },
  { coin: besideCount('zl|st|md|pl', 'giu'), names: { zl: 'gp', st: 'sp', md: 'cp', pl: 'pp' } },
]

const metals = {
  cp: 'kupfer|koper|cuivre|cobre|rame|mied',
  sp: 'silber|zilver|argent|plata|prata|srebr',
  ep: '[eé]le[ck]tr',
  gp: 'gold|goud|ouro|or|złot|zł',
  pp: 'platin|platyn',
}
const metal = `(?:${Object.values(metals).join('|')})`
/** "50 Goldmünzen", "10 pièces d'or", "dos monedas de plata", "15 sztuk złota", "5 srebrnych monet", "4 Kupfer". */
const coinInWords = [
  String.raw`(?:pi[eè]ces?|piezas?|peças?|monedas?|moedas?|monet[ae]) d(?:e |['’])${metal}\p{L}{0,3}`,
  String.raw`${metal}(?:m(?:ü|ue)nzen?|st(?:ü|ue)cke?n?|stuk(?:ken)?)`,
  String.raw`(?:sztuk[ai]?|szt\.?|monet[ay]?) ${metal}\p{L}{1,4}|${metal}\p{L}{1,5} monet[ay]?`,
  // With a thing behind it, a metal is what that is made of.
  String.raw`(?:silber|kupfer|platin|oro|ouro|plata|prata|cobre|złota|zł|srebra|miedzi)(?!\p{L}|[^\S\n]+(?!(?:und|y|e|i|pro|je|por|za|la|al?)\s)\p{L})`,
].join('|')
const countedInWords = new RegExp(
  String.raw`(?<=\d[^\S\n]?)(?:${coinInWords})(?!\p{L})|(?<!\p{L})(?:${coinInWords})(?=[^\S\n]?[:=][^\S\n]?\d)`,
  'giu',
)
const numbersInWords = [
  'one|eine?|une|una?|uma|jedna',
  'two|zwei|deux|dos|duas|dwie',
  'three|drei|trois|tres|três|trzy',
  'four|vier|quatre|cuatro|quatro|cztery',
  'five|fünf|cinq|cinco|pięć',
  'six|sechs|seis|sześć',
  'seven|sieben|sept|siete|sete|siedem',
  'eight|acht|huit|ocho|oito|osiem',
  'nine|neun|neuf|nueve|nove|dziewięć',
  'ten|zehn|dix|diez|dez|dziesięć',
].map((words) => new RegExp(String.raw`^(?:${words})$`, 'iu'))
const ourCoinInWords = '(?:copper|silver|electrum|gold|platinum) (?:coin|piece)s?'
const wordBeforeCoin = new RegExp(
  String.raw`(?<![\p{L}-])\p{L}{2,8}(?=[^\S\n](?:${coinInWords}|${ourCoinInWords})(?!\p{L}))`,
  'giu',
)

/** 2 for "two", "zwei" or "dos", up to ten; 0 for any other word. */
export const numberInWords = (word: string) => numbersInWords.findIndex((words) => words.test(word)) + 1

/** The same text with our short names for coins that are written out in other languages. */
function withShortCoins(text: string): string {
  return text
    .replaceAll(countedInWords, (words) => {
      const [coin] = Object.entries(metals).find(([, names]) => new RegExp(names, 'iu').test(words)) ?? []
      return coin ?? words
    })
    .replaceAll(/(?<=\d ?(?:[csegp]p|gold),?) (?:und|et|y|e|i|oraz|en) (?=\d[\d.,]* ?[csegp]p(?!\p{L}))/gu, ' ')
}

const months =
  /\b(?:aged?|for|every|after|within|about|over|last|next|past)\W{1,3}\d+ ?mo\b|\d ?mo\b\.? (?:old|ago|later)\b/i

/** Taverns count in copper alone, "4 sm", which others write for silver. */
const polish = /[ąęłśźż]|(?<!\p{L})(?:piwo|chleb|wino|zupa|ser|nocleg|pochodnia|lina)(?!\p{L})/iu

/** Where coins have other names, "1.500" and "1 500" are thousands; but a "ring +1 500 gp" costs five hundred. */
const thousands =
  /(?<![\p{L}\d.,+])[1-9]\d{0,2}(?:[.\u0020\u00A0\u202F]\d{3})+(?=(?:,\d\d?)?[^\S\n]?[csegp]p(?!\p{L}))/gu

/**
 * The same text with our coins and numbers, where its gold tells that it has others. It takes the whole of a list or a
 * purse: "pp" is silver in Spanish and Portuguese books, and platinum only beside a French "pa". Alone, "pp" is ours, and
 * "pc" a piece.
 */
export function withEnglishCoins(text: string): string {
  const counted = text.replaceAll(wordBeforeCoin, (word) => `${numberInWords(word) || word}`)
  const read = withShortCoins(withOurNames(counted))
  return read === counted ? counted : read.replaceAll(thousands, (count) => count.replaceAll(/\D/g, ''))
}

function withOurNames(text: string): string {
  if (text.match(germanCoin)?.includes('GM'))
    return text.replaceAll(germanCoin, (coin) => (coin === 'KM' ? 'cp' : `${coin.charAt(0).toLowerCase()}p`))
  const foundBy = (coin: RegExp) => new Set(text.match(coin)?.map((name) => name.toLowerCase()))
  const ours = [...foundBy(ourCoin)]
  // An English form has "SP" and "PP" of its own, whatever is written into it.
  const isOurs = ours.includes('gp')
  // Beside "20 sp", "6 mo" are months.
  const other = otherCoins.find(({ coin, names }) => {
    const found = foundBy(coin)
    if (found.has('mo') && months.test(text)) return false
    const isTold = found.has(Object.keys(names)[0] ?? '') || (found.has('sm') && polish.test(text))
    return isTold && ours.every((name) => name in names)
  })
  if (other) {
    const names: Partial<Record<string, string>> = other.names
    return text.replaceAll(other.coin, (coin) => names[coin.toLowerCase()] ?? coin)
  }
  const found = foundBy(romanceCoin)
  const isTavern = found.has('pc') && found.has('pp') && !/\d\s*[cgs]p/i.test(text)
  if (!found.has('po') && !isTavern) return text
  const names: Partial<Record<string, Coin>> = {
    pc: 'cp',
    pa: 'sp',
    pe: 'ep',
    po: 'gp',
    pp: found.has('pa') || isOurs ? 'pp' : 'sp',
  }
  return text.replaceAll(romanceCoin, (coin) => names[coin.toLowerCase()] ?? 'pp')
}

const ourCoins: Partial<Record<string, string>> = { km: 'cp', po: 'gp', pa: 'sp', pc: 'cp', pe: 'ep' }

/** German tables count GM, SM and KM, French ones po, pa and pc. */
export const withOurCoins = (price: string) =>
  price.replaceAll(/(?<!\p{L})(?:[pgesk]m|p[oace])(?!\p{L})/giu, (coin) => {
    const written = coin.toLowerCase()
    return ourCoins[written] ?? written.replace('m', 'p')
  })

const units =
  'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const tens = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const belowHundred = `(?:(?:${tens.join('|')})(?:[ -](?:${units.slice(0, 9).join('|')}))?|${units.join('|')})`
const belowThousand = `(?:(?:a|${units.join('|')}) hundred(?: (?:and )?${belowHundred})?|${belowHundred})`
/** "Two hundred fifty gold", as people say it. Of "two fifty gold", the "two" is left, and so it is no amount. */
const spokenCount = new RegExp(
  `(?<!\\p{L})(?:(?:a|${belowThousand}) thousand(?: (?:and )?${belowThousand})?|${belowThousand})(?= (?:copper|silver|gold|platinum)\\b)`,
  'giu',
)

function countSpoken(words: string): string {
  let [thousands, rest] = [0, 0]
  for (const word of words.toLowerCase().split(/[ -]/)) {
    if (word === 'hundred') rest *= 100
    else if (word === 'thousand') [thousands, rest] = [rest * 1000, 0]
    else if (word === 'a') rest = 1
    else if (word !== 'and') rest += units.indexOf(word) + 1 || (tens.indexOf(word) + 2) * 10
  }
  return `${thousands + rest}`
}

type Part = readonly [count: string, coin: Coin]

function partsOf(text: string, bare: Coin): readonly [Part, ...Part[]] {
  const typed = plainFigures(text)
  // Whoever plays from a book in another language writes its coins: "50 GM", "3 po 5 pa".
  const isNamed = /\p{L}/u.test(typed)
  const counted = typed.replaceAll(spokenCount, countSpoken)
  return (
    countedIn(counted) ?? (isNamed ? countedIn(withOurCoins(withEnglishCoins(typed))) : undefined) ?? [[typed, bare]]
  )
}

/** Nothing where anything else stands there, too. */
function countedIn(text: string): readonly [Part, ...Part[]] | undefined {
  const found = [...text.matchAll(countedCoin)]
  const [first, ...others] = found.map(([, count = '', coin = '']): Part => [
    count,
    `${coin.charAt(0).toLowerCase()}p` as Coin,
  ])
  const isWhole = found.map(([part]) => part).join('') === text
  return first && isWhole ? [first, ...others] : undefined
}

function wholeCopper({ whole, fraction }: { whole: string; fraction: string }, worth: number): number | undefined {
  const scale = 10n ** BigInt(fraction.length)
  const copper = BigInt(whole + fraction) * BigInt(worth)
  return copper % scale === 0n ? Number(copper / scale) : undefined
}
