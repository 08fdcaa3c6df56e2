/*
 * Plays days, hours and managers' orders through applyCommand and checks the campaign that comes
 * out. A campaign from workingMill, where Ana owns the mill, is changed in the few fields a test
 * is about; pass then plans and applies whole days, while advance lets hours of a session go by.
 * The results are read from jobs, holdings, purses and receipts, and in places from what the DM
 * and the players are told.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../../engine/apply-command.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { EstateLetter, Shipment } from '../../../records/estates/estate-post.ts'
import type { ManagerOrder } from '../../../records/estates/manager-order.ts'
import type { PropertyJob } from '../../../records/estates/property-job.ts'
import { parseFinance } from '../../../records/finance/finance-state.ts'
import type { Holding } from '../../../records/items/holding.ts'
import { dm, holding, money, player } from '../../../testing/campaign.ts'
import { inMill } from '../../../testing/estate.ts'
import { wheatTerms } from '../../../testing/fair.ts'
import { manager, project, recipe, workingMill } from '../../../testing/working-mill.ts'
import { playerView } from '../../../view/player-view.ts'
import { daysNews } from '../../answers/days-news.ts'
import { toldAnswers } from '../../answers/told-answers.ts'
import { joinLikeLots } from '../../items/like-lots.ts'
import { waitingReviews } from '../../review/review-queue.ts'
import { quoteSessionTime } from '../../finance/quote-session-time.ts'
import { jobQuote } from '../job-quote.ts'
import { economyFingerprint } from '../../finance/economy-fingerprint.ts'

/** The campaign after days that the DM reviewed. */
function pass(table: CampaignTable, days: number): CampaignTable {
  // The plan's id comes from the number of days, so a second pass over the same campaign needs
  // another number to get a plan of its own.
  const planned = applyCommand(table, dm, { id: `p${days}`, kind: 'downtime-plan', name: 'Some days', days })
  return applyCommand(planned, dm, { id: 'a', kind: 'downtime-apply', downtimeId: `p${days}`, endSession: false })
}
const operationsOf = ({ journal }: CampaignTable) => journal.propertyOperations
const jobOf = (table: CampaignTable, place = 0) => operationsOf(table)?.jobs[place]
/**
 * The mill itself is a holding too, so goods are picked out by their kind.
 */
const goodsOf = ({ holdings }: CampaignTable) => holdings.filter(({ kind }) => kind === 'item')
/**
 * Eight pieces of weight 1, stored in the mill unless a test says otherwise; the material key is
 * what recipes and suppliers ask for.
 */
const wood = (fields: Partial<Holding> = {}) =>
  holding({ id: 'timber', name: 'Timber', materialKey: 'timber', weight: 1, quantity: 8, custody: inMill, ...fields })

/**
 * The share is in hundredths of a day, so 50 is half of Ana's day.
 */
const ana = (share: number) => ({ assignments: [{ purseId: 'ana', share }] })
const needsWood = recipe({ materials: [{ materialKey: 'timber', quantity: 5 }] })
const store = { key: 'barn', name: 'Barn', propertyType: 'other', capabilities: ['storage'] } as const
/**
 * Serves both as a recipe's output and as the goods expected from it. The whole lot weighs 4 × 2 =
 * 8.
 */
const planks = { name: 'Planks', quantity: 4, unitCopper: 30, weight: 2 }

describe('a project', () => {
  // Each row gives the project's fields, the days that pass, what the job looks like then, and the
  // copper it cost. A plain project takes one day of labor and 300 cp if hired hands do all of it.
  // Where Ana gives half a day, they do only the other half, for 150 cp. Three days for 100 cp
  // don't divide evenly, yet the sum must come out exact.
  test.each<[string, Partial<PropertyJob>, number, Partial<PropertyJob>, number]>([
    ['half a day at a time is free', ana(50), 1, { progress: 50, message: 'A barn: 0.5/1 labor day.' }, 0],
    ['is done on the second day, and rests on the third', ana(50), 3, { status: 'completed', completedDay: 2 }, 0],
    ['costs the price of its labor', { paidWorkers: 1 }, 2, { status: 'completed', completedDay: 1 }, 300],
    ['costs less where Ana helps', { paidWorkers: 1, ...ana(50) }, 1, { status: 'completed', paidCopper: 150 }, 150],
    [
      'needs somebody',
      {},
      1,
      { status: 'blocked', message: 'Assign workers at this location or hire contractors.' },
      0,
    ],
    [
      'needs its materials',
      { recipe: needsWood, paidWorkers: 1 },
      1,
      { status: 'blocked', message: 'Waiting for 5 Timber.' },
      0,
    ],
    [
      'needs the DM’s word',
      { recipe: recipe({ requirement: 'A smith' }), ...ana(100) },
      1,
      { status: 'blocked', message: 'DM approval of tools, skills or checks is required.' },
      0,
    ],
    [
      'is paid exactly',
      { recipe: recipe({ laborDays: 3, laborCostCopper: 100 }), paidWorkers: 1 },
      3,
      { paidCopper: 100 },
      100,
    ],
    ['paused, rests', { status: 'paused', ...ana(100) }, 3, { status: 'paused', progress: 0 }, 0],
  ])('%s', (_, fields, days, expected, paid) => {
    const after = pass(workingMill({ jobs: [project(fields)] }), days)
    expect(jobOf(after)).toMatchObject(expected)
    expect(money(after, 'ana')).toBe(10_000 - paid)
    // The ledger has to account for the very copper that left the purse, so that no payment goes
    // untold or is told twice.
    expect(after.ledger.reduce((sum, { copper }) => sum - copper, 0)).toBe(paid)
  })

  // The forecast of jobQuote and the passing of days have to agree to the day and the copper,
  // whoever does the work.
  test.each<[string, Partial<PropertyJob>]>([
    ['hired people only', { paidWorkers: 3 }],
    ['Ana, half of the day, with one of them', { paidWorkers: 1, ...ana(50) }],
    ['Ana alone', ana(70)],
  ])('takes the days and the money that the DM was told before: %s', (_, workers) => {
    // Seven days for 100 cp, then two days for 33 cp: numbers that don't divide evenly, so a
    // difference in rounding would show.
    const stage = { laborDays: 7, laborCostCopper: 100, materials: [], requirement: '' }
    const stages = [stage, { ...stage, laborDays: 2, laborCostCopper: 33 }].map((each, at) => ({
      ...each,
      name: `${at}`,
    }))
    const job = project({ recipe: recipe({ stages }), ...workers })
    const { days = 0, copper } = jobQuote(job)
    const start = workingMill({ jobs: [job] })
    // Still at work one day earlier, which shows that the forecast isn't too long; the next line
    // shows that it isn't too short.
    expect(jobOf(pass(start, days - 1))?.status).toBe('active')
    expect(jobOf(pass(start, days))).toMatchObject({ status: 'completed', paidCopper: copper })
  })

  test('goes from stage to stage, and uses up what each of them needs', () => {
    const stage = { laborDays: 1, laborCostCopper: 10, requirement: '' }
    // The stages take 5 and 2 of the 8 timber, so a single piece is left at the end.
    const stages = [
      { ...stage, name: 'Frame', materials: [{ materialKey: 'timber', quantity: 5 }] },
      { ...stage, name: 'Roof', materials: [{ materialKey: 'timber', quantity: 2 }] },
    ]
    const job = project({ recipe: recipe({ stages, output: planks }), paidWorkers: 1 })
    const start = workingMill({ jobs: [job], goods: [wood()] })
    // The first day completes the frame and no more: the stage counts from 0, and progress starts
    // again for the roof.
    expect(jobOf(pass(start, 1))).toMatchObject({ stage: 1, progress: 0, message: 'Ready for Roof.' })
    const after = pass(start, 2)
    // The planks get an id made from the job's, and go to the owner's purse and the mill's store.
    expect(goodsOf(after)).toMatchObject([
      { id: 'barn-output', ...planks, purseId: 'ana', custody: inMill },
      { id: 'timber', quantity: 1 },
    ])
    expect(after.journal.events).toContainEqual(
      expect.objectContaining({ propertyId: 'mill', purseId: 'ana', summary: 'Barn completed on day 2.' }),
    )
  })

  test('is finished but for the room that its goods need, and costs nothing more meanwhile', () => {
    const [site] = operationsOf(workingMill())?.sites ?? []
    // The planks weigh 8, which is all the room there is, so they don't fit while any timber is
    // left.
    const sites = site ? [{ ...site, capacityWeight: 8 }] : []
    const job = project({ recipe: { ...needsWood, output: planks }, paidWorkers: 1 })
    const full = pass(workingMill({ jobs: [job], sites, goods: [wood()] }), 2)
    // The labor is done and paid in full; only the goods are missing.
    expect(jobOf(full)).toMatchObject({ status: 'blocked', progress: 100, paidCopper: 300 })
    const emptied = { ...full, holdings: full.holdings.filter(({ id }) => id !== 'timber') }
    // Once the timber is out of the way, another day completes the job, and the copper paid is
    // still 300.
    expect(jobOf(pass(emptied, 1))).toMatchObject({ status: 'completed', paidCopper: 300 })
  })

  test('gets what the one before it left of the purse', () => {
    // Each job costs 300 cp and the purse has 500. The first in the list is paid, and the second
    // finds 200, which is too little; it takes nothing, so the 200 stay.
    const jobs = ['a', 'b'].map((id) => project({ id, paidWorkers: 1 }))
    const after = pass(workingMill({ jobs, copper: 500 }), 1)
    expect(operationsOf(after)?.jobs).toMatchObject([
      { status: 'completed' },
      { status: 'blocked', message: 'Insufficient available funds.' },
    ])
    expect(money(after, 'ana')).toBe(200)
  })

  test.each([
    [
      'that produces something',
      'woodworker',
      'operation',
      'Woodworker ',
      { recipe: recipe({ output: planks }), ...ana(100) },
    ],
    ['that a steward looks after', 'manager', 'automation', 'steward', { paidWorkers: 1 }],
  ] as const)('%s finds its staff, however their trade is written', (_, needed, purpose, role, work) => {
    // The wage is 0, so the outcome hangs on whether the role is recognized. A capital letter and
    // a space at the end don't matter, and a steward counts as a manager.
    const need = { role: needed, minimum: 1, wageCopper: 0, periodDays: 1, purpose }
    // Only the paid work far from the party needs somebody to look after it, so the party is sent
    // away just for that case.
    const isPartyAway = purpose === 'automation'
    const mill = workingMill({ jobs: [project(work)], staff: [manager({ role })], isPartyAway })
    const operations = operationsOf(mill)
    const templates = operations?.templates.map((template) => ({ ...template, staff: [need] }))
    const journal = { ...mill.journal, propertyOperations: { ...operations, templates } as never }
    expect(jobOf(pass({ ...mill, journal }, 1))).toMatchObject({ status: 'completed' })
  })

  test('that stays held up is told every time', () => {
    const held = pass(workingMill({ jobs: [project()] }), 1)
    // Planned but not applied: the forecast alone has to name the blocked job again, although
    // nothing about it changed since the day before.
    const planned = applyCommand(held, dm, { id: 'next', kind: 'downtime-plan', name: 'More days', days: 1 })
    const { quote } = parseFinance(planned.journal.finance).downtime.find(({ id }) => id === 'next') ?? {}
    expect(quote?.propertyOperations?.jobs).toMatchObject([{ id: 'barn', status: 'blocked' }])
  })

  // The work costs 300 cp, so a budget of 299 is one short. Progress stays at 0, as no part of the
  // day is done for the money there is.
  test.each<[string, object[], Partial<PropertyJob>]>([
    [
      'needs a manager',
      [],
      { status: 'blocked', message: 'Paid work away from the party requires an authorized, paid manager.' },
    ],
    ['is paid for by one', [manager()], { status: 'completed' }],
    ['stops at what one may spend', [manager({ budgetCopper: 299 })], { status: 'blocked', progress: 0 }],
  ])('far from the party %s', (_, staff, expected) => {
    const jobs = [project({ paidWorkers: 1 })]
    expect(jobOf(pass(workingMill({ jobs, staff: staff as never, isPartyAway: true }), 1))).toMatchObject(expected)
  })

  test('gives the property what it was for, and a store without a limit the limit of the building', () => {
    const template = {
      ...store,
      capabilities: [...store.capabilities],
      storage: { defaultAccess: 'owner', capacityWeight: 90 },
    } as const
    const start = workingMill({ jobs: [project({ recipe: recipe({ resultTemplateKey: 'barn' }), ...ana(100) })] })
    const operations = operationsOf(start)
    // The recipe names its result by key, so the template has to be among the campaign's own.
    const templates = [...(operations?.templates ?? []), template]
    const after = pass(
      { ...start, journal: { ...start.journal, propertyOperations: { ...operations, templates } as never } },
      1,
    )
    // The building's limit of 90 becomes the limit of the site, and the template is noted there as
    // completed.
    expect(operationsOf(after)?.sites).toMatchObject([{ completedTemplates: ['barn'], capacityWeight: 90 }])
  })
})

describe('hours of an evening', () => {
  const session = { id: 's', name: 'Evening', startedAt: 1, startLedgerIds: [] }
  // Uses letter, which is declared further down; that works because it runs only inside a test.
  const evening = (fields: Partial<PropertyJob>) =>
    workingMill({
      jobs: [project(fields)],
      staff: [manager()],
      letters: [letter({ kind: 'report' })],
      journal: { sessions: [session] },
    })
  // The fingerprint has to be that of the table the command is applied to, so a second step starts
  // from the table that the first one gave back.
  const advance = (table: CampaignTable, id: string, hours: number, allowDowntime = true) =>
    applyCommand(table, dm, {
      id,
      kind: 'session-time',
      before: economyFingerprint(table),
      hours,
      rest: 'none',
      purseIds: [],
      allowDowntime,
      note: '',
    })

  test('count towards a project, down to the minute', () => {
    const first = advance(evening(ana(100)), 't1', 3)
    // Three hours are 180 minutes; times a share of 100 that is 18,000, and a hundredth of a day
    // takes 1,440. That makes 12 with 720 left over.
    expect(jobOf(first)).toMatchObject({ progress: 12, characterWorkRemainder: 720 })
    // The 720 kept from before and another 18,000 make 18,720, which is 13 more with nothing left.
    // Without the remainder, two evenings would come to 24.
    expect(jobOf(advance(first, 't2', 3))).toMatchObject({ progress: 25, characterWorkRemainder: 0 })
  })

  test('leave characters to the adventure unless the DM says so', () => {
    const after = advance(evening({ ...ana(100), paidWorkers: 1 }), 't', 6, false)
    // Six hours are a quarter of a day: the hired hand brings 25 for 75 cp, and Ana's share adds
    // nothing.
    expect(jobOf(after)).toMatchObject({ progress: 25, paidCopper: 75 })
    expect(money(after, 'ana')).toBe(9925)
    // With nobody but Ana on it the project simply rests; it isn't reported as blocked.
    expect(jobOf(advance(evening(ana(100)), 't', 6, false))).toMatchObject({ status: 'active', progress: 0 })
  })

  test('bring letters only when a day begins', () => {
    // Ana's share of 1 keeps the project from mattering here. The letter is due on day 1, which
    // begins with the 24th hour and not with the 23rd.
    const letters = (hours: number) => operationsOf(advance(evening(ana(1)), 't', hours))?.letters
    expect(letters(23)).toMatchObject([{ status: 'in-transit' }])
    expect(letters(24)).toMatchObject([{ status: 'delivered' }])
  })

  test('are shown as they will be', () => {
    const table = evening(ana(100))
    const { quote } = quoteSessionTime(table, 3, { allowDowntime: true })
    // The same 12 that the first test here gets by really letting three hours pass.
    expect(quote.propertyOperations?.jobs).toMatchObject([{ id: 'barn', progress: 12 }])
  })
})

/**
 * Due on day 1, so a single day delivers it and has Greta act on it, with up to 500 cp for the
 * order.
 */
const letter = (order: ManagerOrder, fields: Partial<EstateLetter> = {}): EstateLetter => ({
  id: 'letter',
  propertyId: 'mill',
  senderId: 'ana',
  ownerId: 'ana',
  managerId: 'greta',
  originId: 'port',
  sentDay: 0,
  dueDay: 1,
  feeCopper: 0,
  budgetCopper: 500,
  order,
  status: 'in-transit',
  receipt: '',
  ...fields,
})

const supplier = {
  id: 'sup',
  propertyId: 'mill',
  stockId: 'beams',
  materialKey: 'timber',
  deliveryDays: 2,
  deliveryCopper: 25,
  weight: 3,
}
/**
 * The order's terms are taken from the supplier itself, so they match what was reviewed; the
 * fields that an order doesn't have are left out.
 */
const { id: _id, propertyId: _property, weight: _weight, ...supplyTerms } = supplier
const supply = { kind: 'supply', ...supplyTerms, quantity: 4 } as const
/**
 * The limit is exactly the price asked, 30 cp, so one copper less is enough to have it refused.
 */
const market = {
  kind: 'market',
  exchangeId: 'corner',
  commodityId: 'wheat',
  direction: 'buy',
  quantity: 3,
  limitCopper: 30,
} as const
const selling = { ...market, direction: 'sell', limitCopper: 20 } as const
/**
 * Due on day 2, which lies within the three days that the delivery tests let pass.
 */
const shipment = (fields: Partial<Shipment> = {}): Shipment => ({
  id: 'cart',
  propertyId: 'mill',
  ownerId: 'ana',
  holdingId: 'timber',
  sentDay: 0,
  dueDay: 2,
  status: 'in-transit',
  message: '',
  ...fields,
})
const delivered = Array.from({ length: 2000 }, (_, index) => shipment({ id: `s${index}`, status: 'delivered' }))

describe('a delivery', () => {
  // Goods on the road name their shipment, and the shipment names them by holdingId; the two have
  // to fit together.
  const onItsWay = wood({ custody: { ...inMill, kind: 'transit', shipmentId: 'cart' } })
  test.each<[string, object, Partial<Shipment>, Holding['custody']]>([
    ['is stored where the party is', {}, { status: 'delivered', message: 'Received on day 2.' }, inMill],
    ['is taken in by a manager', { isPartyAway: true, staff: [manager()] }, { status: 'delivered' }, inMill],
    [
      'waits where nobody is',
      { isPartyAway: true },
      { status: 'blocked', message: 'An authorized manager or the party must receive this delivery.' },
      onItsWay.custody,
    ],
    [
      'is on its way until its day',
      { shipments: [shipment({ dueDay: 5 })] },
      { status: 'in-transit' },
      onItsWay.custody,
    ],
  ])('%s', (_, fields, expected, custody) => {
    // A row's fields come last, so they can replace the shipments given here.
    const after = pass(workingMill({ goods: [onItsWay], shipments: [shipment()], ...fields }), 3)
    expect(operationsOf(after)?.shipments).toMatchObject([expected])
    // Compared whole: a delivery may change where the goods are, and nothing else about them.
    expect(goodsOf(after)).toEqual([{ ...onItsWay, custody }])
  })

  test('that nobody took in waits for the DM, and its owner reads what to do', () => {
    const after = pass(workingMill({ goods: [onItsWay], shipments: [shipment()], isPartyAway: true }), 3)
    // Asks what the DM has yet to look at, before and after the retry.
    const waiting = (table: CampaignTable) => waitingReviews(table).map(({ what }) => what)
    expect(waiting(after)).toEqual(['Delivery held up: 8 × Timber'])
    // The owner is told in other words than the DM: what is held up, and that a paid manager would
    // help.
    expect(toldAnswers(playerView(after, player('ana')), ['ana'])).toMatchObject([
      { kind: 'delivery', text: expect.stringMatching(/^A delivery to Old mill is held up: .* a paid manager/) },
    ])
    const retry = { id: 'r', kind: 'estate-shipment', shipmentId: 'cart', action: 'retry', override: false } as const
    // Trying again takes the entry off the DM's list.
    expect(waiting(applyCommand(after, dm, retry))).toEqual([])
  })
})

describe('a standing order', () => {
  // Due on day 1 and every second day after it, so the seven days hold four turns: 1, 3, 5 and 7.
  const repeat = (order: ManagerOrder, goods: Holding[] = []) =>
    pass(
      workingMill({
        goods,
        staff: [manager()],
        suppliers: [supplier],
        standingOrders: [
          {
            id: 'order',
            propertyId: 'mill',
            managerId: 'greta',
            order,
            budgetCopper: 900,
            periodDays: 2,
            nextDay: 1,
            active: true,
            receipt: '',
          },
        ],
      }),
      7,
    )

  test('tells its owner all that it bought, which is sold again as one lot', () => {
    const order = { exchangeId: 'corner', commodityId: 'wheat', quantity: 2, limitCopper: 30 } as const
    const after = repeat({ kind: 'market', direction: 'buy', ...order })
    const [news] = daysNews(playerView(after, player('ana')))
    // Four turns of 2 sacks are told as one line: 8 sacks at 30 cp are 240 cp, or 2 gp and 4 sp.
    expect(news?.lines).toContain('Corn Exchange: bought 8 × sack of Wheat: −2 gp, 4 sp')
    // Each turn bought a lot of its own; they must be alike enough to join, or no sale could take
    // 7 from one holding.
    const [lot, ...others] = joinLikeLots(goodsOf(after))
    expect([lot?.quantity, others]).toEqual([8, []])
    const sale = { id: 's', kind: 'trade-sell', ...wheatTerms(after), holdingId: lot?.id ?? '', quantity: 7 } as const
    expect(goodsOf(applyCommand(after, player('ana'), sale)).map(({ quantity }) => quantity)).toEqual([1])
  })

  test('buys again and again, and rests once it can’t', () => {
    const after = repeat({ ...supply, quantity: 15 })
    // The third turn, on day 5, is refused. The order pauses with its next day already moved on to
    // 7, and keeps the reason as its receipt.
    expect(operationsOf(after)?.standingOrders).toMatchObject([
      { active: false, nextDay: 7, receipt: 'The order exceeds its authorized spending budget.' },
    ])
    expect(waitingReviews(after)).toMatchObject([{ kind: 'order', what: 'Standing order to Greta paused' }])
    expect(toldAnswers(playerView(after, player('ana')), ['ana'])).toContainEqual(
      expect.objectContaining({
        text: expect.stringMatching(/^A standing order at Old mill paused: .* a larger budget\.$/),
      }),
    )
    const [order] = operationsOf(after)?.standingOrders ?? []
    // The check is there for TypeScript; the expectation above has already shown that there is an
    // order.
    if (order) {
      // Saving the order unchanged counts as having seen it: it leaves the DM's list but stays
      // paused.
      const seen = applyCommand(after, dm, { id: 's', kind: 'estate-order', before: order, order })
      expect([waitingReviews(seen), operationsOf(seen)?.standingOrders]).toMatchObject([[], [{ active: false }]])
    }
    // Once for 15 beams at 30 cp and the cart at 25 cp, once more, and then no more of this month's budget.
    expect([money(after, 'ana'), after.shops[0]?.merchantPurse, after.stock[0]?.quantity]).toEqual([9050, 950, 10])
    // The weight of 3 comes from the supplier's terms, and each purchase stays a lot of its own.
    expect(goodsOf(after).map(({ quantity, weight }) => [quantity, weight])).toEqual([
      [15, 3],
      [15, 3],
    ])
  })

  test('sells lot by lot, until there are too few for a whole order', () => {
    const sack = (id: string) => wood({ id, name: 'Wheat', materialKey: undefined, commodityId: 'wheat', quantity: 2 })
    const after = repeat({ ...market, direction: 'sell', limitCopper: 20 }, [sack('a'), sack('b')])
    // The first turn sells 3: all of a, and one of b. The next finds a single sack, fewer than an
    // order needs, and leaves it.
    expect(goodsOf(after)).toMatchObject([{ id: 'b', quantity: 1 }])
    // Three sacks at 20 cp bring 60 cp.
    expect(money(after, 'ana')).toBe(10_060)
    const receipts = after.journal.tradeEconomy?.receipts ?? []
    // One order over two lots leaves two receipts, and both must have their time by now.
    expect(receipts.map(({ quantity, at }) => [quantity, at > 0])).toEqual([
      [2, true],
      [1, true],
    ])
  })
})

describe('a letter', () => {
  // Each row gives the order, what is different in the campaign, and how the receipt reads. Many
  // are refusals, which reach the owner in the same receipt as a success. Eleven sacks at 30 cp
  // are 330 cp and within the budget of 500, so it is the exchange's stock that stops them; 40
  // beams at 30 cp are well beyond it.
  test.each<[string, ManagerOrder, object, string]>([
    ['a message of full length', { kind: 'message', text: 'x'.repeat(2000) }, {}, 'Delivered to Greta: xxx'],
    [
      'a report',
      { kind: 'report' },
      { goods: [wood()] },
      'Old mill: 8 stored items; 1 ongoing project; 1 active staff.',
    ],
    ['a project', { kind: 'project', jobId: 'barn', active: false }, {}, 'Barn: paused.'],
    [
      'a project for somebody who is busy',
      { kind: 'project', jobId: 'roof', active: true },
      {},
      'The worker is already',
    ],
    ['staff', { kind: 'staff', staffId: 'greta', active: false }, {}, 'Greta: paused; wage changes take effect after'],
    ['supplies', supply, { suppliers: [supplier] }, 'Purchased 4 Beams for 145 cp; delivery due day 3.'],
    ['supplies after 2,000 deliveries', supply, { suppliers: [supplier], shipments: delivered }, 'Purchased 4 Beams'],
    ['supplies that nobody reviewed', supply, {}, 'The DM must review this supplier'],
    [
      'supplies beyond the budget',
      { ...supply, quantity: 40 },
      { suppliers: [supplier] },
      'The order exceeds its authorized',
    ],
    ['rent where nobody lives', { kind: 'rent', active: true }, {}, 'The DM must approve tenancy terms first.'],
    [
      'a manager who left',
      { kind: 'report' },
      { staff: [manager({ status: 'paused' })] },
      'Current ownership, manager or wage',
    ],
    [
      'a manager without that duty',
      { kind: 'report' },
      { staff: [manager({ duties: [] })] },
      'The manager is not authorized',
    ],
    ['wheat', market, {}, 'Bought 3 × sack of Wheat at 30 cp per unit.'],
    [
      'cheaper wheat',
      { ...market, limitCopper: 29 },
      {},
      "The seasonal price is outside the owner's authorized limit.",
    ],
    ['more wheat than there is', { ...market, quantity: 11 }, {}, 'The exchange has insufficient stock.'],
    ['wheat for sale, without any', selling, {}, 'The property has insufficient unreserved commodity goods.'],
    ['a market that there isn’t', { ...market, exchangeId: 'x' }, {}, "This manager order's reviewed exchange or"],
  ])('about %s', (_, order, fields, receipt) => {
    // Ninety days of labor keep the barn from being completed before the letter is read.
    const long = recipe({ laborDays: 90 })
    // Ana gives 10 to the barn, and the paused roof wants 91: together 101, one more than a day
    // has.
    const jobs = [project({ recipe: long, ...ana(10) }), project({ id: 'roof', status: 'paused', ...ana(91) })]
    const after = pass(workingMill({ jobs, staff: [manager()], letters: [letter(order)], ...fields }), 1)
    const [read] = operationsOf(after)?.letters ?? []
    expect(read?.receipt).toContain(receipt)
    // The longest message fills 2,000 characters by itself, so with the words before it the
    // receipt has to be cut.
    expect(read?.receipt.length).toBeLessThanOrEqual(2000)
  })
})
