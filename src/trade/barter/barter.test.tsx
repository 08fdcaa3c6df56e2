/*
 * Walks through the barter page as a user does, with a router in memory and the campaign in the
 * device's storage. Each test first writes its campaign, then follows it so that the page hears of
 * changes, and only then opens the page. What others do meanwhile goes through `runCommand`, past
 * the page. Results are read from the screen, from the stored campaign, or from both.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { runCommand } from '#ledger/run.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import type { BarterTrade } from '#model/records/npcs/barter-trade.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { toldHoldingJson } from '#model/rules/items/told-holding.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { BarterTable } from './barter-table.tsx'

// A half-written offer outlives its page, as two tests below rely on, so it would also reach the
// next test if the device weren't emptied.
beforeEach(emptyDevice)
// One test takes a player's seat; the others count on the default one, which may answer for Ben
// and for Ana.
afterEach(() => setSeat(defaultSeat))

/**
 * The address can carry `?npc=`, which names the partner. The history is handed back so that a
 * test can see the page drop that parameter again. The cast is for the types alone: this small
 * route tree isn't the one the app's router type describes.
 */
function openTable(address = '/') {
  const routeTree = createRootRoute({ component: () => <BarterTable dm /> })
  const history = createMemoryHistory({ initialEntries: [address] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />)
  return history
}

/**
 * Ana gives 500 copper, which is 5 gp, for nothing, and Ben has to answer. Tests that need goods
 * spread it and put their own items on the left side.
 */
const offer: BarterTrade = {
  id: 'offer',
  revision: 0,
  left: { purseId: 'ana', copper: 500, items: [] },
  right: { purseId: 'ben', copper: 0, items: [] },
  awaitingId: 'ben',
  status: 'pending',
  note: '',
  at: 1,
}

test('an offer says in what state its goods are, to the DM what they truly are, and whoever answers one that was taken back reads so', async () => {
  await ensureDeviceCampaignReady()
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
  // What the players are told in place of the true name. The offer records the lot through
  // `toldHoldingJson`, so the readout says “Stick” and “Hums.”, while the holding itself remains
  // the Wand of Fear. Its 90,000 copper make the 900 gp that the DM's line names.
  const unidentified = { name: 'Stick', description: 'Hums.' }
  const uses = { current: 0, max: 7, whenEmpty: 'keep' } as const
  const wand = holding({ id: 'wand', name: 'Wand of Fear', unitCopper: 90_000, uses, unidentified })
  const left = { ...offer.left, items: [{ holdingId: 'wand', quantity: 1, before: toldHoldingJson(wand) }] }
  const world = { ...emptyWorld(), trades: [{ ...offer, left }] }
  await changeCampaign(() => campaign({ purses, holdings: [wand], journal: { world } }))
  onTestFinished(followCampaign())
  openTable()
  await screen.findByRole('button', { name: 'Accept barter' })
  screen.getByText(/recorded value · 0\/7 uses/)
  screen.getByText('Only you know: Stick is Wand of Fear (900 gp each).')
  screen.getByText('“Hums.”')
  await userEvent.click(screen.getByRole('button', { name: 'Counteroffer' }))
  // No complaint yet: the message at the end can then only come from the cancellation that
  // follows.
  expect(screen.queryByRole('alert')).toBeNull()
  const answer = { tradeId: 'offer', revision: 0, actorId: 'ana', decision: 'cancelled' } as const
  // Ana takes the offer back past the page while the counteroffer is open. The editor stays,
  // because `BarterTable` keeps the offer it was opened with, and so it can tell what happened.
  await runCommand({ kind: 'trade-decision', ...answer })
  await screen.findByText('This offer was cancelled meanwhile. Close it, and make a new one.')
})

test('whoever comes from somebody’s page begins an offer to them, whatever an earlier page left for others', async () => {
  await ensureDeviceCampaignReady()
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'cleo', name: 'Cleo' })]
  await changeCampaign(() => campaign({ purses, journal: { world: emptyWorld() } }))
  // With Ana's seat there is no need to choose who offers, so her coins can be typed at once.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(followCampaign())
  const coins = () => screen.findByRole('textbox', { name: 'Ana’s coins (copper)' })
  openTable('/?npc=ben')
  await userEvent.type(await coins(), '7')
  // Unmounts the first page with 7 copper typed for Ben and nothing sent.
  cleanup()
  const history = openTable('/?npc=cleo')
  expect((await screen.findByRole<HTMLInputElement>('combobox', { name: 'Other participant' })).value).toBe('Cleo')
  // Loaded anew, or come back to, the page shows the offers.
  await waitFor(() => expect(history.location.search).toBe(''))
  // The draft comes back some time after the page is drawn, hence the wait.
  await waitFor(async () => expect(await coins()).toHaveProperty('value', '7 cp'))
  // Asked again once the coins are back: the draft was begun for Ben, and restoring it must not
  // replace the partner from the address.
  screen.getByDisplayValue('Cleo')
  await userEvent.click(screen.getByRole('button', { name: 'Send barter offer' }))
  const sent = async () => (await readCampaign()).journal.world?.trades
  // `toMatchObject` also compares the length of the array, so exactly one offer may have been
  // written.
  await waitFor(async () => expect(await sent()).toMatchObject([{ left: { copper: 7 }, right: { purseId: 'cleo' } }]))
})

test('an offer whose page ends stands there again, with its goods, and is empty once it is sent', async () => {
  await ensureDeviceCampaignReady()
  // Three ropes, of which a single press on “Add” lays one; the offer sent below must therefore
  // hold quantity 1.
  const rope = holding({ id: 'rope', purseId: 'ana', name: 'Rope', quantity: 3 })
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
  await changeCampaign(() => campaign({ purses, holdings: [rope], journal: { world: emptyWorld() } }))
  onTestFinished(followCampaign())
  const write = async () => {
    openTable()
    await userEvent.click(await screen.findByRole('button', { name: 'New barter offer' }))
  }
  const note = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Barter note' })
  const choose = async (field: string, name: string) => {
    await userEvent.click(screen.getByRole('combobox', { name: field }))
    await userEvent.click(await screen.findByRole('option', { name }))
  }
  await write()
  await choose('Who offers', 'Ana')
  await choose('Other participant', 'Ben')
  await userEvent.click(await screen.findByRole('button', { name: /^Add Rope/ }))
  await userEvent.type(note(), 'For your lamp')
  cleanup()
  await write()
  // Waits until the draft is back; a click on “Send” before that would send an offer without the
  // rope and the note.
  await waitFor(() => expect(note().value).toBe('For your lamp'))
  await userEvent.click(screen.getByRole('button', { name: 'Send barter offer' }))
  await waitFor(async () =>
    expect((await readCampaign()).journal.world?.trades).toMatchObject([
      { left: { purseId: 'ana', items: [{ holdingId: 'rope', quantity: 1 }] }, note: 'For your lamp' },
    ]),
  )
  // The button is hidden while an offer is written, and a search by role passes over hidden
  // elements. Finding it means that the editor has closed.
  await userEvent.click(await screen.findByRole('button', { name: 'New barter offer' }))
  expect(note().value).toBe('')
})

test('whoever answers an offer gets its rope, though the very one went to somebody else meanwhile', async () => {
  await ensureDeviceCampaignReady()
  const rope = holding({ id: 'old' })
  const left = { ...offer.left, items: [{ holdingId: 'old', quantity: 1, before: toldHoldingJson(rope) }] }
  const world = { ...emptyWorld(), trades: [{ ...offer, left }] }
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
  // The second rope differs in nothing but its id, so it can stand in for the first.
  await changeCampaign(() => campaign({ purses, holdings: [rope, { ...rope, id: 'new' }], journal: { world } }))
  onTestFinished(followCampaign())
  openTable()
  await screen.findByRole('button', { name: 'Accept barter' })
  await userEvent.click(screen.getByRole('button', { name: 'Counteroffer' }))
  // The rope named in the offer leaves Ana while the counteroffer is being written; only `new` is
  // left to her.
  await runCommand({ kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'old', quantity: 1 })
  await userEvent.click(screen.getByRole('button', { name: 'Send counteroffer' }))
  await waitFor(async () =>
    expect((await readCampaign()).journal.world?.trades).toMatchObject([
      { revision: 1, left: { items: [{ holdingId: 'new' }] } },
    ]),
  )
  await userEvent.click(await screen.findByRole('button', { name: 'Accept barter' }))
  // By now the offer is no longer pending and its card is gone; the message is drawn by
  // `PendingOffers` itself, for the id decided last.
  await screen.findByText('Offer accepted: Rope, 5 gp for nothing.')
})
