import { clamp } from '#model/base/clamp.ts'
import { coinNames } from '#model/base/money/coins.ts'
import { abilityKeys, abilityModifier, byAbility, skillNames } from '#model/records/characters/abilities.ts'
import {
  type CharacterSheet,
  longSheetText,
  shortSheetText,
  type TrainingEntry,
} from '#model/records/characters/character-sheet.ts'
import { fieldsInReading } from '#model/rules/sheet-import/fields-in-reading.ts'
import { sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'
import { sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'

/** The headings of a printed sheet (`PrintedSheet`), in their order. */
const headings = [
  'Saving throws',
  'Skills',
  'Attacks',
  'Resources',
  'Spells',
  'Spell slots',
  'Equipment',
  'Item notes',
  'Features',
  'Description',
  'Notes',
] as const

/** What each list on our paper has. Sheets that people type have the same headings, and write below them as they like. */
const marks = [
  ['Attacks', / · [+-]\d+ to hit/],
  ['Resources', / · \d+ of \d/],
  ['Spells', /^Spell attack [+-]\d+ · /],
  ['Spell slots', / · \d+ of \d/],
  ['Equipment', /^Coins: /],
] as const

/** What stands above them; on a narrow page, some of it comes later in the text. */
const fact = /^(?:HP|AC|Speed|Initiative|Proficiency|Hit dice|Passive Perception|Conditions)(?= \S)|^Experience(?= \d)/

/** What browsers print around a page: its title, address and number, and the time. */
const margin = / · Coinreckoner$|^https?:\/\/|^\d+(?:\/| of )\d+$|^(?:\d+[./-] ?){2}\d+,? \d+[:.]\d\d(?: ?[ap]m)?$/i

interface OwnPrint {
  sheet: CharacterSheet
  /** The fields that are on the paper. */
  supplied: string[]
}

/** Reads a sheet that this application printed, also from a photo of it. Any other document gives nothing. */
export function sheetFromOwnPrint(text: string): OwnPrint | undefined {
  return sheetFromPrint(text) ?? sheetFromPrint(asPrinted(text))
}

const trainedLine = new RegExp(`^(${[...abilityKeys, ...skillNames].join('|')}) ([oe©®°•]{1,2})$`, 'gim')

/** On a photo, dots are read as dashes or letters, small capitals as any letters, and what stands in a row as one line. */
function asPrinted(text: string): string {
  return text
    .replaceAll(/ - |(?<=to hit)\W+(?=\w)/g, ' · ')
    .replaceAll(trainedLine, (_, name: string, marks: string) => `${name} ${'●'.repeat(marks.length)}`)
    .replaceAll(/(?<!\s)\s*\b(str|dex|con|int|wis|cha) ?(?=\d)/gi, (_, label: string) => `\n${label.toUpperCase()} `)
    .replaceAll(/^(?:HP|Hit ?dice) .*/gm, (row) =>
      row.replaceAll(/ +(?=(?:AC|Speed|Initiative|Proficiency|Hit ?dice|Passive Perception|Experience) )/g, '\n'),
    )
}

function sheetFromPrint(text: string): OwnPrint | undefined {
  const lines = text.split('\n').filter((line) => line.trim() && !margin.test(line))
  const about = lines.findIndex((line) => /^Level \d+(?: · |$)/.test(line))
  // A heading may be missing on a photo; what else begins like this has no such line of facts.
  const isOwn = lines.includes(headings[0]) || lines.some((line) => /^Passive Perception \d+$/.test(line))
  const isHeaded = lines.some((line, at) => at > about && headings.some((heading) => heading === line))
  if (about < 1 || !isHeaded || !isOwn) return undefined

  const parts = partsOf(lines.slice(about + 1))
  const lists = marks.filter(([heading]) => parts.has(heading))
  const ours = lists.filter(([heading, mark]) => parts.get(heading)?.some((line) => mark.test(line)))
  if (ours.length * 2 <= lists.length) return undefined
  const room = Math.max(...[...parts.values()].flat().map(({ length }) => length))
  const part = (heading: (typeof headings)[number]) => parts.get(heading) ?? []
  const find = (pattern: string, where: readonly string[] = lines) =>
    new RegExp(`^${pattern}`, 'm').exec(where.join('\n'))?.[1]
  const bonus = (name: string, where: readonly string[]) => find(`${name}[\\s●]*([+-]\\d+)`, where)
  const coins = part('Equipment').find((line) => line.startsWith('Coins: '))
  const reading = sheetFromForm([
    ['Character name', lines[about - 1]],
    ...abilityKeys.flatMap((key) => {
      const label = key.toUpperCase()
      return [[key, find(`${label} ?(\\d+)`)] as const, [`${key} save`, bonus(label, part('Saving throws'))] as const]
    }),
    ...skillNames.map((skill) => [skill, bonus(skill, part('Skills'))] as const),
    ['HP current', find('HP (\\d+)')],
    ['HP max', find('HP \\d+ ?/ ?(\\d+)')],
    ['HP temp', find('HP .*\\+(\\d+) ?temp')],
    ['AC', find('AC (\\d+)')],
    ['Speed', find('Speed (.+)')],
    ['Initiative', find('Initiative ([+-]\\d+)')],
    ['Proficiency', find('Proficiency ([+-]\\d+)')],
    ['Hit dice', find('Hit ?dice (.+)')],
    ...coinNames.map((coin) => [coin, new RegExp(`([\\d,]+) ${coin}`).exec(coins ?? '')?.[1]] as const),
  ])
  if (!reading) return undefined

  const plain = sheetFromReading(reading, reading.name)
  const [level, ...who] = (lines[about] ?? '').slice('Level '.length).split(' · ')
  const [species, classes, background] = who.map((told) => (told === '—' ? '' : shortSheetText(told)))
  const texts = (['features', 'description', 'notes'] as const).map((field) => {
    const heading = headings.find((one) => one.toLowerCase() === field)
    return [field, longSheetText(withoutBreaks(heading ? part(heading) : [], room))] as const
  })
  const conditions = find('Conditions (.+)')
  const xp = find('Experience (\\d{1,8})$')
  const found: Partial<CharacterSheet> = {
    level: clamp(Number(level), 1, 20),
    ...(species && { species }),
    ...(classes && { classes }),
    ...(background && { background }),
    ...(conditions && { conditions: shortSheetText(conditions) }),
    ...(xp && { xp: Number(xp) }),
    ...Object.fromEntries(texts.filter(([, told]) => told)),
    ...listsOf(part, room, plain),
  }
  const trained = (name: string, where: readonly string[], entry: TrainingEntry): TrainingEntry => {
    const rank = Math.min(2, find(`${name}\\s*(●+)`, where)?.length ?? 0)
    return { rank, extra: clamp(entry.extra - rank * plain.proficiency, -100, 100) }
  }
  const skills = skillNames.flatMap((name) => {
    const entry = plain.skills[name]
    return entry ? [[name, trained(name, part('Skills'), entry)]] : []
  })
  return {
    sheet: {
      ...plain,
      coins: reading.coins,
      saves: byAbility((key) => trained(key.toUpperCase(), part('Saving throws'), plain.saves[key])),
      skills: Object.fromEntries(skills),
      ...found,
    },
    supplied: [...new Set([...fieldsInReading(reading), ...Object.keys(found)])],
  }
}

/** The lines below each heading. The last line that reads like one is it: texts of the user stand before it. */
function partsOf(lines: readonly string[]): Map<string, string[]> {
  const told = new Set<string>()
  const others = lines.filter((line) => {
    const [label] = fact.exec(line) ?? []
    const isFirst = label !== undefined && !told.has(label)
    if (isFirst) told.add(label)
    return !isFirst
  })
  const parts = new Map<string, string[]>()
  let end = others.length
  for (const heading of headings.toReversed()) {
    const at = others.slice(0, end).lastIndexOf(heading)
    if (at < 0) continue
    parts.set(heading, others.slice(at + 1, end))
    end = at
  }
  return parts
}

type Part = (heading: (typeof headings)[number]) => string[]

/** A text as it was written: where the next word had no room on its line, only the paper broke it. */
function withoutBreaks(lines: readonly string[], room: number): string {
  const isFull = (line: string, next: string) =>
    room > 60 && line.length + (next.split(' ', 1)[0] ?? '').length > 0.87 * room
  return lines.map((line, at) => (at === 0 ? '' : isFull(lines[at - 1] ?? '', line) ? ' ' : '\n') + line).join('')
}

/** What stands in lists, as far as the paper has any. */
function listsOf(part: Part, room: number, { scores, proficiency }: CharacterSheet): Partial<CharacterSheet> {
  const textOf = (lines: readonly string[]) => longSheetText(withoutBreaks(lines, room))
  const attacks = entriesIn(part('Attacks'), /^(.+?) · ([+-]\d{1,2}) to hit(?: · (.*))?$/).map(
    ({ found: [name = '', bonus, damage = ''], text }) => ({
      name: shortSheetText(name),
      bonus: Number(bonus),
      damage: shortSheetText(damage),
      notes: textOf(text),
    }),
  )
  const spells = entriesIn(part('Spells'), /^(.+?) · (?:Cantrip|Level (\d))( · Prepared)?(?: · (.*))?$/).map(
    ({ found: [name = '', level = 0, prepared, formula = ''], text }) => ({
      name: shortSheetText(name),
      level: Number(level),
      prepared: prepared !== undefined,
      description: textOf(text),
      formula: shortSheetText(formula),
      source: '',
    }),
  )
  const [, attack, dc, ability] =
    /^Spell attack ([+-]\d+) · Spell save DC (\d+) · (\w{3})$/.exec(part('Spells')[0] ?? '') ?? []
  const spellAbility = abilityKeys.find((key) => key.toUpperCase() === ability)
  const bonus = spellAbility ? abilityModifier(scores[spellAbility]) + proficiency : 0
  const resources = entriesIn(part('Resources'), /^(.+) · (\d{1,4}) of (\d{1,4})(?: · (short|long) rest)?$/).map(
    ({ found: [name = '', current, max, rest] }) => ({
      name: shortSheetText(name),
      current: Math.min(Number(current), Number(max)),
      max: Number(max),
      recovery: rest === 'short' || rest === 'long' ? rest : ('manual' as const),
    }),
  )
  const slots = entriesIn(part('Spell slots'), /^Level ([1-9]) · (\d{1,2}) of (\d{1,2})$/).map(
    ({ found: [level, left, max] }) => ({
      level: Number(level),
      max: Number(max),
      used: Math.max(0, Number(max) - Number(left)),
    }),
  )
  const things = part('Equipment').filter((line) => !line.startsWith('Coins: '))
  const equipment = withoutBreaks(things, room)
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [, name = line, quantity = 1] = /^(.+) [×x] ?(\d{1,15})$/.exec(line) ?? []
      return { name, quantity: Number(quantity), weight: 0, equipped: false, notes: '' }
    })
  return {
    ...(spellAbility && {
      spellAbility,
      spellAttackExtra: clamp(Number(attack) - bonus, -100, 100),
      spellDcExtra: clamp(Number(dc) - 8 - bonus, -100, 100),
    }),
    ...Object.fromEntries(
      Object.entries({ attacks, spells, resources, slots, equipment }).filter(([, list]) => list.length > 0),
    ),
  }
}

/** Each line that reads like an entry, with the text below it. */
function entriesIn(lines: readonly string[], pattern: RegExp): { found: (string | undefined)[]; text: string[] }[] {
  const starts = lines.flatMap((line, at) => {
    const match = pattern.exec(line)
    return match ? [{ at, found: match.slice(1) }] : []
  })
  return starts.map(({ at, found }, index) => ({ found, text: lines.slice(at + 1, starts[index + 1]?.at) }))
}
