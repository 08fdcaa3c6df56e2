/*
 * Tests how a player learns of news, in the list on Home and in the messages on other screens. The
 * helpers open and listen store a table, follow it and mount one component in a router of its own.
 * A test then changes the stored table, calls showNewest inside act so that React has caught up,
 * and looks at the page or at the open messages. What was told is remembered on the device beyond
 * a single mount, so several tests mount more than once, and the storage is emptied before each
 * test.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import { campaign, dm, holding, player, position, purse } from '#model/testing/campaign.ts'
import { unchecked } from '#model/testing/unchecked.ts'
import { playerView } from '#model/view/player-view.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { NewsNotifier } from './news-notifier.tsx'
import { PlayerHome } from './player-home.tsx'

/**
 * Gives one request for each id, alike in all but the id, so that several ids make several
 * separate pieces of news. The party purse is there for the tests about a fund.
 */
const asked = (status: 'pending' | 'approved', ids = ['ferry']) =>
  campaign({
    purses: [purse(), purse({ id: 'fund', kind: 'party' })],
    journal: { requests: ids.map((id) => ({ id, purseId: 'ana', note: 'The ferry', copper: 84, at: 1, status })) },
  })
const side = (purseId: string) => ({ purseId, copper: 5, items: [] })
/**
 * Ends with the note that asked gives its requests, so the two texts have to change together.
 */
const news = 'The DM approved your request: The ferry'

// The seat is set after the clearing, so that the clearing can't take it away again. Tests that
// need another seat replace it before they mount anything.
beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  sessionStorage.clear()
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
})

/** Home in a window of its own. */
async function open(status: 'pending' | 'approved') {
  // Stored before the following starts, so that the window opens on this table and not on that of
  // an earlier window.
  await changeCampaign(() => asked(status))
  const close = followCampaign()
  onTestFinished(close)
  const router = createRouter({
    routeTree: createRootRoute({ component: PlayerHome }),
    history: createMemoryHistory(),
  })
  const { container, unmount } = render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // Windows opened earlier in the same test may still be mounted and show the same label, so more
  // than one match is fine here. The wait ends once a character card is drawn.
  await screen.findAllByText('Your character')
  // The text is that of this window alone, which lets a test compare windows that are open
  // together. Closing stops the following before it unmounts; the end of the test calls the same
  // stop again, so it has to bear a second call.
  return { text: () => container.textContent, close: () => act(() => (close(), unmount())) }
}

// The first window sees the request pending, which makes the approval new to the second. The
// second is still open when the third starts, so the silence of the third shows that the telling
// was noted without waiting for a close. The last line checks that the second keeps what it lists.
test('what was decided is told once, though the window that told it closes without a word', async () => {
  const first = await open('pending')
  first.close()
  const second = await open('approved')
  expect(second.text()).toContain(news)
  const third = await open('approved')
  expect(third.text()).not.toContain(news)
  expect(second.text()).toContain(news)
})

test('whoever has reached a level reads so beside the character, not only on the sheet', async () => {
  const { text } = await open('pending')
  expect(text()).not.toContain('Ready to level up')
  const sheet = { ...blankCharacterSheet(), milestoneLevel: 2 }
  await changeCampaign((table) => ({ ...table, purses: [purse({ sheet })] }))
  await act(showNewest)
  await screen.findByText('Ready to level up: level 2')
})

test('who is at Home for the first time hears of what happens there, and of nothing older', async () => {
  const { text } = await open('pending')
  await changeCampaign(() => asked('approved'))
  await act(showNewest)
  await screen.findByText(news)
  // Makes the device forget what was told, so the next window is like a first visit: the approval
  // is by then an older matter and stays out, while the window that saw it happen still lists it.
  localStorage.clear()
  expect((await open('approved')).text()).not.toContain(news)
  expect(text()).toContain(news)
})

test('whoever spends a fund reads what happened to it, too', async () => {
  // Replaces the seat from beforeEach before Home is drawn, adding the party purse that asked puts
  // in the table.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'fund'] })
  await open('pending')
  const told = { id: 'n', at: 1, purseId: 'fund', money: true as const, text: 'Party fund got 5 gp: A reward' }
  await changeCampaign((table) => ({ ...table, journal: { ...table.journal, news: [told] } }))
  await act(showNewest)
  await screen.findByText(told.text)
})

/**
 * The fingerprint is taken from the same table that the test stores through open, so the command
 * describes the layout it is applied to.
 */
const split = {
  kind: 'party-split',
  before: partyLayoutFingerprint(asked('pending')),
  groups: [{ id: 'scouts', name: 'Scouts', colour: 'blue', locationId: null, memberIds: ['ana'], hidden: false }],
}
const downtime = { kind: 'character-downtime-start', purseId: 'ana', before: position(), locationId: null, days: 3 }

test.each([
  ['on downtime', { ...downtime, name: 'Copying a book' }, 'On downtime, away from the party'],
  ['with a group of its own', split, 'Group: Scouts · No particular place'],
])('a player reads that the DM has sent the character away %s', async (_, command, told) => {
  await open('pending')
  // The command is applied as the DM and the result cut down to what this player may see, so Home
  // has to manage with the player's view of the table.
  await changeCampaign((table) =>
    playerView(applyCommand(table, dm, unchecked({ id: 'away', ...command })), player('ana')),
  )
  await act(showNewest)
  await screen.findByText(told)
})

/** Hears the news on another screen; gives the way to make some. */
async function listen(status: 'pending' | 'approved' = 'pending') {
  await changeCampaign(() => asked(status))
  onTestFinished(followCampaign())
  const history = createMemoryHistory({ initialEntries: ['/market'] })
  // The lone root route draws the notifier at whatever address the history has, so tests can move
  // to the map or to Home without those pages being there.
  const router = createRouter({ routeTree: createRootRoute({ component: NewsNotifier }), history })
  const { unmount } = render(<RouterProvider router={router as never} />)
  // On an emptied device nothing is remembered for this seat yet, so the notifier notes what there
  // is and tells none of it. Messages come from the changes after this.
  await act(showNewest)
  // Gives how many messages are open afterwards, not how many are new, so a test that counts new
  // ones dismisses the old ones first.
  const tell = async (table: CampaignTable) => {
    await changeCampaign(() => table)
    await act(showNewest)
    return toast.getToasts().length
  }
  return { tell, history, unmount }
}

test('on other screens a decision is told once, though its record was out of sight meanwhile, and many in one', async () => {
  const { tell } = await listen()
  const follow = async (table: CampaignTable) => {
    const told = await tell(table)
    toast.dismiss()
    return told
  }
  // The empty campaign in the middle takes the request out of sight. The notifier adds to what it
  // remembers instead of replacing it, so the request is still known as approved when it returns,
  // and the third count is 0.
  expect([await follow(asked('approved')), await follow(campaign()), await follow(asked('approved'))]).toEqual([
    1, 0, 0,
  ])
  // Five new entries are more than the three that the notifier shows apart, so a single message
  // sums them up.
  expect(await follow(asked('approved', ['a', 'b', 'c', 'd', 'e']))).toBe(1)
})

test('what nobody has read as a phone drops the page is told when it opens again, and once', async () => {
  // Messages are kept outside the component and outlast it, so they are dismissed separately;
  // otherwise a later check would find those of an earlier mount.
  const drop = ({ unmount }: { unmount: () => void }) => {
    unmount()
    toast.dismiss()
  }
  drop(await listen())
  // The page counts as hidden for the second mount only. What is told there must not be taken as
  // read, so the third mount tells it again, and the fourth, after a visible telling, stays
  // silent.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  drop(await listen('approved'))
  hidden.mockRestore()
  const woken = await listen('approved')
  expect(toast.getToasts()).toMatchObject([{ title: news }])
  drop(woken)
  drop(await listen('approved'))
  expect(toast.getToasts()).toEqual([])
})

test('what joins earlier news is read in the message, however much was told before', async () => {
  const { tell } = await listen()
  // Each line is its name and 28 more characters. The last three, joined, take 35 + 36 + 36 and 6
  // for the separators, which is 113 and within the notifier's 140. With Bread it would be 149, so
  // the message starts at Candles, the third line.
  const lines = ['Ale', 'Bread', 'Candles', 'Firewood', 'Lamp oil'].map((name) => `${name}: −9 sp every 2 in-game days`)
  const news = { id: 'n', at: 1, purseId: 'ana', text: 'The DM changed what Ana regularly pays or gets', lines }
  await tell(campaign({ journal: { news: [news] } }))
  expect(toast.getToasts()).toMatchObject([{ description: lines.slice(2).join(' · ') }])
  toast.dismiss()
  // Once that has closed, the next says only what is new, and goes on for as long as it is open.
  const more = (...added: string[]) =>
    tell(campaign({ journal: { news: [{ ...news, id: added.join(), since: 'n', lines: [...lines, ...added] }] } }))
  await more('Soap')
  expect(toast.getToasts()).toMatchObject([{ description: 'Soap' }])
  // The message about Soap is still open, so the notifier keeps its mark at the five lines read
  // before it opened, and shows both that came since.
  await more('Soap', 'Rope')
  expect(toast.getToasts()).toMatchObject([{ description: 'Soap · Rope' }])
  toast.dismiss()
})

test('treasure is told as it comes into the pool, in one message, for as long as any of it lies there', async () => {
  const { tell } = await listen()
  const lying = (ids: string[], at: number) =>
    ids.map((id) => holding({ id, name: id, purseId: 'fund', pool: { at, source: 'dm' } }))
  const pool = (holdings: Holding[]) => campaign({ purses: [purse(), purse({ id: 'fund', kind: 'party' })], holdings })
  expect(await tell(pool(lying(['Ring', 'Silver bars'], 1)))).toBe(1)
  expect(toast.getToasts()).toMatchObject([{ title: 'New in the treasure pool: a Ring, Silver bars' }])
  // The first message stays because Silver bars still lies in the pool, and Orb, which came later,
  // opens a second one. Once the pool is empty, both close.
  expect(await tell(pool([...lying(['Silver bars'], 1), ...lying(['Orb'], 2)]))).toBe(2)
  expect(await tell(pool([]))).toBe(0)
})

test('an offer is news for as long as it stands, and told once, whatever others do meanwhile', async () => {
  const { tell, history } = await listen()
  const offer = { revision: 0, left: side('ben'), right: side('ana'), awaitingId: 'ana', status: 'pending' } as const
  const offered = (...ids: string[]) =>
    campaign({ journal: { world: { ...emptyWorld(), trades: ids.map((id) => ({ ...offer, id, note: '', at: 1 })) } } })
  expect(await tell(offered('ring'))).toBe(1)
  expect(await tell(campaign())).toBe(0)
  expect(await tell(offered('lamp'))).toBe(1)
  toast.dismiss()
  // The lamp was told and its message dismissed, so only the harp opens one, though both offers
  // stand.
  expect(await tell(offered('lamp', 'harp'))).toBe(1)
  expect(toast.getToasts()).toMatchObject([{ action: { label: 'View' } }])
  expect(await tell(campaign())).toBe(0)
  // At the trading table, where it lies, it is only a hint.
  await act(async () => history.push('/features/trading?from=%2Fmarket'))
  expect(await tell(offered('bell'))).toBe(1)
  // The address begins with the link of the offer, so the notifier leaves out the View button and
  // its longer duration.
  expect(toast.getToasts()).not.toMatchObject([{ action: expect.anything() }])
  expect(await tell(campaign())).toBe(0)
})

test('on the map, which shows the days that pass, they are only said', async () => {
  const { tell, history } = await listen()
  await act(async () => history.push('/maps'))
  const planned = applyCommand(campaign(), dm, unchecked({ kind: 'downtime-plan', id: 'road', name: 'Road', days: 3 }))
  const applied = unchecked({ kind: 'downtime-apply', id: 'apply', downtimeId: 'road', endSession: false })
  // No message opens, as the map shows passing days itself. The text goes to the notifier's status
  // line for screen readers instead, where more may follow the number of days.
  expect(await tell(playerView(applyCommand(planned, dm, applied), player('ana')))).toBe(0)
  await screen.findByText(/^3 days passed/)
})

test('what was told while Home was opening is only listed there', async () => {
  const { tell, history } = await listen()
  expect(await tell(asked('approved'))).toBe(1)
  await act(async () => history.push('/'))
  // Polled, since the message is closed by an effect that runs after the move to Home, and that
  // need not be over when the push returns.
  await expect.poll(() => toast.getToasts()).toEqual([])
})
