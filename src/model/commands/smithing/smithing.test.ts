/*
 * Follows blacksmith commissions from the quote through payment, work and collection, using real
 * commands on a small village. Helpers build a table with a forge, a sword design, an order and
 * the passing of approved days, and each returns a new table or value that the next can take. The
 * tests check prices, refusals, stock, progress by day, and what players may see. Most orders are
 * quoted from the player's own view, because that is the copy a player orders from.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { SmithDesign } from '../../records/smithing/smith-order.ts'
import type { SmithProfile } from '../../records/smithing/smith-profile.ts'
import { economyFingerprint } from '../../rules/finance/economy-fingerprint.ts'
import { defaultSmithProfile } from '../../rules/smithing/default-forge.ts'
import { gatherLikeLots } from '../../rules/items/like-lots.ts'
import { broughtLots } from '../../rules/smithing/made-parts.ts'
import { quoteSmithCommission } from '../../rules/smithing/quote-commission.ts'
import { dm, holding, money, player, purse, shop } from '../../testing/campaign.ts'
import { smith, village } from '../../testing/village.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const steel = { name: 'Steel bars', materialKey: 'steel', unitCopper: 90, weight: 1 }
const usual = defaultSmithProfile('shop', 'mira')

/**
 * The lot "steel" can be offered to the smith. Each of the others breaks one rule: "worn" is
 * equipped, "bens" belongs to another purse, and "odd" is unidentified.
 */
const vale = village({
  characters: [purse(), purse({ id: 'ben', name: 'Ben' })],
  holdings: [
    holding({ ...steel, id: 'steel', quantity: 3 }),
    holding({ ...steel, id: 'worn', quantity: 3, equipped: true }),
    holding({ ...steel, id: 'bens', purseId: 'ben', quantity: 3 }),
    holding({ ...steel, id: 'odd', quantity: 3, unidentified: { name: 'Grey bars' } }),
  ],
})

/**
 * The counter gives each command its own id. A command that brings an id keeps it, because its
 * fields are spread after the generated one.
 */
let count = 0
const does = (table: CampaignTable, actor: Actor, command: object) =>
  applyCommand(table, actor, unchecked({ id: `c${(count += 1)}`, ...command }))

/**
 * The null for before means that the table must not have a forge for this shop yet. Changes to an
 * existing forge have to send the stored profile instead.
 */
const forged = (changes: Partial<SmithProfile> = {}, table = vale) =>
  does(table, dm, { kind: 'smith-profile' as const, shopId: 'shop', before: null, profile: { ...usual, ...changes } })

/**
 * Five parts, four of steel and a handle of wood, all supplied by the forge. The counts in the
 * tests below rest on this: a plain sword needs four pieces of steel unless the customer brings
 * some.
 */
const sword = (changes: Partial<SmithDesign> = {}, optionKey = 'plain'): SmithDesign => ({
  itemKey: 'sword',
  name: 'Dawn',
  engraving: '',
  enchantmentKey: null,
  parts: ['blade', 'handle', 'pommel', 'hilt', 'crossguard'].map((partKey) => ({
    partKey,
    optionKey,
    materialKey: partKey === 'handle' ? 'wood' : 'steel',
    holdingId: null,
  })),
  ...changes,
})

/** Some of its parts made of what the customer brings. */
const ownSteel = (holdingId: string, ...partKeys: string[]) =>
  sword({
    parts: sword().parts.map((part) => ({ ...part, holdingId: partKeys.includes(part.partKey) ? holdingId : null })),
  })

const ana = player('ana')

/** Ana's player orders as her own copy of the campaign shows it. */
function ordered(table: CampaignTable, design = sword(), fields: object = {}) {
  // The quote comes from the player's view while the order runs against the full table, so this
  // also checks that the two agree on the terms. Fields given by a test come last and can replace
  // the quote or the purse.
  const { before } = quoteSmithCommission(playerView(table, ana), 'shop', 'ana', design)
  return does(table, ana, {
    kind: 'smith-order',
    id: 'order',
    shopId: 'shop',
    purseId: 'ana',
    design,
    before,
    ...fields,
  } satisfies CommandInput)
}

const theOrder = ({ journal }: CampaignTable) => journal.blacksmith?.orders[0]

/**
 * Each number is one stretch of downtime that the DM plans and then applies. A call with (10)
 * passes ten days at once, while ten ones pass them singly.
 */
function afterDays(table: CampaignTable, ...stretches: number[]): CampaignTable {
  return stretches.reduce((before, days) => {
    const planned = does(before, dm, {
      kind: 'downtime-plan',
      id: `days-${(count += 1)}`,
      name: 'Rest',
      days,
    } satisfies CommandInput)
    // The downtime planned a moment ago is the last in the list, and applying it is what makes the
    // days pass.
    const downtimeId = planned.journal.finance?.downtime.at(-1)?.id
    return does(planned, dm, { kind: 'downtime-apply' as const, downtimeId, endSession: false })
  }, table)
}

describe('the price of a sword', () => {
  // A lot reserved elsewhere. It is added to the table after the forge has been set up, and serves
  // the refusal about items kept at a property.
  const stored = holding({ ...steel, id: 'stored', quantity: 3, reservedFor: 'job' })
  const quoteOf = (design: SmithDesign, changes: Partial<SmithProfile> = {}, options = {}) => {
    const table = forged(changes)
    return quoteSmithCommission({ ...table, holdings: [...table.holdings, stored] }, 'shop', 'ana', design, options)
  }
  const rune = { key: 'rune', name: 'Rune', description: 'It glows.', copper: 5000, days: 2, valueCopper: 9000 }
  const enchanted = {
    magicalForge: true,
    enchantments: [{ ...rune, minimumSkill: 'expert', approved: true }],
  } satisfies Partial<SmithProfile>
  // With 70 days of labor, the tenth taken by the multiplier is a whole 7 days, which must not
  // come out as 8.
  const slow = { items: usual.items.map((item) => ({ ...item, laborDays: 70 })) }
  const withRune = sword({ enchantmentKey: 'rune' })

  // The numbers are cost, value and work days. A plain sword costs 1425 plus 500 for labor, so a
  // price multiplier of 0.07 leaves 35 for labor and 1460 in all. Bringing the blade's steel saves
  // 100 without lowering the value, and the rune adds 5000 to the cost, 9000 to the value and 2
  // days. However fast the smith, the work takes at least one day.
  test.each<[string, SmithDesign, Partial<SmithProfile>, number[]]>([
    ['plain', sword(), {}, [1925, 1425, 3]],
    ['ornate', sword({}, 'ornate'), {}, [2925, 2425, 8]],
    ['engraved', sword({ engraving: ' For Ana ' }, 'ornate'), {}, [3025, 2425, 9]],
    ['with the customer’s own blade steel', ownSteel('steel', 'blade'), {}, [1825, 1425, 3]],
    ['made in no time', sword(), { timeMultiplier: 0.01 }, [1925, 1425, 1]],
    ['made in a tenth of 70 days', sword(), { ...slow, timeMultiplier: 0.1 }, [1925, 1425, 7]],
    ['by a cheap smith', sword(), { priceMultiplier: 0.07 }, [1460, 1425, 3]],
    ['enchanted', withRune, { ...enchanted, skill: 'expert' }, [6925, 10_425, 5]],
  ])('%s', (_, design, changes, [costCopper, valueCopper, workDays]) =>
    expect(quoteOf(design, changes).terms).toMatchObject({ costCopper, valueCopper, workDays }),
  )

  test('isn’t rounded up by what floating point adds', () => {
    // The product 300 * 0.07 comes out a hair above 21 in floating point. Rounding that up
    // directly gives 22, the older result, while the current rounding gives 21.
    const items = usual.items.map((item) => ({ ...item, laborCopper: 300 }))
    const cheap = { items, priceMultiplier: 0.07 }
    expect(quoteOf(sword(), cheap).laborCopper).toBe(21)
    expect(quoteOf(sword(), cheap, { legacyRounding: true }).laborCopper).toBe(22)
  })

  // Each design or forge fails in one way. The duplicate row still has five parts, with the handle
  // twice and no blade. The stock row has 3 steel for 4 parts, and so does the customer's lot in
  // the row after it. The last row is ornate because a plain sword's 3 days times 1000 would stay
  // below the limit of 3650.
  test.each<[string, SmithDesign, Partial<SmithProfile>]>([
    ['Choose a currently offered weapon or armor design.', sword({ itemKey: 'spoon' }), {}],
    ['Duplicate chosen parts.', sword({ parts: [...sword().parts.slice(1), sword().parts[1] as never] }), {}],
    ['Choose every configured component exactly once.', sword({ parts: sword().parts.slice(1) }), {}],
    ['Choose an offered style and material for Blade.', sword({}, 'golden'), {}],
    ['This enchantment needs a magical forge, sufficient skill and DM approval.', withRune, enchanted],
    [
      'The smith needs more Steel. Offer your own inventory or choose another material.',
      sword(),
      { materials: usual.materials.map((material) => ({ ...material, quantity: 3 })) },
    ],
    [
      'The offered inventory lot cannot supply all selected components.',
      ownSteel('steel', 'blade', 'pommel', 'hilt', 'crossguard'),
      {},
    ],
    ['Contribute matching materials owned by the paying account.', ownSteel('bens', 'blade'), {}],
    ['Contribute matching materials owned by the paying account.', ownSteel('odd', 'blade'), {}],
    ['Unequip a material item before offering it to the smith.', ownSteel('worn', 'blade'), {}],
    ['Retrieve this item from its property first.', ownSteel('stored', 'blade'), {}],
    ['Commission duration exceeds 3650 campaign days.', sword({}, 'ornate'), { timeMultiplier: 1000 }],
  ])('is refused: %s', (sentence, design, changes) => expect(() => quoteOf(design, changes)).toThrow(sentence))
})

// The shop or smith is made unavailable before the forge is configured. Configuring still works in
// that state, so the refusal comes from the quote and not from the setup.
test.each<[string, CampaignTable]>([
  ["The smith's shop is closed or unavailable.", { ...vale, shops: [shop({ locationId: 'vale', closed: true })] }],
  [
    "The DM has not enabled this NPC's blacksmith services.",
    does(vale, dm, { kind: 'npc-save' as const, before: smith, npc: { ...smith, blacksmithServices: false } }),
  ],
  [
    'The smith is not available at this forge.',
    does(vale, dm, { kind: 'npc-save' as const, before: smith, npc: { ...smith, locationId: 'wood' } }),
  ],
])('a forge takes no commission: %s', (sentence, table) =>
  expect(() => quoteSmithCommission(forged({}, table), 'shop', 'ana', sword())).toThrow(sentence),
)

test('steel that was bought bar by bar is enough for as many parts', () => {
  // Four separate lots of one bar each. The design names "b" for three parts, which that lot alone
  // could not supply.
  const bars = ['a', 'b', 'c', 'd'].map((id) => holding({ ...steel, id }))
  const table = forged({}, { ...vale, holdings: bars })
  const design = ownSteel('b', 'blade', 'pommel', 'hilt')
  // Like lots have to be gathered before this direct quote. The order command below receives the
  // ungathered table and must reach the same terms by itself.
  const { before } = quoteSmithCommission(
    gatherLikeLots(table, broughtLots(table, 'shop', design)),
    'shop',
    'ana',
    design,
  )
  const after = does(table, ana, { kind: 'smith-order', shopId: 'shop', purseId: 'ana', design, before })
  // Four bars less three leaves a single lot of one, and the emptied lots are gone.
  expect(after.holdings.map(({ quantity }) => quantity)).toEqual([1])
})

test('a sword is paid, made on approved days and fetched where it was ordered, with its history', () => {
  const paid = ordered(forged(), ownSteel('steel', 'blade'))
  // The forge supplies one piece of steel less than usual, so 1925 drops by 100 to 1825.
  expect(money(paid, 'ana')).toBe(10_000 - 1825)
  expect(paid.ledger).toMatchObject([
    { id: 'order-payment', shopId: 'shop', summary: 'Finance: Commission Dawn from Mira' },
  ])
  // One bar of the three went into the blade.
  expect(paid.holdings.find(({ id }) => id === 'steel')?.quantity).toBe(2)
  // Three parts use the whole lot, which is then removed and not kept with a quantity of zero.
  const allOfIt = ordered(forged(), ownSteel('steel', 'blade', 'pommel', 'hilt'))
  expect(allOfIt.holdings.map(({ id }) => id)).not.toContain('steel')
  // The forge gave steel for three parts and wood for the handle. Leather isn't part of the
  // design, so its 20 are untouched.
  expect(paid.journal.blacksmith?.profiles[0]?.materials).toMatchObject([
    { quantity: 17 },
    { quantity: 19 },
    { quantity: 20 },
  ])

  // Claims are sent with the order as the player now sees it, so a refusal below is about status
  // or place and not about an outdated copy.
  const claim = (table: CampaignTable) =>
    does(table, ana, { kind: 'smith-claim' as const, orderId: 'order', before: theOrder(playerView(table, ana)) })
  expect(() => claim(paid)).toThrow('not ready for collection')
  const ready = afterDays(paid, 4)
  // Four days pass but the sword needs three. Progress stops at 3, and the completion day is the
  // day the work ended, not the last day of the downtime.
  expect(theOrder(ready)).toMatchObject({ status: 'ready', progressDays: 3, completedDay: 3 })
  expect(ready.journal.events.map(({ summary }) => summary)).toContain(
    'Dawn: 3/3 days; ready; completed campaign day 3.',
  )
  // The party leaves the village while the forge stays, so the order is ready but out of reach.
  const away = does(ready, dm, { kind: 'party-location' as const, before: 'vale', locationId: 'wood' })
  expect(() => claim(away)).toThrow('Visit the original forge to collect the completed item.')

  const fetched = claim(ready)
  const made = fetched.holdings.find(({ id }) => id === 'order-crafted')
  // The item is worth the 1425 of the quote, although 1825 was paid for it.
  expect(made).toMatchObject({ purseId: 'ana', name: 'Dawn', unitCopper: 1425, weight: 3, category: 'smith' })
  expect(made?.notes).toContain('Made by Mira at The Full Sack.\nCommissioned campaign day 0, 00:00.')
  // Collected on day 4, the day after it was completed.
  expect(theOrder(fetched)).toMatchObject({ status: 'claimed', claimedDay: 4 })
  expect(() => claim(fetched)).toThrow('already been collected')
})

test('ten days at once leave the same commissions as ten single days', () => {
  // Order "a" is plain and takes 3 days, "b" is ornate and takes 8, and "c" is paused as soon as
  // it is placed. Within ten days the first two finish at different points, and the third must not
  // move.
  const table = ['a', 'b', 'c'].reduce((before, id, place) => {
    const after = ordered(before, sword({}, place ? 'ornate' : 'plain'), { id })
    const order = after.journal.blacksmith?.orders.at(-1)
    const control = { kind: 'smith-control' as const, orderId: id, before: order, action: 'pause', reason: 'Ill' }
    return place === 2 ? does(after, dm, control) : after
  }, forged())
  const atOnce = afterDays(table, 10)
  // The whole blacksmith state is compared, so messages and completion days must agree as well as
  // the statuses.
  expect(atOnce.journal.blacksmith).toEqual(afterDays(table, ...Array<number>(10).fill(1)).journal.blacksmith)
  expect(atOnce.journal.blacksmith?.orders).toMatchObject([
    { status: 'ready', completedDay: 3 },
    { status: 'ready', completedDay: 8 },
    { status: 'paused', progressDays: 0 },
  ])
})

test('the hours of an evening leave work at the forge alone', () => {
  const playing = does(ordered(forged()), dm, { kind: 'session' as const, name: 'Evening', end: false })
  const before = economyFingerprint(playing)
  // A full 24 hours carries the campaign into the next day, but with allowDowntime false.
  const time = { hours: 24, rest: 'none', purseIds: [], allowDowntime: false, note: '' }
  const later = does(playing, dm, { kind: 'session-time' as const, before, ...time })
  expect(later.journal.finance?.day).toBe(1)
  // The calendar moved on a day and the commission didn't: a new date by itself is no work at the
  // forge.
  expect(theOrder(later)?.progressDays).toBe(0)
})

// All rows start from one forge with one open order by Ana, or from a table derived from it. Each
// command is complete apart from the one thing that should be refused.
describe('refused', () => {
  const forge = forged()
  const open = ordered(forge)
  const order = theOrder(open)
  const profile = open.journal.blacksmith?.profiles[0]
  // Same keys and names as before but another unit, which is enough to clash with the shared
  // material list.
  const renamed = usual.materials.map((material) => ({ ...material, unit: 'bar' }))
  // The downtime is planned but not applied, so it is still waiting for the DM's decision.
  const waiting = does(open, dm, { kind: 'downtime-plan' as const, name: 'Rest', days: 2 })
  const control = { kind: 'smith-control' as const, orderId: 'order', before: order, reason: 'No coal' }
  /** Only the commission still names the vale. */
  const elsewhere = [
    { kind: 'party-location' as const, before: 'vale', locationId: 'wood' },
    { kind: 'npc-save' as const, before: smith, npc: { ...smith, locationId: 'wood' } },
    {
      kind: 'shop-location' as const,
      shopId: 'shop',
      before: { locationId: 'vale', image: null },
      locationId: 'wood',
      image: null,
    },
  ].reduce((table, command) => does(table, dm, command), open)
  // Removing a location needs its stored record as the expected state. This one is the vale.
  const theVale = vale.journal.market?.locations[0]
  const withoutVale = { kind: 'market-location' as const, locationId: 'vale', before: theVale, after: null }
  const configure = { kind: 'smith-profile' as const, shopId: 'shop', before: profile, profile }

  // Some rows depend on timing: one day of work changes the order, so a copy from before that day
  // no longer matches, and resuming fails because the order is already active. In the second row
  // the expected quality "Poor" was never stored. The row about the location uses the table where
  // party, smith and shop have moved, so the open order is what still holds it.
  test.each<[string, CampaignTable, Actor, object]>([
    ['Only the DM can configure a blacksmith', open, ana, configure],
    [
      'Smith configuration changed.',
      open,
      dm,
      { ...configure, before: { ...usual, quality: 'Poor' }, profile: { ...usual, quality: 'Fine' } },
    ],
    ['The profile must belong to this shop.', open, dm, { ...configure, shopId: 'other', before: null }],
    ['Resolve outstanding commissions before removing this forge', open, dm, { ...configure, profile: null }],
    ['Existing material keys must retain', open, dm, { ...configure, profile: { ...usual, materials: renamed } }],
    ['Resolve outstanding commissions before deleting', elsewhere, dm, withoutVale],
    ['Only the DM can configure a blacksmith', open, ana, { ...control, action: 'pause' }],
    ['This commission cannot make that status change.', open, dm, { ...control, action: 'resume' }],
    ['The commission changed. Refresh before acting.', afterDays(open, 1), dm, { ...control, action: 'pause' }],
    ['Approve or cancel pending downtime before changing', waiting, dm, { ...control, action: 'pause' }],
    [
      'You can only commission or collect',
      open,
      player('ben'),
      { kind: 'smith-claim' as const, orderId: 'order', before: order },
    ],
  ])('%s', (sentence, table, actor, command) => expect(() => does(table, actor, command)).toThrow(sentence))

  // The quote itself refuses, on the player's copy of the table, so the player learns of the pause
  // without sending an order.
  test('a design while prepared days wait for the DM, before anybody pays', () => {
    expect(() => quoteSmithCommission(playerView(waiting, ana), 'shop', 'ana', sword())).toThrow('Services pause while')
  })

  test('an order at a price that holds no more, for somebody else or beyond one’s means', () => {
    // This text can't be read as a quote, so there is no seen price and the order is turned away
    // as changed.
    expect(() => ordered(forge, sword(), { before: 'another quote' })).toThrow('The commission quote changed.')
    expect(() => ordered(forge, sword(), { purseId: 'ben' })).toThrow('You can only commission or collect')
    // All purses are cut to 9 copper before the forge is set up. The quote still succeeds, since
    // the means of the customer are checked when the order is placed.
    const poor = forged(
      {},
      { ...vale, purses: vale.purses.map((each) => ({ ...each, coins: purse({ copper: 9 }).coins })) },
    )
    expect(() => ordered(poor)).toThrow('Insufficient funds for this commission.')
  })
})

test('a forge that is changed keeps its place: players would learn that the DM planned something there', () => {
  const shops = [...vale.shops, shop({ id: 'other', locationId: 'vale' })]
  const other = { kind: 'smith-profile', shopId: 'other', before: null, profile: { ...usual, shopId: 'other' } }
  const profile = { ...usual, quality: 'Fine' }
  const both = does(forged({}, { ...vale, shops }), dm, other)
  // The forge configured first is changed last. Removing it and adding it again would put it
  // second, so the expected order shows that it was replaced in position.
  const after = does(both, dm, { kind: 'smith-profile', shopId: 'shop', before: usual, profile })
  expect(after.journal.blacksmith?.profiles).toEqual([profile, other.profile])
})

test('what others order meanwhile changes no commission that was reviewed', () => {
  const table = forged()
  const design = ownSteel('steel', 'blade')
  const { before } = quoteSmithCommission(table, 'shop', 'ana', design)
  // The first order takes a bar from the same lot and pieces from the forge, and then money leaves
  // the purse. None of this is part of the terms that are compared.
  const busy = does(ordered(table, ownSteel('steel', 'hilt'), { id: 'first' }), ana, {
    kind: 'give' as const,
    fromId: 'ana',
    toId: 'ben',
    copper: 5,
    holdingId: null,
    quantity: 1,
  })
  // The quote from before those changes is still accepted, because price, value, work days and
  // materials are the same.
  const after = ordered(busy, design, { before })
  expect(after.journal.blacksmith?.orders.map(({ id }) => id)).toEqual(['first', 'order'])
  // Somebody has made it dearer.
  const dearer = forged({ priceMultiplier: 2 })
  // Doubling the multiplier raises labor from 500 to 1000, so the old quote no longer matches the
  // price.
  expect(() => ordered(dearer, design, { before })).toThrow('The commission quote changed.')
})

test('an order that was reviewed at a price of the older rounding is still taken at it', () => {
  const table = forged({ priceMultiplier: 0.07, items: usual.items.map((item) => ({ ...item, laborCopper: 300 })) })
  const { before } = quoteSmithCommission(table, 'shop', 'ana', sword(), { legacyRounding: true })
  // Materials of 1425 plus labor rounded up to 22 make 1447. The current rounding would give 1446,
  // so this total shows that the order kept the price in its quote.
  expect(theOrder(ordered(table, sword(), { before }))?.terms.costCopper).toBe(1447)
})

test('players see the forges within reach, approved enchantments and their own commissions', () => {
  // The skill asked for is above that of the usual forge. The approved rune is listed all the
  // same, which shows that approval decides what players see.
  const rune = { name: 'Rune', description: '', minimumSkill: 'expert', copper: 1, days: 1, valueCopper: 1 } as const
  const enchantments = [
    { ...rune, key: 'known', approved: true },
    { ...rune, key: 'planned', approved: false },
  ]
  const table = ordered(forged({ enchantments }))
  const seenBy = (purseId: string) => playerView(table, player(purseId)).journal
  expect(seenBy('ana').blacksmith).toMatchObject({
    profiles: [{ enchantments: [{ key: 'known' }] }],
    orders: [{ id: 'order' }],
  })
  // Ben is told of no commission of Ana's, but he gets the shared material names that the forge
  // added.
  expect(seenBy('ben').blacksmith?.orders).toEqual([])
  expect(seenBy('ben').propertyOperations?.materials.map(({ key }) => key)).toEqual(['steel', 'wood', 'leather'])
  const away = does(table, dm, { kind: 'party-location' as const, before: 'vale', locationId: 'wood' })
  // Away from the village the forge disappears from the view, while Ana's own order stays visible
  // so that she can still follow it.
  expect(playerView(away, ana).journal.blacksmith).toMatchObject({ profiles: [], orders: [{ id: 'order' }] })
})
