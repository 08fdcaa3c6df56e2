/*
 * Checks that separate `OpenRooms` on one database, each standing for a process, arrive at the
 * same campaign. A room is changed through one instance and read through others, some of which
 * start from nothing while some already hold an earlier revision. These are the two ways through
 * `loadRoom`: reading every record, or only those written since.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '#model/base/frozen.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { millOperations, workingMill } from '#model/testing/mill.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host } from '../../testing/play.ts'
import { runTestServer } from '../../testing/run-test-server.ts'
import { testDatabases } from '../../testing/test-server.ts'
import type { Room } from '../room.ts'
import { OpenRooms } from './open-rooms.ts'

describe.each(testDatabases)('a room on %s', (database) => {
  const running = runTestServer(database)

  test('that was left behind unsound is mended once, and the same for every process from then on', async () => {
    const { server, db } = running
    const { code } = await host(server, workingMill)
    const withOperations =
      (changes: Partial<PropertyOperationsState>) =>
      (room: Room): Room => {
        const { journal, ...stores } = room.table
        const propertyOperations = { ...millOperations, ...journal.propertyOperations, ...changes }
        return { ...room, table: deepFreeze({ ...stores, journal: { ...journal, propertyOperations } }) }
      }
    // Without its sites the stored campaign is unsound. A separate instance writes this, so the
    // two below have to load it from the database.
    await new OpenRooms(db).change(code, withOperations({ sites: [] }))

    const [writer, other] = [new OpenRooms(db), new OpenRooms(db)]
    const { table, revision } = await other.read(code, 0)
    expect(table.holdings.filter(({ custody }) => custody)).toEqual([])
    expect(table.journal.propertyOperations?.staff).toMatchObject([{ status: 'dismissed' }])
    // The sites come back, but the staff stays dismissed, because the change builds on the mended
    // campaign. If the mending weren't saved along with it, a fresh reader would find the old
    // staff beside the sites and differ from the writer.
    const after = await writer.change(code, withOperations({ sites: millOperations.sites }))
    expect((await new OpenRooms(db).read(code, 0)).table).toEqual(after.table)
    expect((await other.read(code, revision + 1)).table).toEqual(after.table)
  })

  test('has its goods in one order for every process, whoever changes them', async () => {
    const { server, db } = running
    const { code } = await host(server, randomCampaign())
    const [writer, other] = [new OpenRooms(db), new OpenRooms(db)]
    // From here on it knows the room, so each round has to fit a changed record into goods that it
    // already holds.
    await other.read(code, 0)
    for (const changed of ['mill', 'cloak', 'wand']) {
      const { table, revision } = await writer.change(code, (room: Room): Room => {
        const holdings = room.table.holdings.map((each) => (each.id === changed ? { ...each, notes: 'Wet' } : each))
        return { ...room, table: deepFreeze({ ...room.table, holdings }) }
      })
      const ids = (await other.read(code, revision)).table.holdings.map(({ id }) => id)
      expect(ids).toEqual(table.holdings.map(({ id }) => id))
    }
  })
})
