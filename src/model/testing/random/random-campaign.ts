/*
 * Sets up the table on which random commands are played: purses and their goods, two shops, a
 * mill, two ships and four maps. No chance is drawn here, so what differs between runs comes from
 * the commands. The parts find each other by id: "gull" is a holding, a property site, a vessel
 * and the workplace of a captain, and a map token names the purse it stands for. Whoever renames
 * one has to follow it through the others. Maps and templates are built once, when the module
 * loads, and each call hands out the same objects.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import type { Zone } from '../../records/party/zone.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type MapToken, mapTokenSchema } from '../../records/world/map-token.ts'
import { tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import { tabletopSettingsSchema } from '../../records/world/tabletop-settings.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { newPropertySite } from '../../rules/estates/setup-purchased-property.ts'
import { campaign, holding, purse, shop, stockLine } from '../campaign.ts'
import { barnTemplate, millTemplate } from '../estate.ts'
import { gull, shipTemplate } from '../ship.ts'
import { greta } from '../staffed-mill.ts'

/**
 * Tokens share row 3 unless their fields say otherwise, since those are spread last. The schema
 * completes the rest, so that each token names only what is special about it.
 */
const token = (id: string, column: number, fields: object): MapToken =>
  mapTokenSchema.parse({ id, label: id, column, row: 3, visibility: 'party', ...fields })

/**
 * The way from the field into the cave; targetMapId has to be the id of that map.
 */
const entrance = { id: 'to-cave', x: 0, y: 0, targetMapId: 'cave', label: 'Cave', visibility: 'party' } as const

/**
 * The only map with tokens, tabletop settings and a way out. Its tokens differ in what movement
 * and sight depend on: Ben's has a vision of its own, the wolf is large, stands on a corner and
 * obeys Ana, and the rat sits off the middle of its square.
 */
const field: MapRecord = {
  id: 'field',
  name: 'Field',
  image: '/art/field.webp',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: mapGridSchema.parse({ columns: 12, rows: 12 }),
  tokens: [
    token('ana-token', 2, { kind: 'character', entityId: 'ana' }),
    token('ben-token', 5, { kind: 'character', entityId: 'ben', vision: { rangeFeet: 20, darkvisionFeet: 10 } }),
    token('wolf', 7, { kind: 'other', sizeClass: 'large', anchor: 'corner', controllerPurseIds: ['ana'] }),
    token('rat', 9, { kind: 'other', sizeClass: 'tiny', offsetX: 0.25, offsetY: 0.25 }),
  ],
  tabletop: tabletopSettingsSchema.parse({ movement: 'auto', playerTemplates: true }),
  connected: { links: [entrance], placements: [] },
}

/**
 * An empty copy of the field, from which the cave and the land are copied in turn. Tokens,
 * tabletop and connections have to be cleared here: the spread would otherwise repeat ids such as
 * "ana-token" on three more maps, and give each of them the way to the cave.
 */
const tower: MapRecord = { ...field, id: 'tower', name: 'Tower', tokens: [], tabletop: undefined, connected: undefined }

/** Next to the field, but another place: whoever goes there leaves the party. */
const cave: MapRecord = { ...tower, id: 'cave', name: 'Cave', type: 'dungeon' }

/** To travel on: each square is six miles wide. */
const land: MapRecord = {
  ...tower,
  id: 'land',
  name: 'The land',
  grid: mapGridSchema.parse({ columns: 30, rows: 30, feetPerTile: 6 * 5280 }),
}

/** Both maps show one place, so that characters go from one to the other. */
const camp: Zone = {
  id: 'camp',
  name: 'Camp',
  kind: 'custom',
  mapIds: ['field', 'tower'],
  locationIds: [],
  settings: { travel: 'free' },
}

/**
 * The sites below are made from the same objects that are listed as templates, so a site and its
 * template can't disagree about the key.
 */
const works = { ...millTemplate, key: 'works' }
const brig = { ...shipTemplate, key: 'brig' }

/** A small campaign in which every kind of command finds something to do. */
export function randomCampaign(): CampaignTable {
  // Stocks are large, such as 40 wands and 50 charms, so that many commands can use them up before
  // they run out. Purses differ on purpose: Ben holds coins of each kind, worth 3 + 90 + 100 + 100
  // + 4000 = 4293 cp, while Cleo has nothing and owns the skiff, which is 9000 cp in arrears. The
  // wand has used up five of its seven charges, so there is something to restore as well as
  // something to spend.
  return campaign({
    purses: [
      purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 5000 }),
      purse({ id: 'ana', name: 'Ana', copper: 1234 }),
      purse({ id: 'ben', name: 'Ben', coins: { cp: 3, sp: 9, ep: 2, gp: 1, pp: 4 } }),
      purse({ id: 'cleo', name: 'Cleo', copper: 0 }),
      purse({ id: 'mira', name: 'Mira', control: 'npc', copper: 900 }),
    ],
    holdings: [
      holding({ id: 'rope', purseId: 'fund', quantity: 20, category: 'general' }),
      holding({ id: 'ring', purseId: 'fund', quantity: 9, unitCopper: 707, category: 'general' }),
      holding({ id: 'wand', purseId: 'ana', quantity: 40, uses: { current: 2, max: 7, whenEmpty: 'keep' } }),
      holding({ id: 'cloak', purseId: 'ana', name: 'Cloak', quantity: 40, requiresAttunement: 'Requires attunement' }),
      holding({ id: 'charm', purseId: 'ben', name: 'Charm', quantity: 50 }),
      holding({ id: 'mill', purseId: 'fund', name: 'Mill', kind: 'property' }),
      holding({ id: 'gull', purseId: 'fund', name: 'Gull', kind: 'property' }),
      holding({ id: 'skiff', purseId: 'cleo', name: 'Skiff', kind: 'property' }),
      holding({ id: 'relic', purseId: 'ben', name: 'Relic of Doom', unidentified: { name: 'Old bone', value: 60 } }),
    ],
    shops: [
      shop(),
      shop({
        id: 'smith',
        name: 'Anvil',
        sellRate: 1.15,
        buyRate: 0.35,
        acceptAnyCategory: true,
        merchantPurse: 3000,
        merchantPurseRefill: 2500,
      }),
    ],
    stock: [
      stockLine({ category: 'general', quantity: 40 }),
      stockLine({ id: 'ale', name: 'Ale', category: 'provisions', copper: 7, quantity: null }),
      stockLine({ id: 'nail', name: 'Nail', shopId: 'smith', copper: 3, quantity: 500 }),
      stockLine({ id: 'bed', name: 'A bed', copper: 80, quantity: null, service: true }),
    ],
    journal: {
      propertyOperations: {
        ...emptyPropertyOperations(),
        templates: [works, barnTemplate, brig],
        materials: [{ key: 'timber', name: 'Timber', unit: 'bundle' }],
        sites: [
          { ...newPropertySite('mill', works, []), access: 'party-members' },
          { ...newPropertySite('gull', brig, []), access: 'party-members' },
          newPropertySite('skiff', brig, []),
        ],
        // Whoever has people at work can't sell the mill, or the ship, under them.
        staff: [greta, { ...greta, id: 'skipper', propertyId: 'gull', role: 'Captain' }],
      },
      fleet: { ...emptyFleet(), vessels: [gull, { ...gull, propertyId: 'skiff', arrearsCopper: 9000 }] },
      world: {
        ...emptyWorld(),
        maps: [field, tower, cave, land],
        zones: [camp],
        tabletop: tabletopSessionSchema.parse({ followView: true }),
      },
    },
    listings: [{ id: 'farm', name: 'Farm', kind: 'property', copper: 900, quantity: 3, notes: '' }],
  })
}
