/*
 * Tests the DM's desk mostly through the rendered page: a case stores a campaign with prepare,
 * adds encounters with plan where it needs them, renders with open and then looks for links and
 * texts. The order matters, since prepare readies and fills the campaign that the page reads.
 * Network answers come from a stubbed fetch, and one case runs useCampaignEncounters by itself
 * without a page. Scopes passed to open stand for different desks, so what is hidden or closed
 * under one can be checked under the same or another.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, renderHook, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { EncounterStatus } from '#model/records/encounters/kept-encounter.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { openCampaignDb } from '#storage/db/campaign-db.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { DmDesk } from './dm-desk.tsx'
import { useCampaignEncounters } from './use-campaign-encounters.ts'

// The emptying is awaited first, so the guide's mark below is written after it and isn't cleared
// with the rest.
beforeEach(async () => {
  await emptyDevice()
  // The guide would offer itself over the page.
  localStorage.setItem('velto.guide.offer.v3', 'no')
  // Nobody is signed in, and no account has pins.
  vi.stubGlobal('fetch', async () => Response.json({ user: null }))
})
// Takes away the stub from beforeEach and also one that a test has put over it.
afterEach(() => void vi.unstubAllGlobals())

/**
 * Replaces the whole content: the callback ignores what is stored and returns the given table, or
 * a plain campaign() if none is given.
 */
async function prepare(table = campaign()) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
}

/**
 * Following starts before the page is rendered and is stopped when the test finishes. The desk
 * reads its address, so it needs a router; the memory history starts at “/”, without the search
 * that opens the pin settings.
 */
function open(scope: string) {
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({
    component: () => (
      <main>
        <DmDesk scope={scope} />
      </main>
    ),
  })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  return render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/**
 * Each request must send the revision it builds on: a new encounter is at 0, and starting it leads
 * to 1, which conclude then sends. “review” takes both steps, “active” the first, “draft” none.
 */
async function plan(name: string, status: 'draft' | 'active' | 'review', round = 1) {
  const id = await createEncounter('device', { ...newEncounter(), name, round, combatants: [newCustomEnemy('wolf')] })
  if (status !== 'draft') await encounterRequest('encounters/start', { id, revision: 0 })
  if (status === 'review') await encounterRequest('encounters/conclude', { id, revision: 1 })
  return id
}

/**
 * Waits for the link to appear, which lazily loaded parts need. Several tests also use it as the
 * sign that the page is drawn before they check that something is absent.
 */
const link = (name: RegExp) => screen.findByRole('link', { name })

describe('the encounter', () => {
  test('that goes on comes before the one that changed last, and is followed to its end', async () => {
    await prepare()
    const id = await plan('The ford', 'active', 3)
    // Made second, so the tower is the one that changed last; the ford has to lead because it is
    // active.
    await plan('The tower', 'draft')
    open('fight')
    expect(await link(/^Active encounter ?Round 3 ?The ford/)).toHaveProperty('pathname', '/encounters')

    // plan left the encounter at revision 1. The page isn't opened again, so the change has to
    // reach the one on screen.
    await encounterRequest('encounters/conclude', { id, revision: 1 })
    const waiting = await link(/^Ready for loot review ?The ford/)
    expect(waiting.getAttribute('href')).toBe(`/encounters?encounter=${id}&review=1`)
    expect(screen.queryByText('Active encounter')).toBeNull()
  })

  test('names three whose loot waits, and counts the others', async () => {
    await prepare()
    // Five wait and three are named, so the last row must count 5 − 3 = 2. That row is awaited
    // first; the named ones are then counted at once.
    for (const name of ['One', 'Two', 'Three', 'Four', 'Five']) await plan(name, 'review')
    open('loot')
    await link(/^2 more loot reviews in Encounters/)
    expect(screen.getAllByRole('link', { name: /^Ready for loot review/ })).toHaveLength(3)
  })

  test('that can’t be read leaves its own place, and everything else as it is', async () => {
    await prepare(campaign({ purses: [purse({ name: 'Cleo' })] }))
    // Writes straight to the store to leave a value there that is no collection of encounters. The
    // put isn't awaited: IndexedDB runs overlapping transactions in order, so a later read of this
    // store comes after it.
    const stored = (await openCampaignDb()).transaction('meta', 'readwrite').objectStore('meta')
    stored.put({ id: 'localEncounters', encounters: 'all of them' })
    open('broken')
    await link(/^Encounter ?Encounter unavailable/)
    await link(/^Review Inbox ?All caught up/)
    await screen.findByText('Cleo')
  })
})

test('in a shared campaign, only its own encounters count, and what is shown stays while the server is away', async () => {
  keepVerifiedAccount('ann')
  onTestFinished(() => keepVerifiedAccount(null))
  // The id joins code and status, which keeps the two rows of ROOM apart. All share one
  // updated_at, so time can't decide between them.
  const row = (code: string, status: EncounterStatus) => ({
    id: code + status,
    code,
    name: code,
    status,
    updated_at: 1,
  })
  // OTHER is active but belongs elsewhere, and ROOM's first row is already awarded. That leaves
  // the draft as the current one.
  const encounters = [row('OTHER', 'active'), row('ROOM', 'awarded'), row('ROOM', 'draft')]
  let isAway = false
  // Reads isAway at each call, so turning the flag changes the later answers without another stub.
  const asked = vi.fn(async () =>
    isAway ? Response.json({ error: 'Away' }, { status: 503 }) : Response.json({ campaigns: [], encounters }),
  )
  vi.stubGlobal('fetch', asked)
  const { result } = renderHook(() => useCampaignEncounters('main:ROOM', 'ROOM'))
  await waitFor(() => expect(result.current.known?.current).toMatchObject({ code: 'ROOM', status: 'draft' }))

  const { known } = result.current
  isAway = true
  await createEncounter('device', newEncounter())
  await waitFor(() => expect(result.current.hasFailed).toBe(true))
  // Compares identity: after the failed request the hook must still return the very same object,
  // neither an emptied one nor a copy.
  expect(result.current.known).toBe(known)
})

describe('the setup', () => {
  // Reads the list anew at each call, in page order, so index 2 is the third step.
  const steps = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent)

  test('tells what is done, until the DM hides it for this campaign', async () => {
    await prepare(campaign({ purses: [] }))
    const { unmount } = open('main:device')
    const setup = await screen.findByRole('region', { name: 'Set up your campaign' })
    within(setup).getByText('1 of 5 done')
    expect(steps()[2]).toBe('Open a shop (done)')
    await userEvent.click(within(setup).getByRole('button', { name: 'Hide the setup checklist' }))
    // The pressed button vanishes with the checklist, so focus has to move to the main region
    // instead of being lost.
    expect(document.activeElement).toBe(screen.getByRole('main'))
    unmount()

    // The same scope must stay without the checklist after a new mount, while the other scope
    // below still shows it. Together they prove that the choice is kept, and kept per scope.
    const again = open('main:device')
    await link(/^Review Inbox/)
    expect(screen.queryByText('Set up your campaign')).toBeNull()
    again.unmount()
    open('other:device')
    await screen.findByText('Set up your campaign')
  })

  test('stands below what players wait for while they play', async () => {
    // A session without endedAt counts as being played, which makes OpenDesk render the checklist
    // after the readouts instead of before them.
    await prepare(campaign({ journal: { sessions: [{ id: 'first', name: 'First', startedAt: 1 }] } }))
    open('playing:device')
    const setup = await screen.findByRole('region', { name: 'Set up your campaign' })
    const inbox = await link(/^Review Inbox/)
    // The flag says that the argument comes later in the document, so the setup follows the inbox.
    expect(inbox.compareDocumentPosition(setup)).toBe(Node.DOCUMENT_POSITION_FOLLOWING)
  })

  test('is over once an evening was played', async () => {
    const sessions = [{ id: 'first', name: 'First', startedAt: 1, endedAt: 2 }]
    await prepare(campaign({ journal: { sessions } }))
    open('played:device')
    await link(/^Review Inbox/)
    expect(screen.queryByText('Set up your campaign')).toBeNull()
  })
})

test('Safari deletes what nobody visits: whoever has something to lose there is told, once', async () => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.')
  const warning = /^Safari deletes this campaign/
  // Without purses there is nothing to lose, so no warning is due even in Safari. The second part
  // adds one purse and expects it.
  await prepare(campaign({ purses: [] }))
  const sample = open('sample')
  await link(/^Review Inbox/)
  expect(screen.queryByText(warning)).toBeNull()
  sample.unmount()

  await prepare(campaign({ purses: [purse({ name: 'Cleo' })] }))
  const own = open('own')
  await screen.findByText(warning)
  await userEvent.click(screen.getByRole('button', { name: 'Close this warning' }))
  own.unmount()
  // Opened again under the same scope, so the closing must have outlived the unmounted page.
  open('own')
  await link(/^Review Inbox/)
  expect(screen.queryByText(warning)).toBeNull()
})

test('a DM whose phone ended the page of another table is led back there, and told of what waits', async () => {
  // Both seats are later than 0, which WayToTable takes as the beginning when no room seat is
  // stored, so both qualify at first.
  const seat = { code: 'K7MQ2P', token: 't', purseIds: ['hemi'], campaignName: 'Saltmarsh', holder: 'h', at: 1 }
  const keep = (seatId: string, more: object) =>
    localStorage.setItem(
      `coinreckon.player.last-seat.v1.K7MQ2P.${seatId}`,
      JSON.stringify({ ...seat, seatId, ...more }),
    )
  // Hemi's seat is the older one, at 1 against Kaito's 2, but it has a change waiting. WayToTable
  // prefers such a seat to the first in the list.
  keep('hemi', { character: 'Hemi', waiting: [{ kind: 'buy', id: 'rope' }] })
  keep('kaito', { character: 'Kaito', at: 2 })
  await prepare()
  open('elsewhere')
  const back = await link(/^Go back to the table/)
  expect(back.textContent).toBe('Go back to the table as Hemi · 1 unsynced change')
  expect(back.getAttribute('href')).toBe('/share#go-on-hemi')

  // A room of their own that stays online is no reason to stay there. Who plays in it shares the device.
  onTestFinished(() => setRoomLink(undefined))
  // This room's code differs from that of the seats, so the link stays. With K7MQ2P below, both
  // seats belong to the present room, are filtered out, and the same element must leave the page.
  act(() => setRoomLink({ joined: true, code: 'W3RRGH', mine: true, live: true, who: '' }))
  expect(back.isConnected).toBe(true)
  act(() => setRoomLink({ joined: true, code: 'K7MQ2P', mine: true, live: true, who: '' }))
  expect(back.isConnected).toBe(false)

  // Whoever leads now has played at the last DM's table before.
  keep('hemi', { character: 'Hemi' })
  onTestFinished(forgetRoomSeat)
  const own = { code: 'W3RRGH', token: 't', seatId: 'dm', purseIds: [], revision: 0, pending: [], batchId: 'b' }
  // The seat is saved before the link changes, because the change of the link renders WayToTable
  // again, and it reads since from storage at that moment.
  const begin = (since: number) => {
    saveRoomSeat({ ...own, role: 'dm', since })
    act(() => setRoomLink({ joined: true, code: own.code, mine: since > 1, live: true, who: '' }))
  }
  // Nothing waits any more, so only a seat later than since counts. With 1, Hemi's 1 drops out and
  // Kaito's 2 remains; with 2 below, 2 > 2 is false and no link is left.
  begin(1)
  expect((await link(/^Go back to the table/)).textContent).toBe('Go back to the table as Kaito')
  begin(2)
  expect(screen.queryByRole('link', { name: /^Go back to the table/ })).toBeNull()
})

test('a blow takes temporary hit points first, and each of several quick ones counts', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 20, maxHp: 20, tempHp: 2 }
  await prepare(campaign({ purses: [purse({ name: 'Cleo', sheet })] }))
  await plan('The ford', 'active')
  open('blows')
  const damage = await screen.findByRole('button', { name: 'Cleo: 1 damage' })
  // The clicks aren't awaited, so they follow each other without waiting for a save. Five points
  // take the 2 temporary ones first and then 3 of the 20, which leaves 17; a lost blow would leave
  // more.
  for (let blow = 0; blow < 5; blow += 1) damage.click()
  await waitFor(async () => expect((await readCampaign()).purses[0]?.sheet).toMatchObject({ hp: 17, tempHp: 0 }))
  await screen.findByText(/^17\/20 HP/)
})

test('a roll whose name and dice a player typed doesn’t pass for one of the sheet', async () => {
  // The sums agree, 19 on the die plus 9 is 28, and both rolls below share them. Apart from id and
  // order, only typed tells the two apart.
  const dice = { formula: '1d20+9', count: 1, sides: 20, modifier: 9, dice: [19], mode: 'normal', total: 28 }
  const roll = { ...dice, characterId: 'ana', character: 'Ana', actor: 'Jo', label: 'Stealth', source: 'device' }
  const rolls = [
    { ...roll, id: 'sheet', seq: 1, at: 1 },
    { ...roll, id: 'tray', seq: 2, at: 2, typed: true },
  ]
  await prepare(campaign({ purses: [purse({ rolls })] }))
  open('device')
  const told = await screen.findAllByText(/^App roll/)
  // The roll with seq 2 is listed first, so the newest leads. Only the typed one names the dice
  // tray as its origin.
  expect(told.map(({ textContent }) => textContent)).toEqual([
    'App roll · 1d20+9 · from the dice tray',
    'App roll · 1d20+9',
  ])
})
