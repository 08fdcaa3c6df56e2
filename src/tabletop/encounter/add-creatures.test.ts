/*
 * Checks that creatures reach both the encounter and the map, each once, by running joinEncounter
 * against an emptied device store. Every case opens a campaign with a single map, joins creatures,
 * runs the returned commands where tokens are expected, and reads encounter and map back. The
 * cases cover a large group, a retry with the same ids, numbering across fights, and refusals that
 * must leave the store as it was.
 */
import { beforeEach, expect, test } from 'vitest'
import type { IndexedCreature } from '#contract/encounters/creature-index.ts'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { runCommands } from '#ledger/run.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { defaultFormation } from '#model/rules/maps/formation.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { joinEncounter, type NewCreature, newCreatures } from './add-creatures.ts'

const wolf: IndexedCreature = {
  ...newCustomEnemy('wolf'),
  name: 'Wolf',
  size: 'medium',
  type: 'Beast',
  environments: '',
}
const name = 'Field encounter'
/**
 * Each call makes new ids. A case that tries again has to keep the result and pass it a second
 * time.
 */
const some = (count: number) => newCreatures([{ creature: wolf, count }])

async function openMap(columns: number): Promise<MapRecord> {
  const map = mapRecord('field', { name: 'Field', grid: { columns, rows: 10 } })
  // The campaign has this map alone, which is why the helpers below can read the first map without
  // looking for an id.
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps: [map] } } }))
  return map
}

beforeEach(async () => {
  await emptyDevice()
  await ensureDeviceCampaignReady()
})

const list = async () => (await encounterRequest('encounters', { code: 'device' })).encounters
const combatantsOf = async (id: string) => (await encounterRequest('encounters/detail', { id })).body.combatants
const tokens = async () => readWorld((await readCampaign()).journal.world).maps[0]?.tokens ?? []

test('eighty creatures come onto the map in one step, each with its place in the encounter', async () => {
  // Ten columns by ten rows give 100 cells, enough for eighty wolves that each stand on a cell of
  // their own.
  const map = await openMap(10)
  const creatures = newCreatures([20, 20, 20, 20].map((count) => ({ creature: wolf, count })))
  const joining = { map, point: { x: 0.5, y: 0.5 }, formation: defaultFormation, creatures, encounterId: '', name }
  const commands = await joinEncounter(joining, () => {})
  // Eighty tokens are split over two commands of 50 and 30, which are then run together.
  expect(commands.map(({ place }) => place.length)).toEqual([50, 30])
  await runCommands(commands)
  const [encounter] = await list()
  const [placed, fighting] = [await tokens(), await combatantsOf(encounter?.id ?? '')]
  // Compared as sets, since order doesn't matter: each token points to a combatant of the
  // encounter, and no combatant is without a token.
  expect(new Set(placed.map(({ combatantId }) => combatantId))).toEqual(new Set(fighting.map(({ id }) => id)))
  expect(new Set(placed.map(({ column, row }) => `${column},${row}`)).size).toBe(80)
  expect(new Set(placed.map(({ encounterId, visibility }) => `${encounterId} ${visibility}`))).toEqual(
    new Set([`${encounter?.id} dm`]),
  )
})

test('tried again after the map refused them, nobody joins twice', async () => {
  const map = await openMap(10)
  // Made once, outside join, so that both attempts carry the same ids.
  const creatures = some(3)
  let encounterId = ''
  const join = () =>
    joinEncounter({ map, point: { x: 0, y: 0 }, formation: defaultFormation, creatures, encounterId, name }, (id) => {
      encounterId = id
    })
  // The commands of this first attempt are never run, as if the map had refused them: the
  // encounter is saved, the tokens are not. The callback has noted the id, so the next attempt
  // finds all three combatants there and only gives the commands for their tokens again.
  await join()
  const commands = await join()
  await runCommands(commands)
  expect((await list()).map(({ name }) => name)).toEqual(['Field encounter'])
  expect((await combatantsOf(encounterId)).map(({ name }) => name)).toEqual(['Wolf 1', 'Wolf 2', 'Wolf 3'])
  expect((await tokens()).map(({ label }) => label)).toEqual(['Wolf 1', 'Wolf 2', 'Wolf 3'])

  // New ids in the same encounter: these two do join, and the numbers go on from Wolf 3 to Wolf 4
  // and Wolf 5.
  const pack = { map, point: { x: 1, y: 1 }, formation: defaultFormation, creatures: some(2), encounterId, name }
  await runCommands(await joinEncounter(pack, () => {}))
  expect((await combatantsOf(encounterId)).map(({ name }) => name).slice(3)).toEqual(['Wolf 4', 'Wolf 5'])
  expect((await tokens()).map(({ label }) => label).slice(3)).toEqual(['Wolf 4', 'Wolf 5'])

  // Those of an earlier fight still lie there when the next one is prepared.
  const fought = readWorld((await readCampaign()).journal.world).maps[0] ?? map
  // The map is read again because the one opened at the start has no tokens. With Wolf 1 to 5
  // lying on it, a single wolf in a new encounter becomes Wolf 6, though nobody else is in that
  // fight.
  const next = { ...pack, map: fought, creatures: some(1), encounterId: '' }
  await runCommands(await joinEncounter(next, (id) => (encounterId = id)))
  expect((await combatantsOf(encounterId)).map(({ name }) => name)).toEqual(['Wolf 6'])
})

test.each<[string, number, number, string]>([
  ['whom the map has no room for', 1, 11, 'There is no room here for every creature. Choose another spot.'],
  ['whom the encounter has no room for', 10, 2, 'An encounter can contain up to 100 combatants.'],
])('creatures %s are refused before anything is saved', async (_, columns, count, refusal) => {
  const map = await openMap(columns)
  // With 99 combatants the encounter has one place left. A single column has 10 cells, so 11
  // creatures fail on the map; on 100 cells, 2 creatures fit the map but would make 101
  // combatants.
  const crowd = newCreatures(Array.from({ length: 99 }, () => ({ creature: wolf, count: 1 })))
  const combatants = crowd.map(({ combatant }) => combatant)
  const known = await createEncounter('device', { ...newEncounter(), combatants })
  const join = (creatures: readonly NewCreature[], encounterId: string) =>
    joinEncounter({ map, point: { x: 0, y: 0 }, formation: defaultFormation, creatures, encounterId, name }, () => {})
  await expect(join(some(count), known)).rejects.toThrow(refusal)
  // The same refusal for an encounter still to be created, now with 110 or 101 creatures. Either
  // limit may be met first, so both messages are accepted.
  await expect(join(some(count + 99), '')).rejects.toThrow(/room|100/)
  // Only the known encounter is listed, so the refused attempt created none.
  expect((await list()).map(({ id }) => id)).toEqual([known])
  expect(await combatantsOf(known)).toEqual(combatants)
})
