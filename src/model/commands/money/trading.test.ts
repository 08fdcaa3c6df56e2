/*
 * Tests trade as a whole: selling, buying, giving, the market's listings, loans and payments. Each
 * test builds a small table, applies commands as a certain actor and compares the coins, lots,
 * ledger and notes that come out. Much of it is about who learns what: a player gets the same
 * refusal for what is hidden as for what doesn't exist, and readers see only the names they may
 * know. Commands in a row work on the table that the one before returned.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { normalizeImportedSheet } from '../../records/characters/imported-sheet.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import type { Listing } from '../../records/trade/listing.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { loanRequestNote } from '../../rules/services/bank-loans.ts'
import { buildReviewQueue } from '../../rules/review/review-queue.ts'
import { serviceProvider, serviceTown } from '../../testing/services.ts'
import { millOperations, workingMill } from '../../testing/mill.ts'
import { campaign, dm, holding, money, player, position, purse, shop, stockLine } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { playerView } from '../../view/player-view.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { toldLine } from '../../rules/ledger/told-summary.ts'

/**
 * The fund's 100 copper can't pay for a lantern at 500. Tests in which it buys one give it the
 * coins of an ordinary purse instead.
 */
const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 100 })
const ben = purse({ id: 'ben', name: 'Ben', copper: 0 })
const party = [purse(), ben, fund]

describe('selling', () => {
  // Valid as it stands for the rope below: two of three units, without an expected price. The
  // tests change one thing at a time.
  const command = { id: 'c', kind: 'sell', holdingId: 'rope', shopId: 'shop', quantity: 2 } satisfies CommandInput
  const rope = holding({ quantity: 3, category: 'general' })

  test('pays the quote and leaves the rest', () => {
    const table = campaign({ holdings: [rope], shops: [shop({ merchantPurse: 300 })] })
    // A rope fetches 50, so two bring 100: Ana goes from 10,000 to 10,100 and the merchant from
    // 300 to 200. One rope stays in the lot.
    const after = applyCommand(table, player('ana'), { ...command, expect: { unit: 50 } })
    expect([money(after, 'ana'), after.holdings[0]?.quantity]).toEqual([10_100, 1])
    expect(after.shops[0]?.merchantPurse).toBe(200)
    expect(after.ledger).toMatchObject([
      { summary: 'Sold 2 Rope to The Full Sack', copper: 100, transactionType: 'sale' },
    ])
    // Even a price that is off by a single copper counts as changed.
    const less = { ...command, expect: { unit: 51 } }
    expect(() => applyCommand(table, player('ana'), less)).toThrow('The price changed.')
  })

  // A lot with nothing left leaves the list instead of staying with a quantity of 0.
  test('all of a lot removes it', () =>
    expect(applyCommand(campaign({ holdings: [rope] }), dm, { ...command, quantity: 3 }).holdings).toEqual([]))

  test('a jeweller buys what the DM has written “Jewels” on, as the screens call them, and a general store doesn’t', () => {
    const sellAt = (category: 'jewels' | 'general') => {
      // The category has a capital letter and a space at its end, and still has to count as the
      // jeweller's own.
      const table = campaign({ holdings: [{ ...rope, category: 'Jewels ' }], shops: [shop({ category })] })
      return money(applyCommand(table, player('ana'), command), 'ana')
    }
    expect(sellAt('jewels')).toBe(10_100)
    expect(() => sellAt('general')).toThrow('This merchant does not buy that item category.')
  })

  // Each row changes either the lot or the shop of a sale that would otherwise succeed. The two
  // merchants with 99 copper lack just 1 for the price of 100. What they answer depends on
  // showPurse: only the one who shows the purse names the amount in it.
  test.each<[string, Partial<Holding>, Parameters<typeof shop>[0], string]>([
    ['goods that the shop doesn’t trade', { category: 'jewels' }, {}, 'This merchant does not buy that item category.'],
    ['a service', { service: true }, {}, 'Services cannot be resold.'],
    ['more than there is', { quantity: 1 }, {}, 'Not enough items to sell.'],
    [
      'goods in a store',
      { custody: { kind: 'property' as const, propertyId: 'p' } },
      {},
      'Retrieve this item from its property first.',
    ],
    ['at a closed shop', {}, { closed: true }, 'This shop is closed.'],
    ['at a vendor whom players don’t know', {}, { blackMarket: true }, 'This shop is not available'],
    ['at a shop that isn’t there', {}, { id: 'other' }, 'This shop is not available'],
    ['to a merchant who can’t pay', {}, { merchantPurse: 99 }, "Mira can't afford that."],
    ['to one who shows the purse', {}, { merchantPurse: 99, showPurse: true }, 'Mira has only 9 sp, 9 cp to spend.'],
  ])('%s is refused', (_, lot, counter, sentence) => {
    const table = campaign({ holdings: [{ ...rope, ...lot }], shops: [shop(counter)] })
    expect(() => applyCommand(table, player('ana'), command)).toThrow(sentence)
  })

  test('a refusal sends only a player to the DM', () => {
    // The same fault gets other advice by the actor's role: a player has to ask the DM, while the
    // DM can change the shop's prices.
    const table = campaign({ holdings: [{ ...rope, category: 'jewels' }] })
    expect(() => applyCommand(table, player('ana'), command)).toThrow('Ask the DM to configure an exception.')
    expect(() => applyCommand(table, dm, command)).toThrow('Edit the shop’s prices to configure an exception.')
  })

  test('an item players don’t know is sold under the name they do', () => {
    // The price follows the value that players are told: half of 10 is 5, so Ana ends with 10,005.
    // A price taken from the true 90,000 would give away what the stick is.
    const wand = holding({
      name: 'Wand of Fear',
      unitCopper: 90_000,
      category: 'magic',
      unidentified: { name: 'A stick', value: 10 },
    })
    const after = applyCommand(campaign({ holdings: [wand] }), player('ana'), { ...command, quantity: 1 })
    // Events for the DM alone are left out, since these may call the wand by its real name.
    const toldToPlayers = after.journal.events.filter((event) => !event.dmOnly)
    expect(JSON.stringify([after.ledger, toldToPlayers])).not.toContain('Fear')
    expect(money(after, 'ana')).toBe(10_005)
  })
})

test('whoever bought one thing can buy those of other kinds, too', () => {
  const stock = (['general', 'jewels', 'cloth'] as const).map((category) => stockLine({ id: category, category }))
  const bought = stock.map(({ id }) => ({ id, kind: 'buy', stockId: id, purseId: 'ana', quantity: 1 }) as const)
  // The three purchases run one after another on the same table. Buying from another category must
  // not count as a repeat of the purchase before, so each leaves its own ledger line.
  const after = bought.reduce((table, command) => applyCommand(table, dm, command), campaign({ stock }))
  expect(after.ledger).toHaveLength(3)
})

test('a character negotiates by the sheet, or by the imported one, and the fund by none', () => {
  // A lantern costs 500. Charisma 16 takes off 30 and Charisma 20 takes off 50, while the fund has
  // no sheet and pays in full.
  const blank = blankCharacterSheet()
  const sheet = { ...blank, scores: { ...blank.scores, cha: 16 } }
  const imported = normalizeImportedSheet({ edition: '2014', purseId: 'ben', abilities: { cha: { score: 20 } } })
  // Ana carries her sheet on the purse. Ben has none there, so his Charisma can only come from the
  // imported one.
  const purses = [purse({ sheet }), { ...ben, coins: purse().coins }, { ...fund, coins: purse().coins }]
  const table = campaign({ purses, sheets: imported ? [imported] : [] })
  // All three buy from the same untouched table, so no purchase affects the price of the next.
  const paid = ['ana', 'ben', 'fund'].map((purseId) => {
    const buy = { id: 'c', kind: 'buy', stockId: 'lantern', purseId, quantity: 1 } satisfies CommandInput
    return applyCommand(table, dm, buy).ledger[0]?.copper
  })
  expect(paid).toEqual([-470, -450, -500])
})

describe('who is where', () => {
  const place = (id: string, kind: 'region' | 'city', parentId: string | null) => ({
    id,
    kind,
    parentId,
    name: id,
    description: '',
  })
  // Two towns in one region. The party is in the dale, so a shop in the keep is out of reach,
  // while one placed in the whole coast is within it.
  const locations = [place('coast', 'region', null), place('dale', 'city', 'coast'), place('keep', 'city', 'coast')]
  const journal = { ...campaign().journal, market: { ...emptyMarket(), locations, currentLocationId: 'dale' } }
  const buy = { id: 'c', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 } satisfies CommandInput

  test('a player buys where the party is, the DM anywhere, and a far shop stays unnamed', () => {
    // The expected price and name are wrong on purpose: the refusal has to be about the place,
    // before any word about the price tells that the lantern exists.
    const far = campaign({ shops: [shop({ locationId: 'keep' })], journal })
    // Nobody finds out by trying what there is elsewhere.
    for (const stockId of ['lantern', 'nothing'])
      expect(() => applyCommand(far, player('ana'), { ...buy, stockId, expect: { unit: 1, name: 'Lamp' } })).toThrow(
        "This is not available at the party's current location.",
      )
    // The DM's purchase works anywhere, but the ledger line is marked so that the shop stays
    // unnamed.
    expect(applyCommand(far, dm, buy).ledger).toMatchObject([{ hiddenShop: true }])
    expect(
      applyCommand(campaign({ shops: [shop({ locationId: 'coast' })], journal }), player('ana'), buy).ledger[0],
    ).not.toHaveProperty('hiddenShop')
  })

  test('what the party’s fund or a companion pays where a hidden group is names no shop to the others who read it', () => {
    const night = { id: 'night', name: 'Night crew', colour: 'blue', status: 'active', createdAt: 1 } as const
    // Ben and the companion Elm are in a hidden group at the keep, where the shop is. Ana isn't
    // with them, though she may read the ledger of the fund and of the companion.
    const world = {
      ...emptyWorld(),
      companionFundsVisible: true,
      groups: [{ ...night, locationId: 'keep', hidden: true as const }],
      characterPositions: ['ben', 'elm'].map((purseId) => position({ purseId, groupId: 'night' })),
    }
    const elm = purse({ id: 'elm', name: 'Elm', control: 'npc' })
    const purses = [purse(), ben, elm, { ...fund, coins: purse().coins }]
    const table = campaign({ purses, shops: [shop({ locationId: 'keep' })], journal: { ...journal, world } })
    for (const [actor, purseId] of [
      [player('ben', 'fund'), 'fund'],
      [dm, 'elm'],
    ] as const) {
      const bought = applyCommand(table, actor, { ...buy, purseId })
      // One ledger line reads differently for each reader: Ben, who stands there, sees the shop's
      // name, and Ana sees only a merchant.
      const read = (reader: Actor) => playerView(bought, reader).ledger.map(({ summary }) => summary)
      expect(read(player('ben', 'fund'))).toEqual(['Bought 1 Lantern from The Full Sack'])
      expect(read(player('ana', 'fund'))).toEqual(['Bought 1 Lantern from a merchant'])
      // Looks through all of Ana's view, as the name could slip out in an event or a note as well.
      expect(JSON.stringify(playerView(bought, player('ana', 'fund')))).not.toContain('The Full Sack')
    }
  })

  test('what the market offers elsewhere isn’t sold to a player either', () => {
    const offer = {
      id: 'l',
      name: 'Barn',
      kind: 'property',
      copper: 5,
      quantity: 1,
      notes: '',
      locationId: 'keep',
    } as const
    const table = campaign({ listings: [offer], journal })
    const take = { id: 'c', kind: 'listing', listingId: 'l', purseId: 'ana', quantity: 1 } satisfies CommandInput
    // A listing in another town and one that doesn't exist are refused in the same words.
    for (const listingId of ['l', 'nothing'])
      expect(() => applyCommand(table, player('ana'), { ...take, listingId })).toThrow('This property is not available')
    expect(applyCommand(table, dm, take).holdings).toHaveLength(1)
  })

  test('a split party buys where its own group stands', () => {
    const group = {
      id: 'g',
      name: 'Scouts',
      colour: 'blue',
      status: 'active',
      locationId: 'keep',
      createdAt: 0,
    } as const
    const world = { ...emptyWorld(), groups: [group], characterPositions: [position({ groupId: 'g' })] }
    // The party's location is the dale, and so is the shop's, but Ana's group is in the keep. Her
    // own group decides, and the refusal names it.
    const table = campaign({ shops: [shop({ locationId: 'dale' })], journal: { ...journal, world } })
    expect(() => applyCommand(table, player('ana'), buy)).toThrow("This isn't where Ana's group (Scouts) is.")
  })

  test('a player doesn’t act for a character that the DM hides, and reads the same when it is removed', () => {
    const world = { ...emptyWorld(), characterPositions: [position({ visible: false })] }
    // A hidden character and one that is gone must give the same answer, or a player could tell
    // that the DM still has it.
    const hidden = campaign({ journal: { ...journal, world } })
    for (const table of [hidden, campaign({ purses: [ben], journal })])
      expect(() => applyCommand(table, player('ana'), buy)).toThrow('isn’t in the campaign any more')
    // Here Ana is in plain sight, so Ben hears that he may not act for her.
    expect(() => applyCommand(campaign({ journal }), player('ben'), buy)).toThrow('You do not have permission')
  })
})

describe('giving', () => {
  // One rope from Ana to Ben, without coins. Later tests replace single fields of this gift.
  const gift = {
    id: 'c',
    kind: 'give',
    fromId: 'ana',
    toId: 'ben',
    copper: 0,
    holdingId: 'rope',
    quantity: 1,
  } satisfies CommandInput

  test('some of a lot makes a new one with full charges, and both ledgers say so', () => {
    // Two wands share one lot, and the charges belong to the one in use, which has 1 of 7 left.
    // The given wand becomes a lot of its own with all 7, and the used one stays with Ana.
    const wand = holding({ quantity: 2, uses: { current: 1, max: 7, whenEmpty: 'keep' } })
    const after = applyCommand(campaign({ purses: party, holdings: [wand] }), player('ana'), gift)
    expect(after.holdings.map(({ id, purseId, quantity, uses }) => [id, purseId, quantity, uses?.current])).toEqual([
      ['c-item', 'ben', 1, 7],
      ['rope', 'ana', 1, 1],
    ])
    // A gift writes one line for each side. The second takes the command's id with an ending, as
    // the new lot and the note do.
    expect(after.ledger.map((line) => [line.id, line.summary, line.copper, line.transactionType])).toEqual([
      ['c', 'Transfer sent', 0, 'transfer'],
      ['c-received', 'Transfer received', 0, 'transfer'],
    ])
    expect(after.notes).toMatchObject([{ id: 'c-note', to: 'party', text: 'Ana gave Ben a Rope.' }])
    const mira = purse({ id: 'mira', name: 'Mira', control: 'npc' })
    const withMira = campaign({ purses: [...party, mira], holdings: [wand] })
    // A gift to an NPC is told to the DM and not to the party.
    expect(applyCommand(withMira, dm, { ...gift, toId: 'mira' }).notes).toMatchObject([{ to: 'dm' }])
  })

  test('whoever takes coins from a fund that others may spend, too, is named, and both sides of the gift', () => {
    // 50 copper from the fund to Ben, with no item. Only the purses on the acting device change
    // between the cases.
    const take = { ...gift, fromId: 'fund', copper: 50, holdingId: null, quantity: 0 }
    // Puts the note's purse and text first and then the gift text of both ledger lines, so that
    // one list shows all that is told.
    const told = (...purseIds: string[]) => {
      const { notes, ledger } = applyCommand(campaign({ purses: party }), player(...purseIds), take)
      return [...notes.map(({ purseId, text }) => [purseId, text]), ...ledger.map(({ gift: line }) => line)]
    }
    const byAna = 'Ana gave Ben 5 sp from Party fund'
    expect(told('ana', 'fund')).toEqual([['ana', `${byAna}.`], byAna, byAna])
    // Ben is both the one who acts and the one who receives, so the sentence says that he took the
    // coins.
    expect(told('ben', 'fund')[0]).toEqual(['ben', 'Ben took 5 sp from Party fund.'])
    // A device that both share doesn't know which of them it was.
    expect(told('ana', 'ben', 'fund')[0]).toEqual(['fund', 'Party fund gave Ben 5 sp.'])
  })

  test('the ledger names who spends a fund that others may spend, too', () => {
    const purses = [purse(), purse({ id: 'fund', kind: 'party' })]
    const buy = { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'fund', quantity: 1 } as const
    // The name is added when the line is told. A device that holds only the fund has no character
    // to name, so nothing is added there.
    const told = (...purseIds: string[]) =>
      applyCommand(campaign({ purses }), player(...purseIds), buy).ledger.map(toldLine)
    expect(told('ana', 'fund')).toEqual(['Bought 1 Lantern from The Full Sack · Ana'])
    expect(told('fund')).toEqual(['Bought 1 Lantern from The Full Sack'])
  })

  test('what the DM puts into the party’s fund is told to those who look after it, and what a player gives to all', () => {
    const table = campaign({ purses: party, holdings: [holding()] })
    const toldTo = (giver: Actor, ...purseIds: string[]) =>
      playerView(applyCommand(table, giver, { ...gift, toId: 'fund' }), player(...purseIds)).notes.length
    // Ben reads of the DM's gift to the fund only when he looks after the fund himself. Ana's gift
    // reaches him either way.
    expect([toldTo(dm, 'ben'), toldTo(dm, 'ben', 'fund'), toldTo(player('ana'), 'ben')]).toEqual([0, 1, 1])
  })

  // Ben's item is refused in the same words as too many of one's own, which doesn't tell Ana whose
  // it is. 10,001 copper is 1 more than she holds.
  test.each([
    ['to oneself', { toId: 'ana' }, 'Choose a different recipient.'],
    ['nothing', { holdingId: null }, 'Choose coins or an item to transfer.'],
    ['no units of an item', { quantity: 0 }, 'Not enough items to transfer.'],
    ['more than there is', { quantity: 2 }, 'Not enough items to transfer.'],
    ['what is in a store', { holdingId: 'stored' }, 'Retrieve this item from its property first.'],
    ['what is another’s', { holdingId: 'ben’s' }, 'Not enough items to transfer.'],
    ['more coins than there are', { copper: 10_001 }, 'Insufficient funds: Ana holds only 100 gp, not 100 gp, 1 cp.'],
  ])('%s is refused', (_, fields, sentence) => {
    const stored = holding({ id: 'stored', custody: { kind: 'property' as const, propertyId: 'p' } })
    const holdings = [holding(), stored, holding({ id: 'ben’s', purseId: 'ben' })]
    const table = campaign({ purses: party, holdings })
    expect(() => applyCommand(table, player('ana'), { ...gift, ...fields })).toThrow(sentence)
  })

  test('nobody wears yet what they are given, and its giver goes on wearing the rest', () => {
    const table = campaign({ purses: party, holdings: [holding({ quantity: 2, equipped: true })] })
    for (const toId of ['ben', 'fund']) {
      // The given lot has no equipped mark at all, whether it goes to a character or to the fund,
      // and Ana's remaining one keeps hers.
      const after = applyCommand(table, player('ana'), { ...gift, toId })
      expect(after.holdings.map(({ purseId, equipped }) => [purseId, equipped])).toEqual([
        [toId, undefined],
        ['ana', true],
      ])
    }
  })

  test('a property takes along all that ran it, drew it or tells of it', () => {
    // Everything that is still going on at the mill is finished below: jobs done, staff dismissed,
    // carts delivered, withdrawals fulfilled and rentals empty. What remains is a record of the
    // past, which has to move with the property.
    const { jobs, staff, ...operations } = millOperations
    // Shared by an event and a map, so both point to the mill and have to follow it.
    const record = { propertyId: 'mill', id: 'x' }
    const plan = { name: 'Plan', image: '/art/plan.webp', locationId: null, visible: true, anchors: [], markers: [] }
    const rent = { name: 'Rent', purseId: 'ana', kind: 'income', copper: 5, periodDays: 7, holdingId: 'mill' } as const
    const table = campaign({
      purses: workingMill.purses,
      holdings: workingMill.holdings.slice(0, 1),
      journal: {
        propertyOperations: {
          ...operations,
          jobs: jobs.map((job) => ({ ...job, status: 'completed' })),
          staff: staff.map((member) => ({ ...member, status: 'dismissed' })),
          shipments: operations.shipments.map((cart) => ({ ...cart, status: 'delivered' })),
          withdrawals: operations.withdrawals.map((wish) => ({ ...wish, status: 'fulfilled' })),
          rentals: operations.rentals.map((rental) => ({ ...rental, occupied: false, active: false })),
        },
        finance: {
          ...emptyFinance(),
          rules: [
            { ...rent, id: 'estate-income-mill', estateOperation: 'rent', active: false, carryDays: 3, arrears: 0 },
          ],
        },
        events: [{ ...record, at: 1, kind: 'management' as const, summary: 'A roof stands.' }],
        world: { ...emptyWorld(), maps: [{ ...plan, ...record }] },
      },
    })
    const after = applyCommand(table, dm, { ...gift, holdingId: 'mill' })
    // The property becomes a new lot with a new id. This finds any key ending in Id that still
    // points to the old one, wherever it sits in the journal.
    expect(JSON.stringify(after.journal)).not.toMatch(/Id":"mill"/)
    // The rule for the rent keeps its own id, which still says mill, but now belongs to the new
    // lot and pays Ben.
    expect(after.journal.finance?.rules).toMatchObject([
      { id: 'estate-income-mill', holdingId: 'c-item', purseId: 'ben' },
    ])
    const [before] = after.journal.propertyOperations?.rentals ?? []
    const rental = { ...before, occupied: true, active: true }
    // Letting the property again has to wake this same rule. The 3 days it had carried over show
    // that it wasn't replaced by a fresh one.
    const leased = applyCommand(after, dm, unchecked({ id: 'd', kind: 'estate-rent', before, rental }))
    expect(leased.journal.finance?.rules).toMatchObject([{ id: 'estate-income-mill', active: true, carryDays: 3 }])
  })
})

describe('the market', () => {
  // It names no location, so the deed further down says Campaignwide.
  const house: Listing = {
    id: 'l',
    name: 'House',
    kind: 'property' as const,
    copper: 5000,
    quantity: 1,
    notes: '',
    property: { type: 'residence' },
  }
  const command = { id: 'c', kind: 'listing', listingId: 'l', purseId: 'ana', quantity: 1 } satisfies CommandInput

  test('a property comes with its deed', () => {
    const after = applyCommand(campaign({ listings: [house] }), player('ana'), command)
    expect(after.holdings[0]).toMatchObject({
      id: 'c-item',
      deed: { id: 'c-deed', ownerId: 'ana', location: 'Campaignwide', totalCopper: 5000 },
    })
    // What is sold out stays in the list with a quantity of 0, so a second buyer reads that it is
    // sold out and not that it is gone.
    expect(after.listings[0]?.quantity).toBe(0)
    expect(() => applyCommand(after, player('ana'), { ...command, id: 'd' })).toThrow('This is sold out.')
  })

  test('the ledger remembers a house without its pictures, which the house keeps', () => {
    // The first picture also becomes the image of the lot. The copy in the ledger keeps the type
    // and the rooms but no picture, which the search through the whole ledger confirms.
    const images = ['data:image/webp;base64,AAAA']
    const pictured = { ...house, property: { type: 'inn', rooms: 14, images } as const }
    const { holdings, ledger } = applyCommand(campaign({ listings: [pictured] }), player('ana'), command)
    expect(holdings[0]).toMatchObject({ image: images[0], property: { images } })
    expect(ledger[0]?.listingPurchase?.holding).toMatchObject({ id: 'c-item', property: { type: 'inn', rooms: 14 } })
    expect(JSON.stringify(ledger)).not.toContain('data:image')
  })

  test('what others bought meanwhile refuses nobody while some is left, and then says that it is gone', () => {
    const herbs: Listing = { id: 'l', name: 'Herbs', kind: 'item', copper: 5, quantity: 2, notes: '' }
    const table = campaign({ purses: [purse(), purse({ id: 'ben' }), purse({ id: 'cleo' })], listings: [herbs] })
    // Each buyer sends the listing as it was at first, with two left. Ben's copy is already out of
    // date when he buys, and that alone must not refuse him.
    const buyer = (after: CampaignTable, purseId: string) =>
      applyCommand(after, player(purseId), { ...command, purseId, id: purseId, before: herbs }, { source: 'server' })
    const sold = ['ana', 'ben'].reduce(buyer, table)
    expect(sold.holdings.map(({ purseId }) => purseId)).toEqual(['ana', 'ben'])
    expect(() => buyer(sold, 'cleo')).toThrow('This is sold out.')
    // A player's copy lacks what is sold out.
    for (const listings of [[{ ...herbs, status: 'withdrawn' as const }], []])
      expect(() => buyer({ ...table, listings }, 'cleo')).toThrow('This is no longer for sale.')
  })

  test('what is reserved, or changed meanwhile, isn’t sold', () => {
    const reserved = campaign({ listings: [{ ...house, status: 'reserved' }] })
    expect(() => applyCommand(reserved, dm, command)).toThrow('This property is not currently for sale.')
    // Unlike the quantity, a price that differs from what the buyer saw stops the purchase.
    expect(() =>
      applyCommand(campaign({ listings: [house] }), dm, { ...command, before: { ...house, copper: 1 } }),
    ).toThrow('This listing changed.')
  })
})

test('a loan is asked for, granted once, and owed from then on', () => {
  const asked = applyCommand(campaign(), player('ana'), {
    id: 'r',
    kind: 'loan',
    purseId: 'ana',
    copper: 500,
    note: 'A horse',
  })
  // Approval pays out the 500 and opens a debt named after the request: r becomes debt-r. The
  // request is then decided, so a second decision is refused, even a denial.
  const granted = applyCommand(asked, dm, { id: 'd', kind: 'decision', loanId: 'r', status: 'approved' })
  expect(money(granted, 'ana')).toBe(10_500)
  expect(granted.journal.finance).toMatchObject({
    ...emptyFinance(),
    loans: [{ id: 'debt-r', principal: 500, name: 'A horse' }],
  })
  expect(() => applyCommand(granted, dm, { id: 'e', kind: 'decision', loanId: 'r', status: 'denied' })).toThrow(
    'This loan has already been decided.',
  )
})

test('a loan that names a bank begins with its terms', () => {
  // A maxCopper of 0 doesn't stand in the way of the 500 asked for here.
  const link = { loan: { rateBps: 500, periodDays: 7, compound: true, maxCopper: 0 } }
  const bank = serviceProvider('temple', { kind: 'bank', name: 'The Counting House', offers: [], link })
  const termsOf = (note: string) => {
    const request = { id: 'r', kind: 'loan', purseId: 'ana', copper: 500, note } satisfies CommandInput
    const asked = applyCommand(serviceTown({ providers: [bank] }), player('ana'), request)
    return applyCommand(asked, dm, { id: 'd', kind: 'decision', loanId: 'r', status: 'approved' }).journal.finance
      ?.loans
  }
  // The bank is found by the opening that loanRequestNote writes. Its name somewhere in a player's
  // own words doesn't count, and such a loan gets no interest and 30 days.
  expect(termsOf(`${loanRequestNote(bank, 'Mira')}A horse`)).toMatchObject([
    { rateBps: 500, periodDays: 7, compound: true, principal: 500 },
  ])
  expect(termsOf('A horse from the Counting House')).toMatchObject([{ rateBps: 0, periodDays: 30 }])
})

test('a payment is asked for, made once, and the DM’s to decide', () => {
  const request = { id: 'r', kind: 'payment-request', purseId: 'ana', copper: 500, note: 'Toll' } satisfies CommandInput
  const asked = applyCommand(campaign(), player('ana'), request)
  const decision = { id: 'd', kind: 'payment-decision', requestId: 'r', status: 'approved' } satisfies CommandInput
  const paid = applyCommand(asked, dm, decision)
  // Asking takes nothing yet. The coins leave with the approval, and a denial leaves all 10,000 in
  // place.
  expect([money(asked, 'ana'), money(paid, 'ana')]).toEqual([10_000, 9500])
  expect(money(applyCommand(asked, dm, { ...decision, status: 'denied' }), 'ana')).toBe(10_000)
  expect(() => applyCommand(paid, dm, { ...decision, id: 'e' })).toThrow('already decided')
})

test('whoever asks that the party’s fund pays or borrows is named to the DM, and then in the ledger', () => {
  const wish = { purseId: 'fund', copper: 5, note: 'A boat' }
  // Runs a payment and a loan for the given purse from asking to approval. The same device asks
  // for both purses, so only the choice of the purse makes the difference.
  const told = (purseId: string) => {
    const [ana, table] = [player('ana', 'fund'), campaign({ purses: party })]
    const paying = applyCommand(table, ana, { ...wish, id: 'p', kind: 'payment-request', purseId })
    const asked = applyCommand(paying, ana, { ...wish, id: 'l', kind: 'loan', purseId })
    const lent = applyCommand(asked, dm, { id: 'd', kind: 'decision', loanId: 'l', status: 'approved' })
    const paid = applyCommand(lent, dm, { id: 'e', kind: 'payment-decision', requestId: 'p', status: 'approved' })
    // The queue is built from the table before the decisions, while both requests are still
    // waiting. The ledger comes from the end, with the loan first because it was decided first.
    return [...buildReviewQueue(asked).map(({ who }) => who), ...paid.ledger.map(toldLine)]
  }
  const byAna = 'Ana for Party fund'
  expect(told('fund')).toEqual([byAna, byAna, 'Finance: Loan approved · Ana', 'Payment approved: A boat · Ana'])
  // Where Ana asks for her own purse, her name would add nothing, so the ledger lines end without
  // it.
  expect(told('ana')).toEqual(['Ana', 'Ana', 'Finance: Loan approved', 'Payment approved: A boat'])
})

test('a loan can be granted however long the request’s id is', () => {
  // The debt's id is normally made from the request's id. However long that is, sourceLoanId has
  // to keep it whole, so that the debt can be traced back to the request.
  const id = 'r'.repeat(150)
  const asked = applyCommand(campaign(), dm, { id, kind: 'loan', purseId: 'ana', copper: 5, note: 'A horse' })
  const granted = applyCommand(asked, dm, { id: 'd', kind: 'decision', loanId: id, status: 'approved' })
  expect(granted.journal.finance?.loans[0]?.sourceLoanId).toBe(id)
})

test('a purchase counts in the season where the shop trades for an exchange', () => {
  const line = stockLine({ commodityId: 'oil', tradeExchangeId: 'x' })
  // Only the parts of the economy that this purchase needs are written out, which is why the
  // journal is cast to its type below.
  const economy = {
    settings: { enabled: true },
    commodities: [
      { id: 'oil', name: 'Oil', unit: 'flask', category: 'general', baseCopper: 5, weight: 1, active: true },
    ],
  }
  const journal = { ...campaign().journal, tradeEconomy: economy } as unknown as CampaignTable['journal']
  const after = applyCommand(campaign({ stock: [line], journal }), dm, {
    id: 'c',
    kind: 'buy',
    stockId: 'lantern',
    purseId: 'ana',
    quantity: 2,
  })
  // The two units are counted for the exchange that the stock line names. The receipt takes the
  // command's id, and the ledger line points back to it by that id.
  expect(after.journal.tradeEconomy?.receipts).toMatchObject([
    { id: 'c', exchangeId: 'x', quantity: 2, origin: 'shop' },
  ])
  expect(after.ledger[0]?.trade).toEqual({ receiptId: 'c', leg: 'owner' })
})
