/*
 * Checks the content of both help guides and the functions that look things up in them. The early
 * tests cover anchors, guide choice, merging and link labels. The middle ones pin which topics a
 * query finds, and in which order. The last two compare the guides with the text of the program's
 * own sources, which textsOfScreens gathers into one set while the module loads. Source and
 * download paths are relative, so the tests have to run from the project's root.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { largeCampaignNoticeLabel, roomSaveLimitLabel } from '#rooms/room-size.ts'
import { pageTitle } from '#shell/links/page-title.ts'
import {
  guideFromHash,
  guideFromSearch,
  type GuideKey,
  helpGuides,
  mergeHelpGroups,
  searchHelp,
} from './help-guides.ts'
import type { HelpGroup, HelpTopic } from './help-topic.ts'

/**
 * The order matters: the expected sizes of the guides further down are listed with the DM's first.
 */
const guides: readonly GuideKey[] = ['dm', 'player']
const topicsOf = (guide: GuideKey) => helpGuides[guide].flatMap(({ topics }) => topics)
/**
 * Ids of groups and topics share one list because an address can lead to either, so a topic may
 * not bear the id of a group in the same guide.
 */
const anchorsOf = (guide: GuideKey) =>
  helpGuides[guide].flatMap(({ id, topics }) => [id, ...topics.map((one) => one.id)])

test('every anchor leads to one place in its guide, and no topic offers a way twice', () => {
  for (const guide of guides) {
    const anchors = anchorsOf(guide)
    // A set keeps the first of equal entries, so a repeated anchor makes the right side shorter:
    // a, b, a against a, b. The failure then shows which one is repeated.
    expect(anchors).toEqual([...new Set(anchors)])
    for (const { links } of topicsOf(guide)) {
      // Addresses are compared whole. The same screen with and without an anchor, such as
      // /features/reports and /features/reports#full-activity, counts as two ways.
      const ways = links.map(([, href]) => href)
      expect(ways).toEqual([...new Set(ways)])
    }
  }
  // Groups and topics per guide, the DM's first: 8 with 49, then 7 with 32. Adding or removing a
  // topic means changing these numbers, and for the DM also the 49 that a blank search expects.
  // The players' last group has two of the three topics of the DM's install group, because merging
  // drops a topic whose id an earlier group has used.
  expect(guides.map((guide) => [helpGuides[guide].length, topicsOf(guide).length])).toEqual([
    [8, 49],
    [7, 32],
  ])
  // Players read how to install what the DM reads, but what it is called in their own words.
  expect(helpGuides.player.at(-1)?.topics.map(({ id }) => id)).toEqual(['android', 'desktop'])
})

// A guide is named when it alone has the anchor, with or without the leading #. The anchors
// currency and money are in both guides and "nothing" is in neither, so all three give undefined,
// as the empty anchor does.
test.each([
  ['', undefined],
  ['#shops', 'player'],
  ['quest-log', 'player'],
  ['economy', 'dm'],
  ['workspace-windows', 'dm'],
  ['currency', undefined],
  ['money', undefined],
  ['nothing', undefined],
])('the anchor "%s" belongs to the guide of %s alone', (hash, guide) => {
  expect(guideFromHash(hash, helpGuides)).toBe(guide)
})

test('an address names a guide exactly, or none', () => {
  // The comparison is strict: a capital letter fails, and so does the array holding "dm", which a
  // loose comparison would turn into the matching string. The index that map also passes is
  // ignored, as the function takes one parameter.
  expect(['player', 'dm', 'Player', '', undefined, ['dm']].map(guideFromSearch)).toEqual([
    'player',
    'dm',
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})

test('lists come together without telling a topic twice', () => {
  // The id doubles as title, so a topic made here is told apart by its id alone.
  const topic = (id: string): HelpTopic => ({ id, title: id, paragraphs: [], links: [] })
  const group = (id: string, ...topics: string[]): HelpGroup => ({ id, title: id, topics: topics.map(topic) })
  const first = group('a', 'one', 'two')
  // The first group takes one and two. The second group a then loses two and keeps three, and b
  // loses its single topic and disappears with it. Groups with the same id aren't joined: the
  // result has two called a.
  const merged = mergeHelpGroups([first], [group('a', 'two', 'three'), group('b', 'one')])
  expect(merged).toEqual([first, group('a', 'three')])
  // A group that loses nothing is passed on as the same object, not as a copy.
  expect(merged[0]).toBe(first)
})

test('a link to a feature’s screen says what that screen is called', () => {
  for (const guide of guides) {
    // The pattern ends after the screen's name, so links that go on to an anchor or a query are
    // left out and may have labels of their own, as "Full activity" does.
    const links = topicsOf(guide).flatMap((topic) => topic.links.filter(([, href]) => /^\/features\/\w+$/.test(href)))
    // The title is asked for separately for DM and player, because the expected label depends on
    // who reads the guide.
    expect(links).toEqual(links.map(([, href]) => [pageTitle(href, guide === 'dm'), href]))
  }
})

test('a search finds whatever a topic shows, and where it leads', () => {
  // Flattens the groups found into topic ids and keeps the ranking: the best group first, and its
  // best topic first within it.
  const found = (query: string) => searchHelp(helpGuides.dm, query).flatMap(({ topics }) => topics.map(({ id }) => id))
  // Addresses of links are searched like text, and neither capitals nor spaces around the query
  // matter.
  expect(found('  /FEATURES/bank ')).toEqual(['loans'])
  expect(found('/features/music')).toEqual(['appearance'])
  expect(found(roomSaveLimitLabel.toLowerCase())).toEqual(['online-tabletop', 'modes'])
  expect(found(largeCampaignNoticeLabel)).toEqual(['modes'])
  // The address is found through the topic's email field, which is searched together with its
  // paragraphs and links.
  expect(found('help@coinreckoner.example')).toEqual(['contact-support'])
  // Both topics have "DM approval required" as their audience. Just the first two places are
  // pinned, so weaker matches may follow them.
  expect(found('dm approval').slice(0, 2)).toEqual(['loans', 'review-inbox'])
  // When no topic answers, the search falls back on what screens are called. If no screen answers
  // either, no link equals the missing address, each topic ranks 0 and nothing is left.
  expect(found('zzz')).toEqual([])
  // Neither asking nor closing and returning is meant.
  expect([found('king'), found('lose turn')[0]]).toEqual([[], 'encounters'])
  // A blank query keeps all topics of the DM's guide instead of hiding them.
  expect(found(' ')).toHaveLength(49)
})

// Each key is the id of the topic that has to come first, and its value lists the queries. The
// same words may lead elsewhere in the other guide: "split the loot" means currency to a DM and
// encounters to a player. The constant assertion keeps the guide names as literals, so that they
// can index helpGuides.
test.each([
  [
    'dm',
    {
      currency: 'gold, split the loot, hoard, undo',
      'online-tabletop': 'fog of war, tokens',
      'first-campaign': 'invite players, delete campaign',
      characters: 'add character, xp, level up, remove character',
      encounters: 'initiative, fight',
      backups: 'backup, export',
      permissions: 'password, sign out, kick, second dm, spectator',
      'session-clock': 'long rest',
      'contact-support': 'delete my account',
      loans: 'loan',
      modes: 'room',
    },
  ],
  [
    'player',
    {
      characters: 'experience, level up, long rest, sheet, import, torch',
      currency: 'gold, coins',
      encounters: 'split the loot, initiative',
      recovery: 'backup, offline',
      'contact-support': 'password, delete my account',
      downtime: 'calendar, downtime',
      shops: 'buy, discount',
      // Said of the screen that the topic leads to.
      'quest-log': 'mission, checklist',
    },
  ],
] as const)('the guide for a %s answers everyday words with the topic that is meant', (guide, topics) => {
  // Takes the best topic of the best group, or undefined when nothing is found. A topic that
  // merely appears in the results isn't enough.
  const first = (query: string) => searchHelp(helpGuides[guide], query)[0]?.topics[0]?.id
  // Queries are parted at a comma with a space, so phrases stay whole. Pairing each with its
  // answer makes a failure name the query: "gold, coins" has to give gold with currency and coins
  // with currency.
  for (const [id, words] of Object.entries(topics))
    expect(words.split(', ').map((word) => [word, first(word)])).toEqual(words.split(', ').map((word) => [word, id]))
})

/** Everything between marks of the language: texts, and much else that reads like no button's name. Labels are only heard. */
function textsOfScreens(): Set<string> {
  // The help's own folder is left out, or a name quoted in a guide would be found in that guide
  // and the comparison would prove nothing. Tests and the testing and specimen folders are left
  // out too, as their text doesn't show that a name is on a screen.
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
    (path) => /\.tsx?$/.test(path) && !/\.test\.|^site\/help\/|\/testing\/|\/specimen\//.test(path),
  )
  // Labels have to go before the split, which would otherwise turn their content into a text like
  // the others. Splitting at quotes, tags, braces and line ends makes "button", "Save size" and
  // "/button" out of a button with that name. A name that runs over two source lines becomes two
  // pieces and isn't found whole.
  const texts = files.flatMap((path) =>
    readFileSync(`src/${path}`, 'utf8')
      .replaceAll(/aria-label="[^"]*"/g, '')
      .split(/['"`<>{}\n]/),
  )
  // Undoing the escaped ampersand lets "Funds &amp; inventory" in markup match the name with a
  // plain & in a guide. Trimming removes indentation and the spaces beside tags.
  return new Set(texts.map((text) => text.replaceAll('&amp;', '&').trim()))
}

/**
 * Read once for the two tests below, because going through all the sources is slow compared with
 * looking up a name.
 */
const texts = textsOfScreens()

test('links from the screens lead to topics that are there', () => {
  const wrong = [...texts].filter((text) => {
    // The whole text has to be a help address with an anchor. Anything else gives no match, and
    // the empty default for the anchor then lets the filter pass over it.
    const [, asked, anchor = ''] = /^\/help(?:\?guide=(dm|player))?#([\w-]+)$/.exec(text) ?? []
    // An address that names a guide needs the anchor in that one; without a guide, either will do.
    // So /help#shops is right, while /help?guide=dm#shops would be reported, since shops is a
    // topic of the players alone.
    return anchor && !guides.some((guide) => (asked ?? guide) === guide && anchorsOf(guide).includes(anchor))
  })
  expect(wrong).toEqual([])
})

test('whatever the guides and their files quote is on the screens', () => {
  // Collects what stands in curly quotes in the paragraphs; titles, search words and link labels
  // aren't looked at. Guide and topic id go along so that a failure says where the name is.
  const quoted = guides.flatMap((guide) =>
    topicsOf(guide).map(({ id, paragraphs }) => ({
      where: `${guide} ${id}`,
      quotes: paragraphs.flatMap((text) => Array.from(text.matchAll(/“([^”]+)”/g), ([, quote = '']) => quote)),
    })),
  )
  for (const where of ['world-features.md', 'map-tiles.md']) {
    const text = readFileSync(`public/download/${where}`, 'utf8')
    // The files for download use straight quotes, so they need a pattern of their own before
    // joining the same list.
    quoted.push({ where, quotes: Array.from(text.matchAll(/"([^"]+)"/g), ([, quote = '']) => quote) })
  }
  // A path through menus is checked step by step: "Party → Funds & inventory" needs "Party" and
  // "Funds & inventory" as two texts. Each has to match exactly, capitals included.
  const wrong = quoted.flatMap(({ where, quotes }) =>
    quotes.flatMap((quote) => quote.split(' → ')).flatMap((name) => (texts.has(name) ? [] : `${where}: ${name}`)),
  )
  expect(wrong).toEqual([])
})
