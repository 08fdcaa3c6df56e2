/*
 * Checks the search from both ends: how rankPaletteEntries orders a handful of made-up entries,
 * and what paletteEntries offers a DM or a player from a sample campaign. Most tests chain the
 * two, as the palette does, and compare the labels in order. The long table of everyday words pins
 * which address comes first for each, so a new entry or keyword elsewhere can make it fail. The
 * last test compares entries by identity, which guards the reuse of those that didn't change.
 */
import { describe, expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, faction, holding, purse, quest, shop, stockLine } from '#model/testing/campaign.ts'
import { serviceProvider } from '#model/testing/services.ts'
import { defaultSeat, type Seat } from '#storage/device/seat.ts'
import { starterCatalogItems } from '#storage/rules/starter-catalog.ts'
import { paletteEntries } from './palette-entries.ts'
import type { PaletteEntry } from './palette-entry.ts'
import { rankPaletteEntries } from './rank-entries.ts'

/**
 * This player holds the purse 'ana' alone, so Bó's things are somebody else's, while the fund is
 * the party's.
 */
const player: Seat = { ...defaultSeat, role: 'player', purseIds: ['ana'] }
/**
 * Each holding stands for one rule: the same name in other capitals, the same name in another
 * purse, an item of another character, a property, a quantity of zero, and an item whose true name
 * is hidden.
 */
const table = campaign({
  purses: [purse(), purse({ id: 'bo', name: 'Bó' }), purse({ id: 'fund', name: 'Party fund', kind: 'party' })],
  holdings: [
    holding(),
    holding({ id: 'rope-2', name: 'ROPE' }),
    holding({ id: 'rope-3', purseId: 'fund' }),
    holding({ id: 'gem', purseId: 'bo', name: 'Moon gem' }),
    holding({ id: 'inn', kind: 'property', name: 'Inn' }),
    holding({ id: 'torch', quantity: 0, name: 'Torch' }),
    holding({ id: 'ring', name: 'Ring of doom', unidentified: { name: 'Plain ring' } }),
  ],
})
const labels = (entries: readonly PaletteEntry[]) => entries.map(({ label }) => label)

describe('searching', () => {
  // The label serves as id and address too, so labels have to differ within a list.
  const entry = (label: string, hint = '', called = '', group: PaletteEntry['group'] = 'Screens'): PaletteEntry => ({
    id: label,
    group,
    label,
    hint,
    called,
    href: `/${label}`,
  })
  // The array is in no helpful order: 'Party' stands behind entries that match it less well, so a
  // ranking that left the order alone would fail.
  const entries = [
    entry('Parting gift', '', '', 'Records'),
    entry('Deparry'),
    entry('Add loot', 'Party → Add loot', 'item', 'Actions'),
    entry('Split the party', '', 'groups', 'Actions'),
    entry('Party & inventory'),
    entry('Café Åse', 'Shop', '', 'Records'),
    entry('Party'),
    entry('Cellar', 'Shop', '', 'Records'),
    entry('Day one', 'We slept at Whitehaven.', '', 'Records'),
  ]
  // With 'par', 'Parting gift' begins just as the two screens do, yet it is a record and comes
  // after them, although it leads both the array and the alphabet. The blank query at the end
  // keeps the array's order and drops the four records.
  test.each([
    [
      'the name itself, its beginning, a word of it, then all that only mentions it',
      'party',
      ['Party', 'Party & inventory', 'Split the party', 'Add loot'],
    ],
    [
      'part of a word counts less than its beginning',
      'par',
      ['Party', 'Party & inventory', 'Parting gift', 'Split the party', 'Deparry', 'Add loot'],
    ],
    ['words may stand in different places', 'groups  SPLIT', ['Split the party']],
    ['accents don’t matter in a name', 'cafe ase', ['Café Åse']],
    ['nor in the search', 'pärty & inv', ['Party & inventory']],
    ['a page is found by what is left of a word', 'haven', ['Day one']],
    ['equals stand by name', 'shop', ['Café Åse', 'Cellar']],
    ['no records without a search', ' ', ['Deparry', 'Add loot', 'Split the party', 'Party & inventory', 'Party']],
  ])('%s', (_, query, found) => expect(labels(rankPaletteEntries(entries, query))).toEqual(found))

  test('of thousands, the best are kept', () => {
    // 7 and 3000 share no factor, so each number from 0 to 2999 comes up once, but scattered:
    // 'Sack 0001' is made at index 2143. The padding to four digits makes the order of the text
    // that of the numbers.
    const many = Array.from({ length: 3000 }, (_, index) =>
      entry(`Sack ${String((index * 7) % 3000).padStart(4, '0')}`),
    )
    // The exact name is put last and the limit is 3, so stopping at the first three matches would
    // miss it.
    expect(labels(rankPaletteEntries([...many, entry('Sack')], 'sack', 3))).toEqual(['Sack', 'Sack 0000', 'Sack 0001'])
  })
})

describe('what a seat finds', () => {
  // No catalog is passed, so these records come from the campaign alone.
  const records = (seat: Seat) => paletteEntries(table, seat).filter(({ group }) => group === 'Records')

  test('the DM finds everybody and what anybody holds, once for each purse', () => {
    // Not ranked, so this is the order in which entries are offered. 'Rope' and 'ROPE' in Ana's
    // purse become one entry, while the fund's rope keeps its own. The torch with quantity 0 is
    // left out, and so is the fund itself, which is no character.
    expect(records(defaultSeat).map(({ label, hint }) => `${label}: ${hint}`)).toEqual([
      'Ana: Character',
      'Bó: Character',
      'The Full Sack: Shop',
      'Inn: Property',
      'Rope: Item · Ana',
      'Rope: Item · Party fund',
      'Moon gem: Item · Bó',
      'Ring of doom: Item · Ana',
    ])
    // As players speak of it.
    expect(labels(rankPaletteEntries(records(defaultSeat), 'plain ring'))).toEqual(['Ring of doom'])
  })

  test('a player finds what is the player’s or the party’s, and only as what it seems to be', () => {
    // The two ropes are Ana's and the fund's. Bó, his gem and the shop are left out, and the ring
    // goes by the name it shows while unidentified.
    expect(labels(records(player))).toEqual(['Ana', 'Inn', 'Rope', 'Rope', 'Plain ring'])
    const offered = labels(paletteEntries(table, player))
    expect(offered).toContain('Quest log')
    expect(offered).not.toContain('Start session')
    expect(offered).not.toContain('Financial Settings')
  })

  // An empty search shows a limited number of entries, so a longer list of actions or screens
  // could push these three out. Their order isn't checked.
  test.each([defaultSeat, player])('before a word is typed, the last screens are offered, too', (seat) => {
    const offered = labels(rankPaletteEntries(paletteEntries(table, seat), ''))
    expect(offered).toEqual(expect.arrayContaining(['Settings', 'Help', 'My account']))
  })

  /** Where people expect to get with their own words. */
  const ways: Record<'dm' | 'player', Record<string, string>> = {
    dm: {
      '/party#purse-new': 'add character, create a new character, add hero, make a character, character builder',
      '/party?section=characters':
        'remove, delete character, remove characters, open editing, allow editing, unlock sheet, let players edit sheets',
      '/party?action=xp': 'xp, experience, give xp, milestone',
      '/party?section=funds': 'gold, money, inventory, wallet, total wealth',
      '/party?section=pool': 'hoard, treasure pool',
      '/party?section=fairness': 'fairness, who got more',
      '/party?action=add': 'add loot, loot, add gold',
      '/party?action=split': 'split the loot, split, divide gold',
      '/party?action=pay': 'pay, fine, tip, bribe the guard, donate, hire a guide',
      '/party?preview=1': 'preview, view as player',
      '/characters': 'character sheet, level up, hp, scan, import, print, how do I level up',
      '/settings#delete-campaign': 'delete, delete campaign, delete everything',
      '/settings#campaign': 'rename the campaign, new campaign, start over',
      '/settings#backups': 'backup, back up, export, restore, import campaign, other laptop',
      '/settings#password': 'lend laptop, hand over laptop, switch player, change role',
      '/settings#appearance': 'dark mode, light look, font size, dollars',
      '/account': 'sign out, log out, my account, sign in, login',
      '/account#account-recovery': 'password, forgot my password',
      '/privacy#deleting': 'delete my account',
      '/features/downtime': 'calendar, downtime, date, pass days',
      '/features/time': 'long rest, rest, sleep',
      '/features/time?hours=8': 'advance, tomorrow',
      '/features/reports#full-activity': 'undo, CSV, refund',
      '/features/npcs': 'innkeeper, npc',
      '/features/properties': 'ship, crew, house',
      '/features/music': 'music, playlist',
      '/features/journal': 'notes, diary',
      '/?view=overview#recorded-sessions': 'recap, last session, what happened',
      '/features/quests': 'quest log, quests',
      '/encounters':
        'fight, combat, initiative, monsters, start a fight with goblins, damage, hitpoints, add enemies, statblock, random encounter',
      '/maps': 'fog of war, map, travel, photo',
      '/maps?plan=display': 'tv, projector',
      '/maps?plan=party': 'journey, how long is the journey, distance, route, caravan',
      '/catalog?pane=names': 'name, names, name generator, random tavern name',
      '/market': 'shop, buy, sell, cost',
      '/market#market-locations': 'new town, delete town, add location, village',
      '/share?tab=room': 'invite, invite players, join link, invite friends tonight',
      '/account#bug-reports': 'bug, support',
    },
    player: {
      '/?view=sheet': 'xp, experience, level up, hit points, long rest',
      '/party': 'gold, money, inventory, backpack, wealth',
      '/party?action=give': 'give, send gold, give money',
      '/party?section=pool': 'hoard, loot, treasure',
      '/party?section=fairness': 'fairness, fair share',
      '/features/downtime': 'calendar, training',
      '/features/bank': 'loan, debt, lend, who owes me',
      '/features/bank#request-payment': 'pay, fine, tip, bribe the guard, gamble, hire',
      '/features/journal': 'notes',
      '/?view=overview#recorded-sessions': 'recap, last session, what happened',
      '/characters#dice': 'roll, d20',
      '/settings#backups': 'backup',
      '/share?tab=room': 'leave, leave campaign, delete',
      '/share?chat=1': 'chat',
      '/account': 'sign out, log in',
      '/account#account-recovery': 'password',
      '/market': 'buy, shop',
      '/catalog?pane=names': 'names, name generator',
    },
  }
  test.each([
    ['DM', ways.dm, defaultSeat],
    ['player', ways.player, player],
  ])('a %s who looks for a thing in everyday words is led to it', (_, places, seat) => {
    // Both seats are given the catalog; paletteEntries itself must keep it from the player.
    const entries = paletteEntries(table, seat, starterCatalogItems())
    // Only the first result counts. The word is kept beside its address, so that a failure shows
    // which word went astray; one that finds nothing gives undefined.
    const led = (words: string) => words.split(', ').map((word) => [word, rankPaletteEntries(entries, word)[0]?.href])
    for (const [href, words] of Object.entries(places))
      expect(led(words)).toEqual(words.split(', ').map((word) => [word, href]))
  })

  test('what a thing costs is told to the DM at once, and to players by shops alone', () => {
    // The same catalog goes to both seats, so the empty result for the player comes from the role
    // and not from the data.
    const find = (seat: Seat) => rankPaletteEntries(paletteEntries(table, seat, starterCatalogItems()), 'whetstone')
    expect(find(defaultSeat).map(({ label, hint }) => [label, hint])).toEqual([['Whetstone', 'Item · 2 cp']])
    expect(find(player)).toEqual([])
  })

  // 'heron' is hidden in a different field of each kind of record, and mostly kept out of the
  // name. A kind whose text is no longer indexed drops its label from the expected list.
  test('whatever somebody wrote of their world is found by its words', () => {
    const about = { locationId: 'mill', visible: true, barterAllowed: false, controllerPurseId: null }
    const services = ['inn' as const]
    const npcs = [{ ...about, id: 'bo', name: 'Baron Ferrow', description: 'Owns the Grey Heron.', services }]
    const page = { id: 'p', at: 1, authorId: 'x', purseId: '', reportIds: [], title: 'Monday', text: 'A heron flew.' }
    // Both pages have the same text, so 'Truth' differs only in who may read it: the DM finds it
    // and the player must not.
    const entries = [
      { ...page, visibility: 'party' as const },
      { ...page, id: 'q', visibility: 'dm' as const, title: 'Truth' },
    ]
    const line = { id: 'l', at: 1, shared: true, text: 'A heron feather was found.' }
    // The first five quests mention the heron in the summary, an objective, the reward, the DM's
    // notes and the log. 'The debt' has no such word: it is there to be found by the names of its
    // giver and its place. That the giver's description mentions a heron doesn't count for the
    // quest.
    const quests = {
      quests: [
        quest({ title: 'The seal', summary: 'Find the heron seal.' }),
        quest({ id: 'b', title: 'The ball', objectives: [{ id: 'o', text: 'Dance with the heron', state: 'open' }] }),
        quest({ id: 'c', title: 'The rats', rewardText: 'A ring with a heron' }),
        quest({ id: 'd', title: 'The will', dmNotes: 'The heron forged it.' }),
        quest({ id: 'e', title: 'The nest', log: [line] }),
        quest({ id: 'f', title: 'The debt', giverNpcId: 'bo', locationIds: ['mill'] }),
      ],
    }
    const said = { id: 'm', author: 'npc' as const, text: 'The heron flies at midnight.', at: 1 }
    const talk = { purseId: 'ana', messages: [said] }
    // Two conversations with the same words, but nobody has the id 'removed', so only one of them
    // is expected.
    const conversations = ['bo', 'removed'].map((npcId) => ({ ...talk, npcId, id: `${npcId}:ana` }))
    // It is listed by its teaser and found by its text, which only the DM may do here.
    const rumour = { id: 'r', teaser: 'Why the bell is silent', text: 'A heron cracked it.', priceCopper: 5 }
    const inn = serviceProvider('inn', { npcId: 'bo', rumours: [{ ...rumour, once: 'party' }] })
    const feast = {
      id: 'feast',
      name: 'Feast',
      scope: { kind: 'realm' as const },
      permille: 1000,
      startDay: 3,
      endDay: 4,
    }
    // One is found by its name and one by its note; the deleted one must stay hidden although its
    // name would match.
    const factions = [
      faction({ name: 'Heron Guild' }),
      faction({ id: 'gone', name: 'Heron Court', deleted: true }),
      faction({ id: 'cult', name: 'The Choir', note: 'Hunts the heron.' }),
    ]
    const handouts = [{ id: 'h', title: 'A letter', text: 'The heron is late.' }]
    // 'Herons' shows that the beginning of a word is enough. The entry expected is the marker; the
    // map's own name has no heron.
    const pin = {
      id: 'pin',
      label: 'Trapdoor',
      description: 'Herons nest on it.',
      visibility: 'dm' as const,
      x: 0,
      y: 0,
    }
    const map = {
      id: 'map',
      name: 'Mill',
      image: 'data:image/png;base64,AAAA',
      visible: false,
      anchors: [],
      markers: [pin],
      locationId: null,
    }
    // The baron and 'The debt' refer to this id, so a search for the mill's name should lead to
    // them as well.
    const mill = {
      id: 'mill',
      kind: 'region' as const,
      parentId: null,
      name: 'Old mill',
      description: 'A heron drowned here.',
    }
    const journal = {
      world: { ...emptyWorld(), npcs, conversations, maps: [map] },
      market: { locations: [mill], currentLocationId: null },
      quests,
      entries,
      factions,
      services: { providers: [inn], orders: [] },
      marketEvents: [{ ...feast, note: 'They eat a heron.' }],
    }
    // Two holdings of one name in one purse make one entry. Only the second mentions the heron, so
    // the joined entry has to keep the notes of both.
    const letters = ['Dear Bram.', 'Beware of the heron.'].map((notes) => holding({ id: notes, name: 'Letter', notes }))
    // The shop's name says nothing of a heron; it is found by what it has in stock.
    const stock = [stockLine({ name: 'Feather of a heron' })]
    const sheet = { ...blankCharacterSheet(), notes: 'We owe the heron a favour.' }
    const purses = table.purses.map((each) => (each.id === 'ana' ? { ...each, sheet } : each))
    // These holdings replace those of the sample table, so its ropes and rings play no part here.
    const told = campaign({ ...table, purses, holdings: letters, handouts, journal, stock })
    const found = (seat: Seat) => labels(rankPaletteEntries(paletteEntries(told, seat), 'heron'))
    // 'Heron Guild' leads, as its name begins with the word. The rest match only in their text and
    // stand by name, regardless of capitals, up to the pages of the journal.
    expect(found(defaultSeat)).toEqual([
      'Heron Guild',
      'A letter',
      'Ana',
      'Baron Ferrow',
      'Bó and Ana',
      'Feast',
      'Letter',
      'Old mill',
      'The ball',
      'The Choir',
      'The Full Sack',
      'The nest',
      'The rats',
      'The seal',
      'The will',
      'Trapdoor',
      'Why the bell is silent',
      // A year of pages would hide all else.
      'Monday',
      'Truth',
    ])
    for (const secret of ['The Full Sack', 'Truth', 'Feast', 'Why the bell is silent'])
      expect(found(player)).not.toContain(secret)
    const asked = (query: string) => labels(rankPaletteEntries(paletteEntries(told, defaultSeat), query))
    expect(asked('inn')).toContain('The Full Sack')
    // The record of that name comes first, then what refers to it: the quest that the baron gives,
    // and for the mill both the baron and the quest.
    expect([asked('ferrow'), asked('old mill')]).toEqual([
      ['Baron Ferrow', 'The debt'],
      ['Old mill', 'Baron Ferrow', 'The debt'],
    ])
  })

  test('namesakes say where they are, and pages of the journal when they were written, the latest first', () => {
    // The ids 'vale' and 'isle' are what the shops' locationId points to; the names are what the
    // hints must show.
    const place = (id: string, name: string) => ({ id, name, kind: 'region' as const, parentId: null, description: '' })
    const page = { authorId: 'x', purseId: '', reportIds: [], title: 'Recap', text: '', visibility: 'party' as const }
    const told = campaign({
      shops: [
        shop({ id: 'a', name: 'General store', locationId: 'vale' }),
        shop({ id: 'b', name: 'General Store', locationId: 'isle' }),
        shop({ id: 'c', name: 'Generally good', locationId: 'isle' }),
      ],
      journal: {
        market: { locations: [place('vale', 'Vale'), place('isle', 'Isle')], currentLocationId: null },
        entries: [7, 8].map((day) => ({ ...page, id: `${day}`, at: new Date(2025, 0, day).getTime() })),
      },
    })
    // Only the hints are compared, since the labels of namesakes wouldn't tell them apart.
    const hints = (query: string) =>
      rankPaletteEntries(paletteEntries(told, defaultSeat), query).map(({ hint }) => hint)
    // 'General store' and 'General Store' count as namesakes in spite of the capital.
    expect(hints('general')).toEqual(['Shop · Vale', 'Shop · Isle', 'Shop'])
    // The pages are given as the 7th, then the 8th, and must come out the other way round. Months
    // count from zero, so 0 is January. The slice leaves room for other entries that answer to
    // 'recap'.
    expect(hints('recap').slice(0, 2)).toEqual(['Journal · Jan 8, 2025', 'Journal · Jan 7, 2025'])
  })

  test('the session that runs can be ended', () => {
    // A session with a start and no end counts as running; the sample table has none.
    const playing = campaign({ journal: { sessions: [{ id: 's', name: 'Session 1', startedAt: 1 }] } })
    const offered = (of: typeof table) =>
      labels(paletteEntries(of, defaultSeat)).filter((label) => label.endsWith(' session'))
    // Each campaign must offer exactly one of the two actions, never both.
    expect([offered(table), offered(playing)]).toEqual([['Start session'], ['End session']])
  })

  test('a change leaves the index of everything else as it is', () => {
    // A Set of objects compares by identity, so an entry that was built anew counts as changed
    // even if it reads the same.
    const before = new Set(records(defaultSeat))
    // The other holdings are passed on as the same objects, which is what lets their entries be
    // reused. A copy of each would defeat it.
    const holdings = table.holdings.map((held) => (held.id === 'gem' ? { ...held, name: 'Sun gem' } : held))
    const after = paletteEntries({ ...table, holdings }, defaultSeat)
    // 'Sun gem' alone is new: the entries for characters, the shop and the other items are the
    // very objects from before.
    expect(labels(after.filter((entry) => entry.group === 'Records' && !before.has(entry)))).toEqual(['Sun gem'])
  })
})
