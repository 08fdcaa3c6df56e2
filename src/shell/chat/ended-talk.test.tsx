/*
 * Takes one campaign through several ends of sessions, to see which messages outlive them and
 * which seat still gets them reported. Tables pass through the device's database and the snapshot,
 * whose change lets the listener in ended-talk.ts compare the table before with the one after. The
 * steps build on each other: read marks pile up, and the table that ended monday is the base of
 * both later sessions.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { changeCampaign } from '#storage/db/change-table.ts'
import { followCampaign, getSnapshot, showNewest } from '#ledger/snapshot.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { runCommand } from '#model/engine/apply-command.ts'
import { archivePlay } from '#model/commands/finance/archive-play.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, dm, purse } from '#model/testing/campaign.ts'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { endedTalk } from './ended-talk.ts'
import { useChatUnread, useUnreadReport } from './use-chat-unread.ts'
import { markThreadRead, readMarksKey } from './read-marks.ts'

const room = { code: 'K7MQ2P', seatId: 'dm' }
const note = (id: string, purseId: string): ChatNote => ({ id, at: 5, from: 'player', to: 'dm', purseId, text: id })
const evening = campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })

test('a conversation that nobody had read outlasts its session, over a reload until it is read', async () => {
  await emptyDevice()
  const stop = followCampaign()
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  // A room that is there from the start would be asked for, and left because nobody answers.
  publishRoomState({ joined: true, ...room }, false)
  // Writes first, then brings the snapshot up to it within `act`, so that rendered hooks have
  // followed before the next line.
  const show = async (table: CampaignTable) => {
    await changeCampaign(() => table)
    await act(showNewest)
  }
  const [read, unread] = [note('read', 'ana'), note('unread', 'ben')]
  const played = { ...evening, notes: [read, unread] }
  // Has to be in the snapshot before the session ends: the messages to keep are taken from the
  // table before.
  await show(played)
  // With ana's conversation read to its end, only ben's is left to hold.
  markThreadRead(readMarksKey(room.code, room.seatId), 'ana', [read])
  const end = (table: CampaignTable, id: string) =>
    runCommand(table, dm, archivePlay, { kind: 'archive-play', id, name: id })
  const ended = end(played, 'monday')
  await show(ended)
  expect(getSnapshot().table?.notes).toEqual([])
  expect(endedTalk(room)).toEqual([unread])
  const kept = () => sessionStorage.getItem('coinreckon.chat.ended.K7MQ2P.dm')
  expect(kept()).toContain('unread')
  markThreadRead(readMarksKey(room.code, room.seatId), 'ben', [unread])
  // Reading removes the copy that a reload would find, while the one in memory goes on showing the
  // message in this window.
  expect([endedTalk(room), kept()]).toEqual([[unread], null])

  // Another seat, which was away when the session ended, and while nobody said anything in the next.
  await show(end(ended, 'tuesday'))
  const { result } = renderHook(useUnreadReport)
  expect(result.current.report).toBeUndefined()
  act(() => publishRoomState({ seatId: 'other' }))
  // This seat has no marks yet. The report is still monday's, as a session without messages
  // doesn't take its place.
  expect(result.current).toMatchObject({ report: { id: 'monday' }, isInChat: false })
  act(() => result.current.markRead())
  expect(result.current.report).toBeUndefined()

  // Somebody who missed both sessions reads the latest message first.
  await show(end({ ...ended, notes: [{ ...unread, id: 'later', at: 7 }] }, 'wednesday'))
  act(() => publishRoomState({ seatId: 'third' }))
  const chat = renderHook(useChatUnread)
  // Puts ben's mark at 9, beyond `later` at 7 and `unread` at 5. Both must stay unread in their
  // reports all the same.
  act(() => chat.result.current.markRead('ben', [{ ...unread, id: 'latest', at: 9 }]))
  for (const missed of ['wednesday', 'monday']) {
    expect(result.current).toMatchObject({ report: { id: missed }, isInChat: false })
    act(() => result.current.markRead())
    // Reading on in the chat, now up to 11, must not swallow monday's report, which is still to
    // come.
    if (missed === 'wednesday') act(() => chat.result.current.markRead('ben', [{ ...unread, id: 'last', at: 11 }]))
  }
  expect(result.current.report).toBeUndefined()
  stop()
})
