/*
 * Checks the review queue by building campaign tables, handing them to buildReviewQueue and
 * comparing the rows with what should wait for the DM. One randomised test draws both its requests
 * and its expected outcomes from the places table, then decides rows one at a time until the queue
 * is empty. The other tests set up small tables by hand for rows that hang on more than a status,
 * such as treasure claims, conversations, offers between characters and paused incomes. The
 * helpers for links, ages, totals and payments are checked on rows with known values. Each test
 * builds its own table, so no campaign state passes from one to another.
 */
import { expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { Conversation } from '../../records/npcs/conversation.ts'
import type { PoolClaim } from '../../records/treasure/loot-claims.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, dm, faction, holding, position, purse, shop } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { person, serviceTown, townPlaces } from '../../testing/services.ts'
import {
  buildReviewQueue,
  decidedOutcome,
  paymentsUnder,
  reviewAge,
  reviewCountsByType,
  reviewLink,
  reviewTotal,
} from './review-queue.ts'
import type { ReviewKind, ReviewRequest } from './review-request.ts'

/**
 * The part that records of all kinds share here; entriesOf casts every list to it, so the random
 * test can look up an id and change a status without knowing the kind.
 */
type Entry = { id: string; status: string }
type Fields = Readonly<Record<string, unknown>>

/** Where the requests of each kind stand in the campaign, with a status that waits and what others mean. */
const places: Partial<
  Record<ReviewKind, { list: (table: CampaignTable) => unknown; fields: Fields; waits: string; ends: Fields }>
> = {
  payment: {
    list: ({ journal }) => journal.requests,
    fields: { purseId: 'ana', note: 'An inn', copper: 30 },
    waits: 'pending',
    ends: { approved: 'approved', denied: 'denied' },
  },
  loan: {
    list: ({ loans }) => loans,
    fields: { purseId: 'ana', purseName: 'Ana', note: 'A mule', copper: 900 },
    waits: 'pending',
    ends: { approved: 'approved', denied: 'denied' },
  },
  service: {
    // Optional chaining lets a journal without this part yield undefined, which entriesOf turns
    // into an empty list.
    list: ({ journal }) => journal.services?.orders,
    fields: { purseId: 'ana', terms: { offer: { name: 'Mending' }, npcName: 'Mira', priceCopper: 5 }, history: [] },
    waits: 'requested',
    ends: { active: 'approved', completed: 'approved', denied: 'denied', cancelled: 'cancelled' },
  },
  journey: {
    list: ({ journal }) => journal.world?.journeys,
    fields: { requestedBy: 'ana', costs: {} },
    waits: 'planned',
    ends: { active: 'approved', completed: 'approved', denied: 'denied', cancelled: 'cancelled' },
  },
  days: {
    list: ({ journal }) => journal.finance?.downtime,
    fields: { name: 'Between sessions', days: 7, quote: {} },
    waits: 'pending',
    ends: { applied: 'approved', cancelled: 'cancelled' },
  },
  group: {
    list: ({ journal }) => journal.world?.groupRequests,
    fields: { purseId: 'ana', locationId: 'port' },
    waits: 'pending',
    ends: { approved: 'approved', denied: 'denied', withdrawn: 'withdrawn' },
  },
  move: {
    list: ({ journal }) => journal.world?.moveRequests,
    fields: { purseId: 'ana', mapId: 'map' },
    waits: 'pending',
    ends: { approved: 'approved', denied: 'denied', withdrawn: 'withdrawn', cancelled: 'cancelled' },
  },
  zone: {
    // Several statuses may end in the same outcome: applied and not-needed both count as approved,
    // while rejected, declined and failed all count as denied.
    list: ({ journal }) => journal.world?.zoneRequests,
    fields: { purseId: 'ana', toMapId: 'map' },
    waits: 'open',
    ends: { applied: 'approved', 'not-needed': 'approved', rejected: 'denied', declined: 'denied', failed: 'denied' },
  },
  training: {
    list: ({ journal }) => journal.downtimeActivities?.requests,
    fields: { trainerName: 'Ana', npcName: 'Mira', topic: 'Swords' },
    waits: 'pending',
    ends: { approved: 'approved', denied: 'denied', cancelled: 'cancelled' },
  },
  hire: {
    list: ({ journal }) => journal.propertyOperations?.staff,
    fields: { propertyId: 'mill', name: 'Tom', role: 'miller', wageCopper: 20 },
    waits: 'proposed',
    ends: { active: 'approved', paused: 'approved', dismissed: 'cancelled', denied: 'denied' },
  },
  job: {
    list: ({ journal }) => journal.propertyOperations?.jobs,
    fields: { propertyId: 'mill', purseId: 'ana', name: 'New roof' },
    waits: 'draft',
    ends: { active: 'approved', completed: 'approved', cancelled: 'cancelled', denied: 'denied' },
  },
  withdrawal: {
    list: ({ journal }) => journal.propertyOperations?.withdrawals,
    fields: { propertyId: 'mill', purseId: 'ana', holdingId: 'rope', quantity: 2 },
    waits: 'pending',
    ends: { fulfilled: 'approved', denied: 'denied', cancelled: 'cancelled' },
  },
  boarding: {
    list: ({ journal }) => journal.fleet?.boarding,
    fields: { propertyId: 'mill', purseId: 'ana', action: 'disembark' },
    waits: 'pending',
    ends: { approved: 'approved', denied: 'denied' },
  },
  voyage: {
    list: ({ journal }) => journal.fleet?.voyages,
    fields: { propertyId: 'mill', originId: 'port', destinationId: 'isle', budgetCopper: 700 },
    waits: 'proposed',
    ends: { active: 'approved', arrived: 'approved', denied: 'denied', cancelled: 'cancelled' },
  },
  barter: {
    list: ({ journal }) => journal.world?.npcBarter?.attempts,
    fields: { purseId: 'ana', npcId: 'mira', give: { purseId: 'ana', copper: 5 }, ask: { copper: 0 } },
    waits: 'queued',
    ends: {
      accepted: 'approved',
      refused: 'denied',
      declined: 'denied',
      countered: 'resolved',
      cancelled: 'cancelled',
    },
  },
  trade: {
    list: ({ journal }) => journal.world?.trades,
    fields: { awaitingId: 'mira', left: { purseId: 'ana', copper: 5 }, right: { purseId: 'mira', copper: 9 } },
    waits: 'pending',
    ends: { accepted: 'approved', declined: 'denied', cancelled: 'cancelled' },
  },
  favor: {
    // Reads the first faction only, which is enough because campaignWithRequests creates exactly
    // one.
    list: ({ journal }) => journal.factions?.[0]?.favorRequests,
    fields: { characterId: 'ana', name: 'Safe house', cost: 3 },
    waits: 'pending',
    ends: { approved: 'approved', declined: 'denied', withdrawn: 'withdrawn' },
  },
}

/**
 * Taken from places, so a kind added there joins the random test by itself.
 */
const kinds = Object.keys(places) as (keyof typeof places)[]
/**
 * The fallback is a fresh array that belongs to no table. A kind whose list is absent from
 * campaignWithRequests would therefore lose whatever is pushed to it, and the test would pass
 * without covering that kind.
 */
const entriesOf = (table: CampaignTable, kind: ReviewKind) => (places[kind]?.list(table) ?? []) as Entry[]

/** A campaign with a few requests of every kind. Only what the queue reads is there. */
function campaignWithRequests(chance: Chance): CampaignTable {
  // Every list that places reads has to be here as an array, even if empty, because the loop below
  // pushes into it. The cast lets the journal leave out the rest.
  const journal = {
    requests: [],
    sessions: [],
    services: { orders: [] },
    finance: { downtime: [] },
    world: {
      ...emptyWorld(),
      journeys: [],
      groupRequests: [],
      moveRequests: [],
      zoneRequests: [],
      npcs: [{ id: 'mira', name: 'Mira', controllerPurseId: null }],
      npcBarter: { attempts: [] },
    },
    factions: [{ ...faction(), favorRequests: [] }],
    downtimeActivities: { requests: [] },
    propertyOperations: { staff: [], jobs: [], withdrawals: [] },
    fleet: { boarding: [], voyages: [], aboard: [] },
  } as unknown as Journal
  // The clone keeps the pushes and the freeze below away from objects that the fixture helpers may
  // hand out elsewhere.
  const table = structuredClone({
    ...campaign({
      holdings: [holding({ id: 'mill', name: 'Mill', kind: 'property' })],
    }),
    journal,
  })
  for (const kind of kinds) {
    const { fields, waits, ends } = places[kind] ?? { fields: {}, waits: '', ends: {} }
    // The limit is drawn again before each pass, not once per kind. Moving the draw out of the
    // loop would change every later draw, and so the campaign that a seed stands for.
    for (let index = 0; index < 2 + chance.below(5); index += 1) {
      // Times come from a small range so that requests often share one, which puts rows with equal
      // times into the order check too.
      const at = chance.below(20)
      // About half of the entries wait; the others start with a status that is already decided and
      // must not show up in the queue.
      const status = chance.below(2) ? waits : (chance.pick(Object.keys(ends)) ?? waits)
      // Both time fields are set because the rules read different ones: token moves take
      // createdAt, training takes at. A service order looks in its history, which is empty here,
      // so its words give no time.
      entriesOf(table, kind).push({ ...fields, id: `${kind}-${index}`, status, at, createdAt: at } as Entry)
    }
  }
  // Frozen so that building a queue can't change the table unnoticed: a write to a frozen object
  // throws in a module.
  return deepFreeze(table)
}

// The seed fixes every draw, so a failing run can be repeated. Each pass of the loop has to remove
// one row, which is also what makes it end.
test.each([1, 2, 3, 4])('each request waits once, and a decision takes away exactly that one (seed %i)', (seed) => {
  const chance = new Chance(seed * 7919)
  let table = campaignWithRequests(chance)
  // Works out the expected keys straight from the stored statuses, without the queue's own code. A
  // waiting loan with index 0 gives “loan:loan-0”, since the ids contain the kind as well.
  const waiting = () =>
    kinds.flatMap((kind) =>
      entriesOf(table, kind).flatMap(({ id, status }) => (status === places[kind]?.waits ? `${kind}:${id}` : [])),
    )
  let queue = buildReviewQueue(table)
  expect(queue.map(({ key }) => key).toSorted()).toEqual(waiting().toSorted())
  while (queue.length > 0) {
    // Rows without a time count as Infinity and so have to come last. Two of them subtract to NaN,
    // which sorting treats as 0, so they keep their order.
    const times = queue.map(({ at = Infinity }) => at)
    expect(times).toEqual(times.toSorted((a, b) => a - b))
    const row = chance.pick(queue) as ReviewRequest
    // Draws a final status together with the outcome it should have: for a hire, “dismissed” comes
    // with “cancelled”. The fallbacks only satisfy the types, since the queue's keys were just
    // matched against the kinds in places.
    const [status, outcome] = chance.pick(Object.entries(places[row.kind]?.ends ?? {})) ?? ['', '']
    // The table is frozen, so the decision is made on a draft, and finishing the draft gives the
    // table for the next pass.
    const draft = createDraft(table)
    const entry = entriesOf(draft as CampaignTable, row.kind).find(({ id }) => id === row.id)
    if (entry) entry.status = status
    table = finishDraft(draft) as CampaignTable
    expect(decidedOutcome(table, row)).toBe(outcome)
    const rest = buildReviewQueue(table)
    // Comparing whole rows, in order, also shows that a decision leaves the words and the places
    // of all other rows as they were.
    expect(rest).toEqual(queue.filter(({ key }) => key !== row.key))
    queue = rest
  }
})

// While the journey is planned, its days bring no row of their own, because approving the journey
// is the decision to make. Once it is active, pending days that are tied to it need one.
test.each([
  ['planned', []],
  ['active', ['The party: 3 days more on the way to a place, prepared']],
])('days that were put aside wait by themselves once their journey is %s', (status, rows) => {
  const journey = {
    id: 'road',
    groupId: 'main',
    requestedBy: 'dm',
    destinationLocationId: null,
    status,
    legs: [{ environment: 'Underground' }],
    pace: { preset: 'normal', milesPerDay: 24 },
    forcedMarchHours: 0,
    costs: { rations: false, mounts: false, payerId: 'ana', mountHoldingIds: [] },
    elapsedMinutes: 0,
    downtimeIds: [],
    createdAt: 1,
  }
  // The journeyId in the quote ties these days to the journey above; it has to match that
  // journey's id, or they would be ordinary days.
  const days = { id: 'days', name: 'The road', days: 3, status: 'pending', quote: { journey: { journeyId: 'road' } } }
  const journal = {
    world: { ...emptyWorld(), journeys: [journey] },
    finance: { downtime: [days] },
  } as unknown as Journal
  // Only rows about days are compared, because the planned journey waits as a row of its own.
  const queue = buildReviewQueue({ ...campaign(), journal: { ...campaign().journal, ...journal } })
  expect(queue.filter(({ kind }) => kind === 'days').map(({ who, what }) => `${who}: ${what}`)).toEqual(rows)
})

test('the treasure pool waits with what somebody who is here wants', () => {
  // The purse defaults to ana, who exists in the table; “gone” stands for somebody who no longer
  // does.
  const claim = (holdingId: string, choice: PoolClaim['choice'], at: number, purseId = 'ana') =>
    ({ holdingId, purseId, choice, at, by: 'player', commandId: 'mark' }) as const
  const waiting = (...claims: PoolClaim[]) =>
    buildReviewQueue(
      campaign({
        purses: [purse(), purse({ id: 'fund', kind: 'party' })],
        holdings: ['ring', 'gem', 'orb'].map((id) => holding({ id, purseId: 'fund', pool: { at: 1, source: 'dm' } })),
        journal: { lootClaims: { claims } },
      }),
    )
  // Passing on an item is no wish for it, and a wish of somebody who is gone doesn't count, so
  // neither item brings a row.
  expect(waiting(claim('ring', 'pass', 1), claim('gem', 'need', 2, 'gone'))).toEqual([])
  // Ring and gem make a count of 2. The time is 3, the earliest of 9, 7 and 3, even though that
  // claim belongs to somebody who is gone and would bring no row alone.
  expect(waiting(claim('ring', 'need', 9), claim('gem', 'greed', 7), claim('gem', 'need', 3, 'gone'))).toMatchObject([
    { count: 2, at: 3, what: '2 treasure pool items have claims to resolve' },
  ])
  expect(waiting(claim('orb', 'need', 4))).toMatchObject([
    { count: 1, what: '1 treasure pool item has claims to resolve', about: 'Claims on 1 treasure pool item' },
  ])
  // What the DM marked for others is no news to the DM.
  expect(waiting({ ...claim('orb', 'need', 4), by: 'dm' })).toMatchObject([{ isOwn: true }])
})

// Ben has to answer the offer in every case; what varies is whether a player can do it for him.
// The last value is his position's visibility, true where it is left out.
test.each<[string, Partial<Purse>, number, boolean?]>([
  ['a player’s character waits for its player', {}, 0],
  ['a character that the DM has hidden from its player, too, waits for the DM', {}, 1, false],
  ['a character that the DM has taken over waits for the DM', { control: 'npc' }, 1],
  ['the party’s fund waits for the DM', { kind: 'party' }, 1],
])('an offer to %s', (_, fields, count, visible = true) => {
  const side = (purseId: string) => ({ purseId, copper: 1, items: [] })
  const sides = { left: side('ana'), right: side('ben'), awaitingId: 'ben' }
  const trades = [{ id: 't', revision: 0, status: 'pending' as const, note: '', at: 1, ...sides }]
  const purses = [purse(), purse({ id: 'ben', name: 'Ben', ...fields })]
  const characterPositions = [position({ purseId: 'ben', visible })]
  const world = { ...emptyWorld(), trades, characterPositions }
  const queue = buildReviewQueue(campaign({ purses, journal: { world } }))
  expect(queue.filter(({ kind }) => kind === 'trade')).toHaveLength(count)
})

test('what characters say to people of the world waits until somebody answers, or the DM needs to answer nothing', () => {
  const npc = { name: 'Mira', description: '', locationId: 'inn', visible: true, barterAllowed: true } as const
  // The time is the length of the id, so renaming a message also moves it: “hello” is at 5, “an
  // order” at 8 and “a question” at 10. The session cases below rely on these numbers.
  const said = (id: string, author: 'character' | 'npc' = 'character') => ({ id, author, text: id, at: id.length })
  const thread = { id: 'mira:ana', npcId: 'mira', purseId: 'ana' }
  const waiting = (
    messages: Conversation['messages'],
    fields: Partial<Conversation> = {},
    controllerPurseId: string | null = null,
    sessions: PlaySession[] = [],
  ) =>
    buildReviewQueue(
      campaign({
        purses: [purse(), purse({ id: 'ben' })],
        journal: {
          sessions,
          world: {
            ...emptyWorld(),
            npcs: [{ ...npc, id: 'mira', controllerPurseId }],
            conversations: [{ ...thread, messages, ...fields }],
          },
        },
      }),
    ).map(({ key, who, what }) => [key, who, what])
  // The welcome answers the greeting, which leaves two messages open. The rumour comes last and is
  // from the npc, yet doesn't count as an answer, whereas “an answer” further down does.
  const talk = [said('hello'), said('welcome', 'npc'), said('an order'), said('a question'), said('b-rumour', 'npc')]
  // A conversation brings one row, keyed by its earliest open message, however many follow.
  expect(waiting(talk)).toEqual([['message:an order', 'Ana', 'To Mira']])
  // Everything up to the heard message is settled, so the row moves on to the next one; hearing
  // the last one leaves nothing.
  expect(waiting(talk, { heardId: 'an order' })).toEqual([['message:a question', 'Ana', 'To Mira']])
  expect(waiting(talk, { heardId: 'a question' })).toEqual([])
  expect(waiting([...talk, said('an answer', 'npc')])).toEqual([])
  // Ben plays Mira here, so the answer is up to his player.
  expect(waiting(talk, {}, 'ben')).toEqual([])
  expect(waiting(talk, { purseId: 'gone' }), 'nobody would read the answer').toEqual([])
  // Years of unanswered talk don't flood the DM: what counts is the last evening, and what came since.
  const evening = (startedAt: number) => ({ id: 'evening', name: 'Evening', startedAt, endedAt: 99 })
  // The question at 10 falls just within an evening that starts at 10; with a start at 11, all of
  // the character's messages are too old.
  expect(waiting(talk, {}, null, [evening(10)])).toHaveLength(1)
  expect(waiting(talk, {}, null, [evening(11)])).toEqual([])
  // The letter is at 8, long before the evening's start at 99, and waits all the same.
  expect(waiting([...talk, said('a-letter')], {}, null, [evening(99)]), 'a letter waits').toHaveLength(1)
  // The session that is still running starts at 100 but doesn't move the limit: the evening that
  // has ended, from 1 on, still decides.
  expect(waiting(talk, {}, null, [evening(1), { id: 'tonight', name: 'Tonight', startedAt: 100 }])).toHaveLength(1)
})

// Ben plays elm, who is at the mill and has both a message and an offer to answer. The count says
// how many of the two fall to the DM: both when Ben can't act for elm, one when only the letter
// can be answered from afar.
test.each<[string, string, string, number, ('hidden' | 'npc')?]>([
  ['there', 'mill', 'asked', 0],
  ['elsewhere', 'docks', 'asked', 2],
  ['elsewhere, with a letter that can be answered from there', 'docks', 'a-letter', 1],
  ['hidden by the DM', 'mill', 'a-letter', 2, 'hidden'],
  ['played by the DM', 'mill', 'a-letter', 2, 'npc'],
])('what is said and offered to somebody of the world whose speaker is %s', (_, scoutsAt, messageId, count, now) => {
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1 } as const
  const side = (purseId: string) => ({ purseId, copper: 1, items: [] })
  const sides = { left: side('ana'), right: side('elm'), awaitingId: 'elm' }
  const messages = [{ id: messageId, author: 'character' as const, text: 'Who was here?', at: 1 }]
  // Without providers, and with everybody placed by hand, the message and the offer are all that
  // may wait; the whole queue is counted below, so another row from the fixture would break every
  // case.
  const table = serviceTown({
    providers: [],
    people: [person('elm', { locationId: 'mill', controllerPurseId: 'ben' })],
    journal: { market: { locations: townPlaces, currentLocationId: 'mill' } },
    world: {
      groups: [{ ...scouts, locationId: scoutsAt }],
      characterPositions: [position({ purseId: 'ben', groupId: 'scouts', visible: now !== 'hidden' })],
      conversations: [{ id: 'elm:ana', npcId: 'elm', purseId: 'ana', messages }],
      trades: [{ id: 't', revision: 0, status: 'pending', note: '', at: 1, ...sides }],
    },
  })
  // Only the npc case changes the purse; hiding is done through the position's visibility above.
  const purses = table.purses.map((each) => (each.id === 'ben' && now === 'npc' ? { ...each, control: now } : each))
  expect(buildReviewQueue({ ...table, purses })).toHaveLength(count)
})

test('a row says who asks for what, and what is left afterwards', () => {
  const request = { id: 'inn', purseId: 'ana', note: 'An inn', copper: 999, at: 5, status: 'pending' } as const
  // The purse is gone, but the loan carries a name of its own, so its row can still say Ben. The
  // payment “bill” has none and reads “A character”.
  const loan = { id: 'mule', purseId: 'gone', purseName: 'Ben', note: 'A mule', copper: 70, at: 4 }
  const table = campaign({
    purses: [purse({ copper: 900 })],
    loans: [{ ...loan, status: 'pending' }],
    journal: { requests: [request, { ...request, id: 'bill', purseId: 'gone', copper: 1000 }] },
  })
  // The second argument is the number of character imports, which share a single row. The loan at
  // 4 comes before the payments at 5, and the imports come last.
  const queue = buildReviewQueue(table, 2)
  // With 900 copper in the purse, paying 999 leaves 900 - 999 = -99: the balance may go below zero
  // and isn't cut off.
  expect(queue).toMatchObject([
    { key: 'loan:mule', who: 'Ben', what: 'A mule', copper: 70, direction: 'in' },
    { key: 'payment:inn', who: 'Ana', copper: 999, direction: 'out', balanceAfter: -99 },
    { key: 'payment:bill', who: 'A character' },
    { key: 'imports:imports', what: '2 character imports wait for approval', count: 2 },
  ])
  // Needs a check of its own, because toMatchObject ignores extra properties.
  expect(queue[0]).not.toHaveProperty('balanceAfter')
  // Adds up the counts, not the rows: 1 + 1 + 1 + 2 = 5 from four rows.
  expect(reviewTotal(queue)).toBe(5)
  expect([...reviewCountsByType(queue)].filter(([, count]) => count > 0)).toEqual([
    ['payments', 2],
    ['loans', 1],
    ['imports', 2],
  ])
  // The limit itself is excluded: 999 is under 1000, the bill of exactly 1000 is not, and the loan
  // of 70 is no payment.
  expect(paymentsUnder(queue, 1000).map(({ id }) => id)).toEqual(['inn'])
  // A request that is no longer in the table counts as resolved, since no status is left to tell
  // how it ended.
  expect(decidedOutcome(campaign(), { kind: 'payment', id: 'inn' })).toBe('resolved')
})

test('requests about a property lead to it', () => {
  // The type stays “property” in all three checks, so the last one shows that the link follows the
  // kind.
  const row = { kind: 'withdrawal', key: '', type: 'property', id: '', who: '', what: '', count: 1 } as const
  expect(reviewLink({ ...row, propertyId: 'p 1' })).toBe('/features/properties#property-p%201')
  expect(reviewLink(row)).toBe('/features/properties')
  expect(reviewLink({ ...row, kind: 'pool' })).toBeUndefined()
})

// Each unit is rounded down and changes exactly at its limit: 3599 seconds are 59 full minutes,
// 3600 are 1 hour. A time in the future reads as just now, and one that is missing or no number
// gives no text.
test.each([
  [undefined, ''],
  [Number.NaN, ''],
  [-5, 'just now'],
  [59, 'just now'],
  [60, '1 min ago'],
  [3599, '59 min ago'],
  [3600, '1 h ago'],
  [86_399, '23 h ago'],
  [86_400, '1 day ago'],
  [172_800, '2 days ago'],
])('%s seconds ago reads "%s"', (seconds, text) => {
  // A fixed moment keeps the real clock out of the result; the ages are in seconds, so they are
  // multiplied by 1000.
  const now = 1e12
  expect(reviewAge(seconds === undefined ? undefined : now - seconds * 1000, now)).toBe(text)
})

test('an income that lives on something sold waits for the DM, and for nobody else’s days', () => {
  // The 50 copper of this rule appear as 5 sp in the expected words.
  const rule = { id: 'hire', name: 'Hire of the mule', purseId: 'ana', kind: 'income', copper: 50, periodDays: 7 }
  const rules = [{ ...rule, holdingId: 'mule', active: true, carryDays: 0, arrears: 0 } as const]
  const start = campaign({
    holdings: [holding({ id: 'mule', name: 'Mule' })],
    journal: { finance: { ...emptyFinance(), rules: rules as never } },
  })
  const told = (table: CampaignTable) =>
    buildReviewQueue(table).flatMap(({ kind, what }) => (kind === 'schedule' ? what : []))
  expect(told(start)).toEqual([])
  expect(told({ ...start, holdings: [] })).toEqual([
    'Income paused: Hire of the mule, 5 sp: what it lives on is gone or with somebody else',
  ])
  // One of three mules goes, then the others are lent, and one comes back.
  const lend = (id: string, holdingId: string, fromId = 'ana', toId = 'ben') =>
    ({ id, kind: 'give', fromId, toId, copper: 0, holdingId, quantity: 1 }) satisfies CommandInput
  // The steps build on each other. The rule names “mule”, but selling it pauses nothing while ana
  // still has a like one. Lending grey leaves dun; lending dun leaves none and pauses the income.
  // Ben then returns “a-item”, the mule he got through command “a”, and the income runs again.
  const steps: readonly [CommandInput, string[]][] = [
    [{ id: 's', kind: 'sell', shopId: 'shop', holdingId: 'mule', quantity: 1 }, []],
    [lend('a', 'grey'), []],
    [lend('b', 'dun'), ['Income paused: Hire of the mule, 5 sp: what it lives on is gone or with somebody else']],
    [lend('c', 'a-item', 'ben', 'ana'), []],
  ]
  const holdings = ['mule', 'grey', 'dun'].map((id) => holding({ id, name: 'Mule' }))
  // The shop is there for the sale, and ben's purse to receive the mules.
  let table: CampaignTable = { ...start, holdings, shops: [shop()], purses: [purse(), purse({ id: 'ben' })] }
  for (const [step, paused] of steps) {
    table = applyCommand(table, dm, step)
    expect(told(table)).toEqual(paused)
  }
})
