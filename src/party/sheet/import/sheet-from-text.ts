import { abilityKeys } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { withEnglishCoins } from '#model/base/money/read-money.ts'
import { isFact } from '#model/rules/sheet-import/coins-in-text.ts'
import {
  cleanFieldValue,
  equipmentNames,
  normalizeFieldKey,
  saysNothing,
  sheetAbilities,
  sheetFromFields,
  sheetSkills,
} from '#model/rules/sheet-import/sheet-fields.ts'
import { looseAttacks, looseSpells, spellHeader } from '#model/rules/sheet-import/sheet-lists.ts'
import {
  abilityNames,
  blanks,
  isSheetLabel,
  labelPattern,
  longTexts,
  unadorned,
  withFactsApart,
} from './sheet-labels.ts'
import { trainingIn } from './told-training.ts'

/** Ends a number: what goes on would make another one of it. */
const whole = "(?! ?\\d|[a-z]|[.,'’]\\d)"

/** Where an ability's name may begin: on a line of its own, or after the number or the gap that ends the one before. */
const begin =
  '(?<=^[^\\S\\n]?|^[^\\S\\n]*[-*][^\\S\\n]|[^\\S\\n]{2}|[|•·\\t][^\\S\\n]?|[\\d)] ?(?:[,;|/][^\\S\\n]?|[^\\S\\n]))'
/** "STR 8", "STR: 8", "STR=8", "STR (8)". */
const leadsOn = '(?:[\\s:([]+|=)'

const numbers = {
  ac: 'armou?r class|ac',
  initiative: 'initiative|init',
  hp: 'hit points|hp',
  hpcurrent: 'current (?:hp|hit points)',
  hpmax: 'hit point maximum|max(?:imum)? (?:hp|hit points)|(?:hp|hit points) max(?:imum)?',
  hptemp: 'temp(?:orary)? (?:hp|hit points)',
  profbonus: 'prof(?:iciency)?(?: bonus)?',
}

/** A group may stand in one document. Each has a class; a familiar has only a name, which stands on each page. */
export function charactersIn(text: string): { name: string; text: string }[] {
  const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()
  const named = [...text.matchAll(/^[^\S\n]*(?:character(?: name)?|name) ?[:-] ?(\S+)/gim)]
    .map(({ 1: name = '', index }) => ({ name, index }))
    .filter(({ index }, at, all) => /\bclass\b/i.test(text.slice(index, all[at + 1]?.index).slice(0, 200)))
    .filter(({ name }, at, all) => all.findIndex((other) => isSame(other.name, name)) === at)
  return named.map(({ name, index }, at) => ({ name, text: text.slice(at && index, named[at + 1]?.index) }))
}

const companion =
  /^.{0,40}\b(?:companion|familiar|pet|mount|steed|hireling|henchm[ae]n|retainer|follower|sidekick|squire|homunculus|steel defender|beast of the \w+|wolf|dog|horse|pony|mule|owl|raven|hawk)s?\b/i

/** What many tell of companions, too. */
const tellings = [
  abilityNames,
  '[csegp]p|coins?|money|gold|silver',
  equipmentNames.join('|'),
  'background|backstory|notes|spells|features|feats|proficiencies',
].map((names) => new RegExp(`(?<![a-z])(?:${names})(?![a-z])`, 'i'))

/** Potions and spells give hit points back, and are nobody: "2d4+2 hit points". */
const healing = /\dd\d+[ +\d]*(?:hp|hit points?)\b|\b(?:heal|regain|restor)/i

/**
 * Below their character, many write what their wolf, familiar or hireling has: somebody has hit points again. It goes on
 * until something comes that wasn't told of the character yet.
 */
export function withCompanionApart(text: string): { own: string; companions: string } {
  const lines = text.split('\n')
  const isAlive = (line: string) => /\b(?:hp|hit points?)\b/i.test(line) && /\d/.test(line) && !healing.test(line)
  // On a photo, empty lines stand between them.
  const isCompanion = (at: number) => lines.slice(at).filter(Boolean).slice(0, 4).some(isAlive)
  const start = lines.findIndex(
    (line, at) => companion.test(line) && lines.slice(0, at).some(isAlive) && isCompanion(at),
  )
  if (start < 0) return { own: text, companions: '' }
  const [title = '', ...below] = lines.slice(start)
  const before = lines.slice(0, start).join('\n')
  const untold = tellings.filter((telling) => !telling.test(before))
  const end = isAlive(title) ? 0 : below.findIndex((line) => untold.some((telling) => telling.test(line)))
  const companions = lines.splice(start, end < 0 ? lines.length : end + 1)
  return { own: lines.join('\n'), companions: companions.join('\n') }
}

/** Reads a sheet out of running text: a page's, or what was recognised on a picture. */
export function sheetFieldsFromText(source: string): SheetReading | undefined {
  const written = unadorned(withEnglishCoins(charactersIn(source)[0]?.text ?? source))
    .replace(/\r\n?/g, '\n')
    // A list goes on on the next page.
    .replace(/\n?\f\n?/g, '\n')
    .replaceAll('\u00a0', ' ')
    .replace(/[\u2212\u2013]/g, '-')
    // "WIS +9*", where a star marks training.
    .replaceAll(/(?<=[+-]\d{1,2})\*/g, '')
  const text = withListsTogether(withFactsApart(written))
  const fields = new Map<string, string>()
  const put = (key: string, value: string | undefined) => {
    const clean = cleanFieldValue(value)
    if (clean) fields.set(key, clean)
  }
  const singles = withValuesBehind(text)
  const find = (pattern: string) => new RegExp(pattern, 'im').exec(singles)
  const labelled = (...labels: string[]) => labels.map((label) => valueBeside(singles, label)).find(Boolean)

  put('charactername', labelled('character name', 'name', 'character(?= ?:)'))
  put('classlevel', labelled('class\\s*[&/]\\s*level', 'class and level', 'class'))
  put('subclass', labelled('subclass'))
  put('race', labelled('race', 'species'))
  put('background', labelled('background'))
  put('alignment', labelled('alignment'))
  put('level', labelled('level'))
  put(
    'xp',
    labelled('experience points', 'experience', 'xp\\b') ??
      find(`${begin}(?:xp|experience)(?: points)? (\\d.{0,40})`)?.[1] ??
      find(`(?<![\\d.,])(\\d[\\d.,'’ ]{0,12}xp\\b)`)?.[1],
  )
  put('speed', labelled('speed') ?? find(`${begin}speed (\\d[\\d.,]*(?:\\s*(?:ft|feet|m|met(?:re|er)s)\\b\\.?)?)`)?.[1])
  for (const key of abilityKeys) {
    const name = `${begin}(?:${key}|${sheetAbilities[key]})`
    const score = (number: string) =>
      find(
        `${name}${leadsOn}(${number})(?!\\d|[.,]\\d)(?: ?[(/|]? ?([+-]?\\d{1,2})\\)?(?![\\d:])(?:[ |/]+([+-]\\d{1,2})(?!\\d))?)?`,
      )
    // "STR +3 (16)" is one, too; a mere "Strength +5" may be what it saves with.
    // Behind its modifier, a table may have what it saves with.
    const [, told, modifier, save] = score('\\d{1,2}') ?? score('[+-]\\d{1,2}') ?? []
    put(key, told)
    put(`${key}mod`, modifier)
    put(`${key}save`, find(`${name}\\s+(?:save|saving throw)[\\s:]+([+-]?\\d{1,2})`)?.[1] ?? save)
  }
  // What is there without being a number is still told: nobody should miss it.
  for (const [key, labels] of Object.entries(numbers))
    put(
      key,
      (
        find(`${begin}(?:${labels})${leadsOn}([+-]?\\d{1,4})${whole}`) ??
        find(`^${blanks}(?:${labels})${blanks}:(.{1,40})`)
      )?.[1],
    )
  put('hpmax', find(`${begin}(?:hit points|hp)[\\s:]+\\d{1,4}\\s*/\\s*(\\d{1,4})`)?.[1])
  put('hitdice', find('hit (?:point )?dice[\\s:]+(\\d*d\\d+(?:\\s*[+/,]\\s*\\d*d\\d+)*)')?.[1])
  for (const [skill, [key = '']] of sheetSkills)
    put(key, find(`${begin}${skill}(?: ?\\([a-z ]+\\))?${leadsOn}([+-]?\\d{1,2})`)?.[1])

  for (const [key, word] of trainingIn(text)) if (!fields.has(key)) put(key, word)

  for (const [heading, sections] of sectionsIn(text)) put(normalizeFieldKey(heading), sections.join('\n'))
  if (![...fields.keys()].some((key) => key.startsWith('attacks'))) put('attacks', looseAttacks(text))
  const spells = looseSpells(text)
  const [firstSpells = ''] = spells.split('\n')
  if (![...fields.values()].some((told) => told.includes(firstSpells))) put('spellslist', spells)
  return sheetFromFields(fields, undefined, written)
}

/**
 * Scores in lines of their own may stand above their names, as all else does then. The abilities tell, or else all labels;
 * where these don't, there are no scores.
 */
function withValuesBehind(text: string): string {
  const turned = text.split('\n').toReversed().join('\n')
  const scores = new RegExp(`^(${blanks}${abilityNames}${blanks}:?${blanks}\\n)(?=\\s*\\d{1,2}${blanks}$)`, 'gim')
  const labels = new RegExp(`^${blanks}(?:${labelPattern})${blanks}\\n(?!\\s*(?:${labelPattern})${blanks}$)`, 'gim')
  const count = (lines: string, pattern: RegExp) => lines.match(pattern)?.length ?? 0
  if (count(text, scores) + count(turned, scores) === 0) return text
  const lead = [scores, labels].map((pattern) => count(text, pattern) - count(turned, pattern)).find(Boolean)
  if (!lead) return text.replaceAll(scores, '$1?')
  return lead > 0 ? text : turned
}

/** What stands after a label, on its line or the next; another label there means that nothing does. */
function valueBeside(text: string, label: string): string | undefined {
  const found = new RegExp(`^${blanks}${label}${blanks}(:${blanks}(?=\\S)|:?${blanks}\\n)([^\\n]{1,80})`, 'im').exec(
    text,
  )
  const value = found?.[2]?.trim()
  return found?.[1]?.endsWith('\n') && value && isSheetLabel(value) ? undefined : value
}

/** "money 96gp 12sp", without a colon. */
const purseLine = /^\s*(?:coins?|money|gold|purse|wallet)\s+\d/i

const heading = new RegExp(`^${blanks}(${longTexts}|spellcasting)${blanks}(?::(.*))?$`, 'i')

/**
 * What stands under each heading, down to the next label, or beside it, with what no longer fitted on its line. The spells of
 * each level belong to their heading, whatever is beside it: "Spellcasting: DC 15" above "Cantrips: Light".
 */
function sectionsIn(text: string): Map<string, string[]> {
  const sections = new Map<string, string[]>()
  const lines = text.split('\n')
  for (const [start, line] of lines.entries()) {
    const [, title, told] = heading.exec(line) ?? []
    if (!title) continue
    const beside = told?.trim()
    const isOfSpells = (next: string) => /^spell/i.test(title) && spellHeader.test(next.trim())
    const goesOn = (next: string, before = '') =>
      isOfSpells(next) ||
      (!isSheetLabel(next) && (!beside || (isWrapped(before) && !isFact(next) && !purseLine.test(next))))
    let end = start + 1
    while (end < lines.length && goesOn(lines[end] ?? '', lines[end - 1])) end += 1
    const section = [beside, ...lines.slice(start + 1, end)].join('\n').trim().replaceAll(wrap, ' ')
    if (/^(?:cantrips:?)?$/i.test(section) || saysNothing.test(section)) continue
    const name = title.toLowerCase()
    sections.set(name, [...(sections.get(name) ?? []), section])
  }
  return sections
}

const goodsBeside = new RegExp(`^${blanks}(?:${equipmentNames.join('|')}):.*,`, 'i')
/** A fact, an attack or coins. */
const isOther = new RegExp(`:|\\dd\\d|^${blanks}(?:(?:${labelPattern})\\b.*\\d|[\\d.,]+ ?[csegp]p\\b)`, 'i')

/** "1st level: Alarm, Disguise" above "Self, Sleep": what no longer fitted on a line of spells or goods goes on in it. */
function withListsTogether(text: string): string {
  const together: string[] = []
  let before = ''
  let full = Infinity
  for (const line of text.split('\n')) {
    const isWrapped = before.length >= full && before.includes(',') && line.trim() !== ''
    const starts = spellHeader.test(line.trim()) ? 40 : goodsBeside.test(line) ? 60 : undefined
    // The "Servant" of somebody "Unseen" goes on with the list; "Second Wind", on a line of its own, is the next thing.
    const isOfList = before.endsWith(',') || /^\s*(?:\p{Ll}|\S+\s*$)|,/u.test(line)
    const goesOn = !starts && isWrapped && isOfList && !isOther.test(line) && !isSheetLabel(line)
    if (goesOn) together.push(`${together.pop()} ${line.trim()}`)
    else together.push(line)
    full = starts ?? (goesOn ? full : Infinity)
    before = line.trim()
  }
  return together.join('\n')
}

/** Where a long line goes on in the middle of a sentence, or of a thing's name. */
const wrap = /(?<=[^\n]{40})\n(?=[a-z])|(?<=[^\n]{40} (?:of|the|and|with))\n/g

/** Whether what stands on a line may go on below it. */
const isWrapped = (line: string) => line.trim().length >= 40 || /[,;]\s*$/.test(line)
