/*
 * Checks which leftover device work an account gets to see, export and discard. The first test
 * fills the device's storage with work in several forms and for two accounts, then goes through
 * the list by its buttons. The second covers older copies that name no account and stay hidden
 * until the account service's library shows who ran their rooms. Downloads are caught by a mock,
 * so the tests can compare the exact contents of each file.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { refreshRecoveryState } from '#storage/device/room/recovery-copies.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { DeviceRecoveryCopies } from './device-recovery-copies.tsx'

/**
 * Has to be hoisted, because vi.mock is moved above the imports and would otherwise use the mock
 * before it exists.
 */
const saved = vi.hoisted(() => vi.fn(async () => true))
vi.mock('#platform/save-file.ts', () => ({ downloadJson: saved }))

/**
 * One action that can be described and one of an unknown kind, so each entry shows a readable line
 * and an unreadable one.
 */
const commands = [
  { id: 'c', kind: 'restock', shopId: 's', quantity: 1 },
  { id: 'd', kind: 'teleport' },
]
const ids = { userId: 'ann', seatId: 's1', batchId: 'b1' }
/**
 * An export time of 0 can't be mistaken for the present, which shows whether an export keeps the
 * old time or sets a new one.
 */
const copy = { ...ids, commands, exportedAt: 0, separateSeat: true }
/**
 * The token belongs to the seat alone: the file expected for BBBB doesn't contain it.
 */
const seat = { seatId: 's1', batchId: 'b1', token: 'secret', role: 'dm', revision: 1, purseIds: [] }
const keep = (key: string, value: object) => localStorage.setItem(key, JSON.stringify(value))
const archive = 'velto.account-recovery.v1.account-ann'

/**
 * The same button stands in several entries, and the index picks among them from the top. If there
 * is none, nothing is pressed and a later expectation fails.
 */
const press = async (name: string, index = 0) => {
  const button = screen.getAllByRole('button', { name })[index]
  if (button) await userEvent.click(button)
}
const titles = () => [...document.querySelectorAll('li p.font-semibold')].map(({ textContent }) => textContent)

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  saved.mockClear()
  // Comes after the clearing, so that no copies from the test before are remembered.
  refreshRecoveryState()
  keepVerifiedAccount('ann')
})

test('an account finds its unsent work of every kind, and nobody else’s', async () => {
  keep(`${archive}-AAAA.b1.x`, { ...copy, code: 'AAAA' })
  keep(`${archive}-CCCC.s1.b1.y`, { ...copy, id: 'y', code: 'CCCC', revoked: true })
  keep('velto.cloud.v2.account-ann-BBBB', { ...seat, code: 'BBBB', pending: commands })
  keep('velto.cloud.v2.account-ann-DDDD', { ...seat, code: 'DDDD', pending: [] })
  keep('velto.cloud.v2.account-ben-EEEE', { ...seat, code: 'EEEE', pending: commands })
  // Broken JSON must not stop the other entries from showing.
  localStorage.setItem(`${archive}-FFFF.b1.z`, '{')

  // Ben has work of his own under EEEE, yet sees nothing while Ann is the device's verified
  // account.
  const { rerender, container } = render(<DeviceRecoveryCopies userId="ben" />)
  expect(container.innerHTML).toBe('')
  rerender(<DeviceRecoveryCopies userId="ann" />)
  await screen.findByRole('region', { name: 'Device recovery copies' })
  const all = [
    'AAAA: 2 archived device actions',
    'BBBB: 2 device actions awaiting reconciliation',
    'CCCC: 2 unsent device actions',
  ]
  // DDDD has nothing pending and FFFF can't be read, so three of the five things kept for Ann are
  // listed.
  expect(titles()).toEqual(all)
  expect(screen.getAllByText('Restock a shop')).toHaveLength(3)
  expect(screen.getAllByText('Unreadable action · original recovery retained')).toHaveLength(3)

  for (const index of all.keys()) await press('Export device recovery copy', index)
  await waitFor(() => expect(saved).toHaveBeenCalledTimes(3))
  // The archived copies come out with their old time of 0, whereas BBBB is still in use and gets
  // the time of the export.
  expect(saved.mock.calls).toEqual([
    ['coinreckon-device-recovery-AAAA.json', { ...copy, code: 'AAAA' }],
    ['coinreckon-device-recovery-BBBB.json', { ...ids, code: 'BBBB', commands, exportedAt: expect.any(Number) }],
    ['coinreckon-pending-CCCC.json', { ...copy, id: 'y', code: 'CCCC', revoked: true }],
  ])
  // A seat that goes on keeps its work; the others may go.
  await press('Discard recovery copy', 1)
  // AAAA and CCCC are the entries with a discard button, so index 1 meant CCCC, not BBBB.
  await answerQuestion('Discard this recovery copy?', true)
  await waitFor(() => expect(titles()).toEqual(all.slice(0, 2)))
  await press('Discard recovery copy')
  await answerQuestion('Discard this recovery copy?', true)
  await waitFor(() => expect(titles()).toEqual([all[1]]))
  expect(Object.keys(localStorage)).not.toContain(`${archive}-AAAA.b1.x`)
})

test('older copies show once the account has shown that it ran their rooms', async () => {
  // Neither key nor value names an account, which is why the library has to settle whose they are.
  for (const code of ['AAAA', 'BBBB']) keep(`coinreckon.revoked-recovery:${code}:old`, { code, commands })
  clearAccountSessionCache()
  let user = 'ben'
  // Lists AAAA but not BBBB: one copy will be matched and one left over.
  const members = [{ code: 'AAAA', role: 'dm' }]
  vi.stubGlobal('fetch', async () => Response.json({ user: { id: user }, members }))
  render(<DeviceRecoveryCopies userId="ann" />)
  await screen.findByText(/^2 older recovery copies are preserved. The contents remain hidden until/)
  await press('Verify older recovery copies')
  expect((await screen.findByRole('alert')).textContent).toBe('Sign in to the account that owns these campaigns.')
  expect(titles()).toEqual([])

  // The faked fetch reads this at each request, so the second check meets the right account.
  user = 'ann'
  await press('Verify older recovery copies')
  const status = await screen.findByRole('status')
  expect(status.textContent).toMatch(
    /^Ownership checked. 1 recovery copy is available to export. 1 older copy could not/,
  )
  expect(titles()).toEqual(['AAAA: 2 unsent device actions'])
  // A new attempt clears the fault of the one before.
  expect(screen.queryByRole('alert')).toBeNull()
})
