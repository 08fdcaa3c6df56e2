/*
 * Checks that `makeRoom` writes a large campaign in steps that let others in between, and that
 * cleaning up removes an abandoned room but spares one that is still being made. The rows of
 * `longText` are the measure: each picture is a different text, so their number shows how far a
 * room is written or deleted.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { host } from '../../testing/play.ts'
import { runTestServer } from '../../testing/run-test-server.ts'
import { testDatabases } from '../../testing/test-server.ts'
import { newCode, newRoom } from '../create-room.ts'
import { newSeat } from '../seats.ts'
import { deleteForgottenRooms } from './delete-forgotten-rooms.ts'
import { giveUpUnfinishedRooms, makeRoom } from './new-rooms.ts'

const hour = 60 * 60_000

/** As many pictures, each of half a megabyte. */
const withPortraits = (count: number) =>
  campaign({
    purses: Array.from({ length: count }, (_, index) =>
      purse({ id: `hero-${index}`, portrait: `data:image/png;base64,${String(index).padStart(500_000, 'A')}` }),
    ),
  })

describe.each(testDatabases)('a new room on %s', (database) => {
  const running = runTestServer(database)
  const countTexts = async (db = running.db) => (await db.selectFrom('longText').select('hash').execute()).length

  test('is written while others write, too', async () => {
    let isThere = false
    // `finally` ends the loop below even when hosting fails; awaiting the promise afterwards
    // reports that failure.
    const hosting = host(running.server, withPortraits(20)).finally(() => (isThere = true))
    const seen = new Set<number>()
    while (!isThere) {
      // In the embedded database, this waits until nobody else writes.
      await running.db.transaction().execute(async (transaction) => seen.add(await countTexts(transaction)))
      await pause(1)
    }
    await hosting
    // Pictures written in a single transaction would show two counts at most, none or all 20. Five
    // different ones need commits in between.
    expect(seen.size).toBeGreaterThan(4)
  })

  test('leaves nothing behind when it never comes to be, and is left alone while it is made', async () => {
    const { db } = running
    const before = await countTexts()
    const clean = async () => {
      await giveUpUnfinishedRooms(db)
      const step = deleteForgottenRooms(db)
      while (await step());
      return (await countTexts()) - before
    }
    const make = (work: Parameters<typeof makeRoom<unknown>>[2]) => {
      const dm = newSeat({ code: newCode(), place: 0, role: 'dm', name: 'Ann', userId: null })
      return makeRoom(db, { ...newRoom(dm, withPortraits(3)), campaignName: '', origin: '' }, work)
    }
    await expect(make(() => Promise.reject(new Error('The power failed.')))).rejects.toThrow('The power failed.')
    expect(await clean()).toBe(0)

    const late = make(async (save) => {
      // The three pictures are saved by now, and cleaning up spares them while the seat is recent.
      // Once the clock is past `writingTime`, the same call gives the room up and deletes them.
      expect(await clean()).toBe(3)
      vi.setSystemTime(Date.now() + hour + 1000)
      onTestFinished(() => void vi.useRealTimers())
      expect(await clean()).toBe(0)
      return db.transaction().execute(save)
    })
    // The room was given up meanwhile, so saving fails instead of leaving a room without its
    // pictures.
    await expect(late).rejects.toThrow('no result')
  })
})
