/*
 * Tests the way from the lines of a page to the entries of a book, in part through buildArticles
 * and in part through linesToBlocks and blocksToArticles alone. Pages are made by `page`, which
 * gives lines a place and a size; tests that depend on columns, widths or further sizes change
 * these afterwards. Most of the expectations are about what must be joined, what must stay apart,
 * and what is left out.
 */
import { expect, test } from 'vitest'
import { blocksToArticles, buildArticles, type PageText } from './build-articles.ts'
import { headingCase, linesToBlocks } from './text-blocks.ts'

/** A page with one line below the other; `# ` marks what is set in large letters. */
function page(number: number, ...texts: string[]): PageText {
  // Lines go down from 700 in steps of 12, since y grows upwards. Size 15 against 10 makes a
  // heading, and the width is 300 however long the text is.
  const lines = texts.map((text, index) => ({
    text: text.replace(/^# /, ''),
    x: 54,
    y: 700 - 12 * index,
    size: text.startsWith('# ') ? 15 : 10,
    width: 300,
    page: number,
  }))
  return { width: 612, lines }
}
const list = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))
const sentence = 'a long road leads over the hills, and whoever follows it meets nobody but sheep.'

test.each([
  ['Bag of holding', 'Bag Of Holding'],
  ['BAg of HOlding', 'Bag Of Holding'],
  ['POTION OF HEALING', 'POTION OF HEALING'],
  ['Potion of Healing', 'Potion of Healing'],
  ['the dragon’s hoard', 'The Dragon’s Hoard'],
  ['élan vital', 'Élan Vital'],
])('the heading %s reads "%s"', (text, expected) => expect(headingCase(text)).toBe(expected))

test.each([
  [
    'prices and points of a list stand alone',
    ['A smith sells', 'Longsword, 15 gp', 'and more.', '1. Roll a d20.', 'Then'],
  ],
  ['a word cut in two is one again', ['many adven-', 'turers gather'], ['many adventurers gather']],
  ['a name with a hyphen stays', ['the half-', 'Orc'], ['the half- Orc']],
])('%s', (_, lines, expected = lines) => {
  // A row without a third entry expects its lines back as they are, one block for each.
  expect(linesToBlocks(page(1, ...lines).lines, 10).map(({ text }) => text)).toEqual(expected)
})

test.each([
  ['a riddle keeps its lines', ['I have a bed', 'and never sleep, a mouth', 'and never eat'], '\n'],
  ['so does a verse of equal lines', ['I never eat,', 'I run all day,', 'I never sleep'], '\n'],
  [
    'prose may have its pauses there',
    ['The inn is old, dark and smoky;', 'its keeper, a dwarf, pours ale,', 'and sings'],
    ' ',
  ],
  ['what goes on below is one', ['A long road leads', 'over the hills, and', 'is empty'], ' '],
  ['and in Japanese, without a blank', ['船は十二日に着きます。', '石の下にあります。誰にも', '言わないで'], ''],
])('%s', (_, texts, between) => {
  // At 5 units a letter the lines end at different places, as they do in a book, where `page`
  // would make them equally wide. Each row expects a single block; `between` is what has to stand
  // where the lines met.
  const lines = page(1, ...texts).lines.map((line) => ({ ...line, width: 5 * line.text.length }))
  expect(linesToBlocks(lines, 10).map(({ text }) => text)).toEqual([texts.join(between)])
})

test('a sentence goes on in the next column and on the next page', async () => {
  // The first two texts are the columns of page 1 and the third is page 2. A sentence goes on
  // across both gaps, and the second gap also cuts "remembered" in two.
  const [left, right, next] = [
    ['Whoever crosses', 'pays in salt or'],
    ['in stories. Travellers', 'who refuse are remem-'],
    ['bered. No inn', 'gives them a bed'],
  ].map((texts, column) => page(column < 2 ? 1 : 2, ...texts).lines)
  // The right column begins again at the height of the left one, further along the page.
  const first = [...(left ?? []), ...(right ?? []).map((line) => ({ ...line, x: 360 }))]
  const blocks = [...linesToBlocks(first, 10), ...linesToBlocks(next ?? [], 10)]
  // "The end" starts a paragraph of its own though it is on a new page too, and moves pageEnd to
  // 3.
  expect(blocksToArticles([...blocks, { text: 'The end', page: 3, heading: false }])).toMatchObject([
    {
      text: 'Whoever crosses pays in salt or in stories. Travellers who refuse are remembered. No inn gives them a bed\n\nThe end',
      pageEnd: 3,
    },
  ])
})

test('each numbered room of an adventure is an entry, without what stands below every page', async () => {
  const rooms = ['Gate', 'Hall', 'Crypt', 'Tower', 'Well', 'Mill']
  // The footers run from "Abbey 9" on page 1 to "Abbey 14" on page 6. Less the page, the number is
  // 8 each time, and so they are known as one running line.
  const pages = rooms.map((room, at) =>
    page(at + 1, `# ${at + 1}. ${room}`, `In the ${room}, ${sentence}`, `Abbey ${at + 9}`),
  )
  expect((await buildArticles(pages)).map(({ title, text }) => [title, text])).toEqual(
    rooms.map((room, at) => [`${at + 1}. ${room}`, `In the ${room}, ${sentence}`]),
  )
})

test('a chapter’s title is not one with that of its first section', () => {
  const [chapter, on, section, ...text] = page(1, '# The Northern', '# Marches', '# Highmoor', sentence).lines
  // With 24 for the chapter and 15 for the section, the sizes tell two headings apart that follow
  // each other directly. The chapter has no text of its own and becomes the first half of the
  // title.
  const lines = [chapter, on].flatMap((line) => line ?? []).map((line) => ({ ...line, size: 24 }))
  const blocks = linesToBlocks([...lines, ...(section ? [section] : []), ...text], 10)
  expect(blocksToArticles(blocks)).toMatchObject([{ title: 'The Northern Marches: Highmoor', text: sentence }])
})

test('a chapter’s opening in larger letters is its text, not its title', async () => {
  const opening = [
    'Far in the north, where the snow never leaves,',
    'a town lives on salt and on stories. Nobody',
    'has counted either.',
  ]
  const pages = list(3, (index) => {
    const { lines, width } = page(index + 1, `# Chapter ${index}`, ...opening, ...list(9, () => sentence))
    // The heading has 16, the three lines of the opening 13 and the rest 10. The opening is the
    // same on three pages, yet it isn't taken for a running line, because 13 is more than 1.2
    // times the body's 10.
    const size = (line: number) => (line === 0 ? 16 : line < 4 ? 13 : 10)
    return { width, lines: lines.map((line, at) => ({ ...line, size: size(at), y: 700 - 14 * at })) }
  })
  const articles = await buildArticles(pages)
  expect(articles.map(({ title }) => title)).toEqual(['Chapter 0', 'Chapter 1', 'Chapter 2'])
  for (const { text } of articles) expect(text).toContain(opening.join(' '))
})

test('what stands above each page is left out, and stays where it is a heading', async () => {
  const pages = list(4, (index) => {
    const body = list(12, (line) => `Day ${index}, hour ${line}: ${sentence}`)
    // The same words stand small above all four pages and once large in the middle of page 3. The
    // small ones are left out, while the large one begins the second entry there.
    return page(index + 1, 'Chapter 5: Equipment', ...body, index === 2 ? '# Chapter 5: Equipment' : 'Then', ...body)
  })
  const articles = await buildArticles(pages)
  expect(articles.map(({ title, pageStart, pageEnd }) => [title, pageStart, pageEnd])).toEqual([
    [expect.stringMatching(/^Day 0, hour 0/), 1, 3],
    ['Chapter 5: Equipment', 3, 4],
  ])
  expect(articles.map(({ text }) => text).join(' ')).not.toContain('Chapter')
})

test('a last page in large letters is read too', () => {
  // 77 characters are too many for a title, which is cut after 69 and gets an ellipsis. The whole
  // heading becomes the text, as no other text follows it.
  const text = 'The Lighthouse A keeper lights the old lamp when the herring boats come home.'
  expect(blocksToArticles([{ text, page: 3, heading: true }])).toEqual([
    { title: `${text.slice(0, 69).trimEnd()}…`, text, pageStart: 3, pageEnd: 3 },
  ])
})

test('headings that follow each other make one title, and a long entry has parts', () => {
  // Nine paragraphs of 1000 characters lie on pages 10 to 14, two to a page. A part is full once
  // it has passed 2800, which takes three of them: 3000 characters and two gaps of 2 make 3004.
  const paragraphs = list(9, (index) => ({ text: String(index).repeat(1000), page: 10 + (index >> 1), heading: false }))
  const heading = (text: string, at: number) => ({ text, page: at, heading: true })
  // "Weapons" has no text and goes in front of "Armor", whose page is where the entry starts.
  // "End" has none either and is too short to be kept, so page 15 appears nowhere.
  const articles = blocksToArticles([heading('Weapons', 9), heading('Armor', 10), ...paragraphs, heading('End', 15)])
  expect(articles.map(({ title, text, pageStart, pageEnd }) => [title, text.length, pageStart, pageEnd])).toEqual([
    ['Weapons: Armor', 3004, 10, 14],
    ['Weapons: Armor · 2', 3004, 10, 14],
    ['Weapons: Armor · 3', 3004, 10, 14],
  ])
})

test('a book with headings everywhere is cut page by page, and loses nothing', async () => {
  // Cut at the headings, this would give 36 entries with hardly any text, which is why
  // buildArticles goes by page instead.
  const pages = list(6, (index) =>
    page(index + 1, ...list(6, (row) => [`# Sign ${'abcdef'[row]}`, String(10 + row), `it means ${index}`]).flat()),
  )
  const articles = await buildArticles(pages)
  expect(articles.map(({ title, pageStart }) => [title, pageStart])).toEqual([
    ['Sign a', 1],
    ...list(5, (index) => [`Sign a · p. ${index + 2}`, index + 2]),
  ])
  // Page 2 keeps five of its six signs, as the first is its title, along with its six numbers and
  // six meanings. The numbers stay because none of them is the highest or lowest line.
  expect(articles[1]?.text.match(/Sign \w|\b\d+|it means \d/g)).toHaveLength(5 + 6 + 6)
})
