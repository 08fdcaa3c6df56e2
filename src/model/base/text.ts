/** Cuts a text to a length without leaving half of a character that takes two code units, such as an emoji. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text
  const last = text.charCodeAt(length - 1)
  const splitsPair = last >= 0xd800 && last <= 0xdbff
  return text.slice(0, splitsPair ? length - 1 : length)
}

/**
 * What people put before each line of a list: "- Rope", "• Rope", "1. Rope", "[x] Rope", and the Japanese without a blank:
 * "・ロープ", "１．ロープ". Word processors take theirs from fonts of signs, whose letters mean nothing elsewhere. Several
 * messages copied out of a chat each begin with when they were sent, and by whom: "[19:04, 12/3/2026] Dana: Rope",
 * "12.03.26, 19:04 - Dana: Rope".
 */
export const listMark =
  /^[^\S\n]*(?:(?:[-*·•●○◦■▪‣–—☐☑✓\p{Co}]|\[[ x]?\]|(?:\[[^\]\n]*\d:\d\d[^\]\n]*\]|[\d./]{6,10},? \d\d?:\d\d(?:\s?[ap]m)? -)[^:\n]{1,40}:|\d{1,2}[.)])[^\S\n]+|(?:・|\p{Nd}{1,2}[．、])[^\S\n]*)+(?=\S)/gimu

/** Whether nothing of a text can be seen, though something is there: what joins letters or turns their direction, alone. */
export function isInvisible(text: string): boolean {
  return text.trim() !== '' && /^[\s\p{Default_Ignorable_Code_Point}\p{Cf}\p{Cc}\u2800]+$/u.test(text)
}

/** What somebody lists with commas between, whichever of them their keyboard has. */
export const splitAtCommas = (text: string) =>
  text
    .split(/[,،、，]/)
    .map((part) => part.trim())
    .filter(Boolean)

/** "1 item", "2 items"; `things` is for whatever takes more than an "s". */
export function countOf(count: number | string, thing: string, things = `${thing}s`): string {
  return `${count} ${Number(count) === 1 ? thing : things}`
}

/** "a unicorn", "an innkeeper", "an hour": as it is spoken, as far as letters tell. */
export function withArticle(thing: string): string {
  const isOpen = /^(?:[aeio]|u(?!ni[cfoqtv]|ran|s[eu]|t[eo])|honest|honou?r|hour|heir)/i.test(thing)
  return `${isOpen && !/^(?:eu|ewe|once\b|one\b)/i.test(thing) ? 'an' : 'a'} ${thing}`
}

/** "a Rope", "an Orb", "3 × Torch"; what comes in pairs or has an article of its own takes none. */
export function piecesText(quantity: number, name: string): string {
  if (quantity > 1) return `${quantity} × ${name}`
  if (/^(?:(?! of ).)*s(?: of |$)|^(?:the|an?|some) |^[^a-z]/i.test(name)) return name
  return withArticle(name)
}

/** Of one of a campaign's lists: "The purses contain duplicate IDs.", "The ledger contains …". */
export function listContains(list: string, what: string): string {
  return `The ${list} ${list.endsWith('s') ? 'contain' : 'contains'} ${what}.`
}

/** For a word of its own in a list or on a button: "apothecary" reads "Apothecary". */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** What somebody wrote, where another sentence follows: "Not today" gets its full stop. */
export function asSentence(text: string): string {
  return /[.!?…。！？؟][\p{Pf}\p{Pe}"']*$/u.test(text) ? text : `${text}.`
}

/** "day", "7 days": after "per" or "every". */
export function periodText(days: number): string {
  return days === 1 ? 'day' : countOf(days, 'day')
}

/** "1/1.3888888888888888 days" as "1/1.39 days": records keep their figures exact, readers don't. */
export function roundFigures(text: string): string {
  return text.replaceAll(/\d+\.\d{3,}/g, (figure) => `${Number(Number(figure).toFixed(2))}`)
}

/** Of "Ana the Brave", "Ana"; the whole name where its first word tells nobody: "The Hound", "O Corvo", or "Shadow 2" beside a "Shadow". */
export function firstName(name: string, people: readonly { readonly name: string }[]): string {
  const first = firstWord(name)
  const isTaken = people.some((other) => other.name !== name && firstWord(other.name) === first)
  return isTaken || title.test(first) ? name : first
}

/** Before "🔥 Ember" stands no letter at all, and "Bo" is a name. */
const title =
  /^(\P{L}*|\p{L}\.?|an|as|de|el|il|os|um|un|(?:dr|mrs?|ms|st)\.?|the|old|sir|dame|lord|lady|master|brother|sister|father|mother|captain|doctor|king|queen|baron|der|die|das|l[aeo]s?|don|dom|do[nñ]a|frau|herr|pani?|saint|são)$/iu

const firstWord = (name: string) => name.trim().split(/\s/)[0] ?? name

/** "Ana", "Ana and Ben", "Ana, Ben and Cleo". */
export function joinNames(names: readonly string[]): string {
  return names.length < 2 ? (names[0] ?? '') : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`
}

/** Text order that is the same on every device, unlike the device's own language. */
export function byCodeUnit(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}

/** The order of records that every device agrees on. */
export function byId(a: { readonly id: string }, b: { readonly id: string }): number {
  return byCodeUnit(a.id, b.id)
}

const arabicOrHebrew = String.raw`[\p{Script=Arabic}\p{Script=Hebrew}]\p{M}*`
const arabicPhrase = new RegExp(String.raw`${arabicOrHebrew}(?:[ \p{Nd}\u200C'’"־.،؛؟-]*${arabicOrHebrew})*`, 'gu')

/**
 * Keeps a sentence of ours in its order around an Arabic or Hebrew name. Browsers would draw the figures behind the name on
 * its other side, "3 → 5" the other way round, and begin at the right where the name stands first. And after "Who did it?",
 * no sentence ends a second time.
 */
export function aroundNames(sentence: string): string {
  const told = sentence.replaceAll(/(?<=[?!…])\.(?=\s|$)/g, '')
  if (/^[\n -~]*$/.test(told) || told.includes('\u2067')) return told
  return told.replaceAll(arabicPhrase, '\u2067$&\u2069')
}

/** How many bytes a text takes in a file. */
export function utf8Length(text: string): number {
  let bytes = 0
  for (const character of text) {
    const code = character.codePointAt(0) ?? 0
    bytes += code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4
  }
  return bytes
}
