/*
 * Plays commands about staff, tenancies, arrears, deliveries and letters on a table with a staffed
 * mill, and checks the table or the refusal that comes out. staffedMill builds the starting
 * tables, with parts replaced where a case needs it, and each step takes the table that the step
 * before returned. applyCommand throws when a command is refused, whereas tryAt returns the
 * sentence as a string, which suits the tests of refusals. Many amounts follow from a purse of
 * 1000 copper and a campaign that stands at day 5.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateLetter } from '../../records/estates/estate-post.ts'
import { mostPropertyRecords } from '../../records/estates/property-operations.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { dm, holding, marketEvent, money, player, position, shop } from '../../testing/campaign.ts'
import { tryAt } from '../../testing/estate.ts'
import { greta, staffedMill } from '../../testing/staffed-mill.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const ana = player('ana')
const ben = player('ben')
/**
 * Shared by many tests, so none may write into it; each goes on with the table that its command
 * returns.
 */
const start = staffedMill()

const operationsOf = ({ journal }: CampaignTable) => journal.propertyOperations
const rulesOf = ({ journal }: CampaignTable) => journal.finance?.rules ?? []
type Hired = Extract<CommandInput, { kind: 'estate-staff' }>['staff']
/**
 * A `before` of null means that the person is new. The command id is 'h' even where a test sends
 * several of these in a row; the wage schedules are told apart by the id of the staff member.
 */
const hiring = (staff: Hired, before: Hired | null = null) => ({
  id: 'h',
  kind: 'estate-staff' as const,
  staff,
  before,
})
/**
 * Has Greta's wage and period, so his schedule can be expected as a copy of hers with another id
 * and name.
 */
const hans = { ...greta, id: 'hans', name: 'Hans', manager: false, duties: [] }
const asked = { ...hans, status: 'proposed' as const }

/** What a player does, as it must succeed on the player's own device, too. */
function done(table: CampaignTable, actor: Actor, command: object): CampaignTable {
  // tryAt gives either the next table or the text of a refusal. Throwing that text makes an
  // unexpected refusal fail the test with its reason.
  const after = tryAt(table, actor, command)
  if (typeof after === 'string') throw new Refusal(after)
  return after
}

/**
 * The schedule that belongs to Greta's employment: 10 copper every 7 days. Its id is the prefix
 * 'estate-wage-' and the staff id, and several tests below build theirs in the same way.
 */
const wage: FinanceRule = {
  id: 'estate-wage-greta',
  estateOperation: 'wage',
  name: 'Greta: Manager',
  purseId: 'ana',
  kind: 'expense',
  copper: 10,
  periodDays: 7,
  holdingId: 'mill',
  active: true,
  carryDays: 0,
  arrears: 0,
}
/**
 * Replaces the whole finance state, so at the start the table has just these rules and stands at
 * day 5.
 */
const withRules = (...rules: FinanceRule[]) =>
  staffedMill({ journal: { finance: { ...emptyFinance(), day: 5, rules } } })

describe('a hire', () => {
  test('starts its wages when it starts, and leaves the property its plan until then', () => {
    // Starting without staff keeps Greta's wage out of the rules, so the empty list below shows
    // that a mere proposal schedules nothing.
    const proposed = done(staffedMill({ operations: { staff: [] } }), ana, hiring(asked))
    expect(rulesOf(proposed)).toEqual([])
    const plan = {
      kind: 'property-plan' as const,
      holdingId: 'mill',
      income: 0,
      upkeep: 5,
      periodDays: 7,
      active: true,
    }
    // The plan is accepted while the hire is still only proposed, which is the second half of the
    // test's name.
    const planned = applyCommand(proposed, dm, { ...plan, id: 'p' })
    const hired = applyCommand(planned, dm, hiring(hans, asked))
    // The plan's own rules are in the list as well, so this only looks for the wage among them.
    expect(rulesOf(hired)).toContainEqual({ ...wage, id: 'estate-wage-hans', name: 'Hans: Manager' })
    const gone = applyCommand(hired, dm, hiring({ ...hans, status: 'dismissed' }, hans))
    // A dismissal leaves the schedule in the list and switches it off.
    expect(rulesOf(gone).at(-1)).toMatchObject({ id: 'estate-wage-hans', active: false })
  })

  // Each row changes one thing about an otherwise acceptable hire. The third one starts its budget
  // on day 6, one day after the table's day 5.
  test.each([
    ['a player who hires at once', ana, hans, 'Submit a proposed hire for DM review.'],
    ['a player with money spent', ana, { ...asked, budgetSpentCopper: 1 }, 'Submit a proposed hire for DM review.'],
    ['a player from a day to come', ana, { ...asked, budgetStartDay: 6 }, 'Submit a proposed hire for DM review.'],
    ['a stranger to the house', ben, asked, 'You do not have permission to use this property.'],
    ['an NPC who is none', dm, { ...hans, npcId: 'ben' }, 'Choose an existing NPC for this optional staff link.'],
  ])('is refused from %s', (_, actor, staff, sentence) => {
    // The sentence is a plain string, so toMatch passes if the refusal contains it.
    expect(tryAt(start, actor, hiring(staff))).toMatch(sentence)
  })

  test('is proposed, or gets other wages, though days have passed since that was written', () => {
    // The proposal was written on day 3 and arrives on day 5, and the stored budget starts on day
    // 5.
    const proposed = done(start, ana, hiring({ ...asked, budgetStartDay: 3 }))
    expect(operationsOf(proposed)?.staff.at(-1)).toEqual({ ...asked, budgetStartDay: 5 })
    // The stored record has 40 spent, which the submitted `before` doesn't know of. The change
    // still goes through, and the 40 stay beside the new wage of 12.
    const spent = { ...greta, budgetSpentCopper: 40 }
    const table = staffedMill({ operations: { staff: [spent] } })
    const paid = applyCommand(table, dm, hiring({ ...greta, wageCopper: 12 }, greta))
    expect(operationsOf(paid)?.staff).toEqual([{ ...spent, wageCopper: 12 }])
  })

  test('can be ended after its NPC is gone', () => {
    // No NPC has this id. A new hire with such a link is refused above, but a dismissal must not
    // fail on it, or the person could never leave.
    const lost = { ...greta, npcId: 'nobody' }
    const table = staffedMill({ operations: { staff: [lost] } })
    const after = applyCommand(table, dm, hiring({ ...lost, status: 'dismissed' }, lost))
    expect(operationsOf(after)?.staff[0]?.status).toBe('dismissed')
  })

  test('keeps the days that have passed of its period, as far as another one has room for them', () => {
    const periodOf = (periodDays: number) => {
      const change = hiring({ ...greta, periodDays }, greta)
      const [rule] = rulesOf(applyCommand(withRules({ ...wage, carryDays: 3 }), dm, change))
      return [rule?.periodDays, rule?.carryDays]
    }
    // Three days of the old 7-day period have passed. A period of 30 keeps all 3; one of 2 has
    // room for just 1, since the carried days stay below the period.
    expect([30, 2].map(periodOf)).toEqual([
      [30, 3],
      [2, 1],
    ])
  })

  test('finds room after a thousand others, but not in place of somebody who is still owed wages', () => {
    // Fills the list to its limit with dismissed people, so the next hire needs somebody's place.
    const former = Array.from({ length: mostPropertyRecords.staff }, (_, index) => {
      return { ...hans, id: `former-${index}`, status: 'dismissed' as const }
    })
    const rules = former.map(({ id }, index): FinanceRule => {
      // Only the first is still owed something, 9 copper, which is what has to keep that record.
      return { ...wage, id: `estate-wage-${id}`, active: false, arrears: index === 0 ? 9 : 0 }
    })
    const table = staffedMill({
      operations: { staff: former },
      journal: { finance: { ...emptyFinance(), day: 5, rules } },
    })
    const after = applyCommand(table, dm, hiring(hans))
    // The second one, former-1, makes room, being the first who is owed nothing. The others keep
    // their order and the new hire comes last.
    expect(operationsOf(after)?.staff.map(({ id }) => id)).toEqual([
      'former-0',
      ...former.slice(2).map(({ id }) => id),
      'hans',
    ])
    expect(rulesOf(after).at(-1)).toMatchObject({ id: 'estate-wage-hans', active: true })
  })
})

describe('a tenancy', () => {
  const rental = { propertyId: 'mill', tenant: 'Miller', occupied: true, active: true, periodDays: 30, notes: '' }
  const letting = {
    id: 'l',
    kind: 'estate-rent',
    rental: { ...rental, incomeCopper: 40, upkeepCopper: 5 },
    before: null,
  } satisfies CommandInput

  test('schedules rent and upkeep by a name that fits', () => {
    const [property] = start.holdings
    // The name has 160 characters, more than a schedule's name takes together with its ending.
    const long = staffedMill({ holdings: [{ ...holding(), ...property, name: 'M'.repeat(160) }] })
    // Both names come to exactly 100 characters: 94 and the 6 of ': rent', or 92 and the 8 of ':
    // upkeep'. The slice leaves out Greta's wage, which comes first.
    expect(rulesOf(applyCommand(long, dm, letting)).slice(1)).toMatchObject([
      { id: 'estate-income-mill', name: `${'M'.repeat(94)}: rent`, copper: 40, kind: 'income', active: true },
      { id: 'estate-expense-mill', name: `${'M'.repeat(92)}: upkeep`, copper: 5, kind: 'expense', active: true },
    ])
  })

  test('goes on by the same schedules once the property has another owner', () => {
    // Without staff there are no wages, so the two schedules of the tenancy are all that the last
    // check can find.
    const started = applyCommand(staffedMill({ operations: { staff: [] } }), dm, letting)
    const over = { ...letting.rental, occupied: false, active: false }
    const ended = applyCommand(started, dm, { ...letting, id: 'e', rental: over, before: letting.rental })
    const gift = {
      id: 'g',
      kind: 'give',
      fromId: 'ana',
      toId: 'ben',
      copper: 0,
      holdingId: 'mill',
      quantity: 1,
    } satisfies CommandInput
    const given = applyCommand(ended, dm, gift)
    // Read back from the table because the gift gave the property a new id, 'g-item', and the
    // tenancy has followed it. The old `before` would no longer fit.
    const before = operationsOf(given)?.rentals[0]
    const again = applyCommand(
      given,
      dm,
      unchecked({ ...letting, before, rental: { ...before, occupied: true, active: true } }),
    )
    // An array must match in length too, so this also shows that no second pair of schedules was
    // added for the new owner.
    expect(rulesOf(again)).toMatchObject([
      { estateOperation: 'rent', purseId: 'ben', holdingId: 'g-item', active: true },
      { estateOperation: 'upkeep', purseId: 'ben', holdingId: 'g-item', active: true },
    ])
  })

  test('earns nothing beside another income of the property', () => {
    // Without `estateOperation` this is an ordinary income of the mill, the sort that estate-rent
    // looks for.
    const { estateOperation: _, ...plan } = { ...wage, id: 'plan', kind: 'income' as const }
    expect(() => applyCommand(withRules(plan), dm, letting)).toThrow('so it is not counted twice')
    // Once paused, the plan no longer stands in the way. The four are the plan itself, Greta's
    // wage, the rent and the upkeep.
    expect(rulesOf(applyCommand(withRules({ ...plan, active: false }), dm, letting))).toHaveLength(4)
  })
})

test('whoever owes wages pays them, and nobody else learns of them', () => {
  const owing = withRules({ ...wage, arrears: 20 })
  const paying = (copper: number) =>
    ({ id: 'a', kind: 'estate-arrears', ruleId: wage.id, copper }) satisfies CommandInput
  const paid = done(owing, ana, paying(15))
  // Paying 15 leaves 985 of 1000 in the purse and 5 of the 20 owed.
  expect([money(paid, 'ana'), rulesOf(paid)[0]?.arrears]).toEqual([985, 5])
  expect(paid.ledger).toMatchObject([{ id: 'a', copper: -15, summary: 'Property arrears: Greta: Manager' }])
  const voiding = { id: 'v', kind: 'ledger-void' as const, target: { kind: 'ledger', id: 'a' }, reason: 'A slip' }
  // The DM can't undo such a payment by voiding its ledger entry.
  expect(tryAt(paid, dm, { ...voiding, before: canonicalJson(paid.ledger[0]) })).toMatch('cannot be reversed')
  expect(playerView(paid, ben).journal.events).toEqual([])
  // One copper more than the 20 that are owed.
  expect(tryAt(owing, ana, paying(21))).toMatch('Payment exceeds the recorded property arrears.')
  // Ben gets the same sentence on the table with the debt, on the plain start and on his own view.
  // It comes before the check of the amount, so 21 tells him nothing about what is owed.
  for (const table of [owing, start, playerView(owing, ben)])
    expect(tryAt(table, ben, paying(21))).toMatch('Choose your assigned character.')
})

describe('a delivery', () => {
  // Both the supplier and the order take these terms, so the order agrees with what the DM has set
  // for the shop.
  const terms = { propertyId: 'mill', stockId: 'timber', materialKey: 'timber', deliveryDays: 3, deliveryCopper: 25 }
  const order = { id: 'd', kind: 'estate-delivery', purseId: 'ana', quantity: 4, ...terms } satisfies CommandInput
  // Adds the supplier's weight of 12 per piece, which the goods can only get through matching
  // terms.
  const supplied = applyCommand(start, dm, {
    id: 's',
    kind: 'estate-supplier',
    supplier: { ...terms, id: 'yard', weight: 12 },
    before: null,
  })

  test('counts once where two devices ordered it, and twice for whoever saw the first', () => {
    // `seenAlike` names the similar order that the sender had already seen, and null says that
    // there was none.
    const pressed = (id: string, seenAlike: string | null) => ({ ...order, id, quantity: 1, seenAlike })
    const once = done(supplied, dm, pressed('d', null))
    expect(tryAt(once, dm, pressed('e', null))).toMatch('Somebody else has just done the same.')
    // The second order names 'd', so it is taken as meant and makes a second shipment.
    expect(operationsOf(done(once, dm, pressed('e', 'd')))?.shipments).toHaveLength(2)
  })

  test('is paid once, comes out of the stock and is on its way', () => {
    const after = applyCommand(supplied, dm, order)
    // 145 copper leave the purse of 1000: 4 pieces at 30 each and 25 for delivery. The 2 left in
    // stock show that all 4 pieces were taken out.
    expect([money(after, 'ana'), after.shops[0]?.merchantPurse, after.stock[0]?.quantity]).toEqual([855, 195, 2])
    const custody = { kind: 'transit', propertyId: 'mill', shipmentId: 'd' }
    // The goods belong to the buyer at once, but their custody ties them to the shipment until it
    // ends.
    expect(after.holdings).toContainEqual(
      expect.objectContaining({
        id: 'd-goods',
        purseId: 'ana',
        quantity: 4,
        materialKey: 'timber',
        weight: 12,
        custody,
      }),
    )
    expect(operationsOf(after)?.shipments).toMatchObject([{ id: 'd', sentDay: 5, dueDay: 8, status: 'in-transit' }])
    expect(after.ledger).toMatchObject([{ id: 'd', copper: -145, shopId: 'yard', transactionType: 'purchase' }])
  })

  test('on terms that nobody reviewed has no weight', () => {
    // One day instead of the supplier's 3 is enough for the terms not to match, so the weight of
    // 12 isn't carried over. The purchase itself still goes through.
    const after = applyCommand(supplied, dm, { ...order, deliveryDays: 1 })
    expect(after.holdings.find(({ id }) => id === 'd-goods')).not.toHaveProperty('weight')
  })

  test('from where its owner has never been is told without the name of the shop', () => {
    const after = applyCommand(staffedMill({ at: 'mill' }), dm, order)
    expect(after.ledger).toMatchObject([{ hiddenShop: true }])
    // Ana's view names the goods and the property but not the shop, whereas the ledger of the
    // table just flags the entry.
    expect(playerView(after, ana).ledger[0]?.summary).toBe('Property materials: 4 Timber; delivery to Old mill')
  })

  test('is bought only for a price that the client showed', () => {
    const dear = staffedMill({ journal: { ...start.journal, marketEvents: [marketEvent()] } })
    // The last argument stands for a client that can't show prices changed by market events. It
    // must be refused, or its user would pay something other than what was displayed.
    expect(() => applyCommand(dear, dm, order, { marketEventsUnsupported: true })).toThrow('nothing was charged')
    // With the event a piece costs 45 instead of 30, so 180 and the 25 for delivery are paid.
    expect(money(applyCommand(dear, dm, order), 'ana')).toBe(1000 - 4 * 45 - 25)
  })

  // A shop serves its own place and what lies within it. The docks belong to the port, so a shop
  // at the port's level would reach them, but one at the docks doesn't serve the whole city.
  test.each([
    ['a shop of the region', 'coast', 'docks', true],
    ['a shop next door', 'docks', 'docks', true],
    ['a shop of one quarter, for the city', 'docks', 'port', false],
    ['a shop in another town', 'mill', 'docks', false],
  ])('comes from %s or not', (_, shopPlace, place, isServed) => {
    const table = staffedMill({
      shops: [shop({ id: 'yard', locationId: shopPlace })],
      holdings: [holding({ id: 'mill', kind: 'property' as const, locationId: place })],
    })
    const buying = () => applyCommand(table, dm, order)
    // Two holdings are the property and the goods that were bought, as the table starts with the
    // property alone.
    if (isServed) expect(buying().holdings).toHaveLength(2)
    else expect(buying).toThrow("Choose a supplier serving the property's location.")
  })

  test('can be fetched by its owner, who then has it like anything else', () => {
    const sent = applyCommand(supplied, dm, order)
    const fetching = { id: 'f', kind: 'estate-shipment', shipmentId: 'd', action: 'return' } satisfies CommandInput
    const fetched = done(sent, ana, fetching)
    // Without custody the goods are no longer tied to a shipment, and the shipment itself counts
    // as cancelled.
    expect(fetched.holdings.find(({ id }) => id === 'd-goods')).not.toHaveProperty('custody')
    expect(operationsOf(fetched)?.shipments[0]?.status).toBe('cancelled')
    // A new command id rules out a mere repeat: the refusal comes from the shipment, which is
    // closed by now.
    expect(tryAt(fetched, ana, { ...fetching, id: 'g' })).toMatch('This shipment is closed.')
    expect(tryAt(sent, ana, { ...fetching, override: true })).toMatch('Only the DM')
    // The shipment is still under way, yet Ben gets the sentence for a closed one and so doesn't
    // learn of it.
    expect(tryAt(sent, ben, fetching)).toMatch('This shipment is closed.')
  })
})

test('what the party bought is fetched by those who are there, whatever a hidden group does', () => {
  // Ben is with the scouts at the docks, where the property is, while the rest of the party is at
  // the mill.
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1, hidden: true } as const
  const world = {
    ...emptyWorld(),
    groups: [{ ...scouts, locationId: 'docks' }],
    characterPositions: [position({ purseId: 'ben', groupId: 'scouts' })],
  }
  const property = holding({ id: 'mill', purseId: 'fund', kind: 'property' as const, locationId: 'docks' })
  const split = staffedMill({ at: 'mill', holdings: [property], journal: { world } })
  const order = { propertyId: 'mill', stockId: 'timber', materialKey: 'timber', deliveryDays: 3, deliveryCopper: 0 }
  const sent = applyCommand(split, dm, { ...order, id: 'd', kind: 'estate-delivery', purseId: 'fund', quantity: 1 })
  const fetching = { id: 'f', kind: 'estate-shipment', shipmentId: 'd', action: 'return' } satisfies CommandInput
  // Both players may use the party's fund, so the place alone decides: Ana isn't at the docks and
  // is refused.
  expect(tryAt(sent, player('ana', 'fund'), fetching)).toMatch('Retrieve a failed delivery at its destination')
  // Ben succeeds because his own group stands at the destination, although that group is hidden.
  expect(operationsOf(done(sent, player('ben', 'fund'), fetching))?.shipments).toMatchObject([{ status: 'cancelled' }])
})

describe('a letter', () => {
  const letter = { id: 'l', kind: 'estate-letter' as const, propertyId: 'mill', senderId: 'ana', managerId: 'greta' }
  const order = { kind: 'message' as const, text: 'All well?' }
  const writing = { ...letter, budgetCopper: 50, order }
  test('costs postage, which stays spent when it is called back', () => {
    const sent = done(start, ana, writing)
    // Posted at the docks on day 5, with 2 days of delivery and a fee of 4.
    expect(operationsOf(sent)?.letters).toMatchObject([
      { id: 'l', ownerId: 'ana', originId: 'docks', sentDay: 5, dueDay: 7, feeCopper: 4, status: 'in-transit' },
    ])
    const called = done(sent, ana, { id: 'c', kind: 'estate-letter-cancel', letterId: 'l' } satisfies CommandInput)
    // 996 is the purse of 1000 less the postage, with nothing paid back.
    expect([money(called, 'ana'), operationsOf(called)?.letters[0]?.status]).toEqual([996, 'cancelled'])
    // Although the letter is still under way, Ben is told that it is closed.
    expect(tryAt(sent, ben, { id: 'c', kind: 'estate-letter-cancel', letterId: 'l' } satisfies CommandInput)).toMatch(
      'already closed',
    )
  })

  // The office is in the town 'mill' each time. The last row allows towns as well, so what stops
  // it is that the sender is nowhere.
  test.each([
    ['from a town', 'mill', false, false],
    ['from a town that the office allows', 'mill', true, true],
    ['from no place', null, true, false],
  ])('%s goes out or not', (_, place, allowTown, goes) => {
    const table = staffedMill({
      operations: { postal: { feeCopper: 0, deliveryDays: 2, offices: [{ shopId: 'yard', allowTown }] } },
      shops: [shop({ id: 'yard', locationId: 'mill' })],
      at: place,
    })
    // The fee is 0 here, and a letter that costs nothing leaves no entry in the ledger.
    if (goes) expect(done(table, ana, writing).ledger).toEqual([])
    else expect(tryAt(table, ana, writing)).toMatch('Visit a city')
  })

  test('about the mill of the party may come from whoever may use it, but about that of another only from its owner', () => {
    // Ben has access to the site in both cases, so only the owner of the mill makes the
    // difference.
    const owned = (purseId: string) =>
      staffedMill({
        holdings: [holding({ id: 'mill', purseId, kind: 'property' as const, locationId: 'docks' })],
        site: { access: 'selected', accessPurseIds: ['ben'] },
      })
    const byBen = { ...writing, senderId: 'ben' }
    expect(operationsOf(done(owned('fund'), ben, byBen))?.letters).toMatchObject([{ ownerId: 'fund', senderId: 'ben' }])
    // Access gets him past the check of the property, but the right to give orders is checked
    // separately and is missing.
    expect(tryAt(owned('ana'), ben, byBen)).toMatch('Only the owner')
  })

  test('finds room after two thousand others', () => {
    // A letter that was really sent serves as the pattern, so the many copies have the fields of a
    // stored one.
    const old = operationsOf(applyCommand(start, ana, writing))?.letters[0]
    const letters = Array.from({ length: mostPropertyRecords.letters }, (_, index) => {
      // The first is 'blocked' and the rest are delivered, so one open letter stands among closed
      // ones.
      return { ...old, id: `old-${index}`, status: index === 0 ? 'blocked' : 'delivered' } as EstateLetter
    })
    const after = operationsOf(applyCommand(staffedMill({ operations: { letters } }), ana, writing))?.letters
    // The number stays at 2000. The blocked letter keeps its place, old-1 goes as the first closed
    // one, and the new letter is at the end.
    expect([after?.length, after?.[0]?.id, after?.[1]?.id, after?.at(-1)?.id]).toEqual([2000, 'old-0', 'old-2', 'l'])
  })
})
