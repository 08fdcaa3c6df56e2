/*
 * Checks that ImportNotifier toasts just the answer that is news, with the sheet requests mocked.
 */
import { act, render, waitFor } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ImportNotifier } from './import-notifier.tsx'

/** The latest request stands first. */
const requests = [
  { id: 'new', status: 'approved', body: { name: 'Mira' } },
  { id: 'old', status: 'denied', body: { name: 'Tom' } },
]
/**
 * Vitest lifts vi.mock above the imports, so the mock its factory uses must be hoisted too.
 */
const ask = vi.hoisted(() => vi.fn())
vi.mock('#ledger/sheets/sheet-router.ts', () => ({ SheetRouter: ask }))

beforeEach(() => {
  toast.dismiss()
  ask.mockReset().mockResolvedValue({ requests })
})
afterEach(publishNoRoom)

const title = 'The DM approved your character: Mira plays in this campaign now.'
/**
 * The array has to match in length as well: a second toast, for Tom, would fail.
 */
const isTold = () => waitFor(() => expect(toast.getToasts()).toMatchObject([{ title }]))

// Nothing is pending, so asked 1 - 0 skips one answer: 'old' counts as told, 'new' doesn't.
test('an answer that comes before the first look is told, and none from before that', async () => {
  render(<ImportNotifier code="K7MQ2P" asked={1} />)
  await isTold()
})

test('an answer is told whose request the room never told as waiting', async () => {
  publishRoomState({ revision: 7 })
  // One is pending, so 1 - 1 skips none: 'old' counts as told at once, and the later approval is
  // news.
  ask.mockResolvedValue({ requests: [{ ...requests[0], status: 'pending' }, requests[1]] })
  render(<ImportNotifier code="K7MQ2P" asked={1} />)
  await waitFor(() => expect(ask).toHaveBeenCalledTimes(2))
  ask.mockResolvedValue({ requests })
  act(() => publishRoomState({ revision: 8 }))
  await isTold()
})
