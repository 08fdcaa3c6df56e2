import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { campaign } from '#model/testing/campaign.ts'
import { recapEntryId } from '#model/view/recap/recap-text.ts'
import { toast } from '#platform/toasts.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SessionRecapDialog } from './session-recap-dialog.tsx'

beforeEach(emptyDevice)

const evening = { id: 'first', name: 'The ford', startedAt: 1, startLedgerIds: [] }

test('whoever writes a recap while another DM shares theirs gets the text back', async () => {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ journal: { sessions: [evening] } }))
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <SessionRecapDialog session={evening} onClose={() => {}} /> })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  const field = await screen.findByLabelText('Recap text')
  await userEvent.clear(field)
  await userEvent.type(field, 'Nobody slept.')
  const shared = { id: recapEntryId(evening.id), at: 2, authorId: 'eva', purseId: '', reportIds: [] }
  const entry = { ...shared, visibility: 'party', title: 'Recap', text: 'All slept.' } as const
  await changeCampaign((table) => ({ ...table, journal: { ...table.journal, entries: [entry] } }))
  await act(showNewest)
  await waitFor(() => expect(toast.getToasts()).toMatchObject([{ description: 'Nobody slept.' }]))
  toast.dismiss()
})
