/*
 * Checks that an unsaved zone outlives its page: the dialog is opened, a zone is added, the page
 * is torn down, and a second opening has to bring the zone back and save it. It runs against the
 * device's real storage code, emptied before the test, with a router around the dialog.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ZonesDialog } from './zones-dialog.tsx'

beforeEach(emptyDevice)

/**
 * Rendered by the router as its root; it shows nothing until the ledger has a table.
 */
function Zones() {
  const table = useTable()
  return table && <ZonesDialog table={table} open onOpenChange={() => {}} initialZone="" />
}

test('zones whose page ends before they are saved stand there again', async () => {
  await ensureDeviceCampaignReady()
  onTestFinished(followCampaign())
  const open = async () => {
    const routeTree = createRootRoute({ component: Zones })
    render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
    await screen.findByRole('button', { name: 'New zone' })
  }
  await open()
  await userEvent.click(screen.getByRole('button', { name: 'New zone' }))
  // Unmounts without pressing Cancel, which would discard the draft.
  cleanup()
  await open()
  await screen.findByText(/^You wrote this earlier/)
  await userEvent.click(screen.getByRole('button', { name: 'Save zone' }))
  // Saving is asynchronous, so the stored campaign is read again until the zone is there.
  await waitFor(async () => expect((await readCampaign()).journal.world?.zones).toMatchObject([{ name: 'New zone' }]))
  await waitFor(() => expect(screen.queryByText(/^You wrote this earlier/)).toBeNull())
})
