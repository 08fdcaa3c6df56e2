/*
 * Runs the engine on small tables from the testing helpers and checks the table that comes back or
 * the sentence of the refusal. Most tests feed the result of one command into the next, so a table
 * here stands for what the room has at that moment. Where two devices are played, a second table
 * or view stands for what the sender still had on screen, and `seenAlike` carries what it showed
 * there. Times are passed as `doneAt` and `arrivedAt`, so that delays need no waiting. The last
 * groups cover batches, which are judged at their end, and the memory that old tables take.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { describe, expect, test } from 'vitest'
import { attempt } from '../base/refusal.ts'
import { z } from '../base/schema.ts'
import { defineCommand } from '../commands/define-command.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { emptyFinance } from '../records/finance/finance-state.ts'
import { inTalkOrder } from '../records/notes/chat-note.ts'
import { npcBarterRulesSchema } from '../records/npcs/npc-barter-rules.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { buildReviewQueue } from '../rules/review/review-queue.ts'
import { quoteServiceOrder } from '../rules/services/quote-service-order.ts'
import { campaign, dm, faction, holding, money, player, position, purse, shop, stockLine } from '../testing/campaign.ts'
import { fair, wheatTerms } from '../testing/fair.ts'
import { orderRequest, person, serviceProvider, serviceTown } from '../testing/services.ts'
import { playerView } from '../view/player-view.ts'
import { applyCommand, runCommand } from './apply-command.ts'
import { applyCommands } from './apply-commands.ts'
import { commandDefinition, type CommandInput } from './vocabulary.ts'
import { unchecked } from '../testing/unchecked.ts'

/**
 * The valid purchase that many tests spread and then change in one field, so that a refusal can
 * only come from that field. It has no `seenAlike`, and so makes no claim about what its sender
 * had seen.
 */
const buyLantern = { id: 'c1', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 2 } satisfies CommandInput

describe('one command', () => {
  test('moves money and goods together, and leaves everything else the very same', () => {
    const before = campaign({ purses: [purse({ copper: 5000 }), purse({ id: 'ben' })] })
    const after = applyCommand(before, player('ana'), buyLantern)
    // Two lanterns at 500 make 1000, so 5000 becomes 4000. The stock line goes from 3 to 1, which
    // is also why asking for 4 is refused further down.
    expect(money(after, 'ana')).toBe(4000)
    expect(after.stock[0]?.quantity).toBe(1)
    expect(after.holdings).toMatchObject([
      { id: 'c1-item', purseId: 'ana', name: 'Lantern', quantity: 2, unitCopper: 500 },
    ])
    expect(after.ledger).toMatchObject([
      { id: 'c1', copper: -1000, summary: 'Bought 2 Lantern from The Full Sack', transactionType: 'purchase' },
    ])
    // `toBe` asks for the same object, not an equal one. Whoever compares by identity to find out
    // what changed relies on this, so a step that copies untouched records would break it.
    expect(after.purses[1]).toBe(before.purses[1])
    expect(after.shops).toBe(before.shops)
    expect(after.journal).toBe(before.journal)
    expect(money(before, 'ana')).toBe(5000)
  })

  // The rows follow the path of a command. The first three have no definition and are refused
  // before anything is parsed, the next two fail the schema, and the others parse and are refused
  // for what the table holds. The kind `constructor` is there because a plain lookup in an object
  // would find the inherited function and take it for a definition.
  test.each([
    ['an unknown kind', { id: 'c1', kind: 'wish' }, 'doesn’t know that action'],
    ['a kind that every object has', { id: 'c1', kind: 'constructor' }, 'doesn’t know that action'],
    ['no record at all', 'buy', 'doesn’t know that action'],
    ['a missing field', { ...buyLantern, purseId: undefined }, '"purseId" is missing.'],
    ['a broken quantity', { ...buyLantern, quantity: 0 }, '"quantity" must be at least 1.'],
    ['a price that changed', { ...buyLantern, expect: { unit: 499, name: 'Lantern' } }, 'The price changed.'],
    ['another item at that place', { ...buyLantern, expect: { unit: 500, name: 'Rope' } }, 'The price changed.'],
    ['more than the shop has', { ...buyLantern, quantity: 4 }, 'Not enough stock.'],
    ['a closed shop', { ...buyLantern, stockId: 'bread' }, 'This shop is closed.'],
    ['a purse that is short', { ...buyLantern, stockId: 'crown' }, 'Insufficient funds: Ana holds only'],
    ['a purse of somebody else', { ...buyLantern, purseId: 'ben' }, 'You do not have permission'],
  ])('%s is refused in words', (_, command, sentence) => {
    // Each refusal needs its own cause. Ben has a purse, so his row fails for permission and not
    // for a missing record; the bread belongs to the closed shop only; two crowns at 900,000 cost
    // far more than Ana holds.
    const table = campaign({
      purses: [purse(), purse({ id: 'ben' })],
      shops: [shop(), shop({ id: 'baker', closed: true })],
      stock: [stockLine(), stockLine({ id: 'crown', copper: 900_000 }), stockLine({ id: 'bread', shopId: 'baker' })],
    })
    expect(() => applyCommand(table, player('ana'), unchecked(command))).toThrow(sentence)
  })

  test('players are refused what isn’t marked as theirs, though it would let them', () => {
    // This command is in no vocabulary, so it goes to `runCommand` directly. Its `run` returns
    // undefined, which is not `nothingChanged`, so the closing steps and the final check still
    // take place.
    const rain = { kind: 'rain', schema: z.object({}), describe: () => 'Rain', run: () => undefined } as const
    const send = (traits: object) =>
      runCommand(campaign(), player('ana'), defineCommand({ ...rain, ...traits }), { id: 'c1', kind: 'rain' })
    // The role is checked before `run` is called. A definition without `forPlayers` is thus closed
    // to players by default, and forgetting the trait refuses too much rather than too little.
    expect(() => send({})).toThrow('Only the DM can perform this action.')
    expect(send({ forPlayers: true })).toEqual(campaign())
  })

  test('a campaign that holds a broken record refuses every command', () => {
    // A purchase leaves the shops as they are, yet it is refused for one of them: the check covers
    // the whole table and not just what the command wrote.
    const table = campaign({ shops: [shop({ buyRate: -1 })] })
    expect(() => applyCommand(table, dm, buyLantern)).toThrow(
      'The shops contain invalid or missing data. The current campaign was not changed.',
    )
  })

  test('a service leaves nothing to hold', () => {
    // The spaces and the capital letter are deliberate: the note still has to count as a service.
    // The quantity of null is no limit, so buying two goes through.
    const table = campaign({ stock: [stockLine({ notes: ' Service ', quantity: null })] })
    const after = applyCommand(table, dm, buyLantern)
    expect(after.holdings).toEqual([])
    expect(after.ledger[0]?.purchase?.holding).toBeNull()
  })
})

describe('what two people press for in the same second', () => {
  const fund = purse({ id: 'fund', kind: 'party', copper: 9000 })
  const favor = {
    id: 'cell',
    kind: 'favor',
    name: 'A cell',
    cost: 2,
    description: '',
    available: true,
    hidden: false,
  } as const
  const owed = {
    id: 'rent',
    name: 'Rent',
    kind: 'expense',
    copper: 5,
    periodDays: 7,
    holdingId: '',
    arrears: 50,
  } as const
  // One table serves all rows below, so it has to satisfy each of them: goods and coins to give, a
  // fund to split, arrears of 50 to pay off by 5, a favor for 2 with a standing that covers it,
  // and a character whom players can't see.
  const table = campaign({
    purses: [purse(), purse({ id: 'ben' }), purse({ id: 'shade', name: 'Shade' }), fund],
    holdings: [holding({ quantity: 4 })],
    journal: {
      world: { ...emptyWorld(), characterPositions: [position({ purseId: 'shade', visible: false })] },
      factions: [faction({ favorMarket: [favor], standing: { ana: [0, 9] } })],
      finance: { ...emptyFinance(), rules: [{ ...owed, purseId: 'ana', active: true, carryDays: 0 }] },
    },
  })
  const purseIds = ['ana', 'ben']
  // The split sends the result its sender was shown: 30 among two is 15 each, with nothing left
  // over, hence null.
  const expected = { remainder: { rule: 'source' }, expect: { share: 15, remainderTo: null } }
  test.each([
    { kind: 'coin-split', sourceId: 'fund', copper: 30, recipientIds: purseIds, ...expected },
    { kind: 'xp-award', unit: 'xp', rule: 'each', amount: 50, purseIds },
    { kind: 'give', fromId: 'fund', toId: 'ana', copper: 5, holdingId: null, quantity: 0 },
    // Players don't know them, so no line says what they got.
    { kind: 'give', fromId: 'ana', toId: 'shade', copper: 5, holdingId: 'rope', quantity: 1 },
    { kind: 'post', purseId: 'ana', copper: 5, summary: 'Wages' },
    { kind: 'restock', shopId: 'shop', quantity: 5 },
    { kind: 'finance-arrears', ruleId: 'rent', copper: 5 },
    { kind: 'favor-purchase', factionId: 'guild', entryId: 'cell', characterId: 'ana', cost: 2 },
    { kind: 'faction-renown', factionId: 'guild', characters: [{ characterId: 'ana', delta: 3 }], reason: 'A deed' },
    {
      kind: 'finance-loan',
      terms: { name: 'Horse', purseId: 'ana', lenderId: '', rateBps: 0, periodDays: 7, compound: false, payment: 0 },
      principal: 5,
    },
  ])('counts once, and twice for whoever has seen it: $kind', (act) => {
    // Each press arrives one second after the last. As no `doneAt` is given, it also counts as
    // done at that moment.
    let arrivedAt = 1e12
    // `before` is what the room has, `shown` what the device had on screen. The id of the like act
    // found in `shown`, or null if there was none, goes along as `seenAlike`; the engine looks for
    // the like act in its own table and compares.
    const press = (before: CampaignTable, id: string, shown: CampaignTable) => {
      const command = unchecked({ ...act, id })
      const seenAlike = commandDefinition(command)?.alike?.(shown, command)?.id ?? null
      return applyCommand(before, dm, unchecked({ ...act, id, seenAlike }), { arrivedAt: (arrivedAt += 1000) })
    }
    const once = press(table, 'one', table)
    // This device still showed the table without the first act and sends null, while the room
    // already has `one`. Below, the same act passes because its sender had seen that one.
    expect(() => press(once, 'another', table)).toThrow('Somebody else has just done the same.')
    // The ledger lies in the order of ids, which are random.
    const twice = press(once, 'another', once)
    // Having seen an earlier like act is not enough; it has to be the latest. The id `another`
    // sorts before `one` though it came later, so taking the last line of the ledger would find
    // the wrong one.
    expect(() => press(twice, 'more', once)).toThrow('Somebody else has just done the same.')
    expect(press(twice, 'more', twice)).not.toBe(twice)
  })

  test('what two agreements of the same name owe is paid for each', () => {
    const pay = (before: CampaignTable, ruleId: string) =>
      applyCommand(before, dm, unchecked({ id: ruleId, kind: 'finance-arrears', ruleId, copper: 5, seenAlike: null }))
    // Both are called Rent and owe the same, and both payments send null. Only the rule's id tells
    // them apart, so likeness judged by name would refuse the second, and 5 instead of 10 would be
    // paid.
    const rules = ['mill', 'inn'].map((id) => ({ ...owed, id, purseId: 'ana', active: true, carryDays: 0 }))
    const owing = campaign({ purses: [purse()], journal: { finance: { ...emptyFinance(), rules } } })
    expect(money(pay(pay(owing, 'mill'), 'inn'), 'ana')).toBe(money(owing, 'ana') - 10)
  })

  const listings = [{ id: 'oar', name: 'Oar', kind: 'item' as const, copper: 5, quantity: null, notes: '' }]
  const { journal, purses } = fair()
  const { journal: town } = serviceTown({ providers: [serviceProvider('temple')] })
  // The fair's first purse is replaced by Ana with 5000 copper, and Ben and Mira are added, so
  // that every row finds what it needs in one table.
  const shopped = campaign({
    purses: [...purses.with(0, purse({ copper: 5000 })), purse({ id: 'ben', name: 'Ben' }), person('mira').purse],
    holdings: [holding({ quantity: 4, uses: { current: 5, max: 5, whenEmpty: 'keep' } })],
    listings,
    shops: [shop({ locationId: 'docks' })],
    journal: { ...journal, services: town.services, world: town.world },
  })
  const request = orderRequest({ beneficiaryPurseIds: ['ana'] })
  const cure = { providerId: 'temple', offerKey: 'cure', purseId: 'ana', request }
  // An order carries the quote its sender agreed to as `before`. It is therefore taken from the
  // same table that the order is applied to.
  const { before: quoted } = quoteServiceOrder(shopped, 'temple', 'cure', 'ana', request)
  test.each([
    { kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 },
    { kind: 'sell', holdingId: 'rope', shopId: 'shop', quantity: 1 },
    { kind: 'listing', listingId: 'oar', purseId: 'ana', quantity: 1 },
    { kind: 'give', fromId: 'ana', toId: 'ben', copper: 5, holdingId: null, quantity: 0 },
    { kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'rope', quantity: 1 },
    { kind: 'coin-split', sourceId: 'ana', copper: 30, recipientIds: ['ana', 'ben'], ...expected },
    { kind: 'item-use', holdingId: 'rope', expect: { current: 5, quantity: 4 } },
    { kind: 'service-order', ...cure, before: quoted },
    { kind: 'trade-buy', purseId: 'ana', quantity: 1, ...wheatTerms(fair()) },
  ])('counts once for a player who asked the DM for it, too: $kind', (act) => {
    // Unlike the press above, this one looks for the like act in the view of the actor, since a
    // player's device has no more than that. View and full table have to lead to the same id, or a
    // player who did see the first act would be refused. `ana` is declared further down, but only
    // its type is used here.
    const press = (before: CampaignTable, id: string, shown: CampaignTable, actor: typeof dm | typeof ana) => {
      const command = unchecked({ ...act, id })
      const view = playerView(shown, actor, { directory: true })
      const seenAlike = commandDefinition(command)?.alike?.(view, command)?.id ?? null
      return applyCommand(before, actor, unchecked({ ...command, seenAlike }))
    }
    const ana = player('ana')
    // Both orders are played, because the second to press may be the one with the full table or
    // the one with a narrower view.
    for (const [first, second] of [
      [dm, ana],
      [ana, dm],
    ] as const) {
      const once = press(shopped, 'one', shopped, first)
      expect(() => press(once, 'other', shopped, second)).toThrow('Somebody else has just done the same.')
      expect(press(once, 'other', once, second)).not.toBe(once)
    }
  })

  test('a player gives the same once more to somebody who turned out to be another', () => {
    const ana = player('ana')
    const give = (before: CampaignTable, id: string) => {
      const gift = { id, kind: 'give', fromId: 'ana', toId: 'ben', copper: 5, holdingId: null, quantity: 0 } as const
      const view = playerView(before, ana, { directory: true })
      const seenAlike = commandDefinition(gift)?.alike?.(view, unchecked(gift))?.id ?? null
      return applyCommand(before, ana, unchecked({ ...gift, seenAlike }))
    }
    const once = give(campaign({ purses: [purse(), purse({ id: 'ben', name: 'Hooded stranger' })] }), 'one')
    // Only the purse gets its new name; the ledger keeps what was written at the first gift. The
    // second gift must still find that line alike in the view and in the table, though the name
    // has changed in between.
    const known = { ...once, purses: once.purses.map((one) => (one.id === 'ben' ? { ...one, name: 'Ben' } : one)) }
    expect(money(give(known, 'other'), 'ben')).toBe(money(once, 'ben') + 5)
  })

  test('two who take the same from the party’s fund both have theirs', () => {
    // Here `ana` is the id of a party purse, so two like acts from it may come from two people who
    // each want their own. That is why both pass below although they send null.
    const shared = campaign({
      purses: [purse({ kind: 'party' }), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'cleo', name: 'Cleo' })],
    })
    const take = { kind: 'give', fromId: 'ana', copper: 5, holdingId: null, quantity: 0, seenAlike: null }
    const lantern = { ...buyLantern, quantity: 1, seenAlike: null }
    for (const [one, other] of [
      [lantern, lantern],
      [
        { ...take, toId: 'ben' },
        { ...take, toId: 'cleo' },
      ],
    ] as const) {
      const once = applyCommand(shared, dm, unchecked({ ...one, id: 'one' }))
      expect(applyCommand(once, dm, unchecked({ ...other, id: 'other' }))).not.toBe(once)
    }
    // But what the party sells, it sells once.
    const sale = { kind: 'sell', holdingId: 'rope', shopId: 'shop', quantity: 1, seenAlike: null }
    // Four ropes less one leave three, so the second sale isn't refused for want of goods but
    // because it repeats the first.
    const sold = applyCommand(
      { ...shared, holdings: [holding({ quantity: 4 })] },
      dm,
      unchecked({ ...sale, id: 'one' }),
    )
    expect(() => applyCommand(sold, dm, unchecked({ ...sale, id: 'other' }))).toThrow('Somebody else has just')
  })

  test('what both of a DM’s devices paid hours apart counts once, where one of them had no line', () => {
    const hour = 3_600_000
    // With `arrivedAt` left out, the command arrives the moment it is done. A later one stands for
    // a command that waited on its device.
    const pay = (before: CampaignTable, id: string, doneAt: number, seenAlike: string | null, arrivedAt = doneAt) =>
      applyCommand(
        before,
        dm,
        unchecked({ id, kind: 'post', purseId: 'ana', copper: -5, summary: 'Tithe', seenAlike }),
        { doneAt, arrivedAt },
      )
    const once = pay(table, 'phone', hour, null)
    // The laptop pays at hour 4, once with a connection and once an hour before it gets one. Both
    // have to be treated alike: refused with null, and paid a second time, 10 in all, when it
    // names the phone's line.
    for (const arrivedAt of [4 * hour, 5 * hour]) {
      expect(() => pay(once, 'laptop', 4 * hour, null, arrivedAt)).toThrow('Somebody else has just done the same.')
      expect(money(pay(once, 'laptop', 4 * hour, 'phone', arrivedAt), 'ana')).toBe(money(table, 'ana') - 10)
    }
    // Below so many newer lines, no device shows it any more.
    const ales = once.ledger.flatMap((line) =>
      Array.from({ length: 500 }, (_, index) => ({ ...line, id: `ale${index}`, at: 2 * hour, summary: 'Ale' })),
    )
    // The 500 lines are put into the ledger only, and no purse pays for them. The difference of 10
    // below is thus the two tithes alone.
    const below = { ...once, ledger: [...once.ledger, ...ales] }
    expect(money(pay(below, 'laptop', 4 * hour, null), 'ana')).toBe(money(table, 'ana') - 10)
  })

  test.each(['downtime-apply', 'session'])('days pass once, also hours later: %s', (kind) => {
    const pass = (before: CampaignTable, id: string, shown: CampaignTable, options = {}) => {
      // The plan is sent without `seenAlike` and passes even though the phone has made the same
      // one. What is refused below is therefore the passing of the days, not their preparation.
      const planned = applyCommand(before, dm, { id, kind: 'downtime-plan', name: 'June', days: 9 }, options)
      const command = unchecked({
        id: `${id}-go`,
        kind,
        downtimeId: id,
        name: 'Evening',
        end: false,
        endSession: false,
      })
      const seenAlike = commandDefinition(command)?.alike?.(shown, command)?.id ?? null
      return applyCommand(planned, dm, unchecked({ ...command, seenAlike }), options)
    }
    const onThePhone = pass(table, 'phone', table, { doneAt: 1, arrivedAt: 1 })
    const later = { doneAt: 99_000_000, arrivedAt: 99_000_000 }
    expect(() => pass(onThePhone, 'laptop', table, later)).toThrow('Somebody else has just done the same.')
    // Two passes of 9 days make day 18: whoever has seen the first may let the same days pass
    // again.
    expect(pass(onThePhone, 'laptop', onThePhone, later).journal.finance?.day).toBe(18)
    // Prepared again, they would only hold up all else.
    const again = { id: 'again', kind: 'downtime-plan', name: 'June', days: 9, seenAlike: null } as const
    expect(() => applyCommand(onThePhone, dm, again, later)).toThrow('Somebody else has just done the same.')
  })
})

describe('what had no connection when it was done', () => {
  // Small numbers stand for instants, as only their order matters. `late` is done at 2 and arrives
  // at 4.
  const [began, friday, saturday, sunday] = [1, 2, 3, 4]
  const sessions = [{ id: 's', name: 'The cabin', startedAt: began }]
  const late = { doneAt: friday, arrivedAt: sunday }

  test('has its own date, and is news all the same', () => {
    const bought = applyCommand(campaign(), player('ana'), buyLantern, late)
    // The purchase keeps the time it was made, 2. The message below is placed at its arrival, 4,
    // with 2 kept as `writtenAt`; dated 2, it would stand among what others have already read.
    expect(bought.ledger).toMatchObject([{ at: friday }])
    const message = { id: 'm', kind: 'message', to: 'party', purseId: 'ana', text: 'Who has the key?' } as const
    const { notes } = applyCommand(bought, player('ana'), message, late)
    expect(notes).toMatchObject([{ at: sunday, writtenAt: friday }])
  })

  // The end is the latest of `doneAt` and what the campaign holds, but no later than the arrival.
  // With the session begun at 1 and ended at 2, no events give 2; an event at 3 gives 3; one at 9
  // gives 9, cut to 4.
  test.each([
    ['when the DM ended it', [], friday],
    [
      'after what others did in it meanwhile',
      [{ id: 'e', at: saturday, kind: 'management', summary: 'Swam' }],
      saturday,
    ],
    [
      'now at the latest, whatever another clock wrote',
      [{ id: 'e', at: 9, kind: 'management', summary: 'Flew' }],
      sunday,
    ],
  ])('an evening ends %s', (_, events, endedAt) => {
    const table = campaign({ journal: { sessions, events } as never })
    const { journal } = applyCommand(table, dm, { id: 'end', kind: 'session', name: 'The cabin', end: true }, late)
    expect([journal.sessions, journal.reports]).toMatchObject([[{ endedAt }], [{ at: endedAt }]])
  })
})

test('an answer stands below its question, also when the server’s clock was set back in between', () => {
  // The question has the id `b` and the answer `a`, so sorting by id alone would put the answer
  // first.
  const say = (id: string) => ({ id, kind: 'message', to: 'party', purseId: 'ana', text: 'Here' }) as const
  const asked = applyCommand(campaign(), player('ana'), say('b'), { arrivedAt: 9000 })
  // The latest note is at 9000, which is past the arrival at 2000, so the new one is put at 9000 +
  // 1 and keeps 2000 as `writtenAt`.
  const answered = applyCommand(asked, player('ana'), say('a'), { arrivedAt: 2000 })
  expect(inTalkOrder(answered.notes)).toMatchObject([{ id: 'b' }, { id: 'a', at: 9001, writtenAt: 2000 }])
})

describe('what the DM did on a laptop without a line, and on a phone meanwhile', () => {
  const hours = { hoursPerDay: 16, trainingHoursPerDay: 8 }
  const saved = { kind: 'downtime-settings', before: hours }
  const dark = { kind: 'black-market', before: false, active: true }
  const rules = npcBarterRulesSchema.parse({})
  // `before` is what the sender had seen and `after` what it saves, each laid over the defaults.
  // What the sender changed is the difference between the two.
  const barter = (revision: number, before: object, after: object) =>
    ({
      kind: 'npc-barter-rules',
      revision,
      seenRecord: { ...rules, ...before },
      rules: { ...rules, ...after },
    }) as const
  // Plays the commands in order and goes on after a refusal with the table as it was, collecting
  // the sentences. `attempt` gives the sentence as a string, which is how the two outcomes are
  // told apart.
  const play = (commands: readonly object[]) =>
    commands.reduce<{ table: CampaignTable; refused: string[] }>(
      ({ table, refused }, fields, index) => {
        // The first command is the phone's, done as it arrives. The others are the laptop's: done
        // at 1 and arriving at 2, they count as having waited.
        const doneAt = index === 0 ? 2 : 1
        const command = unchecked({ id: `c${index}`, ...fields })
        const after = attempt(() => applyCommand(table, dm, command, { doneAt, arrivedAt: 2 }))
        return typeof after === 'string' ? { table, refused: [...refused, after] } : { table: after, refused }
      },
      { table: campaign(), refused: [] },
    )

  test('counts, all of it, where it was about something else', () => {
    // The laptop saw 16 and 8 and sends 16 and 6, while the table has 12 and 8. It changed only
    // the second number, so 12 and 6 are saved and neither device loses its change.
    const { table, refused } = play([
      { ...saved, settings: { ...hours, hoursPerDay: 12 } },
      { ...saved, settings: { ...hours, trainingHoursPerDay: 6 } },
    ])
    expect(refused).toEqual([])
    expect(table.journal.downtimeActivities?.settings).toEqual({ hoursPerDay: 12, trainingHoursPerDay: 6 })
  })

  test('is told once where it was the same', () => {
    // The second command expects false and finds true. As running it would alter nothing but news,
    // counts and times, the table is given back as it was: no refusal, and one event instead of
    // two.
    const { table, refused } = play([dark, dark])
    expect([refused, table.journal.events.length]).toEqual([[], 1])
  })

  test('is left as the phone has it where both changed one thing, also when the laptop went on from there', () => {
    // The second clashes, as both devices changed `mode` from the same start. The third has seen
    // `auto`, which the campaign didn't take, but between what it saw and what it sends only
    // `unitCap` differs, so 9 is added to the phone's `confirm`.
    const { table, refused } = play([
      barter(0, {}, { mode: 'confirm' }),
      barter(0, {}, { mode: 'auto' }),
      barter(1, { mode: 'auto' }, { mode: 'auto', unitCap: 9 }),
    ])
    expect(refused).toEqual(['The barter rules changed. Reload before saving.'])
    expect(table.journal.world?.npcBarter?.rules).toMatchObject({ mode: 'confirm', unitCap: 9 })
  })
})

describe('several commands', () => {
  // A rope brings 50, so one sale takes the merchant from 99 to 49, and a second would need one
  // copper more than is left.
  const table = campaign({
    holdings: [holding({ quantity: 3, category: 'general' })],
    shops: [shop({ merchantPurse: 99 })],
  })
  const sale = (id: string) =>
    ({ id, kind: 'sell', holdingId: 'rope', shopId: 'shop', quantity: 1 }) satisfies CommandInput
  const sales = (count: number, staged?: boolean) =>
    applyCommands(table, player('ana'), [sale('a'), sale('b')].slice(0, count), () => ({ staged })).shops[0]

  test('are all refused when the last leaves a merchant short whose purse players can’t see', () => {
    expect(sales(1)?.merchantPurse).toBe(49)
    expect(() => sales(2)).toThrow("Mira can't afford that.")
  })

  // The same two sales pass when marked as staged, and the purse stays at the 49 that one sale
  // leaves.
  test('of a turn that goes on wait for its end', () => expect(sales(2, true)?.merchantPurse).toBe(49))
})

test('an evening of purchases keeps no earlier version of the campaign in memory', async () => {
  let table: CampaignTable = campaign({ purses: [purse({ copper: 1_000_000 })], stock: [stockLine({ quantity: 20 })] })
  const lists: WeakRef<object>[] = []
  for (let round = 0; round < 20; round += 1) {
    table = applyCommand(table, dm, { ...buyLantern, id: `c${round}`, quantity: 1 })
    // The view and the review queue are built in each round because whatever they remember of a
    // table could keep it alive. Without these calls, the test would cover the commands alone.
    playerView(table, player('ana'))
    buildReviewQueue(table)
    lists.push(new WeakRef(table.ledger), new WeakRef(table.holdings))
  }
  // The flag is set while the process runs, and the collector is only exposed in contexts made
  // afterwards; hence the new context from which `gc` is taken.
  setFlagsFromString('--expose-gc')
  const collectGarbage = runInNewContext('gc') as () => void
  // Counts how many of the 40 lists still exist. The current table holds the last two, so zero
  // can't be expected.
  const left = () => {
    collectGarbage()
    return lists.filter((list) => list.deref()).length
  }
  // Until a task ends, nothing goes that it has a weak reference to; on a busy machine, what Node.js does in the
  // background holds some of it for longer.
  await expect.poll(left, { timeout: 20_000 }).toBeLessThan(6)
  expect(table.ledger).toHaveLength(20)
})
