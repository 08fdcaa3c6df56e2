import { act, cleanup, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { createDraft, finishDraft } from '#model/base/draft.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { secrets } from '#model/testing/secrets/secrets.ts'
import { playerView } from '#model/view/player-view.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { saveBook } from '#storage/db/library.ts'
import { defaultSeat, localActor, readStoredSeat, type Seat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { openApp, readEveryAddress } from './testing/read-every-address.tsx'

/** Stands in all that only the DM may read. */
const secret = 'Quillon'

afterEach(() => {
  cleanup()
  localStorage.clear()
  sessionStorage.clear()
})

/** The DM's device, with everything that is kept there, in the hands of Ana's player. */
async function lendDevice(): Promise<CampaignTable> {
  await emptyDevice()
  const campaigns = [
    { id: 'main', name: 'Saltmarsh', db: 'velto' },
    { id: 'next', name: secret, db: 'velto-next' },
  ]
  localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
  for (const { id } of campaigns) localStorage.setItem(`velto.owner.${id}`, 'dana')
  localStorage.setItem('coinreckon.account.token.v1', 'token')
  await ensureDeviceCampaignReady()
  await saveDeviceBackup({ name: secret, campaignId: 'main', file: await exportDeviceCampaign() })
  const entry = { title: secret, text: secret, pageStart: 1, pageEnd: 1 }
  await saveBook({ id: 'tome', title: secret, fileName: 'tome.pdf', pageCount: 1, importedAt: 1 }, [entry])
  const draft = createDraft(randomCampaign()) as TableDraft
  for (const hide of secrets) hide(draft, { text: secret, copper: 99_999, extra: true })
  const table = finishDraft(draft) as CampaignTable
  await changeCampaign(() => table)
  const seat: Seat = { ...defaultSeat, role: 'player', purseIds: ['ana'], handedOver: true }
  const { shops } = playerView(table, localActor(seat), { directory: true })
  setSeat({ ...seat, shopIds: shops.map(({ id }) => id) })
  return table
}

test('on a lent device, no address shows what is the DM’s, and nothing is asked in the DM’s name', async () => {
  const table = await lendDevice()
  const asDm: string[] = []
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    const isDm = new Headers(init?.headers).has('authorization')
    const isSession = address.endsWith('/auth/get-session')
    if (isDm && !isSession) asDm.push(address)
    return isDm ? Response.json({ user: { id: 'dana' } }) : Response.json({ error: 'Sign in.' }, { status: 401 })
  })
  const shown = new Set<string>()
  await readEveryAddress(table, (address) => {
    const text = document.body.innerHTML
    const place = text.indexOf(secret)
    if (place >= 0) shown.add(`${address}: ${text.slice(Math.max(0, place - 200), place + 50)}`)
  })
  expect([...shown]).toEqual([])
  expect(asDm).toEqual([])
})

test('a DM who forgot the campaign’s password gets the account back by signing in again, and no more', async () => {
  await lendDevice()
  let isIn = true
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('/auth/sign-out')) isIn = false
    if (address.endsWith('/auth/sign-in/email')) isIn = true
    const user = { id: 'dana', name: 'Dana', email: 'dana@example.org', role: 'member' }
    return Response.json({ notices: [], members: [], characters: [], backups: [], profile: {}, ...(isIn && { user }) })
  })
  clearAccountSessionCache()
  const router = await openApp()
  act(() => router.history.push('/account'))
  await userEvent.click(await screen.findByRole('button', { name: 'Sign out' }))
  await answerQuestion('Sign the dungeon master out?', true)
  await userEvent.type(await screen.findByLabelText('Email'), 'dana@example.org')
  await userEvent.type(screen.getByLabelText('Password'), 'x{Enter}')
  await screen.findByRole('heading', { name: 'My account' })
  expect(readStoredSeat()).toMatchObject({ role: 'player', handedOver: true })
})
