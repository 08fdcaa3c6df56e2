/*
 * Puts a different server, secret or older data behind an address that windows already use, and
 * checks what they keep. The windows get an address object that looks up the current server at
 * each request, so assigning a variable is enough to swap it under open windows. Where a server
 * starts again on the same folder, it is closed first, and the windows live on with their seats
 * and waiting commands. What they report afterwards shows which losses they survive and what they
 * tell the user.
 */
import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { campaign, purse, stockLine } from '#model/testing/campaign.ts'
import { connectDatabase } from '../../../server/database/connect.ts'
import { forgetSharedSecret } from '../../../server/secret.ts'
import { readSettings } from '../../../server/settings.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'
import { shareCampaign } from '../testing/share-campaign.ts'

test('a server with other data at the same address ends no seat, and its own one goes on with what waited', async () => {
  const [own, other] = [await startTestServer(), await startTestServer()]
  for (const server of [own, other]) onTestFinished(() => server.close())
  let answering = own
  // Reads answering anew for each request; passing own.app itself would tie the windows to the
  // first server for good.
  const address = { request: (...asked: Parameters<typeof own.app.request>) => answering.app.request(...asked) }
  const dm = await openWindow(address, await signUp(own))
  const table = campaign({
    purses: [purse({ copper: 100 }), purse({ id: 'ben' }), purse({ id: 'cleo' })],
    stock: [stockLine({ id: 'torch', copper: 1 })],
  })
  await shareCampaign(dm, table)
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const ana = await openWindow(address)
  await ana.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  const ben = await openWindow(address)
  await ben.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ben', name: 'Ben' }))
  const cleo = await openWindow(address)
  await cleo.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'cleo', name: 'Cleo' }))
  const refresh = (window: TestWindow) => window.run(({ pollRoom }) => pollRoom())
  const goods = async (window: TestWindow) => (await window.run(({ readCampaign }) => readCampaign())).holdings.length

  answering = other
  // The refusal must come as an error and leave the seat in place, which the check of who is
  // joined confirms further down.
  for (const window of [dm, ana]) await expect(refresh(window)).rejects.toThrow('Your seat and all that you did here')
  // Bought while the wrong server answers, so the command has to wait on Ana's device until her
  // own server is back.
  await ana.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 }),
  )
  // Whoever doesn't wait for the newer data may go.
  await ben.run(({ leaveRoom }) => leaveRoom())
  await cleo.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  // Gives the recovery copy an element to click where there is no page to download from.
  vi.stubGlobal('document', { createElement: () => ({ click() {} }) })
  await cleo.run(({ disconnectWithRecovery }) => disconnectWithRecovery())
  // Those who went by choice have no seat left to return to, whether they left or took a recovery
  // copy.
  expect([ben, cleo].map((window) => window.run(({ listLastSeats }) => listLastSeats()))).toEqual([[], []])
  const isJoined = (window: TestWindow) => window.run(({ getRoomState }) => getRoomState().joined)
  // The DM and Ana did nothing to leave, so the other server's answers may not have cost them
  // their seats.
  expect([dm, ana, ben, cleo].map(isJoined)).toEqual([true, true, false, false])

  answering = own
  await ana.run(({ submitPending }) => submitPending())
  await refresh(dm)
  // The torch that waited reached the room once: one holding for the DM and the same one for Ana.
  expect([await goods(dm), await goods(ana)]).toEqual([1, 1])

  // What its own server says counts.
  const { seatId } = ana.run(({ getRoomState }) => getRoomState())
  await dm.run(({ seatAction }) => seatAction('kick', seatId))
  await refresh(ana)
  // Here the refresh doesn't throw: the end of the seat stands in the room's state, since this
  // time it comes from the server that gave the seat.
  expect(ana.run(({ getRoomState }) => getRoomState().error)).toContain('Your seat was released.')
})

test('a server that lost its secret has everybody join again, and its DMs sign in', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-secret-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // The data folder stays the same across starts and the secret differs, so the second server
  // knows the room but not what was made with the first secret.
  const start = (secret: string) => startTestServer('sqlite', { DATA_DIR: folder, SERVER_SECRET: secret.repeat(32) })
  let server = await start('a')
  const address = { request: (...asked: Parameters<typeof server.app.request>) => server.app.request(...asked) }
  const dm = await openWindow(address, await signUp(server))
  await dm.run(({ changeCampaign }) => changeCampaign(() => campaign({ purses: [purse({})] })))
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  await dm.run(({ pollRoom }) => pollRoom())
  // A connection of its own to the running server's database, closed again before the server
  // restarts.
  const { db } = await connectDatabase(readSettings(server.settings).databaseUrl)
  await forgetSharedSecret(db)
  await db.destroy()

  await server.close()
  server = await start('b')
  onTestFinished(() => server.close())
  // The DM is told how to go on, by signing in, and not that the room is over.
  await expect(dm.run(({ pollRoom }) => pollRoom())).rejects.toThrow(
    'Sign in again in My account to go on in the room.',
  )
})

test('a server that got older data back leaves the DM what was played since', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-restored-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [data, backup] = [join(folder, 'data'), join(folder, 'backup')]
  const start = () => startTestServer('sqlite', { DATA_DIR: data })
  let server = await start()
  const address = { request: (...asked: Parameters<typeof server.app.request>) => server.app.request(...asked) }
  const dm = await openWindow(address, await signUp(server))
  await dm.run(({ changeCampaign }) => changeCampaign(() => campaign({ purses: [purse({})] })))
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const { code } = dm.run(({ getRoomState }) => getRoomState())
  const { id } = await dm.run(({ askForEncounter }) => askForEncounter('encounters/create', { code }))
  const fight = () => dm.run(({ askForEncounter }) => askForEncounter('encounters/detail', { id }))
  const { name } = (await fight()).body
  // Closed before the folder is copied, so that the database files are at rest and the copy is
  // whole.
  await server.close()
  await cp(data, backup, { recursive: true })
  server = await start()
  const note = { kind: 'message', to: 'party', purseId: '', text: 'The dragon is dead.' } as const
  // Both the message and the encounter's new name are made after the copy, so the server will know
  // neither once the copy is put back.
  await dm.run(async ({ queueRoomCommand, submitPending }) => {
    await queueRoomCommand(note)
    await submitPending()
  })
  const { body, revision } = await fight()
  const encounter = { ...body, name: 'The dragon' }
  await dm.run(({ askForEncounter }) => askForEncounter('encounters/save', { id, revision, encounter }))
  expect((await fight()).body.name).toBe('The dragon')
  await server.close()
  await rm(data, { recursive: true })
  await cp(backup, data, { recursive: true })
  server = await start()
  onTestFinished(() => server.close())

  // Polls once for each letter of the word, five times in all. The repeated polls may not store a
  // second backup, as the list of names below shows.
  for (const _ of 'twice') await dm.run(({ pollRoom }) => pollRoom())
  // The campaign follows the server back to the older state, and the lost message survives in the
  // backup on the device.
  expect((await dm.run(({ readCampaign }) => readCampaign())).notes).toEqual([])
  const kept = await dm.run(({ listDeviceBackups }) => listDeviceBackups())
  expect(kept.map(({ name }) => name)).toEqual(['Before the server was set back'])
  expect(JSON.stringify(kept[0]?.file)).toContain(note.text)
  // Fetches the encounter from the restored server first. With the line cut, the next read can't
  // reach the server and must still give the old name, not “The dragon”.
  await fight()
  dm.line = 'cut'
  expect((await fight()).body.name).toBe(name)
})
