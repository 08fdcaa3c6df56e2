import { render, waitFor } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { expect, test, vi } from 'vitest'
import { ImportNotifier } from './import-notifier.tsx'

/** The latest request stands first. */
const requests = [
  { id: 'new', status: 'approved', body: { name: 'Mira' } },
  { id: 'old', status: 'denied', body: { name: 'Tom' } },
]
vi.mock('#ledger/sheets/sheet-router.ts', () => ({ SheetRouter: async () => ({ requests }) }))

test('an answer that comes before the first look is told, and none from before that', async () => {
  render(<ImportNotifier code="K7MQ2P" asked={1} />)
  const title = 'The DM approved your character: Mira plays in this campaign now.'
  await waitFor(() => expect(toast.getToasts()).toMatchObject([{ title }]))
})
