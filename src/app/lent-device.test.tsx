/*
 * Checks what a device gives away after the DM has handed it to a player, and how somebody gets it
 * back. `lendDevice` fills the storage with campaigns, a backup, a book and a table that carry one
 * marker word, then takes a player's seat. The first test walks through the addresses, looks for
 * that word in the page and records requests that bear the DM's authorization. The second signs in
 * through the real screens and checks which seat is stored afterwards. Both replace `fetch`, so
 * the answers of the account service come from the tests themselves.
 */
import { act, cleanup, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { setCampaignPassword } from '#ledger/backups/campaign-password.ts'
import { createDraft, finishDraft } from '#model/base/draft.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { secrets } from '#model/testing/secrets/secrets.ts'
import { playerView } from '#model/view/player-view.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { saveBook } from '#storage/db/library.ts'
import { defaultSeat, localActor, readStoredSeat, type Seat, setSeat } from '#storage/device/seat.ts'
import { checkSeatPassword, readSeatLock } from '#storage/lock/seat-lock.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { openApp, readEveryAddress } from './testing/read-every-address.tsx'

/** Stands in all that only the DM may read. */
const secret = 'Quillon'

afterEach(() => {
  // The page is taken down first, so that nothing mounted is left when the storage under it is
  // emptied.
  cleanup()
  localStorage.clear()
  sessionStorage.clear()
})

/** The DM's device, with everything that is kept there, in the hands of Ana's player. */
async function lendDevice(): Promise<CampaignTable> {
  // Has to come first: the rest of this function writes into the storage that it empties.
  await emptyDevice()
  const campaigns = [
    { id: 'main', name: 'Saltmarsh', db: 'velto' },
    { id: 'next', name: secret, db: 'velto-next' },
  ]
  localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
  // The same id that the stubbed sessions below give their user, so whoever signs in as Dana owns
  // both campaigns.
  for (const { id } of campaigns) localStorage.setItem(`velto.owner.${id}`, 'dana')
  localStorage.setItem('coinreckon.account.token.v1', 'token')
  await ensureDeviceCampaignReady()
  await saveDeviceBackup({ name: secret, campaignId: 'main', file: await exportDeviceCampaign() })
  const entry = { title: secret, text: secret, pageStart: 1, pageEnd: 1 }
  await saveBook({ id: 'tome', title: secret, fileName: 'tome.pdf', pageCount: 1, importedAt: 1 }, [entry])
  const draft = createDraft(randomCampaign()) as TableDraft
  // Each entry of `secrets` is a function that writes into the draft, so this loop changes `draft`
  // in place, before it is finished.
  for (const hide of secrets) hide(draft, { text: secret, copper: 99_999, extra: true })
  const table = finishDraft(draft) as CampaignTable
  await changeCampaign(() => table)
  const seat: Seat = { ...defaultSeat, role: 'player', purseIds: ['ana'], handedOver: true }
  // The seat is needed to work out the player's view, and the view to complete the seat: the shops
  // listed there give the ids that the stored seat gets.
  const { shops } = playerView(table, localActor(seat), { directory: true })
  setSeat({ ...seat, shopIds: shops.map(({ id }) => id) })
  return table
}

test('on a lent device, no address shows what is the DM’s, and nothing is asked in the DM’s name', async () => {
  const table = await lendDevice()
  const asDm: string[] = []
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    // A request counts as the DM's when it has an authorization header. Asking for the session is
    // the one such request that isn't recorded.
    const isDm = new Headers(init?.headers).has('authorization')
    const isSession = address.endsWith('/auth/get-session')
    if (isDm && !isSession) asDm.push(address)
    return isDm ? Response.json({ user: { id: 'dana' } }) : Response.json({ error: 'Sign in.' }, { status: 401 })
  })
  const shown = new Set<string>()
  await readEveryAddress(table, (address) => {
    // The markup instead of the visible text, so that the word is also found in attributes such as
    // labels and links.
    const text = document.body.innerHTML
    const place = text.indexOf(secret)
    // Keeps some markup around the find, to tell where it stood. Without `Math.max`, a find at 120
    // would start the slice at -80, which counts from the end of the text.
    if (place >= 0) shown.add(`${address}: ${text.slice(Math.max(0, place - 200), place + 50)}`)
  })
  // Compared as a list, so that a failure prints the addresses along with their excerpts.
  expect([...shown]).toEqual([])
  expect(asDm).toEqual([])
})

// Each row has the button pressed after signing in, the heading that the account page then shows,
// and the part of the seat that must be stored.
test.each([
  ['The player', 'This device is lent to a player', { role: 'player', handedOver: true }],
  ['I do, as the DM', 'My account', { role: 'dm' }],
])('whoever signs in on a lent device says who goes on there: %s', async (answer, heading, seat) => {
  await lendDevice()
  await setCampaignPassword('Speak, friend', 'Speak, friend')
  // Turned on by the sign-in request. Until then the answers have no `user`, since spreading
  // `false` adds nothing to an object.
  let isIn = false
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('/auth/sign-in/email')) isIn = true
    const user = { id: 'dana', name: 'Dana', email: 'dana@example.org', role: 'member' }
    const library = { notices: [], members: [], characters: [], backups: [], profile: {}, hosting: {} }
    return Response.json({ ...library, ...(isIn && { user }) })
  })
  // A session remembered from an earlier test would otherwise stand in for this test's answers.
  clearAccountSessionCache()
  const router = await openApp()
  const goTo = (address: string) => act(() => router.history.push(address))
  goTo('/account')
  await userEvent.click((await screen.findAllByRole('button', { name: 'Sign in' }))[0] as HTMLElement)
  await userEvent.type(await screen.findByLabelText('Email'), 'dana@example.org')
  await userEvent.type(screen.getByLabelText('Password'), 'x{Enter}')
  await userEvent.click(await screen.findByRole('button', { name: answer }))
  goTo('/account')
  await screen.findByRole('heading', { name: heading })
  // `toMatchObject` compares just the fields named in the row; the seat may have others.
  expect(readStoredSeat()).toMatchObject(seat)
  if (seat.role === 'player') return
  // A forgotten password has a way out, too.
  goTo('/settings#password')
  await userEvent.type(await screen.findByLabelText('New password'), 'and enter')
  await userEvent.type(screen.getByLabelText('Confirm new password'), 'and enter')
  await userEvent.click(screen.getByRole('button', { name: 'Change password' }))
  // The change goes on after the click, so this asks again until the new password opens the lock.
  // A lock that isn't there yet fails the check too, and is retried.
  await waitFor(async () => {
    const lock = await readSeatLock()
    expect(lock && (await checkSeatPassword('and enter', lock))).toBe(true)
  })
})
