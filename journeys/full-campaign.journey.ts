/*
 * Fills a hosted campaign almost to its limit through direct server calls, then lets the DM deal
 * with it in the browser. A player's notes go in first, and the room's size is read after them to
 * work out how long the DM's own text has to be. The page then has to warn, offer to remove those
 * notes, end play and still hand out a copy.
 */
import { randomUUID } from 'node:crypto'
import { callServer } from '#contract/call-server.ts'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { expect, test } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink, readSeat } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo } from './travel.ts'

test('the DM of a full campaign sees what fills it, makes room and ends the evening', async () => {
  const site = stage().site
  const dm = await hostCampaign(site, 'full@example.org', { viewport: { width: 360, height: 740 } })
  // The contract's calls give only a path, which `fetch` outside a browser can't resolve, so the
  // site goes in front.
  const send: typeof fetch = (path, init) => fetch(`${site}${path as string}`, init)
  const [, code = '', sessionId = ''] = /join=(\w+)&session=([\w-]+)/.exec(await readLink(dm)) ?? []
  const { characters } = await callServer('lookupCloudRoom', { code, sessionId }, send)
  const [{ id: purseId, name } = { id: '', name: '' }] = characters
  // Works for either seat: the token decides whether the player or the DM is writing.
  const submit = (seat: { code: string; token: string }, commands: object[]) => {
    const batch = { ...seat, tabletopProtocol, batchId: randomUUID(), commands }
    return callServer('submitCloudBatch', batch, send)
  }

  // A player writes as much as one may, and the DM's own texts fill what is left.
  const player = await callServer('joinCloudRoom', { code, sessionId, purseId, name: 'Jo' }, send)
  // Each of these characters takes three bytes in UTF-8, so a note's text has 36,000 bytes and
  // thirteen of them 468,000.
  const note = { kind: 'journal-note', title: 'Rain', text: '雨'.repeat(12_000), visibility: 'player', purseId }
  await submit(
    { code, token: player.token },
    Array.from({ length: 13 }, () => ({ ...note, id: randomUUID() })),
  )
  const { token } = await readSeat(dm)
  // Has to come after the notes, or the filler below would be too long by their size.
  const { bytes, limit } = await callServer('readCloudRoomSize', { code, token }, send)
  // One byte per letter: the text stops 1000 bytes short of the limit, and its id, title and
  // wrapping have to fit into that rest.
  const after = { id: 'saga', title: 'The saga', text: 'x'.repeat(limit - bytes - 1000) }
  const changes = [{ store: 'handouts', id: 'saga', before: null, after }]
  await submit({ code, token }, [{ kind: 'patch', id: randomUUID(), changes, complete: true }])

  await dm.getByRole('link', { name: 'Desk' }).click()
  await dm.getByText(/This campaign fills/).waitFor({ timeout: 60_000 })
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await dm.getByRole('link', { name: 'Make room' }).click()
  // The name holds the number of notes sent above, so both have to change together.
  const remove = dm.getByRole('button', { name: `Remove 13 private journal entries of ${name}` })
  await remove.click()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await dm.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await remove.waitFor({ state: 'detached' })

  await dm.getByRole('button', { name: 'End play & keep room online' }).click()
  // The question's button is named like the one that opened it; looking inside the dialog picks
  // the right one.
  await dm.getByRole('alertdialog').getByRole('button', { name: 'End play & keep room online' }).click()
  await dm.getByText('Session ended · Room remains online').waitFor()

  await goTo(dm, '/account#account-campaigns')
  // Waiting starts before the click, and isn't awaited yet, because the download could otherwise
  // begin unheard.
  const download = dm.waitForEvent('download')
  await dm.getByRole('button', { name: 'Download a copy' }).click()
  expect((await download).suggestedFilename()).toContain('.json')
})
