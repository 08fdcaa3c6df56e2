import { beforeEach, expect, test, vi } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { returnId, tabletopSessionOf, type TabletopSession } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, dm, faction, holding, purse, quest, stockLine } from '#model/testing/campaign.ts'
import { chart } from '#model/testing/sea-chart.ts'
import { atSea } from '#model/testing/ship-at-sea.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import {
  type AwayMark,
  buildAwayMark,
  firstAwayMark,
  noteCall,
  readAwayMark,
  sinceAwayItems,
  writeAwayMark,
} from './away-news.ts'

/**
 * These two values end up in the storage key that a later test writes by hand.
 */
const scope = { campaign: 'main', seatId: 'seat-1' }
/**
 * The player's own purses. Cleo, where she appears, belongs to somebody else unless a test hands
 * her over.
 */
const mine = ['ana', 'ben']

/**
 * Maps a request's id to its status. The part of the id before the dash names the purse that
 * asked.
 */
type Statuses = Record<string, string>

/** A campaign in which characters asked for money, the first of them for a loan, and Ana for a journey. */
function table(requests: Statuses, journey?: string): CampaignTable {
  // "ana-ferry" becomes a request of the purse "ana" with the note "for ana-ferry", which is what
  // the expected texts quote.
  const asked = Object.entries(requests).map(([id, status]) => {
    const [purseId = ''] = id.split('-')
    // The cast lets any status through, so a row can use "approved" or "denied" as well.
    return { id, purseId, note: `for ${id}`, copper: 100, at: 1, status: status as 'pending' }
  })
  // Built on each call, but used only when a journey status was given. It carries just a few
  // fields, hence the cast.
  const journeys = [{ id: 'north', requestedBy: 'ana', status: journey, frozen: {} } as Journey]
  // The first request becomes the loan and the others become payments, so the order of the keys in
  // a row matters. An empty record gives neither.
  const [payments, loans] = [asked.slice(1), asked.slice(0, 1).map((loan) => ({ ...loan, purseName: loan.purseId }))]
  const { journal, ...rest } = campaign({ loans, journal: { requests: payments } })
  // Without a journey the world is left as campaign made it, so those rows test requests alone.
  return { ...rest, journal: { ...journal, ...(journey && { world: { ...readWorld(undefined), journeys } }) } }
}

/**
 * A count of 0 and no report keep the chat out of these lists. A test passes own when the player's
 * purses differ from those of the mark.
 */
const texts = (now: CampaignTable, mark: AwayMark | undefined, own = mine) =>
  sinceAwayItems(now, own, mark, { count: 0 }).map(({ text }) => text)

// Each row holds the state at leaving, the state at return and the expected news. In the first,
// ben-mule is a payment and comes before the loan ana-ferry, while ana-inn was approved before and
// stays silent. In the second, a request missing from the mark is told once decided, but not while
// pending or when it is Cleo's. The last shows that an approved journey brings no further news on
// arrival.
test.each<[string, CampaignTable, CampaignTable, string[]]>([
  [
    'what waited when the player left',
    table({ 'ana-ferry': 'pending', 'ben-mule': 'pending', 'ana-inn': 'approved' }),
    table({ 'ana-ferry': 'approved', 'ben-mule': 'denied', 'ana-inn': 'approved' }),
    ['The DM declined your request: for ben-mule', 'The DM approved your request: for ana-ferry'],
  ],
  [
    'what was asked after that',
    table({}),
    table({ 'ana-ferry': 'approved', 'ben-mule': 'pending', 'cleo-hat': 'approved' }),
    ['The DM approved your request: for ana-ferry'],
  ],
  ['a journey under way', table({}, 'proposed'), table({}, 'active'), ['The DM approved your journey']],
  ['a journey at its end', table({}, 'proposed'), table({}, 'arrived'), ['Your journey was updated']],
  ['a journey that was called off', table({}, 'planned'), table({}, 'cancelled'), ['Your journey was cancelled']],
  ['a journey that was news before', table({}, 'active'), table({}, 'arrived'), []],
])('decided while away: %s', (_, before, now, news) => {
  const mark = buildAwayMark(before, mine)
  expect(texts(now, mark)).toEqual(news)
  // Without a mark there is nothing to compare with, so the player is told nothing rather than
  // everything.
  expect(texts(now, undefined)).toEqual([])
  // A mark built from the present state has taken in all of the news above.
  expect(texts(now, buildAwayMark(now, mine))).toEqual([])
})

// An item's followed() returns a mark that settles this item alone. A mark of the whole present
// state would drop the others unseen.
test('whoever follows one of the news comes back for the others', () => {
  const before = table({ 'ana-ferry': 'pending', 'ben-mule': 'pending' }, 'proposed')
  const { journal, ...decided } = table({ 'ana-ferry': 'approved', 'ben-mule': 'denied' }, 'active')
  // The changed quest is the fourth piece of news, beside two decided requests and the journey.
  const now = {
    ...decided,
    journal: { ...journal, quests: { ...campaign({}).journal.quests, quests: [quest({ updatedAt: 9 })] } },
  }
  let mark = buildAwayMark(before, mine)
  // The map runs over the four texts of the start, but each round asks for the news again and
  // follows what is then first.
  const left = texts(now, mark).map(() => {
    const [first] = sinceAwayItems(now, mine, mark, { count: 0 })
    mark = first?.followed?.() ?? mark
    return texts(now, mark).length
  })
  // One fewer each time; a followed() that settled too much or nothing would break the countdown.
  expect(left).toEqual([3, 2, 1, 0])
})

test('an evening that begins or ends is news, and so is what one of the player’s characters learned or rested', () => {
  const session = { id: 'one', name: 'The toll road', startedAt: 1 }
  // Cleo isn't among the player's characters, so what she gets must not turn up below.
  const purses = [purse(), purse({ id: 'cleo', name: 'Cleo' })]
  const time = { sessionId: 'one', fromDay: 1, fromMinute: 0, allowDowntime: false, note: '', at: 1 }
  // The long rest includes Ana and is told; the watch has no rest and no purses and gives no line.
  const timeHistory = [
    { ...time, id: 'night', hours: 8, rest: 'long' as const, purseIds: ['ana'] },
    { ...time, id: 'watch', hours: 1, rest: 'none' as const, purseIds: [] },
  ]
  const world = { ...readWorld(undefined), timeHistory }
  // The session already runs here, so its beginning is known to the mark built from this state.
  const before = campaign({ purses, journal: { sessions: [session], world: readWorld(undefined) } })
  // The DM awards it as everybody packs up.
  const award = { kind: 'xp-award', unit: 'xp', rule: 'each', amount: 50, reason: 'The troll' } as const
  // Two awards with ids of their own. Cleo's is applied too, yet Ana's alone is expected in the
  // news.
  const awarded = ['cleo', 'ana'].reduce(
    (now, id) => applyCommand(now, dm, { ...award, id, purseIds: [id] }),
    campaign({ purses, journal: { sessions: [session], world } }),
  )
  const after = applyCommand(awarded, dm, { id: 'end', kind: 'session', name: session.name, end: true })
  // Compared with an empty campaign, the running session is new.
  expect(texts(before, buildAwayMark(campaign({}), mine))).toEqual(['“The toll road” has begun'])
  expect(texts(after, buildAwayMark(before, mine))).toEqual([
    '“The toll road” has ended',
    'A long rest: 8 hours passed',
    'Ana got 50 XP: The troll',
  ])
  expect(texts(after, buildAwayMark(after, mine))).toEqual([])

  // Whoever missed it reads of it also once the next one runs, and on a new phone, but for those who had no seat then.
  const next = applyCommand(after, dm, { id: 'next', kind: 'session', name: 'The mill', end: false })
  // Cut to two because this step is about the order of the sessions: the one that ended comes
  // before the one that has begun.
  expect(texts(next, buildAwayMark(before, mine)).slice(0, 2)).toEqual([
    '“The toll road” has ended',
    '“The mill” has begun',
  ])
  // A first mark lets the last ended session through, but neither the rest and the award nor the
  // session that now runs.
  expect(texts(next, firstAwayMark(next, mine))).toEqual(['“The toll road” has ended'])
  // Stands for what somebody without a seat at that time sees: no reports, hence no ended session
  // to tell.
  const newcomers = { ...next, journal: { ...next.journal, reports: [] } }
  expect(texts(newcomers, firstAwayMark(newcomers, mine))).toEqual([])
  // The DM may first have to invite them to the seat that they had.
  expect(texts(next, firstAwayMark(newcomers, mine))).toEqual(['“The toll road” has ended'])

  // A room that closes archives what was played without a session, and the few things that followed one.
  const closed = (hours: number) => {
    // Dates the report the given number of hours after now, at 3_600_000 ms an hour; the session
    // above ended moments ago.
    const report = { id: 'play', name: 'Harbour', at: Date.now() + hours * 3_600_000, snapshot: '' }
    return { ...after, journal: { ...after.journal, reports: [...(after.journal.reports ?? []), report] } }
  }
  // Half an hour after the evening this is still part of it, and a second piece of news would only
  // repeat the first.
  expect(texts(closed(0.5), buildAwayMark(after, mine))).toEqual([])
  // A day later it counts as an evening of its own.
  expect(texts(closed(24), buildAwayMark(after, mine))).toEqual(['A session has ended: read its recap'])
})

// Purchases are gathered in one item with a line for each, so the mark has to remember which of
// them were told, not just that there were some.
test('of news that goes on for a while, a player hears at each visit what came since the last one', () => {
  const stock = [stockLine({ id: 'ale', name: 'Ale', copper: 7, quantity: 20 })]
  // The quantities 1 to 4 tell the purchases apart in the lines, and together they take 10 of the
  // 20 in stock.
  const buy = (now: CampaignTable, id: string, quantity: number) =>
    applyCommand(now, dm, { id, kind: 'buy', stockId: 'ale', purseId: 'ana', quantity })
  // Cuts each line at " from ", so the test doesn't depend on what follows the name of the ware.
  const lines = (now: CampaignTable, mark: AwayMark) =>
    sinceAwayItems(now, mine, mark, { count: 0 }).map((item) => item.lines?.map((line) => line.split(' from ')[0]))
  const nothing = campaign({ stock })
  const one = buy(nothing, 'first', 1)
  const three = buy(buy(one, 'second', 2), 'third', 3)
  // Three lines in a single item: the inner list is the item's.
  expect(lines(three, buildAwayMark(nothing, mine))).toEqual([['Bought 1 Ale', 'Bought 2 Ale', 'Bought 3 Ale']])
  const known = buildAwayMark(one, mine)
  expect(lines(three, known)).toEqual([['Bought 2 Ale', 'Bought 3 Ale']])
  // The new mark is built on the one before, as on a second visit. The first three purchases stay
  // known and the fourth alone is left.
  expect(lines(buy(three, 'fourth', 4), buildAwayMark(three, mine, known))).toEqual([['Bought 4 Ale']])
  expect(lines(three, buildAwayMark(three, mine, known))).toEqual([])
})

test('a voyage that the DM ended is news to those who knew it under way, with the reason', () => {
  // This mark knows the voyage under way. It is used again below with a voyage that has arrived,
  // which is no news even then.
  const known = buildAwayMark(atSea(), mine)
  const wrecked = atSea({ crossing: { status: 'dm-overridden', message: 'DM teleported the ship. A reef.' } })
  expect(texts(wrecked, known)).toEqual(['The voyage of Gull has ended · DM teleported the ship. A reef.'])
  // Whoever first saw the voyage when it was already over isn't told of its end.
  expect(texts(wrecked, buildAwayMark(wrecked, mine))).toEqual([])
  // Nor do old voyages tell anything to whoever gets the ship.
  for (const mark of [known, buildAwayMark(atSea({ fleet: { voyages: [] } }), mine)])
    expect(texts(atSea({ crossing: { status: 'arrived' } }), mark)).toEqual([])
})

test('a property that the party got is news to all, whoever of them spends its fund', () => {
  const now = atSea()
  // The same campaign without the ship, so that the holding is the one difference.
  const before = { ...now, holdings: now.holdings.filter(({ id }) => id !== 'gull') }
  expect(texts(now, buildAwayMark(before, mine))).toEqual(['The party has a property: Gull'])
  expect(texts(now, buildAwayMark(now, mine))).toEqual([])
  const spenders = [...mine, 'fund']
  // With the fund among the player's own purses the text stays the same: the property is still the
  // party's, and it is told once.
  expect(texts(now, buildAwayMark(before, spenders), spenders)).toEqual(['The party has a property: Gull'])
})

// The right to spend shows in whether the fund is among the purses passed in. The campaign itself
// stays the same throughout, so the news can come only from the purses in the mark and those of
// now.
test('a player hears that the DM lets them spend the party’s money, and each time that this changes', () => {
  const now = campaign({ purses: [purse(), purse({ id: 'fund', name: 'Party fund', kind: 'party' })] })
  const spenders = [...mine, 'fund']
  // One mark from before the right was given and one from while it held.
  const [without, allowed] = [buildAwayMark(now, mine), buildAwayMark(now, spenders)]
  const granted = ['The DM lets you spend from Party fund']
  // The same mark is silent as long as the purses are unchanged and speaks once the fund is added.
  expect([texts(now, without), texts(now, without, spenders)]).toEqual([[], granted])
  expect(texts(now, allowed)).toEqual(['You can’t spend from the party’s fund any more'])
  // The mark made after the loss builds on the one that had the fund. It has to record the loss,
  // or giving the right back would pass without a word.
  expect(texts(now, buildAwayMark(now, mine, allowed), spenders)).toEqual(granted)
})

test('what a player heard for one purse is no news later for another, once the first makes room for newer news', () => {
  // Both copies have the same moment and text and differ only in their purse and id.
  const told = (purseId: string) => ({ id: purseId, at: 1, purseId, text: 'Old mill is gone for good' })
  const both = campaign({ journal: { news: [told('fund'), told('ana')] } })
  const later = campaign({ journal: { news: [told('ana')] } })
  const own = ['ana', 'fund']
  // Two entries, one line: the same text for two of the player's purses is told once.
  expect(texts(both, buildAwayMark(campaign(), own), own)).toEqual(['Old mill is gone for good'])
  // The fund's copy is gone and Ana's is left. The mark has to cover her copy too, although the
  // player read just one line.
  expect(texts(later, buildAwayMark(both, own), own)).toEqual([])
})

test('a map to which the DM calls everybody is told until it is seen', () => {
  // The map stays the same in all states here; the activation id alone tells one call from
  // another.
  const called = (activationId: string): CampaignTable => {
    const maps = [{ ...chart, id: 'den', name: 'Den' }]
    const tabletop = { ...tabletopSessionOf({}), activeMapId: 'den', activationId }
    return campaign({ journal: { world: { ...readWorld(undefined), maps, tabletop } } })
  }
  const mark = buildAwayMark(called('first'), mine)
  expect(texts(called('first'), mark)).toEqual([])
  // Same map, new id: a second call is news again.
  expect(texts(called('second'), mark)).toEqual(['The DM called everybody to a map: Den'])
  // A fight that ends calls nobody, and it often ends with the evening.
  expect(texts(called(returnId('third')), mark)).toEqual([])
})

test('a map that the DM shares is told, unless they call everybody there', () => {
  // The ids serve as names too, so the expected texts show which map is meant. The activation id
  // is fixed, and activeMapId decides whether anybody is called.
  const shared = (activeMapId: string | null, ...ids: string[]): CampaignTable => {
    const tabletop = { ...tabletopSessionOf({}), activeMapId, activationId: 'call' }
    const maps = ids.map((id) => ({ ...chart, id, name: id }))
    return campaign({ journal: { world: { ...readWorld(undefined), maps, tabletop } } })
  }
  const mark = buildAwayMark(shared(null, 'town'), mine)
  expect(texts(shared(null, 'town', 'letter'), mark)).toEqual(['New map: letter'])
  const called = shared('letter', 'town', 'letter')
  // The letter is new and called at once. One line is expected, so the call takes the place of
  // "New map".
  expect(texts(called, mark)).toEqual(['The DM called everybody to a map: letter'])
  // A map known through a call isn't told as new once the call is over.
  expect(texts(shared(null, 'town', 'letter'), buildAwayMark(called, mine))).toEqual([])
  // On the maps, a player is there already.
  writeAwayMark(scope, mark)
  // Updates the stored mark, which is why one is written first.
  noteCall(called, mine, scope)
  expect(texts(called, readAwayMark(scope, mine))).toEqual([])
  // The noted call has made the letter known, so of the two maps added since the first mark just
  // the den is left.
  expect(texts(shared(null, 'town', 'letter', 'den'), readAwayMark(scope, mine))).toEqual(['New map: den'])
})

test('whoever joins while a fight is on is told of its map, and of no earlier call', () => {
  // The given fields are spread last and so add to or replace the defaults of a call to the den.
  const called = (tabletop: Partial<TabletopSession>): CampaignTable => {
    const maps = ['den', 'town'].map((id) => ({ ...chart, id, name: id }))
    const session = { ...tabletopSessionOf({}), activeMapId: 'den', activationId: 'call', ...tabletop }
    return campaign({ journal: { world: { ...readWorld(undefined), maps, tabletop: session } } })
  }
  // The mark and the news come from the same state, as for somebody who joins at this moment.
  const heard = (table: CampaignTable) => texts(table, firstAwayMark(table, mine))
  const fight = { id: 'ambush', mode: 'theatre' } as const
  // The call is told when a fight is presented on the very map that is active. With the fight on
  // another map, or with none at all, it counts as an earlier call.
  expect(heard(called({ presentation: { ...fight, mapId: 'den' } }))).toEqual(['The DM called everybody to a map: den'])
  expect(heard(called({ presentation: { ...fight, mapId: 'town' } }))).toEqual([])
  expect(heard(called({}))).toEqual([])
})

test('whoever joins is told the latest of what the players got to read, and nothing from before their last evening', () => {
  // The moment is part of the id and the title, so the expected texts show which letters were
  // kept.
  const letter = (at: number) => ({ id: `letter-${at}`, title: `Letter ${at}`, text: 'Come at dawn.', at })
  const welcome = { id: 'welcome', title: 'Welcome', purseId: '', visibility: 'party', at: 3, authorId: 'x' } as const
  const entries = [{ ...welcome, text: '', reportIds: [] }]
  const heard = (reports: CampaignTable['journal']['reports']) => {
    // The letters are given out of order on purpose of the check: the result must follow their
    // times, not their places. The reports key is left out when there are none.
    const now = campaign({ handouts: [5, 1, 2, 4].map(letter), journal: { entries, ...(reports && { reports }) } })
    return texts(now, firstAwayMark(now, mine))
  }
  // Of the moments 1 to 5 the three latest are told: letters 4 and 5, and the welcome page of 3.
  expect(heard(undefined)).toEqual(['New handout: Letter 4', 'New handout: Letter 5', 'New in the journal: Welcome'])
  // The last evening ended at 4. Letter 5 is later and is told; letter 4, of the same moment, and
  // the page of 3 are not.
  expect(heard([{ id: 'one', name: 'One', at: 4, snapshot: '' }])).toEqual([
    'A session has ended: read its recap',
    'New handout: Letter 5',
  ])
})

test('what others give the players to read, and a faction that they come to know, is told once', () => {
  const letter = { id: 'letter', title: 'The abbot’s letter', text: 'Come at dawn.' }
  // The title doubles as the id, and an empty purseId means that the page belongs to none of the
  // characters.
  const page = (title: string, purseId: string, visibility: 'party' | 'player' = 'party') => {
    return { id: title, title, purseId, visibility, at: 1, authorId: 'x', text: '', reportIds: [] }
  }
  // Ana's page and Ben's private one are the player's own and stay silent; the recap and Cleo's
  // shared page are told.
  const entries = [page('Recap', ''), page('Ana’s', 'ana'), page('Cleo’s', 'cleo'), page('Doubts', 'ben', 'player')]
  const now = campaign({ handouts: [letter], journal: { entries, factions: [faction()] } })
  expect(texts(now, buildAwayMark(campaign({}), mine))).toEqual([
    'New handout: The abbot’s letter',
    'New in the journal: Recap',
    'New in the journal: Cleo’s',
    'You have heard of a faction: The Guild',
  ])
  expect(texts(now, buildAwayMark(now, mine))).toEqual([])
  // Taken back, and shared again at its moment.
  const sharedAgain = { ...letter, at: 5 }
  const again = campaign({ ...now, handouts: [sharedAgain] })
  expect(texts(again, buildAwayMark(now, mine))).toEqual(['New handout: The abbot’s letter'])
})

test('a character that the player takes over brings no old news', () => {
  const now = table({ 'cleo-hat': 'approved' })
  // The mark was made for Ana and Ben. For them a decided request that is missing from it would be
  // news, but for Cleo, who was added later, it must not be.
  expect(texts(now, buildAwayMark(now, mine), [...mine, 'cleo'])).toEqual([])
})

test('what somebody away from the party lost sight of is no news when they come back', () => {
  const known = table({ 'ana-ferry': 'approved', 'ben-mule': 'pending' }, 'active')
  const later = table({ 'ana-ferry': 'approved', 'ben-mule': 'denied' }, 'active')
  // The state in the middle shows none of the requests and no journey. Building on the earlier
  // mark keeps what was known of them through that gap.
  const away = buildAwayMark(table({}), mine, buildAwayMark(known, mine))
  // Ben's request was pending in the mark and is news now. Ana's approval and the active journey
  // were known before and aren't repeated.
  expect(texts(later, away)).toEqual(['The DM declined your request: for ben-mule'])
})

test('what waits for the player is told at every visit, one by one and in plain numbers', () => {
  // An item of the party's fund that is up for claims. The rope below has no pool and so doesn't
  // count.
  const pooled = (id: string) => holding({ id, purseId: 'fund', pool: { at: 1, source: 'dm' } })
  const claim = { at: 1, by: 'player', commandId: 'c', choice: 'need' } as const
  // Takes id, moment and, if wanted, archived, which is false by default.
  const quests = (...changed: [id: string, updatedAt: number, archived?: boolean][]) => ({
    quests: changed.map(([id, updatedAt, archived = false]) => quest({ id, updatedAt, archived })),
  })
  // However late the player left: a change may still have been on its way to them.
  const before = campaign({ journal: { quests: quests(['a', 30], ['b', 40], ['c', 30]) } })
  // The gem has Ana's claim and the wand only Cleo's, so one item waits for this player. Of the
  // quests, a went from 30 to 60 and counts, b stayed at 40, and c changed too but is archived:
  // one updated.
  const now = campaign({
    purses: [purse(), purse({ id: 'fund', kind: 'party' })],
    holdings: [pooled('gem'), pooled('wand'), holding({ id: 'rope' })],
    journal: {
      lootClaims: {
        claims: [
          { ...claim, holdingId: 'gem', purseId: 'ana' },
          { ...claim, holdingId: 'wand', purseId: 'cleo' },
        ],
      },
      quests: quests(['a', 60], ['b', 40], ['c', 60, true]),
    },
  })
  // Matched loosely, since the items may have further fields such as followed. The number of items
  // and their order still have to be exact.
  expect(
    sinceAwayItems(now, mine, buildAwayMark(before, mine), { count: 2, report: { id: 'monday', name: 'Monday' } }),
  ).toMatchObject([
    { id: 'chat', text: '2 unread messages', href: '/share?chat=1' },
    {
      id: 'report',
      text: 'Unread messages in the report of “Monday”',
      href: '/features/journal#journal-session-monday',
    },
    { id: 'pool', text: '1 item waiting for your claim', href: '/party?section=pool' },
    { id: 'quests', text: '1 quest updated', href: '/features/quests' },
  ])
})

// Although it stands here, this runs before all tests of the file, so no mark is left over from
// one to the next.
beforeEach(() => void vi.stubGlobal('localStorage', new MemoryStorage()))

// In turn: text that isn't JSON, a list instead of an object, a moment given as text, and a mark
// without its journeys.
test.each(['{', '[]', '{"at":"1","requests":{},"journeys":{}}', '{"at":1,"requests":{}}'])(
  'a mark that can’t be read counts as none: %s',
  (text) => {
    // Written by hand, as writeAwayMark wouldn't produce such text. The key has to follow the
    // scope above: campaign, then seat.
    localStorage.setItem('coinreckon.away.v1.main.seat-1', text)
    expect(readAwayMark(scope, mine)).toBeUndefined()
  },
)

test('each seat has its own mark, and whoever comes back to a character goes on from its last one', () => {
  const mark = buildAwayMark(table({ 'ana-ferry': 'pending' }), mine)
  // Three more places in the same campaign: no seat at all, and two seats that the same characters
  // get later.
  const [outside, back, later] = [
    { ...scope, seatId: '' },
    { ...scope, seatId: 'seat-2' },
    { ...scope, seatId: 'seat-3' },
  ]
  writeAwayMark(scope, mark)
  // A mark for Cleo under the empty seat, which must not be handed to Ana and Ben.
  writeAwayMark(outside, { ...mark, mine: ['cleo'] })
  expect(readAwayMark(outside, ['cleo'])?.mine).toEqual(['cleo'])
  // No mark was made for Dorn, so a new seat alone doesn't bring him somebody else's.
  expect(readAwayMark(back, ['dorn'])).toBeUndefined()
  // Nothing is stored for seat-2 yet; the mark is found by its characters and comes from seat-1.
  expect(readAwayMark(back, mine)).toEqual(mark)

  // What was read from the seat in between isn't told again.
  const newer = buildAwayMark(table({ 'ana-ferry': 'approved' }), mine)
  writeAwayMark(back, newer)
  // Both seat-1 and seat-2 now have a mark for these characters, and the third seat has to go on
  // from the later one.
  expect(readAwayMark(later, mine)).toEqual(newer)
})

test('players who had a device together, and then by turns, each hear what was decided for them', () => {
  // The seat of a device that two players share, with both characters in one mark.
  const before = { ...scope, seatId: 'ana+ben' }
  writeAwayMark(before, buildAwayMark(table({}), mine))
  const now = table({ 'ana-ferry': 'approved', 'ben-mule': 'denied' })
  // The players take turns, so Ana has written her own mark before Ben reads. His news must still
  // come from the joint one.
  const heard = mine.map((id) => {
    const own = { ...scope, seatId: id }
    const news = texts(now, readAwayMark(own, [id]), [id])
    // Built on what was just read, and stored under the player's own seat.
    writeAwayMark(own, buildAwayMark(now, [id], readAwayMark(own, [id])))
    // Reading again after writing must add nothing, so a second copy of a text in the result would
    // mean that the new mark wasn't used.
    return [...news, ...texts(now, readAwayMark(own, [id]), [id])]
  })
  expect(heard).toEqual([
    ['The DM approved your request: for ana-ferry'],
    ['The DM declined your request: for ben-mule'],
  ])
})
