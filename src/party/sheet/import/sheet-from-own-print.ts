import { coinNames } from '#model/base/money/coins.ts'
import { abilityKeys, skillNames } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'

/** The headings of a printed sheet (`PrintedSheet`). */
const headings = [
  'Saving throws',
  'Skills',
  'Attacks',
  'Resources',
  'Spells',
  'Spell slots',
  'Equipment',
  'Features',
  'Description',
  'Notes',
] as const

/** What stands above them; on a narrow page, some of it comes later in the text. */
const fact = /^(?:HP|AC|Speed|Initiative|Proficiency|Hit dice|Passive Perception|Conditions) \S|^Experience \d/

/** What browsers print around a page: its title, address and number, and the time. */
const margin = / · Coinreckoner$|^https?:\/\/|^\d+\/\d+$|^\d+\/\d+\/\d+, /

/** Reads a sheet that this application printed, also from a photo of it. Any other document gives nothing. */
export function sheetFromOwnPrint(text: string): SheetReading | undefined {
  return sheetFromPrint(text) ?? sheetFromPrint(asPrinted(text))
}

/** On a photo, dots are read as dashes, small capitals as any letters, and what stands in a row as one line. */
function asPrinted(text: string): string {
  return text
    .replaceAll(' - ', ' · ')
    .replaceAll(/\s*\b(str|dex|con|int|wis|cha) ?(?=\d)/gi, (_, label: string) => `\n${label.toUpperCase()} `)
    .replaceAll(/^(?:HP|Hit ?dice) .*/gm, (row) =>
      row.replaceAll(/ +(?=(?:AC|Speed|Initiative|Proficiency|Hit ?dice|Passive Perception|Experience) )/g, '\n'),
    )
}

function sheetFromPrint(text: string): SheetReading | undefined {
  const lines = text.split('\n').filter((line) => line.trim() && !margin.test(line))
  const about = lines.findIndex((line) => /^Level \d+(?: · |$)/.test(line))
  // A heading may be missing on a photo; what else begins like this has no such line of facts.
  const isOwn = lines.includes(headings[0]) || lines.some((line) => /^Passive Perception \d+$/.test(line))
  const first = lines.findIndex((line, at) => at > about && headings.some((heading) => heading === line))
  if (about < 1 || first < 0 || !isOwn) return undefined

  const parts = new Map<string, string[]>()
  let part: string[] = []
  for (const line of lines.slice(first))
    if (headings.some((heading) => heading === line) && !parts.has(line)) parts.set(line, (part = []))
    else if (!fact.test(line)) part.push(line)
  const textOf = (heading: (typeof headings)[number]) => (parts.get(heading) ?? []).join('\n')
  const find = (pattern: string, where = lines.join('\n')) => new RegExp(`^${pattern}`, 'm').exec(where)?.[1]
  const bonus = (name: string, where: string) => find(`${name}[\\s●]*([+-]\\d+)`, where)

  const [level = '', species, classes = '', background] = (lines[about] ?? '').slice('Level '.length).split(' · ')
  const [coins = '', ...equipment] = textOf('Equipment').split('\n')
  return sheetFromForm([
    ['Character name', lines[about - 1]],
    ['Class level', /\d/.test(classes) ? classes : `${classes} ${level}`],
    ['Species', species],
    ['Background', background],
    ...abilityKeys.flatMap((key) => {
      const label = key.toUpperCase()
      return [[key, find(`${label} ?(\\d+)`)] as const, [`${key} save`, bonus(label, textOf('Saving throws'))] as const]
    }),
    ...skillNames.map((skill) => [skill, bonus(skill, textOf('Skills'))] as const),
    ['HP current', find('HP (\\d+)')],
    ['HP max', find('HP \\d+ ?/ ?(\\d+)')],
    ['HP temp', find('HP .*\\+(\\d+) temp')],
    ['AC', find('AC (\\d+)')],
    ['Speed', find('Speed (.+)')],
    ['Initiative', find('Initiative ([+-]\\d+)')],
    ['Proficiency', find('Proficiency ([+-]\\d+)')],
    ['Hit dice', find('Hit ?dice (.+)')],
    ['Passive Perception', find('Passive Perception (\\d+)')],
    ['Experience', find('Experience (\\d+)')],
    ['Conditions', find('Conditions (.+)')],
    ['Attacks', textOf('Attacks').replaceAll(' to hit', '')],
    ['Spells', textOf('Spells').replace(/^(.*?) · (Cantrip|Level \d)\b.*$/gm, '$2: $1')],
    ['Equipment', equipment.join('\n')],
    ...coinNames.map((coin) => [coin, new RegExp(`([\\d,]+) ${coin}`).exec(coins)?.[1]] as const),
    ['Features', textOf('Features')],
    ['Traits', textOf('Description')],
    ['Resources', textOf('Resources').replaceAll(/ · (\d+) of (\d+)$/gm, ' ($1/$2)')],
    ...(['Spell slots', 'Notes'] as const).map((heading) => [heading, textOf(heading)] as const),
  ])
}
