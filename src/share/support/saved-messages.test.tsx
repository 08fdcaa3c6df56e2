/*
 * Runs the saved message composer against the real device storage, once as the DM and once as a
 * player. openSaved prepares a campaign of three characters, picks the seat, renders the composer
 * in a router and types the text, so a test only has to choose recipients and press buttons. The
 * results are read back from the stored campaign or from the copied link.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { decodePlayerLink } from '#storage/player-link/player-link-text.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SavedMessageComposer } from './saved-messages.tsx'

/**
 * The order matters: the device is emptied and seeded before the campaign is replaced, and the
 * seat is set before the first render reads it. Without ids the seat is left as it is, which the
 * DM test relies on.
 */
async function openSaved(...purseIds: string[]) {
  await emptyDevice()
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id })) }))
  if (purseIds.length > 0) setSeat({ ...defaultSeat, role: 'player', purseIds, openedAt: 1 })
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: SavedMessageComposer })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await userEvent.type(await screen.findByRole('textbox', { name: 'Message' }), 'Bring the key')
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

// Everyone starts out chosen, so the click on ben takes him off. Two notes remain, one for ana and
// one for cleo, and both carry "dm" as their target although the DM wrote them.
test('the DM writes to each chosen player alone', async () => {
  await openSaved()
  await userEvent.click(await screen.findByRole('checkbox', { name: 'ben' }))
  await press('Save message for selected players')
  await waitFor(async () => {
    const { notes } = await readCampaign()
    expect(notes.map(({ to, purseId }) => `${to} ${purseId}`).toSorted()).toEqual(['dm ana', 'dm cleo'])
  })
})

test('what a player saved goes to the DM as a link', async () => {
  // Starts as an empty text, so the wait below can tell when the clipboard stub has been given the
  // link.
  let copied = Promise.resolve('')
  const write = async ([item]: ClipboardItem[]) => {
    copied = Promise.resolve(item?.getType('text/plain')).then((blob) => blob?.text() ?? '')
  }
  vi.stubGlobal('navigator', { clipboard: { write } })
  // The campaign has no purse called gone. The composer skips that id and writes as ben, the first
  // character it does find.
  await openSaved('gone', 'ben')
  await press('Save message for the DM')
  await waitFor(async () => expect((await readCampaign()).notes).toHaveLength(1))
  await press('Copy report link')
  await waitFor(async () => expect(await copied).not.toBe(''))
  const report = await decodePlayerLink(new URL(await copied).hash)
  expect(report?.notes).toMatchObject([{ from: 'player', to: 'dm', purseId: 'ben', text: 'Bring the key' }])
})
