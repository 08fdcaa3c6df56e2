/*
 * Checks what playerView leaves of a campaign table for each viewer. Most tests build a table from
 * the small fixtures below, view it as a player or as the DM, and compare what remains. Several
 * send a view or a line through the same step again, as a player's device does, and expect the
 * second pass to change nothing. Others compare with toBe, because input that didn't change for a
 * viewer must give back the very same objects, not just equal ones.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../base/canonical-json.ts'
import { deepFreeze } from '../base/frozen.ts'
import { validateTable } from '../checks/validate-table.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { emptyFleet } from '../records/fleet/fleet-state.ts'
import type { Holding } from '../records/items/holding.ts'
import type { CharacterPosition } from '../records/party/character-position.ts'
import type { ZoneRequest } from '../records/party/zone-request.ts'
import type { MarketState } from '../records/places/market-state.ts'
import { emptyWorld, type WorldState } from '../records/world/world-state.ts'
import { blankCharacterSheet } from '../records/characters/blank-sheet.ts'
import { mapGridSchema } from '../records/world/map-grid.ts'
import { mapTokenSchema } from '../records/world/map-token.ts'
import { tabletopSettingsSchema } from '../records/world/tabletop-settings.ts'
import { canPlayerMoveToken } from '../rules/maps/movement.ts'
import { seesNothing } from '../rules/maps/sight.ts'
import {
  campaign,
  dm,
  holding,
  mapRecord,
  player,
  position,
  purse,
  quest,
  shop,
  stockLine,
} from '../testing/campaign.ts'
import { largeCampaign } from '../testing/large-campaign.ts'
import { millOperations, workingMill } from '../testing/mill.ts'
import { seatStandpoints } from '../rules/party/group-members.ts'
import { defaultSmithProfile } from '../rules/smithing/default-forge.ts'
import { groupPlaceLabel } from '../rules/party/group-summaries.ts'
import { atSea } from '../testing/ship-at-sea.ts'
import { deferredReportMark, keptElsewhere } from '../rules/journal/deferred-report.ts'
import { extractSession } from '../rules/journal/extract-session.ts'
import { hiddenShopRedaction, merchantSummary } from './history/hidden-shops.ts'
import { archiveReaderOf, archiveReadingOf, isDirectoryVisible, playerView } from './player-view.ts'
import type { CommandInput } from '../engine/vocabulary.ts'
import { unchecked } from '../testing/unchecked.ts'

/**
 * This seat holds the party's fund as well as Ana's own purse. Tests that need her without the
 * fund write player('ana') instead, and the difference decides whether she sees the fund's coins
 * and goods.
 */
const ana = player('ana', 'fund')
const fund = purse({ id: 'fund', name: 'Fund', kind: 'party' })
const mira = purse({ id: 'mira', name: 'Mira', control: 'npc' })
/**
 * The entries are shared by reference, and one test below finds Mira's purse with ===, so a copy
 * put here would no longer be recognised.
 */
const purses = [purse(), purse({ id: 'ben', name: 'Ben' }), fund, mira]

const worldOf = (fields: Partial<WorldState>) => ({ ...emptyWorld(), ...fields })
/**
 * The first argument is where the party is, and the rest are the places that exist, all without a
 * parent. A current place must therefore be named twice, as in marketOf('port', 'port').
 */
const marketOf = (currentLocationId: string | null, ...regions: string[]): MarketState => ({
  currentLocationId,
  locations: regions.map((id) => ({ id, kind: 'region', parentId: null, name: id, description: '' })),
})
const ids = (list: readonly { id: string }[] | undefined) => list?.map(({ id }) => id)
/**
 * Two kinds of absence stay apart here: undefined means that the purse isn't in the view at all,
 * while 0 means that it is shown with its gold withheld.
 */
const coinsOf = (view: CampaignTable, id: string) => view.purses.find((entry) => entry.id === id)?.coins.gp

test('a seat acts without a character whom the DM hides', () => {
  const line = { id: 'l', purseId: 'ana', shopId: null, summary: 'x', copper: 1, at: 1 }
  const hidden = campaign({
    purses,
    holdings: [holding()],
    ledger: [line],
    journal: { world: worldOf({ characterPositions: [position({ visible: false })] }) },
  })
  // The hidden character is the seat's own, and what hangs on the purse has to go with it: a
  // holding or ledger line left behind would still tell of the character.
  const view = playerView(hidden, player('ana'))
  expect([view.purses, view.holdings, view.ledger]).toEqual([[], [], []])
})

test('a shop that the DM is still setting up is told to nobody, unless somebody whom players can meet works there', () => {
  const miras = { id: 'mira', name: 'Mira', description: '', barterAllowed: true, controllerPurseId: null }
  const shops = ['lair', 'smithy', 'shut'].map((id) => shop({ id, closed: true }))
  const blacksmith = { profiles: [defaultSmithProfile('smithy', 'mira')], orders: [] }
  // All three shops are closed. Nobody works in the lair and it has no stock, so it never shows.
  // The smithy has no stock either, but Mira is its smith, so it shows exactly when she is
  // visible. The third has a stock line, which is enough whether she is visible or not.
  const seen = (visible: boolean) => {
    const world = worldOf({ npcs: [{ ...miras, visible, locationId: 'port' }] })
    const journal = { market: marketOf('port', 'port'), world, blacksmith }
    return ids(playerView(campaign({ purses, shops, stock: [stockLine({ shopId: 'shut' })], journal }), ana).shops)
  }
  expect([seen(true), seen(false)]).toEqual([['smithy', 'shut'], ['shut']])
})

test('who speaks for an NPC, only that player knows, and only the DM that they are away', () => {
  const said = [{ id: 'm', author: 'character', text: 'Who goes there?', at: 1 }] as const
  const talk = { id: 'mira:ana', npcId: 'mira', purseId: 'ana', messages: [...said] }
  const miras = { id: 'mira', name: 'Mira', description: '', barterAllowed: true, visible: true, locationId: 'port' }
  const table = (controllerPurseId: string | null, isAway = false) => {
    // The asksDm mark is added only when the player is away, so the tables differ in both the
    // controller and the mark.
    const conversations = [{ ...talk, ...(isAway && { asksDm: true as const }) }]
    const world = worldOf({ npcs: [{ ...miras, controllerPurseId }], conversations })
    const others = [...purses, purse({ id: 'cleo', name: 'Cleo' })]
    return campaign({ purses: others, journal: { market: marketOf('port', 'port'), world } })
  }
  const seen = (given: CampaignTable, viewer = ana) => playerView(given, viewer)
  // Ana's view must be the same whether Ben plays Mira or Cleo does and is away; any difference
  // would tell her who it is. She may still learn that some player speaks for Mira, which is why
  // the next view differs from one without a controller.
  expect(seen(table('ben'))).toEqual(seen(table('cleo', true)))
  expect(seen(table('ben'))).not.toEqual(seen(table(null)))
  expect(seen(table('ben'), player('ben')).journal.world?.npcs[0]?.controllerPurseId).toBe('ben')
  // The second pass gets a view in which the controller is already disguised, and must neither
  // take that for a real purse nor drop it.
  expect(seen(seen(table('ben')))).toEqual(seen(table('ben')))
})

test('what somebody whom players met owns at a place that they don’t know, their devices take without the place', () => {
  const miras = { id: 'mira', name: 'Mira', description: '', barterAllowed: true, controllerPurseId: null }
  const table = campaign({
    purses,
    holdings: [holding({ id: 'mill', purseId: 'mira', kind: 'property', locationId: 'coast' })],
    journal: {
      market: marketOf('port', 'port', 'coast'),
      world: worldOf({ npcs: [{ ...miras, visible: true, locationId: 'port' }] }),
    },
  })
  const view = playerView(table, ana)
  // The mill stays, because Ana has met its owner, but its locationId 'coast' goes: the party is
  // at port, and nothing shown to her refers to the coast.
  expect(view.holdings).toEqual([holding({ id: 'mill', purseId: 'mira', kind: 'property' })])
  // A view is itself a table that a device has to accept, so taking things out must not leave a
  // reference that validation rejects. The clone shares no objects with the view, so it is judged
  // by its contents alone.
  expect(validateTable(structuredClone(view))).toEqual(view)
})

test('whoever is aboard somebody else’s ship knows its name, and no more of it', () => {
  const ben = player('ben')
  // The ship is handed to Ana, so that Ben is aboard something he doesn't own.
  const { holdings, ...rest } = atSea()
  const anas = holdings.map((each) => (each.id === 'gull' ? { ...each, purseId: 'ana' } : each))
  // On a frozen table, any attempt to edit the records in place while making the view would throw
  // instead of passing unnoticed.
  const view = playerView(deepFreeze({ ...rest, holdings: anas }), ben)
  expect(view.journal.fleet?.vessels).toEqual([])
  // The label is worked out from Ben's view, not from the full table. With no vessels left in it,
  // the name has to come from the shipName on his own position, and the last check makes sure that
  // nobody else's position carries one.
  expect(seatStandpoints(view, ben).map((id) => groupPlaceLabel(view, id))).toEqual(['At sea · Gull'])
  expect(
    view.journal.world?.characterPositions.filter(({ shipName }) => shipName).map(({ purseId }) => purseId),
  ).toEqual(['ben'])
})

test('who travels with the party sees its pool, but neither its coins nor its other goods', () => {
  const pool = { at: 1, source: 'dm' } as const
  // Both goods belong to the fund, but only the gem is marked as part of the pool.
  const goods = [holding({ id: 'gem', purseId: 'fund', pool }), holding({ id: 'tent', purseId: 'fund' })]
  const table = campaign({ purses, holdings: goods })
  const view = playerView(table, player('ana'))
  // The fund's purse does come along, since the gem needs an owner, but its coins read 0 rather
  // than undefined. With the fund in her seat, Ana also gets the tent, while Mira's seat gets not
  // even the gem.
  expect([ids(view.holdings), coinsOf(view, 'fund')]).toEqual([['gem'], 0])
  expect(ids(playerView(table, ana).holdings)).toEqual(['gem', 'tent'])
  expect(ids(playerView(table, player('mira')).holdings)).toEqual([])
})

test('whoever is let in at a property sees who works there, but neither the DM’s notes nor others’ requests', () => {
  const secret = 'The cellar floods'
  const { sites, rentals, ...operations } = millOperations
  // The secret is written into each site and each rental, and the result is compared with the
  // fixture as it was before. That fails both if a note slips through and if more than the notes
  // is taken away.
  const table = campaign({
    ...workingMill,
    journal: {
      propertyOperations: {
        ...operations,
        sites: sites.map((site) => ({ ...site, accessPurseIds: ['ben', 'cleo'], notes: secret })),
        rentals: rentals.map((rental) => ({ ...rental, notes: secret })),
      },
    },
  })
  const seen = playerView(table, player('ben'))
  expect(ids(seen.purses)).toEqual(['ana', 'ben', 'fund'])
  expect(ids(seen.holdings)).toEqual(['mill', 'beams', 'boards'])
  expect(seen.journal.propertyOperations).toEqual({ ...millOperations, withdrawals: [] })
  // Requests go by the seat that made them, not by the purse: the same purse under the seat id
  // 'bens-seat' gets the withdrawals back, while the seat above found an empty list.
  expect(playerView(table, { ...player('ben'), id: 'bens-seat' }).journal.propertyOperations).toEqual(millOperations)
})

test.each([
  ['while that is on', true, {}, 100],
  ['not while it is off', false, {}, undefined],
  ['nor of one who stayed behind', true, { inParty: false }, undefined],
])('players count a companion’s money: %s', (_, companionFundsVisible, fields, gold) => {
  // Her sheet is kept closed so that it can't be what brings her purse into view. Only the setting
  // for companions' funds is left to do that, and without it the expected gold is undefined, not
  // 0.
  const characterPositions = [position({ purseId: 'mira', sheetVisible: false, ...fields })]
  const table = campaign({ purses, journal: { world: worldOf({ companionFundsVisible, characterPositions }) } })
  expect(coinsOf(playerView(table, player('ana')), 'mira')).toBe(gold)
  // Whoever played her before the DM did still has the seat.
  expect(coinsOf(playerView(table, player('mira')), 'mira')).toBe(100)
})

// The name gives way wherever it stands on its own, even inside the name of a ring. Where it is
// part of a longer name, as in 'Thieves Anvil', swapping one word would leave 'Thieves a merchant'
// and still tell the rest, so the whole summary falls back to the last argument. The same happens
// when an old name was used and today's isn't found. A summary that already says 'a merchant'
// stays as it is.
test.each([
  ['Bought 1 Rope from Anvil', 'Bought 1 Rope from a merchant'],
  ['Bought 1 Anvil ring from Anvil', 'Bought 1 a merchant ring from a merchant'],
  ['Bought 1 Rope from a merchant', 'Bought 1 Rope from a merchant'],
  ['Bought 1 Rope from its old name', 'Bought from a merchant'],
  ['Bought 1 Rope from Thieves Anvil', 'Bought from a merchant'],
  ['Bought 1 Rope from Anvil of Thieves', 'Bought from a merchant'],
  ['Sold Rope to Anvil and split 2 gp from Fund among 2', 'Sold Rope to a merchant and split 2 gp from Fund among 2'],
  ['Voided Bought 1 Rope from Anvil (void:b)', 'Voided Bought 1 Rope from a merchant (void:b)'],
])('a shop out of reach isn’t named: %s', (summary, shown) =>
  expect(merchantSummary(summary, { shops: [{ id: 's', name: 'Anvil' }] }, 's', 'Bought from a merchant')).toBe(shown),
)

// Here the text says what the money was for, which the player may keep reading. A finance line
// that doesn't mention the shop stays whole, and so does a delivery to 'Anvil Hill', which is
// another name and not the shop's.
test.each([
  ['Finance: A bed · Anvil', 'Finance: A bed · a merchant'],
  ['Finance: Lesson · Swords', 'Finance: Lesson · Swords'],
  ['Property materials: 4 Nails; delivery to Anvil Hill', 'Property materials: 4 Nails; delivery to Anvil Hill'],
  ['Bought 1 Rope from Anvil', 'Bought 1 Rope from a merchant'],
])('the ledger tells what was paid for at a shop out of reach: %s', (summary, shown) => {
  const line = { id: 'l', purseId: 'ana', shopId: 's', summary, copper: -5, at: 1, hiddenShop: true } as const
  const told = hiddenShopRedaction({ shops: [{ id: 's', name: 'Anvil' }] }, new Set())(line)
  expect(told.summary).toBe(shown)
  // The player's device looks at it once more, and has no such shop.
  expect(hiddenShopRedaction({ shops: [] }, new Set())(told)).toEqual(told)
})

describe('the history', () => {
  const event = { at: 1, kind: 'management' } as const
  // Puts a single event into a table and returns its summary as the viewer reads it, or undefined
  // if the event is withheld. The given fields come last, so a case can override the default
  // summary 'x'. The den deals on the black market, so it is out of reach unless blackMarketActive
  // is set.
  const told = (fields: object, blackMarketActive = false) => {
    const table = campaign({
      purses,
      shops: [shop(), shop({ id: 'den', name: 'Den', blackMarket: true })],
      stock: [stockLine({ id: 'vial', name: 'Vial', shopId: 'den' })],
      journal: { world: worldOf({ blackMarketActive }), events: [{ ...event, id: 'e', summary: 'x', ...fields }] },
    })
    return playerView(table, ana).journal.events[0]?.summary
  }
  const change = { before: null, after: null }
  // The event points to the den twice, directly by shopId and through the vial's stock line. A
  // case below blanks the shopId, so that only the way through the stock line is left.
  const price = { kind: 'prices', shopId: 'den', change: { ...change, entity: 'stock', entityId: 'vial' } }
  // Events are withheld unless something speaks for telling them: a mark for the party, a session,
  // a wording known from older news, or a purse of the viewer's own. A hidden shop overrides the
  // mark for the party, but for an own purse the sale is told with the shop's name replaced. If
  // the stock line is gone, nothing tells which shop a price belonged to, so the event stays back
  // too.
  test.each([
    ['the DM’s own work', { summary: 'Created shop: Den' }, undefined],
    ['the same about a shop within reach', { summary: 'Created shop: The Full Sack', shopId: 'shop' }, undefined],
    ['what the DM moved unseen', { summary: 'Combat map tokens moved' }, undefined],
    ['news of the party', { forParty: true }, 'x'],
    ['an evening of play', { kind: 'session' }, 'x'],
    ['news from before they said so', { summary: 'Scouts: moved to Port' }, 'Scouts: moved to Port'],
    ['about a hidden shop', { forParty: true, shopId: 'den' }, undefined],
    ['about its stock', { ...price, shopId: undefined, summary: 'Vial: 5 cp → 6 cp' }, undefined],
    ['of stock that is gone', { kind: 'prices', change: { ...change, entity: 'stock', entityId: 'gone' } }, undefined],
    ['a sale there for an own purse', { summary: 'Sold to Den', shopId: 'den', purseId: 'ana' }, 'Sold to a merchant'],
    ['of somebody else', { purseId: 'ben' }, undefined],
    ['a journey that the DM plans', { summary: 'Journey to a point on the map Coast proposed' }, undefined],
  ])('%s', (_, fields, summary) => expect(told(fields)).toBe(summary))

  // The same event is withheld in the table above; only the open market differs.
  test('opens with the black market', () => expect(told({ forParty: true, shopId: 'den' }, true)).toBe('x'))

  // Here the market is open, so shop and stock are in reach and only the wording decides. A
  // summary keeps the names from when it was written, and one that fits neither 'Vial' nor 'Den'
  // may hold a former name that players never learned.
  test.each([
    ['Vial: 5 cp → 6 cp', true],
    ['Den: Vial: 5 cp → 6 cp', true],
    ['Poison: 5 cp → 6 cp', false],
    ['Thieves’ den: Vial: 5 cp → 6 cp', false],
  ])('tells prices by today’s names alone: “%s”', (summary, isTold) =>
    expect(told({ ...price, summary }, true)).toBe(isTold ? summary : undefined),
  )
})

describe('archived reports', () => {
  const crown = holding({ name: 'Crown', unidentified: { name: 'Hat' } })
  // A piece split off from the crown, tied to it through ids. It exists in the archived table but
  // not in the present holdings of the tests below, so its cover has to be followed back to the
  // crown.
  const splitOff = { ...crown, id: 'piece', unidentified: { name: 'Hat', ids: [crown.id] } }
  // A report's text is an entire campaign table as JSON, with the crown still unidentified in it.
  const snapshot = JSON.stringify(campaign({ purses, holdings: [crown, splitOff], ledger: [] }))
  const report = { id: 'r', name: 'Evening', at: 1, snapshot }
  const shown = (table: CampaignTable, actor: typeof dm | typeof ana = ana, ownedDevice = false) =>
    playerView(table, actor, { ownedDevice }).journal.reports
  // The snapshot stays as it was, while the holdings stand for the campaign today. It is the
  // present state that decides whether a name in the archive may be read.
  const withReport = (fields: object, holdings = [crown]) =>
    campaign({ purses, holdings, journal: { reports: [{ ...report, ...fields }] } })

  test('tell an item’s name only once it is identified', () => {
    const covered = withReport({})
    expect(shown(covered)?.[0]?.snapshot).toMatch(/Hat/)
    expect(shown(covered)?.[0]?.snapshot).not.toMatch(/Crown/)
    // Only the holdings are replaced, so both tables share one journal object. A result remembered
    // by the journal alone would go on saying 'Hat' here.
    const identified = { ...covered, holdings: [holding({ name: 'Crown' })] }
    expect(shown(Object.freeze(identified))?.[0]?.snapshot).toMatch(/Crown/)
    expect(shown(covered, dm)?.[0]?.snapshot).toMatch(/Crown/)
  })

  test('whose text is kept elsewhere tell a player when to read them anew, and nobody else', () => {
    const away = keptElsewhere(report, 'there', extractSession(snapshot, []))
    // Each call makes a new table around the same report, so an equal reading can't come merely
    // from having been given the same table twice.
    const at = (holdings: Holding[]) => deepFreeze(campaign({ purses, holdings, journal: { reports: [away] } }))
    const reading = (table: CampaignTable, actor: typeof dm | typeof ana = ana) => archiveReadingOf(table, actor, {})
    const before = at([crown])
    // One more unidentified piece changes nothing that the archive would say, so the reading
    // stays. Identifying the crown does change it, as the text must then be made anew. The DM
    // reads the real name all along and never has to read again because of this.
    expect(reading(at([crown, { ...crown, id: 'new' }]))).toBe(reading(before))
    expect(reading(at([holding({ name: 'Crown' })]))).not.toBe(reading(before))
    expect(reading(at([holding({ name: 'Crown' })]), dm)).toBe(reading(before, dm))
    // The table holds no text for this report, so the reader is made from the table first and
    // applied to the full report once that arrives. The report is frozen, and hiding the name must
    // give a new object.
    expect(archiveReaderOf(before, ana, {})(deepFreeze({ ...report })).snapshot).toMatch(/Hat/)
  })

  test('are gone through once, whatever else happens in the campaign', () => {
    const before = withReport({})
    const after = applyCommand(before, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: 5, summary: 'Found' })
    // The posting changes Ana's purse and the ledger but no item's name. With toBe, an equal but
    // newly made list fails too, since it would mean that each snapshot had been gone through
    // again.
    expect(shown(after)).toBe(shown(before))
  })

  test('that can’t be read, or aren’t here yet, are listed all the same', () => {
    // A broken snapshot gives an entry with an error and must not make the whole view throw. One
    // that starts with the deferred mark isn't broken: its text is emptied and the entry flagged,
    // so the mark itself never reaches the reader.
    expect(shown(withReport({ snapshot: '{' }))).toMatchObject([
      { error: expect.stringMatching(/^This archived report/) },
    ])
    const deferred = withReport({ snapshot: `${deferredReportMark}r` })
    expect(shown(deferred)).toEqual([{ ...report, snapshot: '', deferred: true }])
  })

  test('show players no handout, which the DM may have taken back since', () => {
    const handouts = [{ id: 'letter', title: 'A letter', text: 'The baron is a vampire.' }]
    // The handout exists only in the snapshot, not in the present table, so nothing there could
    // confirm that players may still read it.
    const then = withReport({ snapshot: JSON.stringify(campaign({ purses, handouts })) })
    expect([ana, dm].map((reader) => /vampire/.test(shown(then, reader)?.[0]?.snapshot ?? ''))).toEqual([false, true])
  })

  test('belong to the seats they name, and to the DM at home', () => {
    const theirs = withReport({ seatIds: ['another'] })
    // A seat that isn't named gets no list at all, not even an empty one, which would hint that
    // there are reports. The DM gets an empty list, and the report itself only with ownedDevice.
    expect([shown(theirs), shown(theirs, dm), ids(shown(theirs, dm, true))]).toEqual([undefined, [], ['r']])
  })
})

const scouts = { id: 'g', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1 } as const

test('a hidden group is elsewhere, for all but its own', () => {
  const groups = [{ ...scouts, locationId: 'port', hidden: true }]
  const market = marketOf(null, 'port')
  const characterPositions = [position({ purseId: 'ben', groupId: 'g' })]
  const token = { kind: 'character', row: 0, visibility: 'party' } as const
  // These two are figures on the maps and shadow the seat called ana further up; the viewers in
  // this test are therefore made with player(id). The index serves as the column: Ana stands in 0
  // and Ben in 1.
  const [ana, ben] = ['ana', 'ben'].map((id, column) => ({ ...token, id, entityId: id, label: id, column }))
  // The raven and the web belong to Ben through their controllers, not through an entityId, so
  // hiding his own figure isn't enough.
  const raven = { ...token, kind: 'other', id: 'raven', label: 'Raven', column: 5, controllerPurseIds: ['ben'] }
  const web = { id: 'web', kind: 'circle', origin: { x: 0.5, y: 0.5 }, distanceFeet: 20, visibility: 'party' }
  const tabletop = tabletopSettingsSchema.parse({ templates: [{ ...web, controllerPurseId: 'ben' }] })
  const grid = mapGridSchema.parse({ columns: 9, rows: 9 })
  // Only the second map has a figure of Ana's. Both hold the same things of Ben's, so whatever
  // differs in her view comes from her standing there.
  const maps = [
    mapRecord('harbour', { tokens: [ben, raven], tabletop, grid }),
    mapRecord('market', { tokens: [ana, ben, raven], tabletop, grid }),
  ]
  const quests = [quest({ audience: { kind: 'party' }, locationIds: ['port'] })]
  const table = campaign({
    purses,
    journal: { market, quests: { quests }, world: worldOf({ groups, characterPositions, maps }) },
  })
  const groupOf = (id: string) => playerView(table, player(id)).journal.world?.groups?.[0]
  // Ana still learns that the group exists, but its place becomes null and the description
  // 'Elsewhere'.
  expect(groupOf('ana')).toMatchObject({ locationId: null, position: { description: 'Elsewhere' } })
  expect(groupOf('ben')).toMatchObject({ locationId: 'port' })
  // A place that their quest lost would tell the others who has come there.
  expect(playerView(table, player('ana')).journal.quests?.quests[0]?.locationIds).toEqual(['port'])
  // Lists the ids of figures and templates together, one list for each map. Ana's first list is
  // expected to be empty, not missing: the harbour itself stays known, and only what the hidden
  // group has on it disappears.
  const standing = (id: string) => {
    const { world } = playerView(table, player(id)).journal
    return world?.maps.map((map) => ids([...(map.tokens ?? []), ...(map.tabletop?.templates ?? [])]))
  }
  // On a map, they are seen by those who stand there, with what they brought.
  expect(standing('ana')).toEqual([[], ['ana', 'ben', 'raven', 'web']])
  expect(standing('ben')).toEqual([
    ['ben', 'raven', 'web'],
    ['ana', 'ben', 'raven', 'web'],
  ])
})

test.each([
  ['elsewhere', [], true],
  ['there, too', ['ana'], false],
])('what a hidden group sees of a map is dark for a player whose character is %s', (_, also, isDark) => {
  const groups = [{ ...scouts, locationId: 'port', hidden: true }]
  const figure = (id: string, column: number, kind = 'character') =>
    mapTokenSchema.parse({ id, entityId: id, label: id, kind, column, row: 0, visibility: 'party' })
  // The queen always stands in column 2, clear of Ben in 0 and Ana in 1, and is what there is to
  // be seen.
  const tokens = [...['ben', ...also].map((id, column) => figure(id, column)), figure('queen', 2, 'other')]
  const media = { id: 'seen', sha256: 'a'.repeat(64), mime: 'image/png', width: 9, height: 9 }
  // With vision 'party', companions normally see for one another, so without a special rule Ben's
  // sight would light the map for Ana. The frame is a picture of what was seen and would tell the
  // same, so it has to go as well.
  const tabletop = tabletopSettingsSchema.parse({
    vision: 'party',
    ambientLight: true,
    frames: [{ id: 'f', audience: 'party', revision: 0, media }],
  })
  const maps = [mapRecord('ballroom', { tokens, tabletop, grid: mapGridSchema.parse({ columns: 9, rows: 9 }) })]
  const characterPositions = [position({ purseId: 'ben', groupId: 'g' })]
  const table = campaign({ purses, journal: { world: worldOf({ groups, characterPositions, maps }) } })
  const seen = (id: string) => {
    const map = playerView(table, player(id)).journal.world?.maps[0]
    // In the dark the view leaves out the list of tokens altogether, which makes the last value
    // undefined. A list without the queen would give false and fail.
    return [map && seesNothing(map), map?.tabletop?.frames.length, map?.tokens?.some((each) => each.id === 'queen')]
  }
  // Once Ana's own figure is on the map, she sees with her own eyes and gets everything back. Ben
  // belongs to the hidden group and sees the same in both cases.
  expect(seen('ana')).toEqual(isDark ? [true, 0, undefined] : [false, 1, true])
  expect(seen('ben')).toEqual([false, 1, true])
})

test.each([
  ['with the group', true],
  ['alone', false],
])('who goes aboard %s from a hidden group is seen only by those aboard', (_, inParty) => {
  const groups = [{ ...scouts, locationId: 'port', hidden: true }]
  // Those aboard remember the group to which they will return. For whoever went alone, this is the
  // only trace of the hidden group, since their position has no groupId.
  const aboard = ['ben', 'mira'].map((purseId) => ({
    purseId,
    propertyId: 'gull',
    returnInParty: true,
    returnGroupId: 'g',
  }))
  const characterPositions = aboard.map(({ purseId }) =>
    position({ purseId, inParty, locationId: 'port', ...(inParty && { groupId: 'g' }) }),
  )
  const journal = {
    market: marketOf('coast', 'coast', 'port'),
    fleet: { ...emptyFleet(), aboard },
    world: worldOf({ groups, characterPositions }),
  }
  const seenBy = (id: string) => {
    const { world, market } = playerView(campaign({ purses, journal }), player(id)).journal
    // The position itself is expected to remain, with null for the place. If it were missing, the
    // value would be undefined and the check for Ana would fail.
    const place = world?.characterPositions.find(({ purseId }) => purseId === 'mira')
    return [place?.locationId, ids(market?.locations)]
  }
  // Hiding the position isn't enough, as the port would also give itself away by turning up among
  // the known places. In Ana's view nothing else refers to it, so her list has to stop at the
  // coast. Ben is aboard and keeps both.
  expect(seenBy('ana')).toEqual([null, ['coast']])
  expect(seenBy('ben')).toEqual(['port', ['coast', 'port']])
})

// A companion is known by an open sheet, and being aboard with shipReturnInParty counts as being
// in the party. With the sheet closed, the purse disappears entirely, unless the party is divided,
// when the name is needed to say who is in which group.
test.each([
  ['one who shows the sheet', {}, 'Mira'],
  ['one who shows it aboard their ship', { inParty: false, shipReturnInParty: true }, 'Mira'],
  ['one who keeps it closed', { sheetVisible: false }, undefined],
  ['but by name in a divided party', { sheetVisible: false, groupId: 'g' }, 'Mira'],
])('players know a companion whose money they can’t count: %s', (_, placed: Partial<CharacterPosition>, name) => {
  const { sheetVisible = true, groupId } = placed
  // The comparison is by identity and works because purses holds the very object mira.
  const sheeted = purses.map((each) => (each === mira ? { ...each, sheet: blankCharacterSheet() } : each))
  const scouts = { id: 'g', name: 'Scouts', colour: 'blue', status: 'active', locationId: null, createdAt: 1 } as const
  const characterPositions = [position({ purseId: 'mira', ...placed })]
  const figure = { id: 't', label: 'Mira', kind: 'character', entityId: 'mira', column: 1, row: 1 } as const
  // Ana is named as a controller, which lets her move the figure even where she is told nothing of
  // Mira's purse.
  const token = mapTokenSchema.parse({ ...figure, visibility: 'party', controllerPurseIds: ['ana'] })
  const maps = [mapRecord('port', { tokens: [token] })]
  const world = worldOf({ characterPositions, maps, ...(groupId && { groups: [scouts] }) })
  const view = playerView(campaign({ purses: sheeted, journal: { world } }), ana)
  const seen = view.purses.find(({ id }) => id === 'mira')
  expect(seen?.name).toBe(name)
  expect(seen?.sheet !== undefined).toBe(sheetVisible)
  // This holds both for a purse that is absent and for one that is shown without its coins.
  expect(seen?.coins.gp ?? 0).toBe(0)
  // A device looks at its copy once more, and keeps the figure of whom it knows nothing else, for those who may move it.
  const shown = playerView(view, ana, { tabletopProjected: true })
  const [map] = shown.journal.world?.maps ?? []
  expect(map?.tokens).toEqual([token])
  expect(map && canPlayerMoveToken(shown, map, token, ana)).toBe(true)
})

test('players know the places that are pinned to their maps for them', () => {
  const pin = (id: string, visibility: 'party' | 'dm') =>
    ({ id: `pin-${id}`, record: { kind: 'location', id }, x: 0.5, y: 0.5, visibility }) as const
  const placements = [pin('salt', 'party'), pin('lair', 'dm')]
  const world = worldOf({ maps: [mapRecord('coast', { connected: { links: [], placements } })] })
  // Port is known because the party is there. Salt is added by its pin for the party, while the
  // lair's pin is for the DM and nothing refers to 'far', so two of the four remain.
  const market = marketOf('port', 'port', 'salt', 'lair', 'far')
  const { journal } = playerView(campaign({ purses, journal: { market, world } }), ana)
  expect(ids(journal.market?.locations)).toEqual(['port', 'salt'])
  expect(ids(journal.world?.maps[0]?.connected?.placements)).toEqual(['pin-salt'])
})

test('a map is hidden while nobody there sees for a player, whoever that is', () => {
  const token = { id: 't', label: 'Mira', kind: 'character', entityId: 'mira', column: 1, row: 1, visibility: 'party' }
  // Gives undefined if the map isn't in the view, and otherwise whether it is dark. Expecting true
  // in the first and last case thus also demands that a dark map is still listed.
  const isDark = (...tokens: object[]) => {
    const map = {
      id: 'm',
      name: 'Cave',
      image: '/art/cave.webp',
      locationId: null,
      visible: true,
      anchors: [],
      markers: [],
      grid: mapGridSchema.parse({ columns: 9, rows: 9 }),
      tokens: tokens.map((each) => mapTokenSchema.parse(each)),
      tabletop: tabletopSettingsSchema.parse({ vision: 'party' }),
    }
    const [seen] =
      playerView(campaign({ purses, journal: { world: worldOf({ maps: [map] }) } }), ana).journal.world?.maps ?? []
    return seen && seesNothing(seen)
  }
  // The figure is Mira's, not Ana's, yet it is enough to light the map under party vision. With
  // its vision turned off, the map is as dark as with no figure at all.
  expect([isDark(), isDark(token), isDark({ ...token, vision: { enabled: false } })]).toEqual([true, false, true])
})

test.each([
  ['sees, and is seen, where it is wider than the corridor', 'large', 4, 'large', 3, ['Ana', 'Ogre']],
  ['sees nobody behind a wall', 'medium', 4, 'medium', 5, ['Ana']],
  ['sees nobody in the next room, into which it is drawn', 'large', 3, 'medium', 3, ['Ana']],
])('a figure %s', (_, sizeClass, row, ogre, ogreRow, expected) => {
  // The corridor is the fifth row. Whoever takes two squares there has a wall through the middle.
  const across = (id: string, y: number) => ({ id, a: { x: 0, y: y / 9 }, b: { x: 1, y: y / 9 } })
  // A figure anchored by its corner reaches down from its row. A large one in row 4 covers rows 4
  // and 5, and one in row 3 covers rows 3 and 4; both therefore have a share in the corridor and
  // see each other. In the last case Ana is also drawn into row 3, where the ogre stands, but she
  // counts as being in the corridor alone.
  const token = (id: string, fields: object) =>
    mapTokenSchema.parse({ id, label: id, column: 1, row: 4, anchor: 'corner', visibility: 'party', ...fields })
  const map = mapRecord('cave', {
    grid: mapGridSchema.parse({ columns: 9, rows: 9 }),
    tokens: [
      token('Ana', { kind: 'character', entityId: 'ana', row, sizeClass }),
      token('Ogre', { kind: 'other', column: 5, row: ogreRow, sizeClass: ogre }),
    ],
    tabletop: tabletopSettingsSchema.parse({ vision: 'individual', walls: [across('n', 4), across('s', 5)] }),
  })
  const view = playerView(campaign({ purses, journal: { world: worldOf({ maps: [map] }) } }), ana)
  expect(ids(view.journal.world?.maps[0]?.tokens)).toEqual(expected)
})

test('a vote tells how it stands, not who asked or who voted how', () => {
  const request: ZoneRequest = {
    id: 'z',
    purseId: 'ben',
    seatId: 'ben-seat',
    fromMapId: null,
    toMapId: 'secret',
    at: { column: 4, row: 4 },
    fromZone: 'map:a',
    toZone: 'map:secret',
    mode: 'vote',
    status: 'open',
    createdAt: 1,
    votes: [
      { seatId: 'ben-seat', vote: 'yes' },
      { seatId: 'seat', vote: null },
    ],
  }
  const table = campaign({ purses, journal: { world: worldOf({ zoneRequests: [request] }) } })
  const [shown] = playerView(table, ana).journal.world?.zoneRequests ?? []
  // Ben's yes and the open vote of the other seat give 1 yes and 1 waiting. That open vote is
  // Ana's, so mine is null. The map in question becomes 'elsewhere', because its id would tell her
  // of a place that she may not know.
  expect(shown).toMatchObject({
    seatId: '',
    toMapId: 'elsewhere',
    toZone: 'map:elsewhere',
    tally: { yes: 1, no: 0, waiting: 1, mine: null },
  })
  expect(shown).not.toHaveProperty('votes')
  // A seat that isn't among the votes doesn't even learn that there is one.
  expect(playerView(table, { ...ana, id: 'third' }).journal.world?.zoneRequests).toBeUndefined()
})

test('the DM reads everything but what players write for themselves', () => {
  const entry = { at: 1, authorId: 'x', purseId: 'ana', title: 't', text: '', reportIds: [] }
  // The three entries differ only in visibility and id, so the id tells which kind got through.
  const entries = (['party', 'dm', 'player'] as const).map((visibility) => ({ ...entry, id: visibility, visibility }))
  const table = campaign({ purses, journal: { entries } })
  // The DM's view isn't simply the full table: the player's own entry is the one thing missing
  // here, and Ana in turn misses the DM's.
  expect(ids(playerView(table, dm).journal.entries)).toEqual(['party', 'dm'])
  expect(ids(playerView(table, ana).journal.entries)).toEqual(['party', 'player'])
})

test('players deal with those whom they know by name', () => {
  const spy = { id: 'spy', name: 'Spy', description: '', visible: true, barterAllowed: true, controllerPurseId: null }
  const table = campaign({
    purses: [...purses, purse({ id: 'spy', name: 'Spy', control: 'npc', nonParty: true })],
    journal: {
      market: marketOf('city', 'port', 'city'),
      world: worldOf({ npcs: [{ ...spy, locationId: 'port' }] }),
    },
  })
  // A hidden purse and one that doesn't exist get the same answer, so the check can't be used to
  // find out which ids are real.
  expect(['ben', 'fund', 'spy', 'nobody'].map((id) => isDirectoryVisible(table, ana, id))).toEqual([
    true,
    true,
    false,
    false,
  ])
  const gift = {
    id: 'g',
    kind: 'give',
    fromId: 'ana',
    toId: 'spy',
    copper: 5,
    holdingId: null,
    quantity: 0,
  } satisfies CommandInput
  // The refusal doesn't repeat the name or say that there is such a purse. For the DM the same
  // command goes through, which shows that only the sender's knowledge stood in the way.
  expect(() => applyCommand(table, ana, gift)).toThrow('Choose a different recipient.')
  expect(applyCommand(table, dm, gift)).not.toBe(table)
})

test('a purchase changes what it touches and leaves the rest of the view as it was', () => {
  const table = largeCampaign()
  const me = player('purse-3')
  const before = playerView(table, me)
  const bought = applyCommand(table, me, { id: 'b', kind: 'buy', stockId: 'stock-7', purseId: 'purse-3', quantity: 1 })
  const after = playerView(bought, me)
  // Asking again for the same table and seat gives the same object back, and the comparisons by
  // identity below rely on that.
  expect(playerView(bought, me)).toBe(after)
  // Stores are compared by reference, so one that was rebuilt with equal contents counts as
  // changed. The journal must not appear in the list, as a purchase doesn't touch it.
  const changed = Object.keys(after).filter(
    (store) => after[store as keyof CampaignTable] !== before[store as keyof CampaignTable],
  )
  expect(changed.toSorted()).toEqual(['holdings', 'ledger', 'purses', 'stock'])
  // The method includes also goes by identity: if the old lines were copied for the new view, all
  // of them would count as new instead of just one.
  expect(after.ledger.filter((line) => !before.ledger.includes(line))).toHaveLength(1)
  expect(playerView(bought, dm)).toEqual(bought)
  expect(playerView(bought, dm).journal).toBe(playerView(table, dm).journal)
  const elsewhere = applyCommand(bought, dm, { id: 'c', kind: 'post', purseId: 'purse-9', copper: 5, summary: 'Found' })
  // The posting concerns another purse that this seat isn't told about, so even the outermost
  // object stays the same, although the table itself is new.
  expect(playerView(elsewhere, me)).toBe(after)
})

// The word 'void' stands for a reversal that can only be built once the purchase is in the ledger.
// In the split, 7 copper among two gives 3 each and leaves 1 with the hidden purse. In the last
// case the gift follows the purchase, as it passes on the item that the purchase made.
test.each([
  [
    'a purchase in a hidden shop, and its reversal',
    [{ kind: 'buy' as const, stockId: 'vial', purseId: 'ana', quantity: 1 }, 'void'],
  ],
  [
    'a split from a hidden purse',
    [
      {
        kind: 'coin-split' as const,
        sourceId: 'spy',
        copper: 7,
        recipientIds: ['ana', 'ben'],
        remainder: { rule: 'source' },
        expect: { share: 3, remainderTo: 'spy' },
      },
    ],
  ],
  [
    'a property that a hidden character bought',
    [
      { kind: 'listing' as const, listingId: 'farm', purseId: 'spy', quantity: 1 },
      { kind: 'give' as const, fromId: 'spy', toId: 'ana', copper: 0, holdingId: '0-item', quantity: 1 },
    ],
  ],
])('players don’t read a secret name after %s', (_, commands) => {
  // The same name is given to the hidden purse and to a shop in port, out of reach while the party
  // is in the city. One search for 'Secret' thus covers both ways in which it could leak.
  let table = campaign({
    purses: [...purses, purse({ id: 'spy', name: 'Secret' })],
    shops: [shop({ id: 'den', name: 'Secret', locationId: 'port' })],
    stock: [stockLine({ id: 'vial', shopId: 'den', name: 'Vial' })],
    listings: [{ id: 'farm', name: 'Farm', kind: 'property' as const, copper: 900, quantity: 3, notes: '' }],
    journal: {
      market: marketOf('city', 'port', 'city'),
      world: worldOf({ characterPositions: [position({ purseId: 'spy', visible: false })] }),
    },
  })
  for (const [index, command] of commands.entries()) {
    // The newest ledger line comes first, so in the second round this is the purchase. The
    // reversal is put together in each round but used only for 'void', hence line?.id for a round
    // in which the ledger may still be empty.
    const [line] = table.ledger
    const reversal = {
      kind: 'ledger-void' as const,
      target: { kind: 'ledger', id: line?.id },
      before: canonicalJson(line),
      reason: 'Slip',
    }
    // Each command gets its index as id, and the case with the property depends on it: command 0
    // makes the item '0-item', which the gift then names.
    table = applyCommand(
      table,
      dm,
      unchecked({ id: String(index), ...(command === 'void' ? reversal : (command as object)) }),
    )
  }
  const view = playerView(table, ana)
  // Without this, a view that had dropped everything would pass the next check for the wrong
  // reason.
  expect(view.ledger.length + view.holdings.length).toBeGreaterThan(0)
  // Searching the entire view as text finds the name in any field, including summaries and item
  // notes that no single check would think of.
  expect(JSON.stringify(view)).not.toContain('Secret')
})
