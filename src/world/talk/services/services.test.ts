/*
 * Runs service orders through the real command engine and compares the words that players read
 * before and after. A town is built with a provider of each kind, ask drafts and quotes an order
 * as the screen would, order applies it, and told turns the stored order back into lines. The
 * later groups start from these helpers and then let the DM decide, change an order's status by
 * hand, or look at the list of replies. Tables are passed along as values, so a test can keep an
 * older one beside a newer one and act on either.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { setOrderStatus } from '#model/rules/places/order-status.ts'
import { quoteServiceOrder } from '#model/rules/services/quote-service-order.ts'
import { stayingAt } from '#model/rules/services/stays.ts'
import { dm, holding, player, position, purse } from '#model/testing/campaign.ts'
import { offersByKind, person, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { toldLine, toldReply } from '../testing/plain-words.ts'
import { confirmReply } from './confirm-reply.ts'
import { npcServiceEntries, servicesReply } from './entries.ts'
import { newOrderDraft, type OrderDraft, orderRequest, withoutStaying } from './order-draft.ts'
import { serviceOrderLines } from './order-lines.ts'
import { providerReplies, rumourReplies } from './provider-replies.ts'
import { unchecked } from '#model/testing/unchecked.ts'
import { playerView } from '#model/view/player-view.ts'

/**
 * The spell needs three pearls of at least 500 copper. Ana holds two worth 900 each, which leaves
 * one for the temple to supply.
 */
const pearl = { key: 'pearl', label: 'Pearl', minCopper: 500, quantity: 3, perUnit: false, consumed: true }
const spell = { ...offersByKind.temple, components: [{ ...pearl, supply: 'either' as const, supplyCopper: 700 }] }
const rumours: ServiceProvider['rumours'] = [
  { id: 'r', teaser: 'Psst.', text: 'Ghosts.', priceCopper: 5, once: 'party' },
]
/**
 * 125 tenths are 12.5 miles, and the four days return in the courier's "arrives after 4 downtime
 * days".
 */
const letters = { destinations: [{ locationId: 'mill', deciMiles: 125, days: 4 }] }

type Kind = keyof typeof offersByKind

/**
 * A provider's id is its kind, which is how the helpers find it. Changes are spread last and
 * replace whole fields: giving the temple new offers drops the spell with its pearls.
 */
function town(changes: Partial<Record<Kind, Partial<ServiceProvider>>> = {}): CampaignTable {
  const own = { temple: { offers: [spell] }, inn: { rumours }, courier: letters }
  const kinds = Object.keys(offersByKind) as Kind[]
  return serviceTown({
    providers: kinds.map((kind) => serviceProvider(kind, { ...own[kind as keyof typeof own], ...changes[kind] })),
    holdings: [
      holding({ id: 'ring', name: 'Odd ring' }),
      holding({ id: 'pearls', name: 'Black pearl', quantity: 2, unitCopper: 900 }),
      holding({ id: 'mule', name: 'Mule', quantity: 2 }),
      holding({ id: 'pony', name: 'Pony', purseId: 'ben' }),
    ],
    people: [person('elm', { locationId: 'mill' })],
    world: { conversations: [{ id: 'elm:ana', npcId: 'elm', purseId: 'ana', messages: [] }] },
  })
}

/** What Ana has before her once she asks for the first offer of a provider. */
function ask(table: CampaignTable, kind: Kind, changes: Partial<OrderDraft> = {}) {
  const provider = readServices(table.journal.services).providers.find(({ id }) => id === kind) as ServiceProvider
  // A provider made without offers falls back to the standard one of its kind.
  const offer = provider.offers[0] ?? offersByKind[kind]
  // The draft is what the form starts with; changes stand for what the player then alters.
  const draft = { ...newOrderDraft(table, provider, offer, 'ana'), ...changes }
  const request = orderRequest(table, provider, offer, draft)
  const quote = quoteServiceOrder(table, kind, offer.key, 'ana', request)
  const reply = toldReply(confirmReply({ provider, offer, npc: 'Mira', units: draft.units, quote }))
  // The command carries the quote's "before", the state the buyer was shown, so the engine can
  // notice that something has changed since.
  return { reply, command: { providerId: kind, offerKey: offer.key, purseId: 'ana', request, before: quote.before } }
}

/**
 * The id "o" is fixed, because the DM's commands further down refer to the order by it.
 */
function order(table: CampaignTable, kind: Kind, changes?: Partial<OrderDraft>): CampaignTable {
  return applyCommand(table, player('ana'), { kind: 'service-order', id: 'o', ...ask(table, kind, changes).command })
}

/**
 * These tables hold one order, so the first is the one that was just placed.
 */
const ordered = ({ journal }: CampaignTable) => readServices(journal.services).orders[0] as ServiceOrder
const told = (table: CampaignTable) => serviceOrderLines(ordered(table), 'Ana', 'Mira').map(toldLine)

// An empty change means that the untouched draft can already be ordered. A courier needs a text,
// and the spaces around this one must do no harm.
test.each<[Kind, Partial<OrderDraft>, reply: string, told: string[]]>([
  // Her two pearls count, the third one is the temple's.
  ['temple', {}, "[Pay 17 gp · recorded at once] Here's the offering.", ['It is done.']],
  [
    'workshop',
    { units: 2 },
    "[Commission · pay 20 gp · ready after 6 downtime days] Let's do it.",
    ["I'll get to work."],
  ],
  ['inn', {}, "[Book · pay 1 gp, 4 sp · 1 night] We'll take it.", ["Room's at the top of the stairs."]],
  ['stable', {}, "[Book · pay 1 sp, 6 cp · 1 night] Here's the coin.", ["Stalls are ready. I'll see them fed."]],
  [
    'courier',
    { letterText: ' Come home. ' },
    '[Pay 2 sp, 5 cp · arrives after 4 downtime days] Send it.',
    ['Rider leaves at noon.'],
  ],
  ['trainer', {}, '[Agree terms · nothing charged now] Agreed.', ['Come by after the bells. Bring your own tools.']],
])('whoever asks at the %s orders what most want with one press', (kind, changes, reply, lines) => {
  expect(ask(town(), kind, changes).reply).toBe(reply)
  // The last line told stands for the receipt, which follows the provider's words.
  expect(told(order(town(), kind, changes))).toEqual([...lines, 'service-receipt'])
})

test.each<[Kind, string]>([
  ['inn', 'ana'],
  ['stable', 'mule'],
])('a night at the %s is paid by one of those who press at once, and again only by whoever means it', (kind, guest) => {
  // The mule belongs to the shared purse here, so that both players can pay for its stall.
  const mules = { ...town(), holdings: [holding({ id: 'mule', name: 'Mule', purseId: 'fund' })] }
  const table = { ...mules, purses: [...mules.purses, purse({ id: 'fund', kind: 'party' })] }
  // The command is made from the table the player saw, but applied to the table as it now is.
  // Passing two different tables plays two players who press at the same moment.
  const press = (before: CampaignTable, seen: CampaignTable, id: string) =>
    applyCommand(before, player('ana', 'fund'), { kind: 'service-order', id, ...ask(seen, kind).command })
  const paid = press(table, table, 'one')
  // The second press still comes from the unpaid table. Without this refusal the same night would
  // be paid twice.
  expect(() => press(paid, table, 'other')).toThrow('Somebody else has just paid for tonight.')

  const shown = playerView(paid, player('ben', 'fund'), { directory: true })
  const provider = readServices(shown.journal.services).providers.find(({ id }) => id === kind) as ServiceProvider
  // Taken from Ben's own view after Ana paid, since his screen has to know who already has a
  // place.
  const staying = stayingAt(shown, provider)
  const draft = newOrderDraft(shown, provider, offersByKind[kind], 'ben')
  const idsOf = ({ beneficiaryIds, animalIds }: OrderDraft) => [...beneficiaryIds, ...animalIds]
  expect(idsOf(draft)).toContain(guest)
  // The draft still names the guest, but withoutStaying takes out whoever has tonight paid for.
  // Naming the guest in againIds brings them back.
  expect(idsOf(withoutStaying(draft, staying))).toEqual([])
  expect(idsOf(withoutStaying({ ...draft, againIds: [guest] }, staying))).toEqual([guest])
  // Whoever has seen the first payment and orders again does mean it, so it goes through as a
  // second ledger line.
  expect(press(paid, paid, 'again').ledger).toHaveLength(2)
})

test('rooms are booked for the party, and for whoever left it only when they pay', () => {
  // Ben is out of the party and at the docks, yet still a character of this campaign.
  const left = position({ purseId: 'ben', inParty: false, locationId: 'docks' })
  const table = serviceTown({ providers: [serviceProvider('inn')], world: { characterPositions: [left] } })
  const guestsOf = (payerId: string) => {
    const shown = playerView(table, player(payerId), { directory: true })
    return newOrderDraft(shown, serviceProvider('inn'), offersByKind.inn, payerId).beneficiaryIds
  }
  // Ana's booking leaves Ben out. When Ben pays, he is added to the party's guests, as he would
  // hardly book rooms without himself.
  expect([guestsOf('ana'), guestsOf('ben')]).toEqual([['ana'], ['ana', 'ben']])
})

describe('the DM decides', () => {
  // The order as it stands goes along as "before", so the decision matches what the DM sees. The
  // fields come last and can override the rest.
  const act = (table: CampaignTable, kind: string, fields: object = {}) =>
    applyCommand(table, dm, unchecked({ kind, id: kind, orderId: 'o', before: ordered(table), ...fields }))
  // Both the threshold of 0 copper and the mark on the offer send the order to the DM, whatever it
  // costs.
  const reviewed = (kind: Kind, changes?: Partial<OrderDraft>) =>
    order(town({ [kind]: { reviewAboveCopper: 0, offers: [{ ...offersByKind[kind], review: 'dm' }] } }), kind, changes)
  const approve = { decision: 'approve', reason: 'Well, well.' }

  // The sage needs more than the others: an item to look at when asking, and a reveal when the DM
  // approves.
  test.each<[Kind, Partial<OrderDraft>, object]>([
    ['temple', {}, {}],
    ['workshop', {}, {}],
    ['courier', { letterText: 'Come home.' }, {}],
    ['trainer', {}, {}],
    ['sage', { itemHoldingId: 'ring' }, { reveal: { text: 'A plain ring.', appendToNotes: false } }],
  ])('for an order at the %s, and only the own words are told as the DM’s', (kind, changes, fields) => {
    const asked = reviewed(kind, changes)
    expect(told(asked).at(-1)).toMatch(
      /^Sent to the DM's queue\. Nothing has been charged.* until the DM (answers|approves)\.$/,
    )
    expect(told(act(asked, 'service-review', { ...approve, ...fields }))[1]).toBe('The DM decided: Well, well.')
    // Approving without a reason must not produce a line with the DM's name and nothing, or the
    // system's own words, behind it.
    const silent = told(act(asked, 'service-review', { ...approve, reason: '', ...fields }))
    expect(silent.filter((line) => line.startsWith('The DM decided'))).toEqual([])
  })

  test('nothing once lessons of a single day are over', () => {
    // The clone can be changed in place, so the lessons are ended directly instead of by playing
    // the training days.
    const table = structuredClone(act(reviewed('trainer'), 'service-review', { ...approve, reason: '' })) as TableDraft
    const over = 'Lessons completed: 1 training day. Recorded only; the DM decides what was learned.'
    for (const lessons of table.journal.services?.orders ?? []) setOrderStatus(lessons, 'completed', over, 1)
    // The closing text is written by the rules, not by the DM, so it mustn't be told as the DM's
    // decision.
    expect(told(table).filter((line) => line.startsWith('The DM decided'))).toEqual([])
  })

  test('against an order, or ends it later', () => {
    const asked = reviewed('temple')
    const denied = ['I am sorry. It cannot be done.', 'The DM decided: No.', 'Request denied. Nothing was charged.']
    // The first line is skipped; what counts is that the refusal, its reason and the missing
    // charge follow in this order.
    expect(told(act(asked, 'service-review', { decision: 'deny', reason: 'No.' })).slice(1)).toEqual(denied)
    expect(told(act(asked, 'service-cancel')).at(-1)).toBe('Request withdrawn. Nothing was charged.')
    // It was paid: that nothing was charged would be wrong.
    const paid = act(reviewed('workshop'), 'service-review', approve)
    // Here the DM's reason takes the last line, in place of any word about the charge.
    expect(told(act(paid, 'service-control', { action: 'cancel', reason: 'The shop burned.' })).at(-1)).toBe(
      'The shop burned.',
    )
  })
})

test('a letter that never left is written on, and not to anybody else', () => {
  const sent = order(town(), 'courier', { letterText: 'Come home.' })
  // Sets the status of the sent letter by hand, optionally hides one NPC, and returns what a new
  // draft starts with. Without a hidden id everybody is visible.
  const begun = (status: ServiceOrder['status'], hidden?: string) => {
    const table = structuredClone(sent) as TableDraft
    for (const each of table.journal.services?.orders ?? []) each.status = status
    for (const npc of table.journal.world?.npcs ?? []) npc.visible = npc.id !== hidden
    const provider = readServices(table.journal.services).providers.find(({ id }) => id === 'courier')
    const { recipientId, letterText } = newOrderDraft(table, provider as ServiceProvider, offersByKind.courier, 'ana')
    return [recipientId, letterText]
  }
  // A letter on its way is finished with, so the next one starts empty. A denied one never left,
  // so its text returns. With Elm hidden the text is kept but the recipient stays blank: it must
  // not go to somebody else unnoticed.
  expect(begun('active')).toEqual(['elm', ''])
  expect(begun('denied')).toEqual(['elm', 'Come home.'])
  expect(begun('cancelled', 'elm')).toEqual(['', 'Come home.'])
})

describe('what Mira offers', () => {
  // Entries are asked for as Ana, since her own orders can change them.
  const entries = (table: CampaignTable) => npcServiceEntries(table, 'mira', 'ana')
  const only = (kind: Kind, changes: Partial<ServiceProvider> = {}) =>
    serviceTown({ providers: [serviceProvider(kind, changes)] })

  test('depends on what is there', () => {
    expect(toldReply(servicesReply(entries(serviceTown({ providers: [] })), 'Mira'))).toBe(
      'LOCKED Mira offers no services.',
    )
    expect(toldReply(servicesReply(entries(only('inn')), 'Mira'))).toBe('[Services · Inn] We need rooms, and a meal.')
    // The fence is made from the sage's fixture with its kind replaced and no offers, as it buys
    // instead of selling. The black market is switched on for it.
    const fence = serviceProvider('sage', { kind: 'fence', offers: [] })
    const market = serviceTown({ providers: [fence], world: { blackMarketActive: true } })
    expect(toldReply(servicesReply(entries(market), 'Mira'))).toBe(
      '[Services · Fence ↗] What will you give me for these?',
    )
  })

  test('is closed while it rests, but not for whoever waits for something', () => {
    const paused = { paused: { reason: 'Gone fishing.' } }
    const locked = 'Not taking new orders: “Gone fishing.”'
    expect(toldReply(servicesReply(entries(only('workshop', paused)), 'Mira'))).toBe(`LOCKED ${locked}`)
    // Ordered while the workshop was still open; the pause and the ready status are put in
    // afterwards, as a paused workshop would refuse the order.
    const table = order(only('workshop'), 'workshop')
    const services = readServices(table.journal.services)
    const ready = {
      ...table,
      journal: {
        ...table.journal,
        services: {
          providers: services.providers.map((provider) => ({ ...provider, ...paused })),
          orders: services.orders.map((each) => ({ ...each, status: 'ready' as const })),
        },
      },
    }
    const [entry] = entries(ready)
    // The waiting order lifts the lock from the entry, or Ana couldn't reach what she has paid
    // for.
    expect(entry).toMatchObject({ locked: '', sub: 'Your Spell scroll is ready to collect.' })
    const provider = readServices(ready.journal.services).providers[0] as ServiceProvider
    const customer = { table: ready, provider, npc: 'Mira', payerId: 'ana' }
    // Inside, the lock is back on the offer itself: collecting is possible, ordering more isn't.
    expect(providerReplies(customer).map(toldReply)).toEqual([
      "[Collect · Spell scroll] I've come for my order.",
      `LOCKED ${locked}`,
      '[] Never mind.',
    ])
  })

  test('is a rumour for whoever pays', () => {
    const table = only('inn', { rumours })
    const provider = readServices(table.journal.services).providers[0] as ServiceProvider
    const customer = { table, provider, npc: 'Mira', payerId: 'ana' }
    // The reply shows the teaser and the price. The story, "Ghosts.", must not appear before it is
    // bought.
    expect(rumourReplies(customer).map(toldReply)).toEqual(['[Rumour · 5 cp] Psst.', '[] Never mind.'])
  })
})
