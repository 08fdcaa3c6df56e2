import { groupBy } from './group-by.ts'

/**
 * What people write another way in a hurry, and Unicode doesn't take apart. Books print curly quotes, phones type them, and
 * some PDFs have a letter in place of an apostrophe. The end of a Korean syllable begins the next one as soon as a vowel
 * follows: "들" is typed on the way to "드래곤".
 */
export const hastyForms = new Map([
  ...`łl đd ðd øo ıi ħh ŧt ßss þth æae œoe ةه ىي یي کك ँं ‘' ’' ‚' ʼ' ׳' “" ”" „" «" »" ״"`
    .split(' ')
    .map((pair) => [pair.charAt(0), pair.slice(1)] as const),
  ...'ㄱ ㄲ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅆ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'
    .normalize('NFKD')
    .split(' ')
    .map((next, at) => [String.fromCodePoint(0x11a8 + at), next] as const),
])
/**
 * Accents, and what can't be seen. The vowels of Hindi and Thai are marks too: without them, Mina would be Mona, and without
 * those of Japanese, Daiki would be Taiki.
 */
const accent = /[\p{M}\p{Cf}](?<=[\p{Diacritic}\p{Script=Inherited}\p{Cf}])(?<![\u3099\u309A])/gu
const unhasty = new RegExp(`[${[...hastyForms.keys()].join('')}]`, 'g')

/**
 * A text as searches compare it: without accents and capitals, and with straight quotes. Most texts are plain already, and
 * asking is quicker than taking them apart.
 */
export function plainText(text: string): string {
  if (/^[\n -~]*$/.test(text)) return text.toLowerCase()
  return text
    .normalize('NFKD')
    .replaceAll(accent, '')
    .toLowerCase()
    .replaceAll(unhasty, (letter) => hastyForms.get(letter) ?? letter)
}

/** How well something answers a search: the more, the better, and 0 when it doesn't. */
export const answers = {
  name: 100,
  called: 90,
  begins: 60,
  calledLike: 50,
  words: 30,
  within: 15,
  said: 10,
  mentioned: 5,
}

/** People ask in sentences: "how do I split the loot". */
const fillers = new Set('a an and as can do for from how i in is it me my of on the to what where with'.split(' '))

/**
 * The words that a search asks for, without the quotes around them or the full stop that phones put after the last one, and
 * without an "s" at their end: who looks for "potions" or "torches" means each of them.
 */
export function searchTerms(query: string): string[] {
  const words = plainText(query)
    .split(/(?:[\s,;"?!()\p{Pd}]|[.:](?=[\s.]|$))+/u)
    .filter(Boolean)
  // The last one may be the beginning of another word.
  const asked = words.filter((word, index) => index === words.length - 1 || !fillers.has(word))
  return asked.map((word) => (word.length > 3 ? word.replace(/(?<=..(?:[cs]h|ss|x|z))es$|(?<=[^s])s$/, '') : word))
}

/** Scripts that write their words apart and without joined articles. In all others, a word may begin anywhere. */
const wordScripts = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{N}]/u

function isInWord(text: string, at: number): boolean {
  const code = text.charCodeAt(at)
  // Nearly all letters are these, and asking for a script takes ten times as long.
  if (code < 128) return (code > 96 && code < 123) || (code > 47 && code < 58)
  return wordScripts.test(text.charAt(at))
}

/** Where a word of a plain text begins like this one, or -1: "ice" is in "ice storm", and not in "price". */
export function wordAt(text: string, term: string): number {
  let at = text.indexOf(term)
  while (at > 0 && isInWord(text, at - 1)) at = text.indexOf(term, at + 1)
  return at
}

/** A thumb misses the blank, and beside a longsword there is "chain mail". Shorter words lie across many others. */
const isJoined = (text: string, term: string) =>
  term.length > 5 &&
  // One half of it is whole: that is quickly asked, where 20,000 names without their blanks take longer than a key may.
  (text.includes(term.slice(0, 3)) || text.includes(term.slice(-3))) &&
  text.replaceAll(' ', '').includes(term)

/** Whether a name has a word anywhere: a longsword is a sword. Two letters are in every other name. */
const isNamed = (name: string, term: string) =>
  term.length > 2 ? name.includes(term) || isJoined(name, term) : wordAt(name, term) >= 0

/** What else a word may look for: "rubies" a ruby, "knives" a knife, "armour" armor. */
const otherEnds = (query: string) =>
  query.replaceAll(/(?<=[a-z]{2})(?:ies|ves|our)\b/g, (end) => (end === 'ies' ? 'y' : end === 'ves' ? 'f' : 'or'))

export type PlainMatcher = (name: string, more?: string, called?: string) => number

/**
 * The one way to search, for texts that are plain already. Each word counts by itself: anywhere in a name, and
 * elsewhere from its beginning, or anywhere when it has `within` letters. `called` is what else people call it, separated
 * by commas.
 */
export function plainMatcher(query: string, within = Infinity): PlainMatcher {
  const whole = plainText(query).trim().replaceAll(/\s+/g, ' ')
  // Most texts that had the words before lack the one that is being typed: asked first, it saves reading them twice.
  const terms = searchTerms(query).toReversed()
  const isSaid = (text: string, term: string) => (term.length < within ? wordAt(text, term) >= 0 : text.includes(term))
  const answerTo = (term: string, name: string, more: string, called: string) => {
    if (isNamed(name, term)) return wordAt(name, term) >= 0 ? answers.words : answers.within
    return isSaid(more, term) || (called && (wordAt(called, term) >= 0 || isJoined(called, term)))
      ? answers.mentioned
      : 0
  }
  const match: PlainMatcher = (name, more = '', called = '') => {
    if (name === whole || whole === '') return answers.name
    if (called && `, ${called},`.includes(`, ${whole},`)) return answers.called
    if (name.startsWith(whole)) return answers.begins
    if (called && `, ${called}`.includes(`, ${whole}`)) return answers.calledLike
    let least = answers.words
    for (const term of terms) {
      least = Math.min(least, answerTo(term, name, more, called))
      if (least === 0) return 0
    }
    return least === answers.mentioned && more.includes(whole) ? answers.said : least
  }
  const other = otherEnds(whole)
  if (other === whole) return match
  const matchOther = plainMatcher(other, within)
  return (...texts) => Math.max(match(...texts), matchOther(...texts))
}

/**
 * For texts that somebody half remembers, such as the "haven" of Whitehaven. Shorter words are within too many others, and
 * count there only where nothing else answers.
 */
export function halfRemembered<Item>(query: string, find: (match: PlainMatcher) => Item[]): Item[] {
  const found = find(plainMatcher(query, 5))
  return found.length > 0 ? found : find(plainMatcher(query, 3))
}

/**
 * For searches that lead somewhere. Where nothing answers all words, whatever answers some of them does: who asks how to
 * "start a fight with goblins" means the fight.
 */
export function answersTo<Item>(query: string, find: (match: PlainMatcher) => Item[]): Item[] {
  const found = find(plainMatcher(query))
  if (found.length > 0) return found
  const words = searchTerms(query).map((word) => plainMatcher(word))
  return find((...texts) => words.reduce((sum, match) => sum + match(...texts), 0))
}

type PlainTexts = readonly [name: string, more: string, called: string]

/** For things that never change: their texts are made plain once, and compared with each letter typed. */
export function plainTextsOf<Item extends object>(
  read: (item: Item) => readonly [name: string, more: string, called?: string | undefined],
): (item: Item) => PlainTexts {
  const known = new WeakMap<Item, PlainTexts>()
  return (item) => {
    const before = known.get(item)
    if (before) return before
    const [name, more, called = ''] = read(item)
    const texts = [plainText(name), plainText(more), plainText(called)] as const
    known.set(item, texts)
    return texts
  }
}

/** The same for texts as people wrote them. */
export function matcher(query: string): (name: string, ...more: (string | undefined)[]) => number {
  const match = plainMatcher(query)
  return (name, ...more) => {
    const plain = plainText(name)
    return match(plain) || (more.length > 0 ? match(plain, plainText(more.join('\n'))) : 0)
  }
}

/** What answers a search, the best first, and what answers it equally well in the order given. */
export function bestFirst<Item>(items: readonly Item[], rankOf: (item: Item) => number): Item[] {
  return [...groupBy(items, rankOf)]
    .filter(([rank]) => rank > 0)
    .toSorted(([a], [b]) => b - a)
    .flatMap(([, found]) => found)
}
