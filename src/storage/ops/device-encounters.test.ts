/*
 * Tests the encounters kept on this device by sending the same requests as a user of
 * `deviceEncounterRequest` would, from draft through review to the award. A request that changes
 * an encounter names the revision it saw; saving, starting, concluding and awarding loot each
 * raise it, rolling doesn't, and an outdated one is refused. Loot and experience land in the
 * campaign, so those tests look at both the encounter and the table. Others cover the older way of
 * storing, backups, map tokens and fights that come home from a room.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, combatOn, purse } from '#model/testing/campaign.ts'
import { exportDeviceCampaign } from '../backup/export-campaign.ts'
import { restoreCampaignBackup } from '../backup/restore-backup.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { hasActiveDeviceEncounter, takeHomeEncounters } from '../db/encounter-records.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import { defaultSeat, setSeat } from '../device/seat.ts'
import { setRoomLink } from '../state/room-link.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { deviceEncounterRequest as ask } from './device-encounters.ts'
import { runDeviceCommand } from './run-command.ts'

beforeEach(emptyDevice)
/**
 * With 22 of 24 hit points, a started fight can show that it took its numbers from the sheet.
 */
const sheet = { ...blankCharacterSheet(), hp: 22, maxHp: 24 }
beforeEach(() => changeCampaign(() => campaign({ purses: [purse({ sheet })] })))
afterEach(() => setSeat(defaultSeat))

const named = (name: string): Encounter => ({ ...newEncounter(), name })
/**
 * One encounter as the older list stored it. The body is of unknown type, so that a test can put
 * in something unreadable.
 */
const row = (id: string, body: unknown, status = 'draft') => ({
  id,
  code: 'device',
  body,
  revision: 2,
  status,
  updated_at: 5,
  rolls: [],
  award: null,
})
const list = async () => (await ask('encounters', {})).encounters.map(({ id, name }) => [id, name])

test('encounters of older versions are taken apart, and one that can’t be read leaves the others usable', async () => {
  // A number where the combatants belong makes the body unreadable, and `extra` shows whether
  // unknown fields survive.
  const broken = { ...row('local-b', { name: 'Old fight', combatants: 7 }), extra: 'kept' }
  const rows = [row('local-a', named('Ambush'), 'active'), broken, 'nonsense']
  // The older form: all the encounters in a single `meta` record.
  await writeTransaction(['meta'], (transaction) => {
    transaction.objectStore('meta').put({ id: 'localEncounters', rows })
  })
  // The bare string has no id or name of its own. It gets both, with the 2 matching its place in
  // the list, counted from 0.
  const all = [
    ['local-a', 'Ambush'],
    ['local-b', 'Old fight'],
    ['local-unreadable-2', 'Unreadable encounter'],
  ]
  expect(await list()).toEqual(all)
  expect(await hasActiveDeviceEncounter()).toBe(true)
  // Revision 2 is what the row was stored with; the save makes it 3, as the exported file shows
  // below.
  await ask('encounters/save', { id: 'local-a', revision: 2, encounter: named('Trap') })
  expect(await list()).toEqual([['local-a', 'Trap'], ...all.slice(1)])
  // The broken fight can be listed but not opened, and the message points into its body.
  await expect(ask('encounters/detail', { id: 'local-b' })).rejects.toThrow('"body.')

  // Through JSON and back, so that the backup holds just what a file could hold.
  const file = JSON.parse(JSON.stringify(await exportDeviceCampaign()))
  // What can't be read is exported as it was found, `extra` included, and the bare string as a
  // body.
  expect(file.localEncounters).toMatchObject([broken, { body: 'nonsense' }, { id: 'local-a', revision: 3 }])
  await emptyDevice()
  await restoreCampaignBackup(file)
  expect(await list()).toEqual([['local-a', 'Trap'], ...all.slice(1)])
  expect((await ask('encounters/detail', { id: 'local-a' })).body.name).toBe('Trap')
  // A second export equals the first, so the way through a backup loses nothing, not even from the
  // unreadable ones.
  expect((await exportDeviceCampaign()).localEncounters).toEqual(file.localEncounters)
})

test('the same request creates an encounter once, and another one never passes for it', async () => {
  const create = (id: string, name: string) => ask('encounters/create', { code: 'device', id, encounter: named(name) })
  expect(await create('abc', 'Ambush')).toEqual({ id: 'local-abc' })
  // The prefix is added only where it is missing, so both spellings mean the same encounter.
  expect(await create('local-abc', 'Ambush')).toEqual({ id: 'local-abc' })
  // The id is known, but the content differs. Answering with the stored id would let the sender
  // believe that 'Trap' was saved.
  await expect(create('abc', 'Trap')).rejects.toThrow('Another encounter was saved in place of this one.')
  expect(await list()).toEqual([['local-abc', 'Ambush']])
  const tooMuch = { ...named('x'), partySize: 21 }
  await expect(ask('encounters/create', { code: 'device', encounter: tooMuch })).rejects.toThrow('at most 20')
})

test('an encounter goes from draft to review, and its rolls stay readable page by page', async () => {
  // Shares its id with Ana's purse; the start fills in her hit points from there.
  const ana = { ...newCustomEnemy('ana'), joinedAs: 'New character' }
  const { id } = await ask('encounters/create', {
    code: 'device',
    encounter: { ...named('Ambush'), combatants: [ana] },
  })
  const roll = (key: number, revision = 0) =>
    ask('encounters/roll', { id, revision, requestKey: `a-roll-with-number-${key}`, formula: '1d6' })
  // One after the other, all with revision 0, since rolling doesn't raise it.
  for (let key = 0; key < 120; key += 1) await roll(key)
  await ask('encounters/start', { id, revision: 0 })
  expect((await ask('encounters/detail', { id })).body.combatants).toMatchObject([{ hp: 22, maxHp: 24 }])
  await expect(ask('encounters/start', { id, revision: 1 })).rejects.toThrow('Only a draft encounter can be started.')
  // Key 120 is new and revision 0 is outdated since the start, so this is refused.
  await expect(roll(120)).rejects.toThrow('Encounter changed in another tab.')
  await ask('encounters/conclude', { id, revision: 1 })
  // Revision 2 is the current one, so here it is the concluded state that refuses the roll.
  await expect(roll(120, 2)).rejects.toThrow('The encounter is concluded.')
  const newest = await ask('encounters/log', { id })
  // Key 119 was answered before. It gets its stored roll again in spite of the old revision and
  // the concluded state, and as the latest it heads the log.
  expect(await roll(119)).toEqual(newest.rolls[0])
  const pages = [newest]
  // Each further page asks for what lies before the last number of the page at hand, until no more
  // is promised: 50, 50 and 20 make the 120 rolls.
  while (pages.at(-1)?.more)
    pages.push(await ask('encounters/log', { id, before: pages.at(-1)?.rolls.at(-1)?.seq ?? 0 }))
  expect(pages.map(({ rolls }) => rolls.length)).toEqual([50, 50, 20])
})

test('only the DM sees encounters', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await expect(ask('encounters', {})).rejects.toThrow('Only the DM can access device encounters.')
})

const gem = { ...newLootRow('gem'), name: 'Gem', purseId: 'ana' }
const loot = { ...named('Ambush'), coins: { cp: 0, sp: 0, ep: 0, gp: 3, pp: 0 }, coinPurseId: 'ana', loot: [gem] }

/**
 * Concludes straight from the draft, which leaves the encounter at revision 1 for the requests
 * that follow.
 */
async function inReview(encounter: Encounter): Promise<string> {
  const { id } = await ask('encounters/create', { code: 'device', encounter })
  await ask('encounters/conclude', { id, revision: 0 })
  return id
}

test('loot is handed out once, however often and from wherever it is asked for', async () => {
  const id = await inReview(loot)
  const award = () => ask('encounters/award', { id, revision: 1 })
  // All three name revision 1, though the first award raises it to 2. The other two must come back
  // as duplicates with the same receipt, not as outdated.
  const answers = await Promise.all([award(), award(), award()])
  expect(answers.map(({ duplicate }) => duplicate).toSorted()).toEqual([false, true, true])
  expect(new Set(answers.map((answer) => answer.award.receiptId)).size).toBe(1)
  const { holdings, ledger, purses } = await readCampaign()
  // One gem, one ledger line each for the gem and the coins, and 3 gp on top of the 100 in the
  // purse.
  expect([holdings.length, ledger.length, purses[0]?.coins.gp]).toEqual([1, 2, 103])
  expect(await ask('encounters/detail', { id })).toMatchObject({ status: 'awarded', revision: 2 })

  // Experience is given apart from loot, and sending it twice at once must add 50, not 100.
  const give = () => ask('encounters/award-xp', { id, xp: { unit: 'xp', purseIds: ['ana'], total: 50 } })
  expect((await Promise.all([give(), give()])).map(({ duplicate }) => duplicate)).toEqual([false, true])
  expect((await readCampaign()).purses[0]?.sheet?.xp).toBe(50)
})

test('what is refused hands out nothing and leaves the encounter in review', async () => {
  // One of the two goods goes to a purse that doesn't exist. The award is refused as a whole, the
  // valid gem and the coins included.
  const id = await inReview({ ...loot, loot: [gem, { ...gem, id: 'lost', purseId: 'gone' }] })
  const before = await readCampaign()
  const award = (revision: number) => ask('encounters/award', { id, revision })
  await expect(award(1)).rejects.toThrow('Choose an existing recipient for every item and coin award.')
  // Mends the recipients and raises the revision to 2, so the next award with 1 fails for its
  // revision alone.
  await ask('encounters/save', { id, revision: 1, encounter: loot })
  await expect(award(1)).rejects.toThrow('Encounter changed in another tab.')
  // The third refusal: even with the right revision, nothing is awarded while this device is in a
  // room.
  setRoomLink({ joined: true, mine: true, live: true, who: '' })
  await expect(award(2)).rejects.toThrow('leave the room to award it')
  setRoomLink()
  // The same object as before the three refusals, so the campaign wasn't changed in between.
  expect(await readCampaign()).toBe(before)
  expect((await ask('encounters/detail', { id })).status).toBe('review')
  expect((await award(2)).duplicate).toBe(false)
})

test('players on the DM’s device move their tokens again once the fight on the map is over', async () => {
  const token = {
    id: 'figure',
    label: 'Ana',
    kind: 'character',
    entityId: 'ana',
    column: 0,
    row: 0,
    visibility: 'party',
  }
  // Ties the fight on this map to the encounter `fight`, the id that `rows` uses below.
  const combat = combatOn('field', 'fight')
  const map = { id: 'field', name: 'Field', image: '/art/field.webp', locationId: null, visible: true, anchors: [] }
  const grid = { columns: 10, rows: 10 }
  const maps = [mapRecordSchema.parse({ ...map, markers: [], grid, tokens: [token] })]
  await changeCampaign((table) => ({
    ...table,
    journal: { ...table.journal, world: { ...emptyWorld(), maps, combat } },
  }))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'], handedOver: true })
  const move = () => {
    // The move starts from column 0. It can be sent again unchanged, since the refused attempt
    // left the token where it was.
    const moves = [{ tokenId: 'figure', before: { column: 0, row: 0 }, after: { column: 1, row: 0 } }]
    return runDeviceCommand({ kind: 'map-token-move', mapId: 'field', moves, ignoreWalls: false })
  }
  const rows = (status: string) => [row('fight', named('Ambush'), status)]
  // Writes the encounter with another status straight into the store, without going through start
  // and conclude.
  const set = (status: string) =>
    writeTransaction(
      ['meta'],
      (write) => void write.objectStore('meta').put({ id: 'localEncounters', rows: rows(status) }),
    )
  await set('active')
  await expect(move()).rejects.toThrow('The turn order is unavailable')
  // The map still holds its combat; only the encounter's status has changed, and that is enough to
  // let the player move.
  await set('review')
  expect(readWorld((await move()).journal.world).maps[0]?.tokens).toMatchObject([{ column: 1 }])
})

test('on the way home, a fight counts as looted elsewhere by a receipt that is nobody else’s, not by another one’s name', async () => {
  // A ledger line as awarded loot leaves it: the summary carries the fight's name, the award its
  // receipt.
  const loot = (receiptId: string, name: string): LedgerLine => {
    const line = { id: receiptId, at: 9, purseId: 'ana', shopId: null, copper: 1 }
    return { ...line, summary: `Encounter loot: ${name}`, award: { receiptId, role: 'coins' } }
  }
  await changeCampaign((table) => ({ ...table, ledger: [loot('one', 'Wolves'), loot('two', 'Bandits')] }))
  const fight = (id: string, name: string, award: unknown = null) => {
    const status = award ? ('awarded' as const) : ('review' as const)
    return { id, name, revision: 2, status, updatedAt: 5, award, body: named(name), rolls: [] }
  }
  // The first fight brings receipt 'one' itself. The second shares the name Wolves, but that
  // receipt is taken, so it stays in review. The third brings none, yet 'two' bears its name and
  // belongs to no other fight, so it counts as awarded.
  const encounters = [fight('a', 'Wolves', { receiptId: 'one', at: 9 }), fight('b', 'Wolves'), fight('c', 'Bandits')]
  await changeCampaign((table, transaction) =>
    takeHomeEncounters(table, transaction.objectStore('meta'), { revision: 1, encounters, known: new Map() }),
  )
  const { encounters: home } = await ask('encounters', {})
  // At home, the ids carry the device's prefix.
  expect(home.map(({ id, status }) => [id, status])).toEqual([
    ['local-a', 'awarded'],
    ['local-b', 'review'],
    ['local-c', 'awarded'],
  ])
})
