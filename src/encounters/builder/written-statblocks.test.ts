/*
 * Checks that one creature gives the same numbers however its statblock is written. A generator
 * combines headings, separators, signs and orders of lines into texts, which are joined, split by
 * `statblocksIn` and parsed one by one. Smaller tables before it hold single lines from badly read
 * pictures, numbers that must be refused, and lines that look like the start of another creature.
 */
import { expect, test } from 'vitest'
import { abilityModifier, signedNumber } from '#model/records/characters/abilities.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { parseStatblock, statblocksIn } from './parse-statblock.ts'

/**
 * In the order of `names`. Dexterity is 14, so a text without an initiative must give +2.
 */
const scores = [17, 14, 13, 8, 12, 9]
const names = ['STR', 'DEX', 'CON', 'INT', 'WIS', 'CHA']
const longNames = ['Strength', 'Dexterity', 'Constitution', 'Intelligence', 'Wisdom', 'Charisma']
const attack =
  'Bite. Melee Weapon Attack: +5 to hit, reach 5 ft. Hit: 10 (2d6 + 3) piercing damage and DC 13 Strength save.'

/** The same creature as books of several editions, web pages and people write it. */
function writtenStatblock(chance: Chance): string {
  // Books and web pages use a hyphen, a minus sign or a dash; the scores 8 and 9 bring it into the
  // text.
  const minus = chance.pick(['-', '−', '–', '—'])
  const modifier = (score: number) => signedNumber(abilityModifier(score)).replace(/[-−]/, minus)
  const colon = chance.pick(['', ':'])
  const bold = chance.pick(['', '', '**'])
  const fact = (label: string, value: string) =>
    `${bold}${label}${colon}${bold}${chance.pick([' ', ' ', '\n'])}${value}`
  // The last way, `String`, writes the bare score without its modifier.
  const [score, short] = [
    chance.pick([
      (each: number) => `${each} (${modifier(each)})`,
      (each: number) => `${each}(${modifier(each)})`,
      (each: number) => `${each} ${modifier(each)}`,
      (each: number) => `${each} ${modifier(each)} ${modifier(each)}`,
      String,
    ]),
    chance.pick([names, names.map((name) => name.charAt(0) + name.slice(1).toLowerCase()), longNames]),
  ]
  const each = scores.map((value) => score(value))
  const pairs = short.map((name, at) => `${bold}${name}${bold}${colon} ${each[at]}`)
  const head = chance.pick([
    'Marsh Drake',
    'MARSH DRAKE',
    '## Marsh Drake',
    '**Marsh Drake**',
    '> ## Marsh Drake',
    '___\n**Marsh Drake**',
    'Marsh Drake  CR 1/2',
    'Name: Marsh Drake',
  ])
  // Headings and scores as two rows, as columns, as a table with bars, or as pairs. The last one
  // puts a row of other words above the pairs.
  const abilities = chance.pick([
    `${short.join(' ')}\n${each.join(' ')}`,
    `${short.join('\t')}\n${each.join('\t')}`,
    `${short.join('\n')}\n${each.join('\n')}`,
    `|${short.join('|')}|\n|:---:|:---:|:---:|:---:|:---:|:---:|\n|${each.join('|')}|`,
    short.map((name, at) => `${name}\n${each[at]}`).join('\n'),
    pairs.join('\n'),
    pairs.join(', '),
    pairs.join(' '),
    `${pairs.slice(0, 3).join(' ')}\n${pairs.slice(3).join(' ')}`,
    `${short.slice(0, 3).join(' ')}\n${each.slice(0, 3).join(' ')}\n${short.slice(3).join(' ')}\n${each.slice(3).join(' ')}`,
    `MOD SAVE MOD SAVE MOD SAVE\n${pairs.slice(0, 3).join(' ')}\n${pairs.slice(3).join(' ')}`,
  ])
  const armor = fact(
    chance.pick(['Armor Class', 'AC', 'Armour Class', 'ARMOR CLASS']),
    chance.pick(['15', '15 (natural armor)', '15, touch 12, flat-footed 13']),
  )
  // Now and then the hit points stand behind the dice and before their label, which the second
  // pattern for them has to find.
  const health =
    chance.below(9) === 0
      ? 'Hit Dice: 81d10 (1052 hp)'
      : fact(
          chance.pick(['Hit Points', 'HP', 'hp', 'HIT POINTS']),
          chance.pick(['1,052', '1052 (81d10 + 81)', '1,052 (81d10+81)']),
        )
  // Empty entries leave the line out, and the initiative must then follow from Dexterity.
  const initiative = chance.pick(['', '', 'Initiative +5 (15)', 'Init +5; Senses darkvision 60 ft.', 'Initiative: +5'])
  const rating = chance.pick([
    fact('Challenge', '1/2 (1,100 XP)'),
    fact('Challenge', '1/2 (1100 XP) Proficiency Bonus +2'),
    fact('Challenge Rating', '½ (1,100 XP)'),
    `${fact('CR', '1/2')} (XP 1,100; PB +2)`,
    `${fact('CR', '1/2')}\nXP 1,100`,
  ])
  const speed = fact('Speed', '30 ft., swim 30 ft.')
  const saves = chance.pick([[], [fact('Saving Throws', 'Str +5, Dex +4')], [fact('Skills', 'Perception +3')]])
  // The initiative may share a line with the armor, and the attack with its "DC 13 Strength save"
  // may come before the real scores.
  const parts = chance.pick([
    [armor, health, speed, abilities, ...saves, rating, initiative],
    [`${armor} ${initiative}`, health, speed, abilities, ...saves, rating],
    [rating, initiative, armor, health, speed, attack, abilities],
    [initiative, abilities, armor, health, speed, rating],
  ])
  return [head, 'Large dragon, unaligned', ...parts, attack].filter(Boolean).join(chance.pick(['\n', '\n\n', '\r\n']))
}

// Each line stands above a plain "AC 15" and "HP 9", so a pattern that skips it would find those
// instead. In the first, three headings are missing, and the second of six scores, 15, gives +2.
// "AC 7 1 bite" remains 7, because its 1 is followed by a word.
test.each([
  ['STR     WIS CHA\n18 (+4)   15 (+2)   16 (+3)  5(-3)  13 (+1)  7(-2)', { initiativeBonus: 2 }],
  ['HP 12d8 + 24 (78)', { maxHp: 78 }],
  ['HP 40/84', { maxHp: 84 }],
  ['HP 45 6d10+12', { maxHp: 45 }],
  ['HP 22 / 30 ft.', { maxHp: 22 }],
  ['AC 7 1 bite', { ac: 7 }],
])('a picture or a note with %j tells its number', (line, creature) =>
  expect(parseStatblock(`Marsh Drake\n${line}\nAC 15\nHP 9`, 'id')).toMatchObject(creature),
)

// "5 9" may have been 59, so neither digit is taken; the end of the line or a bracket behind the
// second digit gives the split away.
test.each(['AC 1 3\nHP 59', 'AC 13\nHP 5 9 (7d10 + 21)', 'AC 13\nHP 5 9'])('%j is asked for', (lines) =>
  expect(() => parseStatblock(`Marsh Drake\n${lines}`, 'id')).toThrow('must be readable'),
)

// The colon in "Wild Shape:" keeps that line from counting as a name, and "Large or smaller
// creature" isn't the kind of a new one.
test('what a creature turns into is no other one, but those of a short list are', () => {
  const druid = 'Druid\nAC 11\nHP 27\nWild Shape: bear with AC 11, HP 34'
  expect(statblocksIn(druid)).toEqual([druid])
  expect(statblocksIn('Goblin (AC 15, HP 7)\nWolf (AC 13, HP 11)')).toHaveLength(2)
  const snake =
    'Snake\nHuge beast\nAC 12\nHP 60\nConstrict. The target is grappled if it is a\nLarge or smaller creature.'
  expect(statblocksIn(`${snake}\n${druid}`)).toEqual([snake, druid])
})

test('each creature is read alike in whatever way its statblock is written', () => {
  const chance = new Chance(7)
  for (let round = 0; round < 1500; round++) {
    const text = writtenStatblock(chance)
    // One to three copies, so that the splitting is tried with the same text as the parsing.
    const blocks = Array.from({ length: 1 + chance.below(3) }, () => text)
    const read = statblocksIn(blocks.join(chance.pick(['\n', '\n\n']))).map((block) => {
      const { name, ac, hp, cr, xp, initiativeBonus } = parseStatblock(block, 'id')
      return [name.toLowerCase(), ac, hp, cr, xp, initiativeBonus]
    })
    // CR 1/2 is 0.5. The search for "Init" finds both spellings of the label.
    const drake = ['marsh drake', 15, 1052, 0.5, 1100, text.includes('Init') ? 5 : 2]
    // The text is passed as the message, so a failure shows the writing that caused it.
    expect(read, text).toEqual(blocks.map(() => drake))
  }
})
