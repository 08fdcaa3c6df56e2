/*
 * Checks both sides of withoutLineEnds: line ends that a printed column made disappear, and those
 * that somebody set by hand stay. The first tests break a known text and want it back exactly; the
 * last one gives texts that must come out unchanged.
 */
import { expect, test } from 'vitest'
import { withoutLineEnds } from './printed-lines.ts'

/**
 * Two paragraphs whose one line end must survive, since it was there before the column.
 */
const hall = `The water in the chapel stands waist deep and is perfectly still. Pews float among it like drowned cattle. At the far end, a single candle burns on the altar, though nobody has been here for a hundred years.
Something under the surface turns over in its sleep. It was the abbot once, and before that a boy from Saltmarsh who could not swim. Brother Oswin knows his name.`

/** In a column as wide as so many letters. */
const inColumn = (text: string, width: number) =>
  text.replaceAll(new RegExp(`(?=.{${width}})(.{1,${width}}) `, 'g'), '$1\r\n')

// inColumn puts a line end at the last blank that fits into the width and leaves a paragraph's
// remainder alone once it is shorter than that.
test.each([40, 50, 65, 80])('a text out of a column of %i letters has its paragraphs again', (width) => {
  const printed = inColumn(hall, width)
  // Makes sure that the column did break the text, or the next line could pass without anything
  // having been joined.
  expect(printed.split('\n').length).toBeGreaterThan(3)
  expect(withoutLineEnds(printed)).toBe(hall)
})

test('a word that was cut is whole again, also in a statblock, whose lines stay', () => {
  // The longest line has 35 characters with its hyphen. "Armor Class 14" and the next word would
  // fill 20 of them, so that line was not ended by a column and stays.
  const wight = 'Bog Wight\nArmor Class 14\nSpeed 30 ft.\nDamage Resistances necrotic, pierc'
  expect(withoutLineEnds(`${wight}-\ning\nLanguages Common`)).toBe(`${wight}ing\nLanguages Common`)
  expect(withoutLineEnds('candle\uFFFE\r\nlight')).toBe('candlelight')
})

// Several signs keep a line: a column narrower than 30 letters, as with the plums, a tab, a list
// mark, or pauses at two thirds of the line ends, as in the verse. "lower-" stays because "and"
// follows, which is no second half of a word.
test.each([
  'I have eaten the plums\nthat were in the icebox\nand which you were probably\nsaving for breakfast',
  'Ask the reeve about the bell and what happened to the abbot\nbuy rope, torches and a boat for all six of the party\nreturn before the tide comes in at midnight or we drown',
  'The tower has a lower-\nand an upper hall.',
  'Beneath the bell the abbot sleeps,\nhis candle burns, his secret keeps.\nWho takes the light shall take his place\nand wear the water on his face.',
  'went to the mill and found the miller dead\nasked the reeve about it, he knows nothing\nthen we walked to the old causeway at dusk',
  'Session 12\nwent to the mill and found the miller dead\nasked the reeve about it, he knows nothing\nthen we walked to the old causeway at dusk',
  '- Ask the reeve about the bell, he knows what happened\n- Buy rope, torches and a boat for all six of them\n- Return before the tide',
  'Potion of healing, greater – 150 gp each\nrope of climbing, frayed – 200 gp each',
  'Name\tWhere to find them in the village\nMaud\tbehind the mill, near the long wall\ntib\tnowhere',
])('lines that somebody set by hand stay', (text) => expect(withoutLineEnds(text)).toBe(text))
