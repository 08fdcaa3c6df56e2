/*
 * Applies sample edits in two ways and compares the campaigns: directly, as a device does, and as
 * a patch that went through JSON and `applyCommand`, as in a room. One campaign is built while the
 * module loads and serves as the starting point throughout; `rows` holds the edits by file and
 * function, and `cases` flattens them for the tests. Later tests use `fromDevices`, which makes
 * each patch from that same starting campaign and applies them one after another, so the later
 * ones arrive at a campaign they didn't know. The last test compares the rows with the directory.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { normalizeImportedSheet } from '#model/records/characters/imported-sheet.ts'
import { findById } from '#model/base/index-of-id.ts'
import { emptyCoins } from '#model/base/money/coins.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import { emptyFleet } from '#model/records/fleet/fleet-state.ts'
import { normalizeHandouts } from '#model/records/notes/handout.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { tokenAtFingerprint } from '#model/rules/maps/token-squares.ts'
import { refuse } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { campaign, dm, holding, player, position, purse, quest, shop, stockLine } from '#model/testing/campaign.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { sameSubstance } from '#model/testing/random/same-substance.ts'
import { gull } from '#model/testing/ship.ts'
import { playerView } from '#model/view/player-view.ts'
import { listBookArticles, saveBook } from '../db/library.ts'
import { applyEdit, type CampaignEdit } from '../rules/apply-edit.ts'
import { starterCatalogItems } from '../rules/starter-catalog.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import * as characterEdits from './character-edits.ts'
import * as handoutEdits from './handout-edits.ts'
import * as holdingEdits from './holding-edits.ts'
import * as marketEdits from './market-edits.ts'
import type * as loanEdits from './loans.ts'
import type * as messageEdits from './message-edits.ts'
import * as priceEdits from './price-edits.ts'
import * as purseEdits from './purse-edits.ts'
import * as shopEdits from './shop-edits.ts'
import * as stockEdits from './stock-edits.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/*
 * A change by hand leaves the same campaign on a device and in a shared room, where it travels as a patch and all that
 * follows from a change follows once more. Every edit has its row here: the type check asks for it.
 */

interface EditModules {
  'character-edits.ts': typeof characterEdits
  'handout-edits.ts': typeof handoutEdits
  'holding-edits.ts': typeof holdingEdits
  'loans.ts': typeof loanEdits
  'market-edits.ts': typeof marketEdits
  'message-edits.ts': typeof messageEdits
  'price-edits.ts': typeof priceEdits
  'purse-edits.ts': typeof purseEdits
  'shop-edits.ts': typeof shopEdits
  'stock-edits.ts': typeof stockEdits
}

/**
 * The result type is given up so that edits with different results fit into one list.
 */
type Edit = CampaignEdit<unknown>
/**
 * The text stands in for edits that don't travel as patches; such a function still needs its row,
 * but yields no case.
 */
type Row = readonly Edit[] | 'rooms have a command'
/**
 * Keeps the exports that return an edit or a promise of one and maps the others to `never`, which
 * drops their key. So `newPurseTemplate` needs no row. `never` as the parameters lets functions
 * match whatever arguments they take.
 */
type EditsOf<Module> = {
  [Name in keyof Module as Module[Name] extends (...input: never) => Edit | Promise<Edit> ? Name : never]: Row
}
/**
 * No key is optional, so a new edit in a listed module fails the type check until it has a row.
 */
type Rows = { [File in keyof EditModules]: EditsOf<EditModules[File]> }

/** Everything that may hang on a character, an item or a shop hangs on these. */
function livelyCampaign(): CampaignTable {
  // The parts that get additions are taken out; `stores` goes into the new campaign with only some
  // of its lists extended.
  const { journal, holdings, purses, ...stores } = randomCampaign()
  const { world = emptyWorld(), fleet = emptyFleet(), propertyOperations = emptyPropertyOperations() } = journal
  // Taken by position. The `flatMap` below skips those that don't exist, and sites after the third
  // don't get into the campaign.
  const [mill, ship, skiff] = propertyOperations.sites
  // Shared by ana and cleo, who both claim the pooled gem. Removing the gem or cleo thus meets
  // records that refer to them.
  const claim = { holdingId: 'gem', choice: 'need', at: 1, by: 'player', commandId: 'c' } as const
  const mira = { id: 'mira', name: 'Mira', description: '', locationId: 'port', visible: true, barterAllowed: false }
  // The pin's id comes from the record it points to: `skiff` gets `skiff-pin`. Removing that
  // record leaves a pin that has to be dealt with.
  const pin = (kind: 'shop' | 'npc' | 'property', id: string) =>
    ({ id: `${id}-pin`, x: 0, y: 0, record: { kind, id }, visibility: 'party' }) as const
  const isShown = { links: [], placements: [pin('shop', 'shop'), pin('npc', 'mira'), pin('property', 'skiff')] }
  const table = campaign({
    ...stores,
    shops: [...stores.shops, shop({ id: 'empty' })],
    purses: [
      ...purses.map((one) => (one.id === 'ana' ? { ...one, profileId: 'profile' } : one)),
      purse({ id: 'hemi', name: 'Hemi' }),
    ],
    holdings: [
      ...holdings,
      holding({ id: 'gem', purseId: 'fund', quantity: 2, pool: { at: 1, source: 'dm' } }),
      holding({ id: 'bone', purseId: 'cleo', name: 'Wand of Woe', unidentified: { name: 'Twig' } }),
      holding({ id: 'boots', purseId: 'cleo', requiresAttunement: 'Requires attunement', attuned: true }),
    ],
    handouts: normalizeHandouts([{ id: 'letter', title: 'A letter', text: 'Come.' }]),
    sheets: [normalizeImportedSheet({ edition: '2014', purseId: 'cleo' })].flatMap((sheet) => sheet ?? []),
    journal: {
      ...journal,
      fleet: { ...fleet, vessels: [gull, { ...gull, propertyId: 'skiff' }] },
      propertyOperations: {
        ...propertyOperations,
        sites: [mill, ship, skiff].flatMap((site) => (site ? { ...site, accessPurseIds: ['cleo'] } : [])),
        postal: { ...propertyOperations.postal, offices: [{ shopId: 'shop', allowTown: true }] },
      },
      lootClaims: { claims: ['ana', 'cleo'].map((purseId) => ({ ...claim, purseId })) },
      quests: { quests: [quest({ audience: { kind: 'characters', purseIds: ['ana', 'cleo'] } })] },
      market: {
        locations: [
          { id: 'coast', name: 'Coast', kind: 'region', parentId: null, description: '' },
          { id: 'port', name: 'Port', kind: 'city', parentId: 'coast', description: '' },
        ],
        currentLocationId: 'port',
      },
      world: {
        ...world,
        npcs: [{ ...mira, controllerPurseId: null }],
        characterPositions: ['ana', 'ben', 'cleo'].map((purseId) => position({ purseId, locationId: 'port' })),
        maps: world.maps.map((map): typeof map => {
          // Only the map `field` is dressed up, and only if it has a tabletop; the others pass
          // through unchanged.
          if (map.id !== 'field' || !map.tabletop) return map
          // Hands ben's token to cleo, whose request to leave this map is added below.
          const tokens = map.tokens?.map((one) => (one.id === 'ben-token' ? { ...one, entityId: 'cleo' } : one))
          return {
            ...map,
            ...(tokens && { tokens }),
            tabletop: { ...map.tabletop, vision: 'party' },
            connected: isShown,
          }
        }),
      },
    },
  })
  const asked = { id: 'r', purseId: 'cleo', seatId: 's', fromMapId: 'field', toMapId: 'cave', mode: 'vote' } as const
  const way = { fromZone: 'zone:camp', toZone: 'map:cave', status: 'open', at: { column: 1, row: 1 } } as const
  // The fingerprint is taken from the finished table, token included. That is why the campaign is
  // put together a second time, with the request added.
  const request = { ...asked, ...way, createdAt: 1, tokenAt: tokenAtFingerprint(table, 'cleo', 'field') }
  return campaign({
    ...table,
    journal: { ...table.journal, world: { ...(table.journal.world ?? emptyWorld()), zoneRequests: [request] } },
  })
}

/**
 * Shared by the tests and never rebuilt. Edits and commands must return new tables; a change in
 * place would leak into the cases after it.
 */
const table = inIdOrder(livelyCampaign())
/**
 * Stops with the missing id in the message, instead of letting undefined slip into an edit.
 */
const stored = <T extends { id: string }>(list: readonly T[], id: string): T =>
  findById(list, id) ?? refuse(`There is no ${id}.`)
const item = (id: string) => stored(table.holdings, id)
const sheet = { ...blankCharacterSheet(), name: 'Dora', coins: { ...emptyCoins(), gp: 3 } }
/**
 * Goods without an id or a shop, as the edits that add them to a shop take them.
 */
const { id: _, shopId: _shop, ...goods } = stockLine({ name: 'Rope' })
const { id: _id, ...plan } = shop({ name: 'Inn' })

// Done while the module loads, not in a hook: `test.each` needs its cases before hooks run, and
// the `shareHandout` row needs an article that is already in the library.
await emptyDevice()
await saveBook({ id: 'book', title: 'Lore', fileName: 'lore.pdf', pageCount: 1, importedAt: 1 }, [
  { title: 'The coast', text: 'Wet.', pageStart: 1, pageEnd: 1 },
])
/**
 * The chapter was saved without an id, so its article has to be looked up to learn it.
 */
const [article] = await listBookArticles('book')

/**
 * Holds finished edits, not functions, so building one that fails stops the whole file. Several
 * edits in a row take different ways through one function: `saveHolding` has a new item, a new
 * pooled one, attuned boots that move from cleo to ana, and a changed quantity. The last two also
 * pass the item as it was before.
 */
const rows: Rows = {
  'character-edits.ts': {
    addCampaignCharacter: [characterEdits.addCampaignCharacter(sheet)],
    importCharacterProfile: [characterEdits.importCharacterProfile('mira', 'profile', sheet)],
    detachAccountProfile: [characterEdits.detachAccountProfile('profile')],
    importSheet: table.sheets.map((read) => characterEdits.importSheet({ ...read, name: 'Cleo', race: 'Elf' })),
  },
  'handout-edits.ts': {
    shareHandout: [await handoutEdits.shareHandout(article?.id ?? '')],
    withdrawHandout: [handoutEdits.withdrawHandout('letter')],
  },
  'holding-edits.ts': {
    saveHolding: [
      holdingEdits.saveHolding(holding({ id: 'new', unidentified: { name: 'Lump' } })),
      holdingEdits.saveHolding(holding({ id: 'new', purseId: 'fund', pool: { at: 1, source: 'dm' } })),
      holdingEdits.saveHolding({ ...item('boots'), purseId: 'ana' }, item('boots')),
      holdingEdits.saveHolding({ ...item('relic'), quantity: 3 }, item('relic')),
    ],
    removeHolding: ['bone', 'boots', 'gem', 'skiff'].map(holdingEdits.removeHolding),
  },
  'loans.ts': { requestLoan: 'rooms have a command' },
  'market-edits.ts': {
    postListing: [marketEdits.postListing({ name: 'Cart', kind: 'item', copper: 1, quantity: 1, notes: '' })],
    withdrawListing: [marketEdits.withdrawListing('farm')],
  },
  'message-edits.ts': { sendLocalMessages: 'rooms have a command', appendMessages: 'rooms have a command' },
  'price-edits.ts': {
    saveRealm: [priceEdits.saveRealm({ ...table.realm, war: 1 })],
    applyShopPrices: [
      priceEdits.applyShopPrices(shop({ wealth: 'rich' }), []),
      priceEdits.applyShopPrices(shop({ id: 'empty', name: 'Empty' }), []),
    ],
    repriceAllShops: [priceEdits.repriceAllShops(starterCatalogItems())],
  },
  'purse-edits.ts': {
    storeNewPurse: [purseEdits.storeNewPurse(purseEdits.newPurseTemplate('character'))],
    savePurse: [purseEdits.savePurse('mira', { name: 'Mirabel', control: 'npc' })],
    removePurse: ['cleo', 'mira'].map((id) => purseEdits.removePurse(id)),
    settleSample: [purseEdits.settleSample(['hemi'])],
  },
  'shop-edits.ts': {
    saveShop: [shopEdits.saveShop(shop({ closed: true })), shopEdits.saveShop(shop({ id: 'new' }))],
    removeShop: [shopEdits.removeShop('shop')],
    openShopWithStock: [shopEdits.openShopWithStock({ ...plan, lines: [goods] }, [])],
    duplicateShop: [shopEdits.duplicateShop('shop', 'Twin')],
  },
  'stock-edits.ts': {
    addStockLine: [stockEdits.addStockLine(stockLine({ copper: 9 }), [])],
    editStockLine: [stockEdits.editStockLine('ale', { field: 'copper', shown: 7, value: 8 }, [])],
    removeStockLine: [stockEdits.removeStockLine('ale')],
    addCatalogStockLines: [stockEdits.addCatalogStockLines('shop', [goods])],
    addPrintedStock: [stockEdits.addPrintedStock('shop', [{ name: 'Gem', copper: 5000, notes: '' }], [])],
  },
}

/**
 * Names count from 1, as in `saveHolding 3`. A later test picks its cases by these names, so
 * renaming a function can change what that test covers.
 */
const cases = Object.values<Record<string, Row>>(rows).flatMap((file) =>
  Object.entries(file).flatMap(([name, edits]) =>
    typeof edits === 'string' ? [] : edits.map((edit, index) => ({ name: `${name} ${index + 1}`, edit })),
  ),
)

test.each(cases)('$name leaves the same campaign on a device and in a room', ({ edit }) => {
  // The edit starts from what the DM's device is shown, while the patch below is applied to the
  // whole table.
  const seen = playerView(table, dm, { directory: true })
  const here = applyEdit(seen, dm, edit).table
  // The trip through JSON drops keys whose value is undefined, as sending would. A patch that
  // relies on such a key fails here.
  const sent = JSON.parse(JSON.stringify({ id: 'p', ...diffToPatch(seen, here) })) as object
  const there = applyCommand(table, dm, unchecked(sent), { source: 'server', playerSeats: [] })
  // An edit that does nothing would pass the comparison below without proving anything, so each
  // sample must change something.
  expect(here).not.toEqual(seen)
  // `here` grew out of a DM's view, so the room's table has to be seen the same way before the two
  // can be compared.
  expect(playerView(there, dm, { directory: true })).toEqual(here)
  // The same player's view before and after. If `sameSubstance` finds no difference between them,
  // they must be equal in full, down to details it doesn't count.
  const copies = [table, there].map((each) => playerView(each, player('ana', 'fund'), { directory: true }))
  const [before, after] = copies as [CampaignTable, CampaignTable]
  // What players don't see leaves no trace with them.
  if (sameSubstance(before, after)) expect(after).toEqual(before)
})

/** What the DM did on several devices that hadn't heard of one another, in the order in which the room heard of it. */
const fromDevices = (...edits: Edit[]) =>
  edits
    .map((edit, index) => ({
      id: `device${index}`,
      ...diffToPatch(table, applyEdit(table, dm, edit, `device${index}`).table),
    }))
    .reduce((now, patch) => applyCommand(now, dm, patch), table)

// Picks the removals, the withdrawals and `saveRealm`. Both patches come from the same starting
// campaign, so the second asks for what the first has already done.
test.each(cases.filter(({ name }) => /remove|withdraw|saveRealm/.test(name)))(
  '$name on two devices of the DM is told and booked once',
  ({ edit }) => {
    // Ids are enough here: a line told twice makes a list longer, and a line under another id
    // shows up as well. A campaign without news counts as having an empty list.
    const told = ({ ledger, journal: { events, news = [] } }: CampaignTable) =>
      [ledger, events, news].map((lines: readonly { id: string }[]) => lines.map(({ id }) => id))
    expect(told(fromDevices(edit, edit))).toEqual(told(fromDevices(edit)))
  },
)

test('a shop is priced anew though a price was set by hand meanwhile, and something taken out of it', () => {
  const [rich, anew] = [shop({ wealth: 'rich' }), 700]
  // The repricing arrives last but was worked out from the starting campaign, where the ale had
  // its old price and the lantern was still on the shelf. The price of 700 must survive it, and
  // the lantern must not come back.
  const { stock, shops } = fromDevices(
    stockEdits.editStockLine(
      'ale',
      { field: 'copper', shown: stored(table.stock, 'ale').copper, value: anew },
      [],
    ) as Edit,
    stockEdits.removeStockLine('lantern') as Edit,
    priceEdits.applyShopPrices(rich, []) as Edit,
  )
  expect([findById(stock, 'ale')?.copper, findById(stock, 'lantern'), findById(shops, rich.id)?.wealth]).toEqual([
    anew,
    undefined,
    'rich',
  ])
})

test('both devices of a DM may change how the world’s prices stand', () => {
  // Each edit saves a whole realm in which the other field has its old value. Both must end at 2,
  // so the second patch may not set `war` back.
  const [war, plague] = [{ war: 2 }, { plague: 2 }].map((fields) => priceEdits.saveRealm({ ...table.realm, ...fields }))
  expect(fromDevices(war as Edit, plague as Edit).realm).toMatchObject({ war: 2, plague: 2 })
})

test('both devices of a DM may write the campaign’s first news, and change the same item', () => {
  const [relic, boots] = [item('relic'), item('boots')]
  // The first two edits each write news without knowing of the other's. The last two start from
  // the same relic and change different fields.
  const { journal, holdings } = fromDevices(
    holdingEdits.removeHolding('boots'),
    holdingEdits.saveHolding(holding({ id: 'new' })),
    holdingEdits.saveHolding({ ...relic, notes: 'Old' }, relic),
    holdingEdits.saveHolding({ ...relic, unitCopper: 77 }, relic),
  )
  // Two separate entries in the order of arrival: the second device's news neither replaces the
  // first nor merges with it. The changes to the relic add none.
  expect(journal.news?.map(({ lines }) => lines)).toEqual([[`Lost a ${boots.name}`], ['Got a Rope']])
  expect(findById(holdings, 'relic')).toEqual({ ...relic, notes: 'Old', unitCopper: 77 })
})

test('every file of edits has its rows', () => {
  // Finds modules that nobody added to `EditModules`, which the type check can't notice. The
  // pattern wants `export` and the returned `CampaignEdit` on one line. `editCampaign` only takes
  // an edit as a parameter and isn't counted, since `[^)]*` can't cross a closing bracket.
  const files = readdirSync(import.meta.dirname).filter(
    (name) =>
      !name.includes('.test.') &&
      /^export .*\bCampaignEdit(<[^)]*)? (\{|=>)/m.test(readFileSync(`${import.meta.dirname}/${name}`, 'utf8')),
  )
  // Fails both for a file without rows and for rows whose file is gone.
  expect(Object.keys(rows).toSorted()).toEqual(files.toSorted())
})
