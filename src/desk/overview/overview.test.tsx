/*
 * Tests both overview pages against a real device store, from the stored campaign to the text on
 * screen. `open` writes a campaign, takes a seat, follows the store and then draws the page that
 * belongs to the role. Most expectations rest on the one `table` below, whose amounts and times
 * are chosen so that a purse, line or shop counted wrongly changes a sum.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaign, holding, purse, shop } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, type Seat, setSeat } from '#storage/device/seat.ts'
import { lockSave } from '#storage/lock/locked-save.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { CampaignOverview } from './campaign-overview.tsx'
import { DeskOverview } from './desk-overview.tsx'

const line = (id: string, purseId: string, copper: number, at: number): LedgerLine => {
  return { id, purseId, shopId: null, summary: `Line ${id}`, copper, at }
}

/** Ana travels with the party, her double stayed behind, and somebody who is gone left traces. */
const table = campaign({
  purses: [
    purse({ copper: 1000 }),
    purse({ id: 'double', name: 'Double', copper: 70, nonParty: true }),
    purse({ id: 'fund', name: 'Fund', kind: 'party', copper: 5000 }),
  ],
  holdings: [holding(), holding({ id: 'spare', purseId: 'double' })],
  shops: [shop(), shop({ id: 'smith', closed: true }), shop({ id: 'far', name: 'Far' })],
  ledger: [
    line('old', 'ana', 9000, 50),
    line('1', 'ana', -250, 200),
    line('2', 'double', -30, 300),
    line('3', 'gone', 40, 400),
  ],
  loans: [{ id: 'l', at: 250, purseId: 'ana', purseName: 'Ana', copper: 900, note: 'A mule', status: 'pending' }],
  journal: {
    sessions: [{ id: 's', name: 'Harbor night', startedAt: 100 }],
    requests: [{ id: 'r', at: 150, purseId: 'gone', note: 'An inn', copper: 30, status: 'pending' }],
  },
})

// Campaign, seat and preferences live on the device, so each test has to start from an empty one.
beforeEach(emptyDevice)

function show(component: typeof CampaignOverview) {
  // The guide would offer itself over the page.
  localStorage.setItem('velto.guide.offer.v3', 'no')
  // Every media query matches, which gives the Desk its wide panels.
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {}, removeEventListener() {} }))
  const router = createRouter({ routeTree: createRootRoute({ component }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/**
 * The order matters: the campaign and the seat have to be in place before the page is drawn.
 */
async function open(seat: Partial<Seat>, campaignOf = table) {
  // Else it would put its starter content beside the table.
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaignOf)
  setSeat({ ...defaultSeat, ...seat })
  // `followCampaign` returns the function that ends the following, which is called when the test
  // is over.
  onTestFinished(followCampaign())
  show(seat.role === 'player' ? CampaignOverview : DeskOverview)
  // On the player's page this title appears only once the ledger is ready. The Desk draws its
  // title regardless, so tests there still have to wait for what they look for.
  await screen.findByText(seat.role === 'player' ? 'Campaign tools' : 'Campaigns & backups')
}

/**
 * Also turns non-breaking spaces into plain ones, as `\s` matches them.
 */
const text = (element: HTMLElement) => element.textContent.replaceAll(/\s+/g, ' ')

test('whom a player plays isn’t told before the campaign is there', async () => {
  // Doesn't go through `open`: nothing follows the campaign, so the page stays at its loading
  // text.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  show(CampaignOverview)
  await screen.findByText('Loading…')
  expect(screen.queryByText(/^Playing as/)).toBeNull()
})

test('a player’s treasury is that of the characters with the party; the other accounts are only listed', async () => {
  await open({ role: 'player', purseIds: ['ana', 'double'], shopIds: ['shop', 'smith'] })
  await screen.findByText('Playing as Ana')
  const treasury = text(await screen.findByRole('region', { name: 'Your treasury' }))
  // The session began at 100, so Ana's -250 at 200 counts and her 9000 at 50 doesn't. Double's -30
  // falls in the session but isn't part of the treasury.
  expect(treasury).toContain('−2 gp, 5 sp net this session · Harbor night')
  // 1000 copper are 10 gp, and Ana's holding adds 1 gp.
  expect(treasury).toMatch(/Total wealth ?11 gp/)
  const facts = screen.getByRole('navigation', { name: 'What you have' })
  // The spare holding is Double's, the smith is closed and Double isn't with the party, which
  // leaves one of each.
  expect(text(facts)).toMatch(/1 Recorded holding ?1 Open shop ?1 Character/)
  const activity = await screen.findByRole('region', { name: 'Recent activity' })
  // Double's line is listed here although it is missing from the sums; the line of the purse that
  // is gone is not.
  expect(text(activity)).toContain('Latest 3 of 3 transactions')
  expect(within(activity).getAllByText(/^Line/).map(text)).toEqual(['Line 2', 'Line 1', 'Line old'])
  expect(text(screen.getByRole('region', { name: 'Your funds' }))).toMatch(/Ana.*Double/)
})

test('the DM’s is the party’s, and a wide Desk has its panels', async () => {
  await open({})
  // 1000 and 5000 copper make 60 gp. Double's 70 would add 7 sp.
  await userEvent.click(
    await screen.findByRole('button', { name: /^Campaign treasury ?60 gp in coins · 1 gp in holdings/ }),
  )
  await screen.findByText(/net this session/)
  await userEvent.click(screen.getByRole('button', { name: /^Activity & balances/ }))
  const rows = await screen.findAllByRole('row')
  const cellsOf = (row: HTMLElement) => within(row).getAllByRole('cell').map(text)
  // The heading row is skipped and the third cell of each row is left out of the comparison.
  // Unlike a player's list, the DM's panel keeps the line of a removed purse.
  expect(rows.slice(1).map((row) => cellsOf(row).toSpliced(2, 1))).toEqual([
    ['Line 3', 'Removed purse', '+4 sp'],
    ['Line 2', 'Double', '−3 sp'],
    ['Line 1', 'Ana', '−2 gp, 5 sp'],
    ['Line old', 'Ana', '+90 gp'],
  ])
  const requests = screen.getByRole('region', { name: 'Financial requests' })
  expect(within(requests).getAllByRole('listitem').map(text)).toEqual([
    'Unassigned Payment · An inn3 sp',
    'Ana Loan · A mule9 gp',
  ])
  const economy = text(screen.getByRole('region', { name: 'Session & economy' }))
  // Since the session began, 40 copper came in and 250 + 30 went out, so the net is -240, or 2 gp,
  // 4 sp spent. The 9000 came earlier.
  expect(economy).toMatch(/Received4 sp ?Spent2 gp, 8 sp ?Net coin movement−2 gp, 4 sp/)
  expect(economy).toContain('Open shops2 / 3')
})

test.each([
  ['before anything was played', {}, ['No transactions recorded yet.', 'No coin moved today']],
  [
    'an hour after the party won a hoard',
    // No session was started: the evening leaves only its report.
    { reports: [{ id: 's', name: 'Harbor night', at: Date.now(), snapshot: '{}' }] },
    ['No transactions since the last session ended.', 'No coin moved since the last session'],
  ],
])('an empty ledger says only what is so, %s', async (_, journal, sentences) => {
  await open({}, campaign({ purses: table.purses, journal }))
  await userEvent.click(await screen.findByRole('button', { name: /^Campaign treasury/ }))
  await userEvent.click(screen.getByRole('button', { name: /^Activity & balances/ }))
  for (const sentence of sentences) await screen.findByText(sentence)
})

test('a page that slept tells no longer that what is an hour old happened now', async () => {
  onTestFinished(() => void vi.useRealTimers())
  const at = Date.now()
  await open({ role: 'player', purseIds: ['ana'] }, { ...table, ledger: [line('1', 'ana', -250, at)] })
  await screen.findByText('Ana · now')
  // Moves the date by one hour while real timers keep running, so the waiting queries still work.
  vi.setSystemTime(at + 3_600_000)
  // The changed clock draws nothing by itself; the age is worked out again when the window gets
  // the focus.
  window.dispatchEvent(new Event('focus'))
  await screen.findByText('Ana · 1h')
})

test('a copy that is locked asks for its password until that fits, and takes the campaign’s place', async () => {
  await open({})
  const { purses } = await changeCampaign(() => campaign())
  const file = new File([JSON.stringify(await lockSave(await exportDeviceCampaign(), 'mellon'))], 'locked.json')
  // The open campaign now differs from the copy, so finding the old purses again proves that the
  // copy was restored.
  await changeCampaign((now) => ({ ...now, purses: [purse({ copper: 1 })] }))
  // The question and the password prompt are drawn by this host, which the page itself doesn't
  // contain.
  render(<ThemedPromptHost />)
  await userEvent.click(screen.getByText('Campaigns & backups'))
  await userEvent.upload(await screen.findByLabelText('Copy to restore'), file, { applyAccept: false })
  await userEvent.click(await screen.findByRole('button', { name: 'Restore' }))
  await userEvent.type(await screen.findByLabelText('Password'), 'friend{Enter}')
  await screen.findByText('That password does not match this save.')
  // After a wrong password the stored campaign still has the purse with 1 copper, and the prompt
  // stays open for another try.
  expect((await readCampaign()).purses).not.toEqual(purses)
  await userEvent.type(await screen.findByLabelText('Password'), 'mellon{Enter}')
  // Restoring goes on after the key is pressed, so the store is read again and again until the
  // purses match.
  await expect.poll(async () => (await readCampaign()).purses).toEqual(purses)
})
