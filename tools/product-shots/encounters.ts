/*
 * Builds three encounter records with made-up content: a fight in progress and two finished ones
 * under review with loot and coins. Each lays its own body over the defaults of newEncounter and
 * goes through the schema's parse as the module loads, so a record the schema refuses fails on
 * import, before any picture is taken. Ids tie the records to the rest: activeId names a combatant
 * in the same list, and the shots open two of the records by id in their paths.
 */
import { type Combatant, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { type DeviceEncounter, deviceEncounterSchema } from '#model/records/encounters/kept-encounter.ts'

/**
 * Later spreads win: the defaults come first, then the named values, then fields, which may
 * override any of them. The triple is hit points, maximum and armour class, so [33, 38, 17] stands
 * at 33 of 38.
 */
const fighter = (
  id: string,
  name: string,
  initiative: number,
  [hp, maxHp, ac]: readonly [number, number, number],
  fields: Partial<Combatant> = {},
): Combatant => ({ ...newCustomEnemy(id), name, initiative, hp, maxHp, ac, source: '', ...fields })

/**
 * Without `as const`, side would widen to string when spread into a larger object.
 */
const ally = { side: 'ally' } as const

/**
 * The path of the encounter shot spells this id out, so the two must change together.
 */
export const fightId = 'local-tollgate'

const kept = { code: 'device', revision: 3, updated_at: Date.parse('2026-11-14T19:35:00Z'), rolls: [], award: null }

/** The fight that goes on. */
export const fight: DeviceEncounter = deviceEncounterSchema.parse({
  ...kept,
  id: fightId,
  status: 'active',
  body: {
    ...newEncounter(),
    name: 'Ambush at the tollgate',
    partySize: 5,
    level: 5,
    round: 3,
    activeId: 'osk',
    combatants: [
      fighter('kaito', 'Kaito', 21, [33, 38, 17], ally),
      fighter('osk', 'Osk Varrek, breaker of tolls', 19, [38, 65, 15], { cr: 3, xp: 700, conditions: 'Prone' }),
      fighter('hemi', 'Hemi', 17, [27, 35, 16], { ...ally, conditions: 'Bless, round 3' }),
      fighter('bandit', 'Bandit on the gatehouse roof', 15, [11, 11, 12], { cr: 0.125, xp: 25 }),
      fighter('drugis', 'Drugis Falkson', 14, [31, 44, 18], ally),
      fighter('lantern', 'Bandit with the lantern', 12, [0, 11, 12], { cr: 0.125, xp: 25, conditions: 'Defeated' }),
      fighter('hrogvir', 'Hrogvir', 12, [22, 41, 14], { ...ally, conditions: 'Concentrating on Moonbeam' }),
      fighter('thug', 'Thug at the winch', 7, [19, 32, 11], { cr: 0.5, xp: 100 }),
    ],
  },
})

/**
 * The price is for one piece: three potions at 5000 come to 15,000 copper.
 */
const found = (id: string, name: string, unitCopper: number, purseId: string, quantity = 1) => ({
  ...newLootRow(id),
  name,
  unitCopper,
  purseId,
  quantity,
})

/**
 * Both coin splits use these five purses. 188 gp among five gives 37 each with 3 over, which is
 * why a split also carries a remainderRule.
 */
const sharers = ['drugis', 'sigurdr', 'hemi', 'hrogvir', 'kaito']

/** One that is over: its loot stands in the ledger. */
export const ferry: DeviceEncounter = deviceEncounterSchema.parse({
  ...kept,
  id: 'local-ferry',
  status: 'review',
  body: {
    ...newEncounter(),
    name: 'The ferry at Ostwick',
    loot: [found('horn', 'Ferryman’s horn', 1200, 'hrogvir')],
    coins: { cp: 0, sp: 4, ep: 0, gp: 61, pp: 0 },
    coinPurseId: 'fund',
    coinSplit: { purseIds: sharers, remainderRule: 'party-fund' },
  },
})

/** One before it, whose loot is about to be handed out. */
export const spoils: DeviceEncounter = deviceEncounterSchema.parse({
  ...kept,
  id: 'local-chapel',
  status: 'review',
  body: {
    ...newEncounter(),
    name: 'The drowned chapel',
    partySize: 5,
    level: 5,
    combatants: [fighter('ghoul', 'Drowned sexton', 11, [0, 45, 12], { cr: 2, xp: 450, conditions: 'Defeated' })],
    loot: [
      found('reliquary', 'Silver reliquary of Saint Orla', 8500, 'hemi'),
      found('wand', 'Wand of the drowned bell', 25_000, 'kaito'),
      found('rosary', 'Pearl rosary', 4000, 'sigurdr'),
      found('potions', 'Potion of healing', 5000, 'fund', 3),
      { ...found('arrows', 'Silvered arrows', 100, '', 20), pool: true },
    ],
    coins: { cp: 7, sp: 5, ep: 0, gp: 188, pp: 0 },
    coinPurseId: 'fund',
    coinSplit: { purseIds: sharers, remainderRule: 'party-fund' },
    poolFundId: 'fund',
  },
})
