/*
 * Drives the chat panel as a user would, with a stubbed `fetch` in place of the room, and checks
 * what stands on screen, on the device and in the requests sent. Most tests begin with `openChat`,
 * which sets up network, seat and campaign before it renders, and then let the given `answer`
 * decide the fate of each batch. Seat, room state, drafts and device storage live outside React
 * and outlast a render, so `beforeEach` empties the device and several tests undo their own
 * changes when they finish. Changes to those stores are wrapped in `act` where a mounted component
 * must follow them.
 */
import { act, cleanup, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { serverFunctionPath } from '#contract/call-server.ts'
import { runCommand } from '#ledger/run.ts'
import { followCampaign, getSnapshot, showNewest } from '#ledger/snapshot.ts'
import { archivePlay } from '#model/commands/finance/archive-play.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { runCommand as runInModel } from '#model/engine/apply-command.ts'
import { campaign, dm, purse } from '#model/testing/campaign.ts'
import { chatScopeState, setChatDraft } from '#rooms/chat/chat-outbox.ts'
import { unreachable } from '#rooms/client/ask-room.ts'
import { getRoomState, publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { keepValue } from '#platform/device-values.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { draftKey } from '#storage/device/kept-drafts.ts'
import { type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { keepVerifiedAccount, ownerKey } from '#storage/device/whose.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { ReadReport } from '#shell/history/read-report.tsx'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ChatPanel } from './chat-panel.tsx'
import { useChatScope } from './stored-outboxes.ts'

/**
 * The second character, beside the default purse, which is Ana. With two of them there is somebody
 * to whisper to from either side.
 */
const ben = purse({ id: 'ben', name: 'Ben' })

/**
 * Role and characters are left out, since each test spreads in its own. The code and seat id
 * together make up the key under which the outbox test stores its entry, `K7MQ2P/dm`.
 */
const seat = { code: 'K7MQ2P', token: 'secret', seatId: 'dm', revision: 0, pending: [], batchId: 'batch' }

/** The DM's device, in a room that answers nothing but what is sent to it. */
async function openChat(
  answer: (body: string) => Response | Promise<Response>,
  notes: ChatNote[] = [],
  user: Pick<RoomSeat, 'role' | 'purseIds'> = { role: 'dm', purseIds: [] },
) {
  // Just the batch submission reaches `answer`. Other requests fail with the error that `fetch`
  // throws for a lost connection, so nothing but the test's own answer can change what the panel
  // shows.
  vi.stubGlobal('fetch', async (address: string, request: { body?: string } = {}) => {
    if (String(address).endsWith(serverFunctionPath('submitCloudBatch'))) return answer(request.body ?? '')
    throw new TypeError('Failed to fetch')
  })
  // The saved room seat and the seat state get the same role and characters. If they differed, the
  // list of conversations and the writer of a message could follow different seats.
  saveRoomSeat({ ...seat, ...user })
  act(() => setSeat({ ...defaultSeat, ...user }))
  onTestFinished(() => act(() => setSeat(defaultSeat)))
  // Ana's 100 copper is what the gift test draws on when she gives away 1.
  await changeCampaign(() => ({ ...campaign({ purses: [purse({ copper: 100 }), ben] }), notes }))
  onTestFinished(followCampaign())
  render(<ChatPanel onOpenRoom={() => {}} />)
  act(() => publishRoomState({ joined: true }))
  // The list of partners comes from the campaign's purses, so a character's radio proves that the
  // campaign has arrived. A player isn't offered the own character: whoever plays Ben has to wait
  // for Ana, everybody else for Ben.
  await screen.findByRole('radio', { name: user.purseIds.includes('ben') ? /^Ana/ : 'Ben' })
}

// The order matters: a campaign made ready before the device is emptied would be wiped again.
beforeEach(async () => {
  sessionStorage.clear()
  await emptyDevice()
  await ensureDeviceCampaignReady()
})

/**
 * Looked up anew at each call, because some tests unmount the panel and render it again, which
 * leaves an older element detached.
 */
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: /^Message to/ })
const send = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Send' })

/**
 * For the DM this belongs to the thread `ana`, the character that wrote it. Other tests spread it
 * and change the recipient or the seat.
 */
const whisper = { id: 'w', at: 5, from: 'player', to: 'dm', purseId: 'ana', text: 'I take the ring.' } as const

test('a whisper is open for whoever loads the page to answer it, though the campaign comes after the page', async () => {
  await openChat(() => Response.error(), [whisper])
  await screen.findByRole('textbox', { name: 'Message to Ana' })
})

// Set up by hand, as `openChat` would wait in vain: a campaign without purses has no other
// character to choose.
test('whoever loads the page without a line reads why nothing is there', async () => {
  saveRoomSeat({ ...seat, role: 'player', purseIds: ['ana'] })
  await changeCampaign(() => campaign({ purses: [] }))
  publishRoomState({ joined: true, error: unreachable })
  onTestFinished(followCampaign())
  render(<ChatPanel onOpenRoom={() => {}} />)
  await screen.findByText(/^The room can't be reached just now\./)
})

// In both rows Ana's note came from the seat `gone`, while the seat that now plays her is `mia`.
// The second row makes it a whisper between players, so that the same notice is checked from Ben's
// side.
test.each([
  ['a DM', whisper, undefined],
  ['a player', { ...whisper, to: 'player', recipientId: 'ben' }, { role: 'player', purseIds: ['ben'] }],
] as const)('%s who answers what an earlier player wrote sees who would read it', async (_, note, user) => {
  const told = /^Mia plays Ana now/
  const mia = { id: 'mia', name: 'Mia', role: 'player', purseId: 'ana', pending: 0, allowParty: true } as const
  await openChat(() => Response.error(), [{ ...note, seatId: 'gone' }], user)
  act(() => publishRoomState({ seats: [mia] }))
  await userEvent.click(screen.getByRole('radio', { name: /^Ana/ }))
  await screen.findByText(told)
  // Now Ana's seat has the very id that the note carries, so the one who wrote is the one who
  // would read the answer, and the notice has to go.
  act(() => publishRoomState({ seats: [{ ...mia, id: 'gone' }] }))
  expect(screen.queryByText(told)).toBeNull()
})

test('the DM reads who wrote as a character that somebody else plays by now', async () => {
  // Both notes are Ana's, but only the first names a seat. That seat is found among the departed
  // as Rude, which gives `Ana (Rude)`; the one without a seat id stays plain `Ana`.
  const insult = { ...whisper, to: 'party', text: 'Pigs!', seatId: 'gone' } as const
  await openChat(() => Response.error(), [insult, { ...insult, id: 'x', text: 'Hello!', seatId: undefined }])
  const mia = { id: 'mia', name: 'Mia', role: 'player', purseId: 'ana', pending: 0, allowParty: true } as const
  act(() => publishRoomState({ seats: [mia], departed: [{ id: 'gone', name: 'Rude', status: 'banned' }] }))
  await userEvent.click(screen.getByRole('radio', { name: /^Party chat/ }))
  const heads = () => screen.getAllByRole('listitem').map((item) => item.querySelector('.name')?.textContent)
  // List items without a name element yield undefined, which `filter(Boolean)` drops before the
  // comparison.
  await waitFor(() => expect(heads().filter(Boolean)).toEqual(['Ana (Rude)', 'Ana']))
})

test('what the room refuses stands there with the reason, and can be written anew', async () => {
  // Taken one by one: the first attempt is refused with a reason, the second gets no answer at
  // all. Any later attempt falls back to `Response.error()`.
  const answers = [
    () => Response.json({ message: 'Choose a recipient.' }, { status: 400 }),
    () => Promise.reject(new TypeError('Failed to fetch')),
  ]
  await openChat(() => answers.shift()?.() ?? Response.error())
  await userEvent.type(field(), ' Who is there? {Control>}{Enter}')
  await screen.findByText('Choose a recipient.')
  expect(field().value).toBe('')
  await userEvent.click(screen.getByRole('button', { name: 'Edit' }))
  // The leading space that was typed is gone, since the composer trims a text before it puts it
  // into the outbox, and Edit brings back what was stored there.
  expect(field().value).toBe('Who is there?')
  expect(document.activeElement).toBe(field())
  expect(screen.queryByText(/Failed/)).toBeNull()
  // One that nobody has judged may have arrived: it is only sent again.
  await userEvent.click(send())
  await screen.findByText('No connection. It is sent again by itself.')
  expect(screen.queryByRole('button', { name: 'Edit' })).toBeNull()
})

test('who writes on while a message is on its way sends the next one after it', async () => {
  const told: string[] = []
  // Each request puts its `resolve` here and stands still until the test calls it, so the test
  // decides when a message has been answered.
  const ways: (() => void)[] = []
  await openChat(async (body) => {
    told.push(body)
    await new Promise<void>((done) => ways.push(done))
    return Response.json({ message: 'Choose a recipient.' }, { status: 400 })
  })
  for (const text of ['first', 'second']) await userEvent.type(field(), `The ${text}.{Control>}{Enter}`)
  await waitFor(() => expect(ways).toHaveLength(1))
  // Both messages have left the field, yet one request is out: the second waits its turn in the
  // outbox.
  expect([field().value, told.length]).toEqual(['', 1])
  // The first is answered with a refusal, which must not hold up the one behind it.
  ways[0]?.()
  await waitFor(() => expect(ways).toHaveLength(2))
  expect(told.map((body) => /The \w+/.exec(body)?.[0])).toEqual(['The first', 'The second'])
  // Lets the last request end, so that no promise is left hanging when the test is over.
  ways[1]?.()
})

test('a gift is told as waiting until the room has it', async () => {
  await openChat(() => Promise.reject(new TypeError('Failed to fetch')))
  // One copper from Ana to Ben. It goes out through the same batch submission as a message, and as
  // that is rejected here, the gift can't count as sent.
  const gift = { kind: 'give', fromId: 'ana', toId: 'ben', copper: 1, holdingId: null, quantity: 1 } as const
  await act(() => runCommand(gift))
  await screen.findByText(/· Waiting$/)
  expect(screen.queryByText(/· Sent$/)).toBeNull()
})

test('what comes between sessions is tried again by itself', async () => {
  const ended = 'The session has ended. This room is view-only until the DM resumes play.'
  let asked = 0
  await openChat(() => {
    asked += 1
    return Response.json({ message: ended }, { status: 400 })
  })
  await userEvent.type(field(), 'Too late?{Control>}{Enter}')
  await screen.findByText('The session has ended. It is sent by itself when the DM resumes play.')
  // Nothing is pressed after this point, so a higher count can only come from an attempt that the
  // outbox makes by itself.
  const before = asked
  await waitFor(() => expect(asked).toBeGreaterThan(before))
})

test('what a tab that was closed without a line had to send goes out once the line is back', async () => {
  const told: string[] = []
  await openChat((body) => {
    told.push(body)
    return Response.json({ message: 'Choose a recipient.' }, { status: 400 })
  })
  // Room code and seat id must match the key used below, or the stored entry would belong to
  // another seat's outbox.
  act(() => publishRoomState({ joined: true, lastSync: 1, code: 'K7MQ2P', seatId: 'dm' }))
  onTestFinished(publishNoRoom)
  act(() => void window.dispatchEvent(new Event('offline')))
  const command = { kind: 'message', id: 'left', to: 'party', purseId: '', text: 'I have the rope.' }
  // Written straight to the device, past the panel, as another tab would have left it. It happens
  // between the offline and the online event, so the return of the line is what has to pick it up.
  keepValue(draftKey('K7MQ2P/dm', 'outbox'), JSON.stringify([{ command, thread: 'party', at: 1, status: 'waiting' }]))
  act(() => void window.dispatchEvent(new Event('online')))
  await waitFor(() => expect(told.join()).toContain('I have the rope.'))
})

test('a half-written message is there again after the page has ended', async () => {
  await openChat(() => Response.error())
  await userEvent.type(field(), 'Meet me at')
  // Unmounting comes first. With the composer still mounted, emptying the draft below would count
  // as the user clearing the field, and the copy on the device would go too.
  cleanup()
  // All that the window had in memory.
  const { code, seatId, sessionId } = getRoomState()
  setChatDraft({ accountId: '', code, seatId, sessionId }, 'party', '')
  render(<ChatPanel onOpenRoom={() => {}} />)
  await waitFor(() => expect(field().value).toBe('Meet me at'))
  await userEvent.clear(field())
  // An emptied field has to take the device's copy with it, or the old text would come back at the
  // next load.
  expect(JSON.stringify(localStorage)).not.toContain('Meet me at')
})

test('what a guest is writing stays there while somebody signs in and out in another tab', async () => {
  setGuestSession(true)
  onTestFinished(() => setGuestSession(false))
  saveRoomSeat({ ...seat, role: 'player', purseIds: ['ana'] })
  // Read through `.current` each time, so that the checks use the scope as it is after each change
  // of account, not the one from the first render.
  const scope = renderHook(useChatScope).result
  setChatDraft(scope.current, 'party', 'Meet me at')
  for (const account of ['ann', null]) {
    act(() => keepVerifiedAccount(account))
    expect(chatScopeState(scope.current).drafts['party']).toBe('Meet me at')
  }
  // Drafts are held outside the component, so this one is cleared to keep it from later tests.
  setChatDraft(scope.current, 'party', '')
})

test('whoever comes back to a whisper, or to answer one, doesn’t write to the whole party', async () => {
  await openChat(() => Response.error())
  const isWith = (name: string) => screen.findByRole('textbox', { name: `Message to ${name}` })
  const comeBack = () => {
    cleanup()
    render(<ChatPanel onOpenRoom={() => {}} />)
  }
  await isWith('Party chat')
  await userEvent.click(screen.getByRole('radio', { name: 'Ben' }))
  comeBack()
  await isWith('Ben')
  await changeCampaign((table) => ({ ...table, notes: [whisper] }))
  // Brings the changed table into the snapshot before the panel is mounted again, because the
  // choice of conversation is made as it opens.
  await act(showNewest)
  comeBack()
  // Ana's new whisper outweighs the earlier choice of Ben.
  await isWith('Ana')
})

test('what somebody with an account writes is on the device before the room has ever answered', async () => {
  // Account and ownership of the campaign are set before the panel opens, so that the message is
  // written under the account from the start.
  keepVerifiedAccount('ann')
  keepValue(ownerKey('main'), 'ann')
  await openChat(() => Promise.reject(new TypeError('Failed to fetch')))
  await userEvent.type(field(), 'Snowed in till Sunday.{Control>}{Enter}')
  // Checked at once, without waiting: the text has to be stored by the time the key press is
  // handled, whatever the room does.
  expect(JSON.stringify(localStorage)).toContain('Snowed in till Sunday.')
})

test('a text that is too long stays whole, and so does one to somebody who has left', async () => {
  await openChat(() => Response.error())
  await userEvent.click(field())
  // Two characters over the limit of 500. Pasting puts them in at once instead of key by key.
  await userEvent.paste('x'.repeat(502))
  expect(screen.getByText('That is 2 characters too long to send.')).toBeTruthy()
  expect([field().value.length, send().disabled]).toEqual([502, true])

  await userEvent.click(screen.getByRole('radio', { name: 'Ben' }))
  await userEvent.type(field(), 'For you alone')
  // Ben is gone from the campaign while a whisper to him is half written.
  await changeCampaign(() => campaign({ purses: [purse()] }))
  await act(showNewest)
  await waitFor(() => expect(screen.getByText(/so nobody would read it/)).toBeTruthy())
  expect([field().value, send().disabled]).toEqual(['For you alone', true])
  // Falling back to the party chat would put words meant for Ben alone one key press away from
  // everybody.
  expect(screen.getByRole<HTMLInputElement>('radio', { name: 'Party chat' }).checked).toBe(false)
})

// The same report is opened through either button, and both have to lead to the same messages.
test.each([
  ['before all else by whoever hasn’t yet', 'Read session report'],
  ['again', 'Read the last session’s messages'],
])('what was said before the session ended can be read %s', async (_, way) => {
  await openChat(() => Response.error(), [], { role: 'player', purseIds: ['ben'] })
  const note = {
    id: 'when',
    at: 5,
    from: 'player',
    to: 'party',
    purseId: 'ana',
    text: 'On Thursday at seven.',
  } as const
  const end = { kind: 'archive-play', id: 'monday', name: 'Monday' } as const
  // The real command archives the session, so the report gets its messages the way it does in
  // play, not from a hand-made record.
  await changeCampaign((table) => runInModel({ ...table, notes: [note] }, dm, archivePlay, end))
  await act(showNewest)
  act(() => publishRoomState({ code: seat.code, seatId: seat.seatId }, false))
  onTestFinished(publishNoRoom)
  const [report] = getSnapshot().table?.journal.reports ?? []
  render(report && <ReadReport report={report} />)
  await userEvent.click(screen.getByRole('button', { name: way }))
  await screen.findByText(note.text)
  expect(screen.getByText(/^Ana · Party · /)).toBeTruthy()
  expect(screen.getAllByRole('heading', { level: 3 })[0]?.textContent).toBe('Messages · 1')
})
