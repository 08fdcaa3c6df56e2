import type { ClipboardEvent } from 'react'
import { withEnglishCoins } from '#model/base/money/read-money.ts'
import { plainFigures } from '#model/base/money/read-number.ts'
import { joinNames, listMark } from '#model/base/text.ts'
import { namesDebt, sumNamed } from '#model/rules/items/names-money.ts'
import { notThereYet } from '#model/rules/places/not-there-yet.ts'
import { withoutCutWords } from '#platform/printed-lines.ts'
import { toast } from '#platform/toasts.ts'
import { brokenTable, columnsApart, counterTable, priceListTable } from './broken-table.ts'
import { goodsInLine, groupLine, headLine, isSum, lineOfList, sumLine } from '#model/rules/items/line-of-list.ts'
import { cellsOf, goodsOfTable, headsPrices, withCoinsInOne } from './table-of-goods.ts'

/** Goods as the three fields of a form hold them. */
export interface PastedGoods {
  name: string
  price: string
  quantity: string
  /** Only where the form has a field for it. */
  notes?: string
  category?: string
  weight?: string
  /** Whose it is, as a spreadsheet calls them. */
  owner?: string
}

/** A sum such as "340 gp" tells its worth itself. */
export const isWorthTold = ({ name, price }: PastedGoods) => price !== '' || sumNamed(name) !== undefined

/** Whom a form can give things to. */
export interface Owners {
  /** Whether a text names one of them, and nothing else. */
  isOne: (told: string) => boolean
  /** Puts the purses of the owners in place of what they are called. */
  settle: (goods: readonly PastedGoods[]) => PastedGoods[]
}
const nobody: Owners = { isOne: () => false, settle: (goods) => [...goods] }

/** A line alone above others that have figures; where each line stands alone, it is one of them. */
const titleAbove = /^[^\d\n]+\n\s*\n(?=.*\d.*\n.)/
/**
 * Above messages that are copied out of a chat: "Dana — Today at 7:04 PM", or in three lines; "Bruna, [12.03.2026 19:04]";
 * or the time alone.
 */
const chatHead =
  /^.{1,40}(?:\s{1,9}—\s{1,9}|, \[)(?:[\d./-]+,? |\p{L}+ \p{L}{1,3} )?\d{1,2}:\d\d(?:\s?[ap]m)?\]?\r?\n|^[^\S\n]*\d{1,2}:\d\d(?:\s?[ap]m)?\s*\n/gimu

/** "1½ gp", or "½" alone in a cell; half an inch is part of a name. */
const fraction =
  /(?:(?<![\d.,])(\d+) ?)?([¼½¾])(?= ?(?:[csegp][pm]|p[aco]|gold|silver|copper)\b|[^\S\n]*(?:[\t;|]|$))/gim

/** "Longsword 15g", "Bow (1g 5s each)": where a list writes none of its coins in full, those are no grams. */
const shortCoin = /(?<=\d ?[gsc])(?=(?: ?(?:\d+ ?[gsc]|each|ea\.?)\b)*[)\]]?(?: x ?\d+)? *$)/gim
const fullCoin = /\d ?[csegp]p\b/i

/**
 * Chats are full of them: "💰 450 gp", "Longsword 15 gp 🔥", and ":moneybag: 450 gp" where one writes them in words. They would
 * hide a number, part a line, and make another thing of a sword. A "✖️" or "➡️" says something.
 */
const picture = (() => {
  const one = String.raw`(?:(?![©®™✖➕➖➡])\p{Extended_Pictographic}[\uFE0F\u200D\u{1F3FB}-\u{1F3FF}]*|(?<!\S):[a-z][\w+-]+:(?!\S))`
  return new RegExp(String.raw`[^\S\n\t]${one}+(?=[,;:.)\]]|$)|${one}+[^\S\n\t]*`, 'gmu')
})()

const hasChatHead = ({ clipboardData }: ClipboardEvent) => clipboardData.getData('text/plain').search(chatHead) >= 0

/** What is pasted, without what only makes it look like a list or a table. */
function plainText(event: ClipboardEvent): string {
  const copied = withoutCutWords(event.clipboardData.getData('text/plain')).trimEnd().replaceAll(/\r\n?/g, '\n')
  const text = (priceListTable(copied) ?? counterTable(copied))
    .replaceAll(/\*\*|^```.*\n?|^> /gm, '')
    .replaceAll(
      /(?<![\d.,])(\d+(?:[.,]\d)?)k(?= ?[gp]p\b)/gi,
      (_, count: string) => `${Number(count.replace(',', '.')) * 1000}`,
    )
    .replaceAll(
      fraction,
      (_, whole: string = '0', part: string) => whole + (['.25', '.5', '.75']['¼½¾'.indexOf(part)] ?? ''),
    )
    .replaceAll(chatHead, '')
    .replaceAll(picture, '')
    // Arabic, Hindi and wide digits are numbers, too, and Japanese keyboards write "１ｇｐ" behind a "：" or "、".
    .replaceAll(/(?!\d)\p{Nd}(?:[\u066B\u066C，．]?\p{Nd})*|[Ａ-Ｚａ-ｚ：]/gu, plainFigures)
    .replaceAll(/(?<=[csegp]p)、|、(?=\s*\d)/gi, ', ')
  const told = fullCoin.test(text) || (text.match(shortCoin)?.length ?? 0) < 2 ? text : text.replaceAll(shortCoin, 'p')
  // Chats and wikis write "| Rope | 1 gp |" below "|---|---|".
  const bare = told.includes('|') ? told.replaceAll(/^[ |:+=-]+$|^ *\||\| *$/gm, '') : told
  const lines = bare.split('\n').filter((line) => line.trim())
  if (lines.length > 2 && lines.every((line, at) => line.startsWith(`(${at + 1}) `)))
    return bare.replaceAll(/^\(\d+\) /gm, '')
  // Word processors put a tab behind the mark, which parts no cells.
  const isMarked = lines.every((line) => !line.includes('\t') || line.search(listMark) === 0)
  const list = isMarked ? bare.replaceAll(listMark, (mark) => (mark.includes('\t') ? '' : mark)) : bare
  return withEnglishCoins(columnsApart(list.replace(titleAbove, '')))
}

/**
 * The rows of a spreadsheet or the lines of a list that somebody pastes where a name is typed, whatever the order of its
 * columns. Nothing for a mere name. `form` has a value for each of its fields; where its thing `stays` to be added, its notes
 * stay with that.
 */
export function pastedGoods(
  event: ClipboardEvent,
  form: Partial<PastedGoods> = {},
  stays = false,
  owners = nobody,
): PastedGoods[] | undefined {
  const text = plainText(event)
  const line = text.trim()
  const alone = lineOfList(line, false)
  const isMore =
    /\t|\n/.test(line) ||
    goodsInLine(line).length > 1 ||
    alone.price !== '' ||
    // Of "We found 12 gp", the coins are meant.
    (isSum(alone.name) && !isSum(line)) ||
    [nameBefore, nameBehind].some((end) => ownerApart(line, end, owners)[1])
  // One message of a chat is one line by now, which the field alone would get with its head.
  if (!isMore && !hasChatHead(event)) return undefined
  event.preventDefault()
  const rows = withCoinsInOne(brokenTable(text, headsPrices) ?? cellsOf(text) ?? [])
  const isTable = rows.some(({ length }) => length > 1)
  const read = isTable ? goodsOfTable(rows, form, owners.isOne) : goodsOfList(rows.join('\n') || text, form, owners)
  const { leftOut, guessed = [] } = read
  const goods = owners.settle(read.goods.filter(({ name }) => !namesDebt(name)))
  const debts = read.goods.map(({ name }) => name).filter((name) => namesDebt(name) && /\s/.test(name))
  if (debts.length > 0) toast.warning(`Debts are no goods, and were left out: ${joinNames(debts)}.`)
  // What has no field isn't lost without a word.
  if (leftOut.length > 0) toast.warning(`Some columns were left out: there is no field for ${joinNames(leftOut)}.`)
  // What was typed goes with its thing. Some write all of it into the notes, and cut the name out of them.
  const [first] = goods
  const isOthers = stays || (form.name && first?.notes)
  const noted = goods.find(({ name }) => name === form.name) ?? (isOthers ? undefined : first)
  // What is pasted twice stands there once.
  if (noted && form.notes)
    noted.notes = form.notes.includes(noted.notes ?? '') ? form.notes : `${form.notes}\n${noted.notes}`
  if (guessed.length > 0) toast.warning(`The first line was taken as headings: ${joinNames(guessed)}.`)
  return goods
}

const nameBefore = /^([^:=–—]{1,60}?)(?:\s*[:=–—]|\s+[-→])\s*(?=.*\p{L})/u
const nameBehind = /(?:[,;:=@([–—→]|\s-|[-=]>)\s{0,3}(?:(?:for|to) )?((?:[^\s,;:=@()[\]–—→>]|\s(?!-)){1,60})[)\]]?$/iu

/** "Ana: cloak" without whom it names at one end, and their name. */
function ownerApart(line: string, end: RegExp, { isOne }: Owners): [things: string, owner: string] {
  const [, told = ''] = end.exec(line) ?? []
  return told && isOne(told) ? [line.replace(end, '').trim(), told] : [line, '']
}

/** "Cloak (Ana), 50 gp -> Bo" names one behind each. */
function linesOfOwners(line: string, owners: Owners): string[] {
  const parts = line.split(/,\s+(?:and\s+)?|\s+and\s+/)
  return parts.every((part) => ownerApart(part, nameBehind, owners)[1]) ? parts : [line]
}

function goodsOfList(
  text: string,
  form: object,
  owners: Owners,
): { goods: PastedGoods[]; leftOut: string[]; guessed?: string[] } {
  const goods = text
    .replaceAll(listMark, '')
    // A narrow column goes on with "(flask)"; "(3)" counts the next thing.
    .replaceAll(/\n+(?=\((?!x?\s*\d+\s*(?:x|[csegp]p)?\)))|(?<=\([^()\n]*)\n(?=[^()\n]*\))/g, ' ')
    .split(/\n+/)
    .flatMap((line) => linesOfOwners(line, owners))
    .flatMap((line) => {
      const [things, ofAll] = ownerApart(line, nameBefore, owners)
      return goodsInLine(things, ofAll !== '').map((part) => {
        const [thing, owner] = ownerApart(part.replaceAll(/\s+/g, ' ').replace(/[,;]? ?$/, ''), nameBehind, owners)
        return { thing: thing.trim(), ...((owner || ofAll) && { owner: owner || ofAll }) }
      })
    })
    // Where things have owners, "Ana:" above some may be theirs.
    // A row of dashes parts a message.
    .filter(
      ({ thing }) => /[^-–—_=~*]/.test(thing) && ('owner' in form || !thing.endsWith(':')) && !headLine.test(thing),
    )
    // "2 chests with:" counts nothing.
    .map(({ thing, ...owned }) => ({
      ...(thing.endsWith(':') ? { name: thing, price: '', quantity: '' } : lineOfList(thing, 'weight' in form)),
      ...owned,
    }))
    // Among goods with a price, "Weapons" without one stands above some.
    .filter(
      ({ price, quantity, name }, _, all) =>
        !groupLine.test(name) || price || quantity || !all.some((one) => one.price),
    )
    .filter(({ name }) => !sumLine.test(name))
  const leftOut = (['weight', 'notes'] as const).filter((field) => !(field in form) && goods.some((one) => one[field]))
  for (const good of goods) {
    if ('notes' in form && leftOut.length > 0) good.notes = [good.notes, good.weight].filter(Boolean).join('\n')
    for (const field of leftOut) delete good[field]
  }
  return { goods, leftOut: 'notes' in form ? [] : leftOut }
}

/**
 * What is to be added one after the other: what is pasted now, then what still waits from an earlier time, beginning with
 * the one in the fields. A list that is pasted again, or with more in it, waits once; of two hoards that both hold arrows,
 * all do.
 */
export function pastedQueue(
  event: ClipboardEvent,
  inFields: PastedGoods,
  waiting: readonly PastedGoods[],
  owners?: Owners,
): PastedGoods[] {
  const goods = pastedGoods(event, inFields, waiting.length > 0, owners) ?? []
  const nameOf = ({ name }: PastedGoods) => name
  const earlier = goods.length > 0 && waiting.length > 0 ? [inFields, ...waiting].filter(nameOf) : []
  const [now, before] = [goods.map(nameOf), earlier.map(nameOf)]
  const isAgain = now.every((name) => before.includes(name)) || before.every((name) => now.includes(name))
  return [...goods, ...(isAgain ? notThereYet(earlier, nameOf, now) : earlier)]
}
