/*
 * These tests play whole services through `applyCommand`, from the quote to the finished order, on
 * a small town built afresh by `town`. `order` quotes and orders as a customer would, `act` sends
 * a later command about the first order, and `pass` plans and approves days of downtime. Each
 * returns a new table, so one starting table can lead to several outcomes. The checks read status,
 * message, money, threads and news, and often a player's view, to make sure that people learn only
 * what they should.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { ApplyOptions } from '../apply-options.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { ServiceOrderRequest } from '../../records/places/service-order-request.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import { characterLocationId } from '../../rules/party/character-location.ts'
import { buildReviewQueue, waitingReviews } from '../../rules/review/review-queue.ts'
import { gatherLikeLots } from '../../rules/items/like-lots.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { quoteRumourPurchase } from '../../rules/services/rumours.ts'
import { serviceOrderChecks } from '../../rules/services/service-order-checks.ts'
import { dm, holding, money, player, position, purse, shop } from '../../testing/campaign.ts'
import {
  coachOffer,
  offersByKind,
  orderRequest,
  person,
  serviceProvider,
  serviceTown,
  townPlaces,
} from '../../testing/services.ts'
import { atSea } from '../../testing/ship-at-sea.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { playerView } from '../../view/player-view.ts'

const ana = player('ana')
/**
 * Elm lives at the mill, away from the party, which is why a letter to her has to travel.
 */
const elm = person('elm', { locationId: 'mill' })
/**
 * An empty thread between Elm and Ana exists from the start, so a letter that hasn't come shows as
 * an empty list.
 */
const known = { id: 'elm:ana', npcId: 'elm', purseId: 'ana', messages: [] }
const cover = { name: 'Odd ring' }
/**
 * The ring has a true name and a cover. Players know it as "Odd ring" until it is identified.
 */
const ring = holding({ id: 'ring', name: 'Ring of Mind Shielding', notes: 'Old.', unidentified: cover })

/**
 * A scroll uses up two gems, which the party must bring. With three in stock, one is left over.
 */
const gem = { key: 'gem', label: 'gem', minCopper: 0, quantity: 2, perUnit: false, consumed: true, supplyCopper: 0 }
const scrolls = { ...offersByKind.workshop, components: [{ ...gem, supply: 'party' as const }] }
const rumours: ServiceProvider['rumours'] = [
  { id: 'r', teaser: 'Psst.', text: 'A ghost ship.', priceCopper: 5, once: 'party', buyers: [] },
]

/**
 * Whatever is passed in replaces the default of the same name as a whole: a test that gives
 * `providers` gets only those.
 */
function town(stores: Partial<Parameters<typeof serviceTown>[0]> = {}): CampaignTable {
  return serviceTown({
    providers: [
      serviceProvider('temple'),
      serviceProvider('workshop', { specialty: 'scribe', offers: [scrolls] }),
      serviceProvider('inn', { rumours }),
      serviceProvider('trainer'),
      serviceProvider('sage'),
      serviceProvider('courier', { destinations: [{ locationId: 'mill', deciMiles: 125, days: 4 }] }),
    ],
    holdings: [ring, holding({ id: 'gems', name: 'Gem', quantity: 3 })],
    people: [elm],
    world: { conversations: [known] },
    ...stores,
  })
}

type Kind = keyof typeof offersByKind

/**
 * What each kind of service needs beyond the plain request. A kind that isn't listed gets the
 * defaults of `orderRequest`.
 */
const requests: Partial<Record<Kind, Partial<ServiceOrderRequest>>> = {
  temple: { beneficiaryPurseIds: ['ben'] },
  trainer: { beneficiaryPurseIds: ['ana'], units: 4 },
  workshop: { units: 1, contributions: [{ componentKey: 'gem', holdingId: 'gems', quantity: 2 }] },
  sage: { itemHoldingId: 'ring' },
  courier: { letter: { recipientNpcId: 'elm', text: 'Come home.' } },
}

/**
 * Quotes and orders in one go, by default as Ana. The quote's `before` is sent along, as it is
 * what the command later compares with the present terms.
 */
function order(table: CampaignTable, kind: Kind, { actor = ana as Actor, id = 'o' } = {}): CampaignTable {
  const request = orderRequest(requests[kind])
  const offerKey = offersByKind[kind].key
  // Like lots are brought together before quoting, so that a contribution may name one lot and
  // draw on several.
  const gathered = gatherLikeLots(table, request.contributions)
  const { before } = quoteServiceOrder(gathered, kind, offerKey, 'ana', request)
  const command = {
    kind: 'service-order',
    id,
    providerId: kind,
    offerKey,
    purseId: 'ana',
    request,
    before,
  } satisfies CommandInput
  return applyCommand(table, actor, command)
}

const orders = ({ journal }: CampaignTable) => readServices(journal.services).orders
/**
 * The cast spares each test a check for `undefined`; it holds only for tables that have an order.
 */
const first = (table: CampaignTable) => orders(table)[0] as ServiceOrder
const toldOf = (table: CampaignTable) => [first(table).status, first(table).message]
const latestEvent = ({ journal }: CampaignTable) => journal.events.at(-1)
/**
 * Gives the texts of an NPC's thread with Ana. An empty list means the thread has no messages,
 * while `undefined` means there is no such thread on that table or view.
 */
const thread = (table: CampaignTable, npcId: string) =>
  table.journal.world?.conversations.find(({ id }) => id === `${npcId}:ana`)?.messages.map(({ text }) => text)

/**
 * Sends a command about the table's first order, by default as the DM. `fields` is spread last, so
 * a test can replace even `before`.
 */
function act(table: CampaignTable, kind: string, fields: object = {}, actor: Actor = dm): CampaignTable {
  return applyCommand(
    table,
    actor,
    unchecked({
      kind,
      id: `${kind}-1`,
      orderId: first(table).id,
      before: first(table),
      ...fields,
    }),
  )
}
const review = (table: CampaignTable, fields: object = {}) =>
  act(table, 'service-review', { decision: 'approve', reason: '', ...fields })
const control = (table: CampaignTable, action: string) => act(table, 'service-control', { action, reason: 'So be it.' })

/**
 * Time passes in two steps, as it does for the DM: a plan, then its approval. The id appears in
 * what the days leave behind, such as the event `d5-service-0`, so days passed one after another
 * need ids of their own.
 */
function pass(table: CampaignTable, days: number, id = `d${days}`, options: ApplyOptions = {}): CampaignTable {
  const planned = applyCommand(table, dm, { kind: 'downtime-plan', id, days, name: 'Rest' })
  const approval = { kind: 'downtime-apply', id: `${id}-ok`, downtimeId: id, endSession: false } as const
  return applyCommand(planned, dm, approval, options)
}

// The request names only the lot `gems`, which holds one. Two are needed, so the order succeeds
// only if the three lots are gathered first, and 3 − 2 = 1 is left.
test('gems that were bought one by one are brought together', () => {
  const table = town({ holdings: ['gems', 'h', 'i'].map((id) => holding({ id, name: 'Gem' })) })
  const gems = (after: CampaignTable) => after.holdings.reduce((sum, { quantity }) => sum + quantity, 0)
  expect([gems(table), gems(order(table, 'workshop'))]).toEqual([3, 1])
})

test('a service that needs no time is charged and done at once', () => {
  const after = order(town(), 'temple')
  expect(toldOf(after)).toEqual(['completed', 'Paid. Recorded only; the DM updates character sheets.'])
  // Ana starts with 10,000 copper, and the cure costs 1,000.
  expect(money(after, 'ana')).toBe(9000)
  const title = 'Cure Wounds on Ben · The Full Sack'
  expect(after.ledger).toMatchObject([
    { id: 'o-payment', copper: -1000, summary: `Finance: ${title}`, shopId: 'shop', transactionType: 'payment' },
  ])
  expect(latestEvent(after)).toMatchObject({ summary: `Service ordered: ${title}.`, purseId: 'ana' })
  // Ben's player wasn't asked.
  const text = 'Ana ordered for Ben: Cure Wounds · The Full Sack'
  // Ana needs no news of her own order, but Ben does, as it was placed on his behalf.
  expect(after.journal.news).toMatchObject([{ purseId: 'ben', text, shopId: 'shop' }])
  // When the DM places the order, it is Ana who hears of it, since somebody else spent her money.
  const byDm = order(town(), 'temple', { actor: dm })
  expect(byDm.journal.news).toMatchObject([{ purseId: 'ana', text: 'The DM acted for Ana' }])
})

test('what was agreed to is ordered once, and not at another price', () => {
  const table = town()
  const after = order(table, 'temple')
  // The second attempt has the same id `o` and is refused for that reason.
  expect(() => order(after, 'temple')).toThrow('This order has already been recorded.')
  const request = orderRequest(requests.temple)
  const { before } = quoteServiceOrder(table, 'temple', 'cure', 'ana', request)
  const command = {
    kind: 'service-order' as const,
    providerId: 'temple',
    offerKey: 'cure',
    purseId: 'ana',
    request,
    before,
  }
  // A single copper more, 1001 instead of 1000, is enough to make the old quote void.
  const dearer = town({
    providers: [serviceProvider('temple', { offers: [{ ...offersByKind.temple, priceCopper: 1001 }] })],
  })
  expect(() => applyCommand(dearer, ana, { ...command, id: 'p' })).toThrow('The price or details changed.')
  // The payer's purse and the campaign's time go on meanwhile.
  const paid = order(table, 'workshop', { id: 'w' })
  // Only the clock and Ana's purse differ from when the quote was made. Neither belongs to the
  // terms, so the old quote still stands and the table ends up with two orders.
  const finance = { ...emptyFinance(), day: 3, minuteOfDay: 9 }
  const later = { ...paid, journal: { ...paid.journal, finance } }
  expect(orders(applyCommand(later, ana, { ...command, id: 'p' }))).toHaveLength(2)
  // Ben's player sends Ana's order unchanged and is stopped because the purse isn't his.
  expect(() => applyCommand(table, player('ben'), { ...command, id: 'p' })).toThrow('for your own character')
})

describe('work', () => {
  // Shared by the tests of this group. Each works on the tables that come out of it and leaves
  // this one as it is.
  const ordered = order(town(), 'workshop')

  test('uses up what was brought, and is fetched when it is done', () => {
    expect(toldOf(ordered)).toEqual(['active', 'Paid. Work advances only with DM-approved downtime.'])
    expect(ordered.holdings.find(({ id }) => id === 'gems')?.quantity).toBe(1)
    const done = pass(ordered, 5)
    // The scroll takes 3 days, so of the 5 that pass only 3 count. Ordered on day 12, it is
    // finished on day 15, not on day 17 when the downtime ends.
    expect(first(done)).toMatchObject({ status: 'ready', progressDays: 3, completedDay: 15, completedMinute: 60 })
    const notice = 'scribe · Spell scroll: 3/3 days; ready; completed campaign day 15.'
    expect(done.journal.events).toContainEqual(
      expect.objectContaining({ id: 'd5-service-0', summary: notice, purseId: 'ana' }),
    )
    // It is fetched on day 17, after all 5 days, which is why the notes below name three different
    // days.
    const fetched = act(done, 'service-claim', {}, ana)
    expect(toldOf(fetched)).toEqual(['claimed', 'Collected into inventory.'])
    expect(fetched.holdings.find(({ id }) => id === 'o-crafted')).toMatchObject({
      purseId: 'ana',
      category: 'service',
      notes:
        'Ink is fresh.\nMade by Mira at The Full Sack, Port.\nOrdered campaign day 12; finished campaign day 15; collected campaign day 17.\nOrder record: o.',
    })
    // The order is now `claimed` and no longer `ready`, so the same claim fails.
    expect(() => act(fetched, 'service-claim', {}, ana)).toThrow('already collected')
    // The shop moves on, and the party after it.
    const to = (locationId: string) => done.shops.map((shop) => ({ ...shop, locationId }))
    // Collecting depends on shop and party being in the same place, not on where the order was
    // made. With both at the mill it works; with the shop back in port and the party still at the
    // mill it doesn't.
    const market = { locations: townPlaces, currentLocationId: 'mill' }
    const moved = { ...done, shops: to('mill'), journal: { ...done.journal, market } }
    expect(toldOf(act(moved, 'service-claim', {}, ana))).toEqual(toldOf(fetched))
    expect(() => act({ ...moved, shops: to('port') }, 'service-claim', {}, ana)).toThrow('Return to The Full Sack')
  })

  test('is told to whoever asked for it, once the DM fetches it for them', () => {
    // The offer asks for the DM's review, so the order has to be approved before the days can
    // advance it.
    const careful = serviceProvider('workshop', { offers: [{ ...scrolls, review: 'dm' }] })
    const done = pass(review(order(town({ providers: [careful] }), 'workshop')), 5)
    // Here the DM does the collecting, so the news tells the player what arrived.
    expect(act(done, 'service-claim').journal.news?.at(-1)?.lines).toEqual(['Got a Spell scroll'])
  })

  test('rests while the DM pauses it, and can’t be taken back', () => {
    const paused = control(ordered, 'pause')
    expect(toldOf(paused)).toEqual(['paused', 'So be it.'])
    // The answers are read from Ana's own view, so this also shows that a pause reaches her, with
    // its reason and the way to the shop.
    expect(toldAnswers(playerView(paused, ana), ['ana'])).toMatchObject([
      { text: 'Your order was paused: Scroll · The Full Sack · So be it.', href: '/shop/shop#services' },
    ])
    const rested = pass(paused, 5)
    // Five days pass while the order rests, and none of them counts. After it goes on, two days
    // give a progress of 2.
    expect(first(rested).progressDays).toBe(0)
    expect(first(pass({ ...control(rested, 'resume') }, 2)).progressDays).toBe(2)
    expect(() => act(ordered, 'service-cancel', {}, ana)).toThrow('Only a request waiting for the DM can be withdrawn.')
    // The DM can end work under way, but the money stays spent: 9000, the same as after ordering.
    expect(money(control(ordered, 'cancel'), 'ana')).toBe(9000)
  })

  test('doesn’t change while days wait for the DM', () => {
    // The days are planned but not yet approved. Until then neither a pause nor a claim may change
    // the order that the plan was made for.
    const waiting = applyCommand(ordered, dm, { kind: 'downtime-plan', id: 'd', days: 2, name: 'Rest' })
    expect(() => control(waiting, 'pause')).toThrow('Approve or cancel pending downtime before')
    expect(() => act(waiting, 'service-claim', {}, ana)).toThrow('The DM has downtime waiting for approval.')
  })

  test('keeps its provider and its customer', () => {
    // The workshop is second in the list that `town` builds.
    const provider = readServices(ordered.journal.services).providers[1]
    const remove = {
      kind: 'service-provider' as const,
      id: 'x',
      providerId: 'workshop',
      before: provider ?? null,
      provider: null,
    }
    expect(() => applyCommand(ordered, dm, remove)).toThrow('Resolve open orders before removing this service.')
    // With the same order still open, a change of name goes through; only a removal is blocked.
    const renamed = applyCommand(ordered, dm, unchecked({ ...remove, provider: { ...provider, name: 'Ink & Co' } }))
    expect(latestEvent(renamed)).toMatchObject({ summary: 'Service updated: Ink & Co.', dmOnly: true })
    // This command still carries the provider as it was before the renaming, so it is refused as
    // made from old settings.
    const again = unchecked({ ...remove, provider: { ...provider, name: 'Inks' } })
    expect(() => applyCommand(renamed, dm, again)).toThrow('This service changed. Review the current settings.')
  })
})

describe('the DM decides', () => {
  // The sage's offer waits for the DM, so this table has a request that isn't paid yet.
  const asked = order(town(), 'sage')
  const answer = { text: 'It hides your thoughts.', appendToNotes: true, rename: 'Ring of Quiet' }

  test('what a sage says of an item, which players then know', () => {
    expect(toldOf(asked)).toEqual(['requested', "Waiting for the DM's review. Nothing has been charged."])
    expect(() => review(asked)).toThrow('Write what Mira says before approving.')
    const told = review(asked, { reveal: answer, reason: 'Well kept.' })
    const message = 'Answered and paid. The answer is in your thread with Mira. Well kept.'
    expect(toldOf(told)).toEqual(['completed', message])
    // Two entries, not three: the answer and the reason are both written into the entry of the
    // approval, and the first entry keeps its waiting message.
    expect(first(told).history.map(({ note }) => note)).toEqual([first(asked).message, message])
    expect(thread(told, 'mira')).toEqual([answer.text])
    // Ana is told by the cover name. The order was made about an "Odd ring", and its title keeps
    // that.
    const heard = toldAnswers(playerView(told, ana), ana.purseIds).map(({ text }) => text)
    expect(heard).toContain('Mira told you about Odd ring · Well kept.')
    const item = told.holdings.find(({ id }) => id === 'ring')
    // The finding is added below the old note, and the new name replaces the true one.
    expect(item).toMatchObject({ name: 'Ring of Quiet', notes: `Old.\nDay 12 · identified by Mira: ${answer.text}` })
    expect(item?.unidentified).toBeUndefined()
    // The event gives the true name, because the ring is identified before it is renamed.
    expect(told.journal.events.map(({ summary }) => summary)).toContain(
      'Identified by Mira: Odd ring is Ring of Mind Shielding',
    )
  })

  // The ring has a single piece. Of the three gems either some or all are lent, so the lot is
  // split in one case and leaves Ana altogether in the other.
  test.each([
    ['sage', 'ring', 1, { reveal: answer }],
    ['workshop', 'gems', 2, {}],
    ['workshop', 'gems', 3, {}],
  ] as const)(
    'on a request to a %s, though somebody else had the %s × %i meanwhile',
    (kind, lent, quantity, fields) => {
      // A gift's id names its receiver, so what Ben receives can be found as `to-ben-item`, and is
      // given back under that id.
      const lend = (table: CampaignTable, fromId: string, toId: string, holdingId: string) =>
        applyCommand(table, dm, { kind: 'give', id: `to-${toId}`, fromId, toId, copper: 0, holdingId, quantity })
      const careful = serviceProvider('workshop', { offers: [{ ...scrolls, review: 'dm' }] })
      const asked = order(town({ providers: [serviceProvider('sage'), careful] }), kind)
      const back = lend(lend(asked, 'ana', 'ben', lent), 'ben', 'ana', 'to-ben-item')
      // The request still names the holding that Ana had at first. Every check passes all the
      // same, so what she got back serves in its place.
      expect(serviceOrderChecks(back, first(back)).filter(({ ok }) => !ok)).toEqual([])
      expect(first(review(back, fields)).paidDay).toBe(12)
    },
  )

  test('knowing what it costs by now', () => {
    // The sage now asks 1200 copper instead of 1000. Only the providers are replaced; the order
    // keeps the terms it was made on.
    const providers = [serviceProvider('sage', { offers: [{ ...offersByKind.sage, priceCopper: 1200 }] })]
    const dearer = { ...asked, journal: { ...asked.journal, services: { orders: orders(asked), providers } } }
    // The failing check names both prices, so the DM sees why an approval would be refused.
    expect(serviceOrderChecks(dearer, first(dearer)).filter(({ ok }) => !ok)).toEqual([
      { ok: false, text: 'The Full Sack open; offer still approved at 10 gp (it costs 12 gp now)' },
    ])
  })

  test('against a request, with a reason', () => {
    expect(() => review(asked, { decision: 'deny' })).toThrow('Give the player a reason for the denial.')
    const denied = review(asked, { decision: 'deny', reason: 'She sleeps' })
    // The reason was given without a full stop; one is added before the rest of the message.
    expect(toldOf(denied)).toEqual(['denied', 'She sleeps. Nothing was charged.'])
    expect(() => review(denied)).toThrow('This request has already been decided.')
  })

  test('on a request whose customer has no money left, and it still waits', () => {
    // Ana's purse is cut to 5 copper after the request. Waiting holds no money back, so the
    // shortage first shows on approval, which throws and gives no new table.
    const poor = { ...asked, purses: asked.purses.map((each) => (each.id === 'ana' ? purse({ copper: 5 }) : each)) }
    expect(() => review(poor, { reveal: answer })).toThrow("Ana can't afford 10 gp for this service.")
  })

  test('nothing about a request that was taken back', () => {
    // Until the room answers, the device shows the time of its own clock.
    const history = first(asked).history.map((entry) => ({ ...entry, at: entry.at - 3000 }))
    // The times in the history are 3000 lower than those on the table, and the withdrawal is still
    // accepted. A difference in these times alone doesn't count as a changed order.
    const withdrawn = act(asked, 'service-cancel', { before: { ...first(asked), history } }, ana)
    expect(toldOf(withdrawn)).toEqual(['cancelled', 'Withdrawn. Nothing was charged.'])
    expect(money(withdrawn, 'ana')).toBe(10_000)
  })
})

describe('a letter', () => {
  const sent = order(town(), 'courier')
  // Gives a table on which Elm still exists but players can't see her. All other NPCs are set
  // visible, whatever they were before.
  const hideElm = (table: CampaignTable): CampaignTable => {
    const npcs = table.journal.world?.npcs.map((npc) => ({ ...npc, visible: npc.id !== 'elm' })) ?? []
    const world = table.journal.world && { ...table.journal.world, npcs }
    return { ...table, journal: { ...table.journal, ...(world && { world }) } }
  }

  test('arrives after its days, once', () => {
    expect(toldOf(sent)).toEqual(['active', 'Paid. In transit: it arrives after 4 approved downtime days.'])
    // The courier is paid on sending: 10,000 − 25 = 9,975.
    expect(money(sent, 'ana')).toBe(9975)
    // Sent on day 12, the letter arrives after 4 days, on day 16. The 3 further days must not
    // deliver it again, so the thread holds it once.
    const arrived = pass(pass(sent, 4), 3)
    expect(toldOf(arrived)).toEqual(['completed', 'Delivered campaign day 16. In your thread with Elm.'])
    expect(thread(arrived, 'elm')).toEqual(['Come home.'])
  })

  test('is answered from afar, and its writer reads the answer wherever they are', () => {
    const say = (table: CampaignTable, text: string, actor: Actor, asNpc = true) =>
      applyCommand(table, actor, { id: text, kind: 'npc-message', npcId: 'elm', purseId: 'ana', asNpc, text })
    const away = 'This NPC is not available at the current location.'
    // Before the letter arrives, not even the DM can let Elm speak to Ana, as she is elsewhere.
    expect(() => say(sent, 'Soon.', dm)).toThrow(away)
    const answered = say(pass(sent, 4), 'Soon.', dm)
    // Delivery opens the thread for Elm's answer only. Ana can read it from afar, but to write
    // again she must send another letter or go there.
    expect(() => say(answered, 'When?', ana, false)).toThrow(away)
    const seen = playerView(answered, ana)
    expect(thread(seen, 'elm')).toEqual(['Come home.', 'Soon.'])
    // Elm is far away, yet her name has to be in Ana's view, or the thread would have nobody to
    // show as its speaker.
    expect(seen.purses.find(({ id }) => id === 'elm')?.name).toBe('Elm')
    // A device looks at its copy like that once more.
    expect(playerView(seen, ana).journal.world?.conversations).toEqual(seen.journal.world?.conversations)
    // Neither Ben's player, who isn't part of the exchange, nor Ana herself once Elm is hidden
    // gets to see the thread.
    expect(thread(playerView(answered, player('ben')), 'elm')).toBeUndefined()
    expect(thread(playerView(hideElm(answered), ana), 'elm')).toBeUndefined()
  })

  test('to an NPC lent to a player is read and answered by them, also from afar', () => {
    // Ben's player speaks for this Elm, so the letter is his to read although Ana wrote it.
    const elmOfBen = person('elm', { locationId: 'mill', controllerPurseId: 'ben' })
    const arrived = pass(order(town({ people: [elmOfBen] }), 'courier'), 4)
    const ben = player('ben')
    const seen = playerView(arrived, ben)
    const answer = { id: 'a', kind: 'npc-message', npcId: 'elm', purseId: 'ana', asNpc: true, text: 'Soon.' } as const
    // Both on their device and in the room.
    for (const table of [seen, arrived]) {
      expect(thread(applyCommand(table, ben, answer), 'elm')).toEqual(['Come home.', 'Soon.'])
    }
    // The command left `seen` as it was, so only the letter is there. Ben's copy also keeps the
    // thread when a view is made from it once more.
    expect(thread(playerView(seen, ben), 'elm')).toEqual(['Come home.'])
  })

  test('to an NPC whose speaker isn’t at the table is the DM’s to answer', () => {
    const people = [person('elm', { locationId: 'mill', controllerPurseId: 'ben' })]
    const toLent = order(town({ people }), 'courier')
    // Counts the messages waiting for the DM, depending on which players were seated when the days
    // were approved. With only Ana there it is 1; with Ben there too, his player answers for Elm
    // and it is 0.
    const asked = (...playerSeats: Actor[]) =>
      buildReviewQueue(pass(toLent, 4, 'd', { playerSeats })).filter(({ kind }) => kind === 'message').length
    expect([asked(ana), asked(ana, player('ben'))]).toEqual([1, 0])
  })

  test('arrives although a ship comes to port on the same day', () => {
    // Two tables are joined: the ship, its property and its world come from the one at sea, while
    // the people, threads and the letter's order come from `sent`. The same 4 days must then serve
    // both.
    const { holdings, purses, journal } = atSea()
    const { fleet, propertyOperations, world } = journal
    const { npcs = [], conversations = [] } = sent.journal.world ?? {}
    const aboard = {
      ...sent,
      holdings: [...sent.holdings, ...holdings],
      purses: [...sent.purses, ...purses.filter(({ id }) => id === 'cleo' || id === 'fund')],
      journal: {
        ...sent.journal,
        fleet,
        propertyOperations,
        ...(world && { world: { ...world, npcs, conversations } }),
      },
    }
    const arrived = pass(aboard as CampaignTable, 4)
    expect(thread(arrived, 'elm')).toEqual(['Come home.'])
    // Ana has come to the mill with the ship, which proves that the landing took place as well as
    // the delivery.
    expect(characterLocationId(arrived, { id: 'ana' })).toBe('mill')
  })

  test('whose recipient is gone waits for the DM', () => {
    // Nine days are more than the 4 needed, so the letter has surely arrived and is held there,
    // with the money already spent.
    const held = pass(hideElm(sent), 9)
    expect(toldOf(held)).toEqual(['paused', "Held at Mill: Elm can't be found. The DM decides."])
    expect(thread(held, 'elm')).toEqual([])
    const waiting = (table: CampaignTable) => waitingReviews(table).map(({ who, what }) => `${who}: ${what}`)
    // A held letter is listed for the DM to decide, and is gone from the list once it has been
    // returned.
    expect(waiting(held)).toEqual(['Ana: Letter to Elm held at Mill'])
    expect(waiting(control(held, 'return'))).toEqual([])
    expect(toldOf(control(held, 'return'))).toEqual(['cancelled', 'Returned to sender. Nothing is refunded. So be it.'])
    // Elm is still hidden here. The DM may deliver anyway, because delivery asks only that she
    // exists.
    const delivered = control(held, 'deliver')
    expect(toldOf(delivered)).toEqual(['completed', 'Delivered by the DM. In your thread with Elm. So be it.'])
    expect(thread(delivered, 'elm')).toEqual(['Come home.'])
    // This letter is still on its way, and active orders can't be decided like held ones.
    expect(() => control(sent, 'deliver')).toThrow('Only a letter held on arrival can be delivered or returned.')
  })
})

test('a rumour is told to whoever paid for it, and to nobody else', () => {
  // Each buyer makes a quote of their own, so a refusal may come from the quote before any command
  // is sent.
  const buy = (table: CampaignTable, purseId: string) => {
    const { before } = quoteRumourPurchase(table, 'inn', 'r', purseId)
    const command = {
      kind: 'service-rumour',
      id: `${purseId}-r`,
      providerId: 'inn',
      rumourId: 'r',
      purseId,
      before,
    } satisfies CommandInput
    return applyCommand(table, player(purseId), command)
  }
  const told = buy(town(), 'ana')
  // The rumour costs 5 copper, so 9,995 are left.
  expect([money(told, 'ana'), thread(told, 'mira')]).toEqual([9995, ['A ghost ship.']])
  expect(latestEvent(told)?.summary).toBe('Rumour bought from Mira at The inn.')
  // The whole view is searched as text, so the rumour would be noticed wherever in Ben's copy it
  // turned up.
  const read = (reader: Actor) => JSON.stringify(playerView(told, reader)).includes('A ghost ship.')
  expect([read(ana), read(player('ben'))]).toEqual([true, false])
  // Both are refused, but for different reasons: Ana has it already, while Ben comes too late for
  // a rumour sold once to the party.
  expect(() => buy(told, 'ana')).toThrow("You bought this. It's in your thread with Mira.")
  expect(() => buy(told, 'ben')).toThrow('Someone in the party already bought this one.')
})

test('lessons cost nothing until they are taken, and can be ended', () => {
  const agreed = order(town(), 'trainer')
  expect(toldOf(agreed)).toEqual(['active', 'Agreed. Each session is charged once, when the DM approves it.'])
  // Agreeing on lessons writes nothing to the ledger; fees come with the sessions.
  expect(agreed.ledger).toEqual([])
  // A new id doesn't help: Ana can't have two running agreements for the same lessons with the
  // same teacher.
  expect(() => order(agreed, 'trainer', { id: 'p' })).toThrow('Ana already has lessons in Swordplay with Mira.')
  // No session waits for the DM here, so the message promises that nothing more is charged.
  const ended = act(agreed, 'service-cancel', {}, ana)
  expect(toldOf(ended)).toEqual(['cancelled', 'Lessons ended. No new sessions; nothing more is charged.'])
})

test('many days at once leave the same orders as so many single days', () => {
  // Three kinds of order at once: a scroll that takes 3 days, a letter that takes 4, and lessons
  // that downtime alone doesn't finish.
  const table = order(order(order(town(), 'workshop', { id: 'a' }), 'courier', { id: 'b' }), 'trainer', { id: 'c' })
  let day = table
  // From 1 to 6 days, so the comparison falls before, on and after the days when scroll and letter
  // are done. The orders must be equal in full, including their days of completion and their
  // history.
  for (let days = 1; days <= 6; days += 1) {
    day = pass(day, 1, `d${days}`)
    expect(orders(pass(table, days))).toEqual(orders(day))
  }
})

describe('a coach', () => {
  // A square is 10 × 5280 feet, which is 10 miles, and the map is 10 squares wide.
  const land = {
    id: 'land',
    name: 'Land',
    image: '/art/land.webp',
    locationId: null,
    visible: false,
    anchors: [{ x: 0.5, y: 0.1, locationId: 'mill' }],
    markers: [],
    grid: mapGridSchema.parse({ columns: 10, rows: 10, feetPerTile: 10 * 5280 }),
  }
  // From 0.15 to 0.55 of the width is 0.4 × 10 = 4 squares, or 40 miles. The fare below rests on
  // this.
  const points = [
    { x: 0.15, y: 0.15 },
    { x: 0.55, y: 0.15, locationId: 'mill' },
  ]
  const road = { key: 'road', toLocationId: 'mill', paceMilesPerDay: 20, mapId: 'land', points }
  const stable = serviceProvider('stable', {
    offers: [coachOffer],
    routes: [{ ...road, legs: [{ environment: 'Roads' }] }],
  })
  // Hal is played by the DM, and his position is hidden from players.
  const hal = purse({ id: 'hal', name: 'Hal', control: 'npc' })
  const table = serviceTown({
    providers: [stable],
    purses: [purse(), purse({ id: 'ben', name: 'Ben' }), hal],
    world: { maps: [land], characterPositions: [position({ purseId: 'hal', visible: false })] },
  })
  const request = orderRequest({ routeKey: 'road' })
  const { before } = quoteServiceOrder(table, 'stable', 'coach', 'ana', request)
  const command = {
    kind: 'service-order' as const,
    providerId: 'stable',
    offerKey: 'coach',
    purseId: 'ana',
    request,
    before,
  }
  // Booked once and shared by the tests below, each of which decides about it in its own way.
  const booked = applyCommand(table, ana, { ...command, id: 'o' })
  const journey = (after: CampaignTable) => after.journal.world?.journeys?.[0]
  // Decides the journey itself and not the order, as the DM would, with only the given fields
  // changed.
  const decide = (fields: object) =>
    applyCommand(
      booked,
      dm,
      unchecked({
        kind: 'party-journey',
        id: 'j',
        journeyId: 'o-journey',
        before: journey(booked),
        journey: { ...journey(booked), ...fields },
      }),
    )

  test('is a journey that the DM decides, and paid when it leaves', () => {
    // Four squares for two: a companion whom players don't know isn't counted.
    expect(first(booked).terms.lines).toEqual([
      { label: '2 passengers × 40 mi × 3 cp, rounded up to whole copper', copper: 240 },
    ])
    // Booking moves no money. It leaves a proposed journey and a requested order side by side.
    expect([money(booked, 'ana'), journey(booked)?.status, first(booked).status]).toEqual([
      10_000,
      'proposed',
      'requested',
    ])
    // The two make one entry for the DM, the journey, and the order can't be approved by itself.
    expect(buildReviewQueue(booked).map(({ kind }) => kind)).toEqual(['journey'])
    expect(() => review(booked)).toThrow('A coach booking is decided as a journey')
    // Departure comes through downtime that is tied to the journey by its id; approving these days
    // sets off the coach.
    const plan = {
      kind: 'downtime-plan',
      id: 'd',
      days: 1,
      name: 'On the road',
      journeyId: 'o-journey',
    } satisfies CommandInput
    const planned = applyCommand(booked, dm, plan)
    const left = applyCommand(planned, dm, { kind: 'downtime-apply', id: 'e', downtimeId: 'd', endSession: false })
    expect(toldOf(left)).toEqual(['completed', 'Departed. The fare was charged once when the DM approved departure.'])
    // The fare is taken on departure: 10,000 − 240 = 9,760.
    expect([money(left, 'ana'), left.ledger[0]?.shopId, journey(left)?.status]).toEqual([9760, 'shop', 'active'])
  })

  test('can be taken back, refused, and booked by one at a time', () => {
    // The id is new, so it is the journey already proposed that stands in the way, not the order.
    expect(() => applyCommand(booked, ana, { ...command, id: 'p' })).toThrow('The party already has a journey planned.')
    const withdrawn = act(booked, 'service-cancel', {}, ana)
    // Taking back the order has to end the journey too, or the party would still have one planned.
    expect([first(withdrawn).status, journey(withdrawn)?.status]).toEqual(['cancelled', 'cancelled'])
    const denied = decide({ status: 'denied', reason: { text: 'Floods', showToPlayer: true } })
    // The other way round, a denied journey also denies the order, and the DM's reason is passed
    // on in its message.
    expect(toldOf(denied)).toEqual(['denied', 'The DM denied the journey. Floods. Nothing was charged.'])
  })

  test('keeps to the way that its fare is for', () => {
    // Only the end of the way is moved. The fare was worked out for the old one, so the change is
    // refused.
    const detour = { ...journey(booked), points: [points[0], { x: 0.95, y: 0.95 }] }
    const change = {
      kind: 'party-journey' as const,
      id: 'j',
      journeyId: 'o-journey',
      before: journey(booked),
      journey: detour,
    }
    expect(() => applyCommand(booked, ana, unchecked(change))).toThrow('A coach keeps to its route.')
  })
})

test('what the party’s fund pays where only a hidden group is stays with whoever ordered it', () => {
  // The shop stands in a den where only a hidden group is. Ben belongs to that group and Ana
  // doesn't, yet both share the fund that pays.
  const night = { id: 'night', name: 'Night crew', colour: 'blue', status: 'active', createdAt: 1 } as const
  const place = { id: 'den', kind: 'town', parentId: 'coast', name: 'Rats’ den', description: '' } as const
  const table = town({
    providers: [serviceProvider('workshop')],
    purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
    shops: [shop({ name: 'The Fence', locationId: 'den' })],
    world: {
      groups: [{ ...night, locationId: 'den', hidden: true }],
      characterPositions: [position({ purseId: 'ben', groupId: 'night' })],
      npcs: [person('mira', { locationId: 'den', services: ['workshop'] }).npc, elm.npc],
    },
    journal: { market: { locations: [...townPlaces, place], currentLocationId: 'docks' } },
  })
  const [ben, other] = [player('ben', 'fund'), player('ana', 'fund')]
  // Looks for the name of the shop or the den anywhere in a player's view, whatever part of it
  // might give them away.
  const knows = (table: CampaignTable, actor: Actor) => /Fence|Rats/.test(JSON.stringify(playerView(table, actor)))
  const request = orderRequest()
  const fields = { providerId: 'workshop', offerKey: 'scroll', purseId: 'fund', request }
  const { before } = quoteServiceOrder(table, 'workshop', 'scroll', 'fund', request)
  // Both cases have to keep the secret: Ben's player orders for himself, or the DM does it with
  // the fund.
  for (const actor of [ben, dm]) {
    const paid = applyCommand(table, actor, { ...fields, kind: 'service-order', id: 'o', before })
    expect(money(paid, 'fund')).toBeLessThan(money(table, 'fund'))
    // Money has left the shared fund, but only Ben's player can find out where it went.
    expect([ben, other].map((one) => knows(paid, one))).toEqual([true, false])
    const world = { ...emptyWorld(), ...paid.journal.world }
    // Now Ana belongs to the group as well. The order becomes visible to her, so it was kept from
    // her because of where she stood and not for good.
    const characterPositions = ['ana', 'ben'].map((purseId) => position({ purseId, groupId: 'night' }))
    const together = { ...paid, journal: { ...paid.journal, world: { ...world, characterPositions } } }
    expect(readServices(playerView(together, other).journal.services).orders).toMatchObject([{ id: 'o' }])
    const made = pass(paid, 3)
    // Goes by the order that an event reports on, as Ana mustn't even learn that some work is
    // going on.
    const hearsOfWork = (one: Actor) =>
      playerView(made, one).journal.events.some(({ progressOf }) => progressOf === 'o')
    expect([ben, other].map(hearsOfWork)).toEqual([true, false])
    const claimed = act(made, 'service-claim', {}, actor)
    // The finished scroll lies in the fund, where Ana can see it. Its note names the maker but
    // leaves out shop and place, so collecting it gives nothing away.
    expect(claimed.holdings.find((one) => one.purseId === 'fund')?.notes).toContain('Made by Mira.')
    expect(knows(claimed, other)).toBe(false)
  }
})
