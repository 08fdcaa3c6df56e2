import { waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { changeCampaign } from '#storage/db/change-table.ts'
import { followCampaign, getSnapshot, showNewest } from '#ledger/snapshot.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { endedTalk } from './ended-talk.ts'
import { markThreadRead, readMarksKey } from './read-marks.ts'

const room = { code: 'K7MQ2P', seatId: 'dm' }
const note = (id: string, purseId: string): ChatNote => ({ id, at: 5, from: 'player', to: 'dm', purseId, text: id })
const session = { id: 'monday', name: 'Monday', startedAt: 1 }
const evening = (notes: ChatNote[], endedAt?: number) => {
  const { journal, ...table } = campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], notes })
  return { ...table, journal: { ...journal, sessions: [{ ...session, ...(endedAt && { endedAt }) }] } }
}

test('a conversation that nobody had read outlasts its session, over a reload until it is read', async () => {
  await emptyDevice()
  const stop = followCampaign()
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  // A room that is there from the start would be asked for, and left because nobody answers.
  publishRoomState({ joined: true, ...room }, false)
  const show = async (table: ReturnType<typeof evening>) => {
    await changeCampaign(() => table)
    await showNewest()
  }
  const [read, unread] = [note('read', 'ana'), note('unread', 'ben')]
  await show(evening([read, unread]))
  markThreadRead(readMarksKey(room.code, room.seatId), 'ana', [read])
  await show(evening([], 9))
  expect(getSnapshot().table?.notes).toEqual([])
  expect(endedTalk(room)).toEqual([unread])
  const kept = () => sessionStorage.getItem('coinreckon.chat.ended.K7MQ2P.dm')
  expect(kept()).toContain('unread')
  markThreadRead(readMarksKey(room.code, room.seatId), 'ben', [unread])
  expect([endedTalk(room), kept()]).toEqual([[unread], null])
  stop()
})
