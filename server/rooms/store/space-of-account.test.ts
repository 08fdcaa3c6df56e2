/*
 * Checks what one account may store in all its campaigns together, and what the server still
 * accepts when its disk is nearly full. Both tests sign up, host rooms and call a running test
 * server, but the large amounts are faked: as rows put straight into the table of map files, or as
 * a replaced reading of free disk space. Either way new files and new rooms are refused, while
 * messages and closing a room still go through.
 */
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createMapAssetBundle, type MapAssetManifest } from '#contract/maps/map-asset.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { host, send, signUp, type TestSeat } from '../../testing/play.ts'
import { runTestServer } from '../../testing/run-test-server.ts'
import { testDatabases } from '../../testing/test-server.ts'

const million = 1_000_000
/** The same campaign would get the same room. */
const other = campaign({ purses: [purse({ name: 'Bo' })] })
const note = { kind: 'message', to: 'party', purseId: 'ana', text: 'My turn!' }

/**
 * The picture is the same each time, yet the first test needs manifests that differ: it expects a
 * known one to be answered and a new one refused.
 */
const newFile = async () => {
  const { manifest } = await createMapAssetBundle(new Blob(['A'], { type: 'image/png' }), {
    width: 40,
    height: 30,
    preview: 'data:image/webp;base64,AAAA',
  })
  return manifest
}

describe.each(testDatabases)('room for large things on %s', (database) => {
  const running = runTestServer(database)

  const begin = ({ code, token }: TestSeat, manifest: MapAssetManifest) =>
    running.server.call('requestCloudMapAssets', { code, token, request: { action: 'begin', manifest } })

  /** As if the room had so much in files of maps. */
  const fill = async ({ code }: TestSeat, megabytes: number) => {
    // Takes whole thousands: 3000 gives three rows of 1,000 million bytes each, and a remainder
    // would be dropped.
    const files = Array.from({ length: megabytes / 1000 }, (_, index) => ({
      code,
      id: `file-${index}`,
      sha256: '',
      manifest: '',
      bytes: 1000 * million,
      complete: 1 as const,
      keptUntil: 0,
      archived: 0 as const,
    }))
    await running.db.insertInto('mapAsset').values(files).execute()
  }

  test('an account has some for all its campaigns together, and plays on when it is full', async () => {
    const { server, db } = running
    const token = await signUp(server)
    const closed = await host(server, campaign(), { token })
    // Filled before it is closed, since closing is when a room's bytes on disk are measured.
    await fill(closed, 3000)
    await server.call('closeCloudRoom', closed)
    const [first, second] = [await host(server, campaign(), { token }), await host(server, other, { token })]
    await fill(first, 3000)
    const known = await newFile()
    await begin(second, known)
    // Takes the place of an upload; otherwise the file would only be begun, and asking for it
    // again couldn't give `complete`.
    await db.updateTable('mapAsset').set({ complete: 1 }).where('code', '=', second.code).execute()
    // Now three rooms have 3,000 million bytes each, the closed one included. With two of them
    // filled, `begin` still went through.
    await fill(second, 3000)

    await expect(begin(second, await newFile())).rejects.toThrow('Delete one in My account')
    expect(await begin(second, known)).toEqual({ complete: true })
    await send(server, second, [note])
    await server.call('closeCloudRoom', second)
    await expect(host(server, campaign(), { token })).rejects.toThrow('Delete one in My account')
    // Takes the closed room's 3,000 million out of the sum, which leaves 6,000 million as before
    // the last `fill`.
    await db.updateTable('room').set({ bytes: 0 }).where('code', '=', closed.code).execute()
    await begin(await host(server, campaign(), { token }), await newFile())
  })

  test.runIf(database === 'sqlite')('what is left of a full disk is for those who play', async () => {
    const { server } = running
    const token = await signUp(server)
    const dm = await host(server, campaign(), { token })
    // Blocks of one byte make this 400 million bytes free; the other fields stay those of the real
    // disk.
    const nearlyFull = Object.assign(fs.statfsSync('/'), { bavail: 400 * million, bsize: 1 })
    const stats = vi.spyOn(fs, 'statfsSync').mockReturnValue(nearlyFull)
    // Modules that import `statfsSync` by name see the replaced one only after this, and the real
    // one only after the same call follows the restoring.
    syncBuiltinESMExports()
    onTestFinished(() => {
      stats.mockRestore()
      syncBuiltinESMExports()
    })
    const log = vi.spyOn(console, 'error').mockReturnValue()
    onTestFinished(() => log.mockRestore())
    const refusal = 'This server’s disk is nearly full'
    await expect(begin(dm, await newFile())).rejects.toThrow(refusal)
    expect(log).toHaveBeenCalledWith(expect.stringContaining('Make room on its disk.'))
    await expect(host(server, other, { token })).rejects.toThrow(refusal)
    expect(await server.ask('backup', { token, body: {} })).toMatchObject({
      status: 429,
      answer: { error: expect.stringContaining(refusal) },
    })
    // No expectation is needed: a refusal of either call would fail the test.
    await send(server, dm, [note])
    await server.call('closeCloudRoom', dm)
  })
})
