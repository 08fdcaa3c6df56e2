import { render, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { ImportNotifier } from './import-notifier.tsx'

vi.mock('sonner', () => ({ toast: vi.fn() }))
/** The latest request stands first. */
const requests = [
  { id: 'new', status: 'approved', body: { name: 'Mira' } },
  { id: 'old', status: 'denied', body: { name: 'Tom' } },
]
vi.mock('#ledger/sheets/sheet-router.ts', () => ({ SheetRouter: async () => ({ requests }) }))

test('an answer that comes before the first look is told, and none from before that', async () => {
  render(<ImportNotifier code="K7MQ2P" asked={1} />)
  await waitFor(() => expect(toast).toHaveBeenCalled())
  const text = 'The DM approved your character: Mira plays in this campaign now.'
  expect(vi.mocked(toast).mock.calls.map(([told]) => told)).toEqual([text])
})
