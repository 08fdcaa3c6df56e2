/*
 * Builds the campaign that the product pictures show, in two stages. The constants describe
 * people, places and goods, and `prepared` joins them into one starting table, where records refer
 * to each other by plain text ids. `playedCampaign` then runs commands over that table, each
 * working on the result of the one before. Meanwhile it replaces `Date.now` and passes rolls that
 * are derived from their keys, so that times and dice do not depend on when it runs. The order of
 * the commands matters: later ones use ids, reports and fingerprints that come from earlier steps.
 */
import { createHash } from 'node:crypto'
import { applyCommand } from '#model/engine/apply-command.ts'
import { awardEncounter } from '#model/engine/award-encounter.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import { defaultShipConfig } from '#model/records/fleet/default-ship-config.ts'
import { emptyFleet } from '#model/records/fleet/fleet-state.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { emptyTradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { ExchangeOffer } from '#model/records/trade/trade-exchange.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import { starterCommodities } from '#model/rules/trade/starter-commodities.ts'
import { tradeEconomyFingerprint, tradeQuoteFingerprint } from '#model/rules/trade/trade-fingerprints.ts'
import { campaign, dm, holding, player, position, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { ferry, fight, fightId } from './encounters.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/** The evening on which all pictures are taken. */
export const evening = Date.parse('2026-11-14T19:40:00Z')

/**
 * In milliseconds, as `Date.parse` and `Date.now` count: four minutes are 240,000.
 */
const minute = 60_000

/**
 * A hero is written down once and split later: `id` and `copper` belong to the purse, the other
 * fields to the character sheet, and `name` to both. Sheet fields are optional because a blank
 * sheet fills the gaps.
 */
interface Hero extends Partial<CharacterSheet> {
  /**
   * Becomes the id of the purse, by which goods, map tokens, positions and commands name the hero.
   * A change here has to be made in all of those, since they repeat it as plain text.
   */
  id: string
  name: string
  /**
   * A whole number of copper, before the commands below spend or earn anything.
   */
  copper: number
}

/**
 * Only Hrogvir has attacks, spells and slots, so his is the sheet with details to show. His
 * figures hang together: Wisdom 18 gives 4, and with the proficiency of 3 that makes the ferry
 * pole's bonus of 7. Change one and the others have to follow. Each hero has fewer hit points than
 * the maximum, as after a fight.
 */
const heroes: readonly Hero[] = [
  {
    id: 'drugis',
    name: 'Drugis Falkson',
    copper: 12_140,
    species: 'Dwarf',
    classes: 'Fighter',
    level: 5,
    hp: 31,
    maxHp: 44,
    ac: 18,
  },
  {
    id: 'sigurdr',
    name: 'Sigurdr Falkson',
    copper: 8630,
    species: 'Dwarf',
    classes: 'Ranger',
    level: 5,
    hp: 38,
    maxHp: 40,
    ac: 15,
  },
  {
    id: 'hemi',
    name: 'Hemi',
    copper: 13_900,
    species: 'Halfling',
    classes: 'Cleric',
    level: 5,
    hp: 27,
    maxHp: 35,
    ac: 16,
  },
  {
    id: 'hrogvir',
    name: 'Hrogvir',
    copper: 3375,
    species: 'Human',
    classes: 'Druid',
    background: 'Ferry hand',
    level: 5,
    hp: 22,
    maxHp: 41,
    ac: 14,
    proficiency: 3,
    scores: { str: 10, dex: 14, con: 15, int: 11, wis: 18, cha: 9 },
    initiative: 0,
    hitDice: '5d8',
    spellAbility: 'wis',
    attacks: [
      { name: 'Hand axe', bonus: 5, damage: '1d6+2 slashing', notes: 'Thrown, 20/60 ft' },
      { name: 'Ferry pole', bonus: 7, damage: '1d8+4 bludgeoning', notes: 'Shillelagh' },
    ],
    spells: [
      { name: 'Moonbeam', level: 2, prepared: true, description: '', formula: '2d10', source: '' },
      { name: 'Entangle', level: 1, prepared: true, description: '', formula: '', source: '' },
    ],
    slots: [
      { level: 1, max: 4, used: 1 },
      { level: 2, max: 3, used: 2 },
      { level: 3, max: 2, used: 0 },
    ],
    resources: [{ name: 'Wild shape', max: 2, current: 1, recovery: 'short' }],
  },
  { id: 'kaito', name: 'Kaito', copper: 2142, species: 'Human', classes: 'Monk', level: 5, hp: 33, maxHp: 38, ac: 17 },
]

/**
 * Taking `id` and `copper` out first keeps them from landing in the sheet. The order of the spread
 * matters: the hero's own fields come after the blank sheet and win, so Kaito gets his 33 hit
 * points but keeps the blank sheet's ability scores.
 */
const heroPurses = heroes.map(({ id, copper, ...fields }) =>
  purse({ id, name: fields.name, copper, control: 'player', sheet: { ...blankCharacterSheet(), ...fields } }),
)

/**
 * A tree by `parentId`: the market lies in Oldwater, and Oldwater in the vale. The ids come back
 * in `prepared`: the shop, the properties and the quay are at `market`, the exchange is in
 * `oldwater`, and the battle map in `ashwater`.
 */
const places: MarketLocation[] = [
  { id: 'vale', kind: 'region', parentId: null, name: 'The Lower Vale', description: '' },
  { id: 'oldwater', kind: 'city', parentId: 'vale', name: 'Oldwater', description: '' },
  { id: 'market', kind: 'area', parentId: 'oldwater', name: 'Lower market', description: '' },
  { id: 'ashwater', kind: 'town', parentId: 'vale', name: 'Ashwater', description: '' },
]

/**
 * The position in this list becomes the stock id: the lantern is `ware-2` and the rope `ware-4`.
 * `playedCampaign` buys by these ids, so a row put in before them would make the heroes buy
 * something else than they talk about. Add new wares at the end.
 */
const wares: readonly [name: string, copper: number, quantity: number | null][] = [
  ['Backpack', 500, 5],
  ['Bedroll', 200, 5],
  ['Brass lantern', 1000, 2],
  ['Day-old loaf', 2, 20],
  ['Hempen rope, 50 ft', 100, 6],
  ['Lamp oil, flask', 10, 12],
  ['Iron pot', 200, 3],
  ['Wool cloak', 150, 4],
]

/** Who owns what: name, copper, owner, and how many. */
const goods: readonly [name: string, copper: number, owner: string, quantity?: number, notes?: string][] = [
  ['Chain mail', 7500, 'drugis'],
  ['Hand axe', 500, 'drugis', 2],
  ['Longbow', 5000, 'sigurdr'],
  ['Arrows', 5, 'sigurdr', 40],
  ["Healer's kit", 500, 'hemi', 2],
  ['Gold ring', 1500, 'hemi'],
  ['Herbalism pouch', 500, 'hrogvir'],
  ['Jade comb', 2500, 'kaito'],
  ['Brass spyglass', 4000, 'kaito'],
  ['Potion of healing', 5000, 'fund', 3],
  ['Pack mule', 800, 'fund'],
  ['Silver candlestick', 2400, 'fund', 2],
]

/**
 * The key `timber` ties three things together: this recipe, the list of materials in `prepared`,
 * and the holding of building timber in the warehouse. The recipe asks for 8 and the holding has
 * 12.
 */
const warehouse: PropertyTemplate = {
  key: 'warehouse',
  name: 'Warehouse',
  propertyType: 'other',
  capabilities: ['storage', 'rental', 'trade'],
  storage: { defaultAccess: 'party-members', capacityWeight: 4000 },
  staff: [],
  recipes: [
    {
      key: 'crane',
      name: 'Build a loading crane',
      laborDays: 20,
      laborCostCopper: 6000,
      materials: [{ materialKey: 'timber', quantity: 8 }],
    },
  ],
}

/**
 * Template for the Grey Heron. The vessel in `prepared` calls `defaultShipConfig()` again for
 * itself, so a change to the ship made only here does not reach the vessel.
 */
const shipTemplate: PropertyTemplate = {
  key: 'ship',
  name: 'River ship',
  propertyType: 'other',
  capabilities: ['storage', 'transport', 'trade'],
  ship: defaultShipConfig(),
}

/**
 * `recipes` is optional in the type, so this may be undefined as far as the compiler knows;
 * `prepared` then leaves out the building job. The job carries both the recipe and its key, and
 * taking both from here keeps them in step.
 */
const crane = warehouse.recipes?.[0]

/**
 * The exchange buys for three fifths of what it asks, rounded down to whole copper: an asking
 * price of 7 gives 4.2, and so 4. `prepared` raises the stock by 7 from one commodity to the next.
 * With eight of them it runs from 40 to 89, on both sides of the target of 60 and below the
 * capacity of 120.
 */
const offer = (commodityId: string, askCopper: number, stock: number): ExchangeOffer => ({
  commodityId,
  stock,
  targetStock: 60,
  capacity: 120,
  supply: 100,
  demand: 100,
  askCopper,
  bidCopper: Math.floor(askCopper * 0.6),
  lockPrice: false,
  lockStock: false,
  lockIndices: false,
})

/**
 * A weekly rule that starts with nothing carried over and nothing in arrears. Callers pass only
 * what differs, such as 3600 copper of income for the rent.
 */
const rule = (fields: Pick<FinanceRule, 'id' | 'name' | 'purseId' | 'kind' | 'copper'>): FinanceRule => ({
  ...fields,
  periodDays: 7,
  holdingId: '',
  active: true,
  carryDays: 0,
  arrears: 0,
})

/**
 * Places a hero on the battle map. The token has an id of its own, `kaito-token`, while `entityId`
 * keeps the purse's id, `kaito`. Enemies are not made here, since they point to a combatant of the
 * fight instead. Columns and rows have to fit the map's grid of 30 by 20, and no two tokens share
 * a cell so far.
 */
const token = (id: string, label: string, column: number, row: number) => ({
  id: `${id}-token`,
  label,
  kind: 'character' as const,
  entityId: id,
  column,
  row,
  visibility: 'party',
})

/** What the DM prepared before the first evening. */
function prepared(mapImage: string): CampaignTable {
  // Only the settings are taken from this empty economy. Further down they are switched on, with a
  // hardship chance of 0.
  const { settings } = emptyTradeEconomy()
  const traded = ['wheat', 'salt', 'wool', 'timber', 'iron-ore', 'wine', 'healing-herbs', 'leather']
  // The ids have a prefix, so `starter.salt` is compared as `salt` but keeps its full id, by which
  // `playedCampaign` looks for it. The result follows the order of `starterCommodities`, not that
  // of `traded`, and this order decides how much stock each one gets.
  const commodities = starterCommodities.filter(({ id }) => traded.includes(id.replace('starter.', '')))
  // What both properties share. Their ids, `store` and `heron`, are repeated by the sites, the
  // job, the staff, the vessel and the goods kept there.
  const property = { kind: 'property', purseId: 'fund', locationId: 'market' } as const
  // Ids of goods are made from their names: lower case, with a hyphen for each run of other
  // characters. "Silver candlestick" becomes `silver-candlestick`, which the sales in
  // `playedCampaign` rely on, so renaming it breaks them, and two goods of one name would share an
  // id. The time of day, minute 1180, is 19 × 60 + 40, the same 19:40 as in `evening`. Enemy
  // tokens come from the combatants of `fight`, with places for the first four.
  return campaign({
    purses: [
      purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 24_118 }),
      ...heroPurses,
      purse({ id: 'chest', name: 'Exchange chest', control: 'npc', nonParty: true, copper: 300_000 }),
      purse({ id: 'wenna', name: 'Wenna Oakes', control: 'npc', nonParty: true, copper: 4000 }),
    ],
    holdings: [
      ...goods.map(([name, unitCopper, purseId, quantity = 1, notes = '']) =>
        holding({ id: name.toLowerCase().replace(/\W+/g, '-'), name, unitCopper, purseId, quantity, notes }),
      ),
      holding({ ...property, id: 'store', name: 'Saltgate warehouse', unitCopper: 90_000 }),
      holding({ ...property, id: 'heron', name: 'The Grey Heron', unitCopper: 250_000 }),
      ...[
        ['Building timber', 12, 500, 'store'],
        ['Salt, 10 lb sack', 30, 250, 'store'],
        ['Barrels of lamp oil', 6, 900, 'heron'],
        ['Bolts of wool', 14, 450, 'heron'],
      ].map(([name, quantity, unitCopper, propertyId]) =>
        holding({
          id: String(name).toLowerCase().replace(/\W+/g, '-'),
          name: String(name),
          purseId: 'fund',
          quantity: Number(quantity),
          unitCopper: Number(unitCopper),
          weight: 20,
          ...(name === 'Building timber' && { materialKey: 'timber' }),
          custody: { kind: 'property' as const, propertyId: String(propertyId) },
        }),
      ),
    ],
    shops: [
      shop({
        id: 'hearth',
        name: 'Hearth & Nail',
        keeper: 'Nedda Pell',
        place: 'Lower market',
        locationId: 'market',
        merchantPurse: 60_000,
        acceptAnyCategory: true,
      }),
    ],
    stock: wares.map(([name, copper, quantity], index) =>
      stockLine({ id: `ware-${index}`, shopId: 'hearth', name, copper, baseCopper: copper, quantity }),
    ),
    journal: {
      market: { locations: places, currentLocationId: 'market' },
      finance: {
        day: 12,
        minuteOfDay: 1180,
        loans: [
          {
            id: 'barge',
            name: 'Loan for the Grey Heron',
            purseId: 'fund',
            lenderId: '',
            rateBps: 200,
            periodDays: 7,
            compound: false,
            payment: 1500,
            principal: 60_000,
            interest: 0,
            due: 0,
            carryDays: 0,
            interestRemainder: 0,
            paid: 0,
          },
        ],
        rules: [
          rule({ id: 'rent', name: 'Storage rent, Saltgate', purseId: 'fund', kind: 'income', copper: 3600 }),
          rule({ id: 'berth', name: 'Berth and crew', purseId: 'fund', kind: 'expense', copper: 1250 }),
          rule({ id: 'rooms', name: 'Rooms above the tannery', purseId: 'kaito', kind: 'expense', copper: 70 }),
        ],
        downtime: [],
      },
      propertyOperations: {
        templates: [warehouse, shipTemplate],
        materials: [{ key: 'timber', name: 'Building timber', unit: 'bundle' }],
        sites: [newPropertySite('store', warehouse, []), newPropertySite('heron', shipTemplate, [])].map((site) => ({
          ...site,
          access: 'party-members' as const,
        })),
        withdrawals: [],
        jobs: crane
          ? [
              {
                id: 'crane',
                propertyId: 'store',
                purseId: 'fund',
                name: 'Loading crane',
                recipeKey: crane.key,
                recipe: crane,
                status: 'active',
                stage: 0,
                progress: 900,
                paidProgress: 0,
                paidCopper: 0,
                assignments: [{ purseId: 'drugis', share: 50 }],
                paidWorkers: 0,
                approvedChecks: true,
                checkNotes: '',
                message: '',
                requestedBy: 'local',
                createdDay: 2,
              },
            ]
          : [],
        staff: [
          {
            id: 'wenna-post',
            propertyId: 'store',
            name: 'Wenna Oakes',
            role: 'Manager',
            wageCopper: 700,
            periodDays: 7,
            status: 'active',
            manager: true,
            duties: ['deliveries', 'projects', 'rent', 'supplies'],
            budgetCopper: 5000,
            budgetPeriodDays: 30,
            budgetStartDay: 0,
            budgetSpentCopper: 1240,
            notes: '',
          },
        ],
        rentals: [],
        letters: [],
        shipments: [],
        standingOrders: [],
        suppliers: [],
        postal: { feeCopper: 0, deliveryDays: 2, offices: [] },
      },
      fleet: {
        ...emptyFleet(),
        vessels: [
          {
            ...defaultShipConfig(),
            propertyId: 'heron',
            mode: 'docked',
            facilityId: 'quay',
            installed: [],
            arrearsCopper: 0,
            expenseRemainder: 0,
            dmNotes: '',
          },
        ],
        facilities: [
          {
            id: 'quay',
            propertyId: null,
            name: 'Oldwater quay',
            locationId: 'market',
            public: true,
            accessPurseIds: [],
            slots: 3,
            maxLengthFeet: 80,
            maxDimensions: 'Gargantuan',
            dockCopper: 50,
            dryCopper: 20,
            yardCopper: 80,
            repair: true,
            upgrades: true,
          },
        ],
      },
      tradeEconomy: {
        ...emptyTradeEconomy(),
        settings: { ...settings, enabled: true, mode: 'automatic', hardshipChance: 0 },
        commodities,
        exchanges: [
          {
            id: 'corn',
            name: 'Oldwater Exchange',
            locationId: 'oldwater',
            purseId: 'chest',
            open: true,
            visible: true,
            notes: '',
            offers: commodities.map(({ id, baseCopper }, index) => offer(id, baseCopper, 40 + 7 * index)),
          },
        ],
      },
      world: {
        ...emptyWorld(),
        characterPositions: heroes.map(({ id }) => position({ purseId: id })),
        npcs: [
          {
            id: 'wenna',
            name: 'Wenna Oakes',
            description: 'Keeps the books of the Saltgate warehouse, and most of its secrets.',
            locationId: 'market',
            visible: true,
            barterAllowed: true,
            controllerPurseId: null,
          },
        ],
        maps: [
          mapRecordSchema.parse({
            id: 'tollgate',
            name: 'Tollgate on the Marl',
            image: mapImage,
            locationId: 'ashwater',
            visible: true,
            type: 'battle',
            anchors: [],
            markers: [],
            grid: { columns: 30, rows: 20 },
            encounterId: fightId,
            tokens: [
              token('drugis', 'Drugis', 10, 11),
              token('hemi', 'Hemi', 9, 13),
              token('kaito', 'Kaito', 15, 10),
              token('hrogvir', 'Hrogvir', 7, 12),
              token('sigurdr', 'Sigurdr', 6, 10),
              ...fight.body.combatants
                .filter(({ side }) => side === 'enemy')
                .map(({ id, name }, index) => ({
                  id: `${id}-token`,
                  label: name.split(' ')[0] ?? name,
                  kind: 'creature',
                  encounterId: fightId,
                  combatantId: id,
                  column: [19, 12, 17, 13][index] ?? 20,
                  row: [11, 11, 13, 8][index] ?? 5,
                  visibility: 'party',
                })),
            ],
          }),
        ],
      },
    },
  })
}

/**
 * Spread into the journal note as it is, so its keys have to be the command's field names.
 */
const chapter = {
  title: 'The bell under the weir',
  text: 'We went down into the chapel at low water. Hemi held the lantern, Kaito held his breath, and the sexton held a grudge.\n\nThe bell is still there. Somebody cut its rope with a good knife, and not long ago.',
}

/** Rolls of the trade seasons: each key has its own, the same one each time. */
const dice = {
  source: 'local' as const,
  // The first eight hex digits of the hash make a whole number, small enough to be exact. Its
  // remainder by 100 is 0 to 99, and adding 1 gives a roll from 1 to 100: digits worth 1234 give
  // 35. As nothing is remembered between calls, extra rolls or another order leave the result for
  // a key unchanged.
  random: (key: string) => 1 + (Number.parseInt(createHash('sha256').update(key).digest('hex').slice(0, 8), 16) % 100),
}

/** The campaign after some evenings of play, done by commands at fixed times. */
export function playedCampaign(mapImage: string): CampaignTable {
  let table = prepared(mapImage)
  // 26 hours earlier is 17:40 on the day before, so the first command happens at 17:44.
  let now = evening - 26 * 60 * minute
  let count = 0
  // Kept to be put back at the end.
  const clock = Date.now
  // Runs one command on the newest table, as the DM unless another actor is given. The loose type
  // lets any fields through, so a misspelt one is not found by the type check here, except where a
  // call adds `satisfies`.
  const play = (command: { kind: string; [field: string]: unknown }, actor: Actor = dm) => {
    // Moves on before the command runs, so no two commands of `play` share a time.
    now += 4 * minute
    count += 1
    // The command is spread after the counted id, so one that brings its own id keeps it; the
    // season plans need that. The counter goes up all the same: the first plan is `season-The
    // thaw`, and its approval is `step-2`.
    table = applyCommand(table, actor, unchecked({ id: `step-${count}`, ...command }), dice)
  }
  // Without a purse the DM speaks, otherwise the player of that purse, so that the sender and the
  // actor always match.
  const say = (text: string, purseId = '') =>
    play({ kind: 'message' as const, to: 'party', purseId, text }, purseId ? player(purseId) : dm)
  // The function reads `now` at each call, so it follows as `play` moves the time on. This holds
  // for the whole process, which is why everything up to the `finally` runs without an `await`: no
  // other code gets its turn under the false clock.
  Date.now = () => now
  try {
    // Two commands for each season, eight in all, which take the time to 18:12.
    for (const reason of ['The thaw', 'High summer', 'The harvest', 'First frost']) {
      // The fingerprint is worked out in each round, because each command replaces the table that
      // it describes.
      play({
        kind: 'trade-season-plan',
        id: `season-${reason}`,
        before: tradeEconomyFingerprint(table),
      } satisfies CommandInput)
      // Has to name the plan by exactly the id given above.
      play({ kind: 'trade-season-approve' as const, previewId: `season-${reason}`, reason })
    }
    play({ kind: 'session' as const, name: 'Session 3: the drowned chapel', end: false })
    // The party fund owns two candlesticks. One is sold here and the other in the next session, so
    // a third sale would need a larger quantity in `goods`.
    play({ kind: 'sell' as const, holdingId: 'silver-candlestick', shopId: 'hearth', quantity: 1 })
    play({ kind: 'session' as const, name: 'Session 3: the drowned chapel', end: true })
    // Read only now, from the table as it is once the session has ended, so that the note can
    // refer to the reports there are. Without any, the note gets an empty list.
    const reportIds = table.journal.reports?.map(({ id }) => id) ?? []
    play({ kind: 'journal-note' as const, purseId: '', visibility: 'party', reportIds, ...chapter })
    // Jumps to 18:30 on the evening itself, later than the note at 18:28 the day before, so time
    // never runs backwards. At four minutes each, 17 commands fit in before `evening`; the eleven
    // below end at 19:14.
    now = evening - 70 * minute
    play({ kind: 'session' as const, name: 'Session 4: the toll road', end: false })
    // The award does not go through `play`: it moves no time and uses up no counted id, but brings
    // a receipt id of its own. Its result holds more than the table, so the table is taken out and
    // put in place for the next command.
    table = awardEncounter(table, dm, ferry, { revision: ferry.revision, receiptId: 'ferry-award' }).table
    play({ kind: 'buy' as const, stockId: 'ware-4', purseId: 'kaito', quantity: 1 })
    play({ kind: 'buy' as const, stockId: 'ware-2', purseId: 'drugis', quantity: 1 })
    play({ kind: 'sell' as const, holdingId: 'silver-candlestick', shopId: 'hearth', quantity: 1 })
    play({ kind: 'post' as const, purseId: 'fund', copper: 4500, summary: 'Reward from the reeve of Ashwater' })
    // Read here and not at the top, since the seasons have replaced the economy meanwhile. No
    // command may come between this and the purchase, or the quote's fingerprint would describe an
    // older state.
    const { tradeEconomy: economy = emptyTradeEconomy() } = table.journal
    const salt = economy.commodities.find(({ id }) => id === 'starter.salt')
    const [exchange] = economy.exchanges
    // Both can be undefined to the type check. If either were, the purchase would be left out, and
    // what follows would come four minutes earlier.
    if (salt && exchange)
      play({
        kind: 'trade-buy' as const,
        exchangeId: exchange.id,
        commodityId: salt.id,
        purseId: 'fund',
        quantity: 6,
        before: tradeQuoteFingerprint(economy, exchange, salt),
      })
    play({
      kind: 'payment-request' as const,
      purseId: 'hrogvir',
      copper: 1500,
      note: 'Physician at the tollgate: two nights’ care',
    })
    // The talk comes last, from 19:02 to 19:14, and answers what was done before: Kaito has bought
    // the rope and Drugis the lantern. Change those purchases and these lines no longer fit.
    say('Last call: what are you buying before the ferry leaves at dawn? Nedda does no favours twice.')
    say('Rope. We always need rope.', 'hrogvir')
    say('I bought rope. Somebody still owes me for the last one.', 'kaito')
    say('The brass lantern hums when nobody looks at it. It is not for sale until I have read the underside.', 'drugis')
  } finally {
    // Also when a command throws; otherwise the rest of the process would go on with the time
    // standing still. The error itself still reaches the caller, who then gets no half-played
    // table.
    Date.now = clock
  }
  return table
}
