/*
 * Tests the cloud backups section through its buttons and messages, with the transfers and the
 * ledger replaced by mocks. The cases cover replacing the oldest copy at the limit, saving below
 * it, a save whose answer got lost, and when a preview is read. A stub account takes the place of
 * the real one, and its spies show what the page reported and reread.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AccountLibrary, LibraryBackup } from '#contract/accounts/account-operations.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import type { BackupSummary } from '#storage/backup/backup-summary.ts'
import { getDialog } from '#platform/dialogs.ts'
import type { Account } from '../use-account.ts'
import { CloudBackupsSection } from './cloud-backups-section.tsx'

/**
 * Hoisted because vitest moves vi.mock above the imports, where an ordinary constant would not be
 * initialized yet.
 */
const transfers = vi.hoisted(() => ({ saveCloudBackup: vi.fn(), summarizeCloudBackup: vi.fn() }))
vi.mock('./transfers.ts', () => transfers)
vi.mock('#ledger/ledger-actions.ts', () => ({ useLedgerActions: () => ({ download: vi.fn() }) }))
// A ready ledger and the seat of the DM are both needed, or the section has no campaign key and
// its save button stays disabled.
vi.mock('#ledger/use-ledger.ts', () => ({
  useLedgerState: () => ({ ready: true }),
  useSeat: () => ({ role: 'dm' }),
}))

/**
 * Must agree with the campaign id that beforeEach puts into localStorage; otherwise these copies
 * would count as another campaign's and none would be replaced.
 */
const key = 'device:campaign-1'
/**
 * Only the copy with the id "room" offers shared recovery. Tests that need that button use this
 * id.
 */
const copy = (id: string, created_at: number, campaign_key = key): LibraryBackup => ({
  id,
  name: `Copy ${id}`,
  created_at,
  campaign_key,
  shared_recovery: id === 'room',
})

const showStatus = vi.fn()
/**
 * The plain answer has no backups, which does no harm as long as no save was lost: only then does
 * the section look into the answer.
 */
const refresh = vi.fn<() => Promise<Partial<AccountLibrary>>>(async () => ({}))
/**
 * Run swallows rejections here, so a save that fails on purpose doesn't end as an unhandled
 * rejection.
 */
const account = {
  busy: false,
  // The page tells what fails.
  run: (action: () => Promise<unknown>) => action().catch(() => {}),
  refresh,
  showStatus,
} as unknown as Account

function show(backups: LibraryBackup[], atLimit = false) {
  const library = { backups, backupLimits: { perCampaign: 3 }, hosting: { atLimit, limit: 5 } }
  render(<CloudBackupsSection account={account} library={library as unknown as AccountLibrary} />)
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

// Clearing forgets the recorded calls but leaves default implementations, such as that of refresh,
// in place.
beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  localStorage.setItem('coinreckon.backup-campaign.main', 'campaign-1')
})

// Three copies carry this campaign's key, which reaches the limit of 3. Copies b and c are equally
// old, and b, later in the list, is the one expected to go. The fourth is older than all of them
// but belongs to another campaign, so it must not be chosen.
test('the fourth copy of a campaign replaces the oldest, once that is agreed', async () => {
  show([copy('a', 3e12), copy('c', 1e12), copy('b', 1e12), copy('other', 1, 'device:another1')])
  expect(screen.getByTestId('backup-rotation-notice').textContent).toContain('(“Copy b”) when you save again.')
  expect(screen.getByText('Replaced by your next save of this campaign').closest('li')?.textContent).toContain('Copy b')
  const title = 'Replace your oldest online backup?'
  await press('Save current campaign')
  await answerQuestion(title, false)
  expect(transfers.saveCloudBackup).not.toHaveBeenCalled()
  await press('Save current campaign')
  await answerQuestion(title, true)
  await waitFor(() => expect(showStatus).toHaveBeenCalledWith(expect.stringContaining('It replaced “Copy b” from')))
  // One call in total: the refused question made none, and the agreed one passed on the id of the
  // copy to replace.
  expect(transfers.saveCloudBackup.mock.calls).toEqual([['b']])
})

test('below the limit nothing is asked and nothing replaced', async () => {
  show([copy('a', 2), copy('b', 1)])
  expect(screen.queryByTestId('backup-rotation-notice')).toBeNull()
  // The save is held open by hand, so the message shown during it can be checked before the final
  // one arrives.
  let saved = () => {}
  transfers.saveCloudBackup.mockReturnValueOnce(new Promise<void>((resolve) => (saved = resolve)))
  await press('Save current campaign')
  expect(showStatus.mock.lastCall).toEqual(['Saving a private cloud backup…'])
  saved()
  const done = 'A new private cloud backup is saved. Earlier backups were kept.'
  await waitFor(() => expect(showStatus).toHaveBeenCalledWith(done))
  expect(getDialog()).toBeNull()
  // Called once with undefined, meaning that no copy is to give way.
  expect(transfers.saveCloudBackup.mock.calls).toEqual([[undefined]])
})

// The first save fails like a broken connection, with copy a as the only one known. The reread
// list then also has b under the same key, so the second press reports the arrival instead of
// saving again.
test('a save whose answer was lost isn’t made twice', async () => {
  const before = [copy('a', 2)]
  show(before)
  transfers.saveCloudBackup.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await press('Save current campaign')
  // Set between the presses, because the failed save never gets as far as refreshing; the second
  // press takes this answer.
  refresh.mockResolvedValueOnce({ backups: [copy('b', 3), ...before] })
  await press('Save current campaign')
  await waitFor(() => expect(showStatus).toHaveBeenCalledWith(expect.stringContaining('Your last save had arrived')))
  expect(transfers.saveCloudBackup).toHaveBeenCalledTimes(1)
})

test('a preview is read when it opens, and again only after it failed', async () => {
  const summary: BackupSummary = {
    version: 2,
    capturedAt: null,
    counts: [['Shops', 4]],
    supplementalRecovery: true,
    diagnostics: ['One purse is gone.'],
  }
  // The first read fails and later ones succeed, which leads the preview through its alert and
  // then its contents.
  transfers.summarizeCloudBackup.mockRejectedValueOnce(new Error('torn')).mockResolvedValue(summary)
  show([copy('room', 1)], true)
  expect(screen.getByRole('button', { name: 'Restore shared records' }).matches('[aria-disabled=true]')).toBe(true)
  const [open, close] = ['Preview contents & destination', 'Close contents preview']
  const turn = async (name: string) => {
    await unhurried()
    await press(name)
  }
  await turn(open)
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Coverage unavailable. This copy could not/)
  await turn(close)
  await turn(open)
  await screen.findByText(/Original time unknown/)
  expect(screen.queryByRole('alert')).toBeNull()
  expect(screen.getByText(/a separate DM-only view-only room/)).toBeTruthy()
  expect(screen.getByText('Preserved historical references (1)')).toBeTruthy()
  await turn(close)
  await turn(open)
  // Three openings, two reads: the first failed, the second succeeded, and the third showed the
  // summary that was kept.
  expect(transfers.summarizeCloudBackup).toHaveBeenCalledTimes(2)
})
