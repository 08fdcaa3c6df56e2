/*
 * Checks that the recap dialog keeps up with changes made while it is open. One test has another
 * DM share a recap during typing, the other takes back a payment after its session was archived.
 * Both write to the campaign behind the dialog and call showNewest to bring the change to the
 * screen.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { reversal } from '#ledger/actions/reversal.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaign, dm, purse } from '#model/testing/campaign.ts'
import { recapEntryId } from '#model/view/recap/recap-text.ts'
import { toast } from '#platform/toasts.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SessionRecapDialog } from './session-recap-dialog.tsx'

beforeEach(emptyDevice)

/**
 * Has no endedAt, so it counts as still going on and the dialog works from the campaign's own
 * ledger.
 */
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
  // Carries the id that the dialog looks for in the journal. Any other id would be an ordinary
  // entry, and the form would stay open.
  const shared = { id: recapEntryId(evening.id), at: 2, authorId: 'eva', purseId: '', reportIds: [] }
  const entry = { ...shared, visibility: 'party', title: 'Recap', text: 'All slept.' } as const
  await changeCampaign((table) => ({ ...table, journal: { ...table.journal, entries: [entry] } }))
  await act(showNewest)
  // The form gives way to the shared recap, so the typed text has to come back in a message
  // instead of being lost.
  await waitFor(() => expect(toast.getToasts()).toMatchObject([{ description: 'Nobody slept.' }]))
  // Messages outlive the rendered dialog and would still be there for the next test.
  toast.dismiss()
})

test('what was taken back once the evening had ended isn’t told to the party', async () => {
  const found = { id: 'slip', kind: 'post', purseId: 'fund', copper: 50_000, summary: 'A chest' } as const
  // Applies commands directly to a table, without storage, to build up a past before the dialog
  // opens.
  const play = (table: CampaignTable, command: CommandInput) => applyCommand(table, dm, command, { source: 'local' })
  const played = play(
    campaign({ purses: [purse({ id: 'fund', kind: 'party' })], journal: { sessions: [evening] } }),
    found,
  )
  // Ending moves the ledger line into a report. The reversal below is therefore made from the
  // table as it was before.
  const ended = play(played, { id: 'end', kind: 'session', name: 'The ford', end: true })
  const [archived] = ended.journal.reports ?? []
  const undo = reversal(played.ledger[0] as LedgerLine, 'A slip')
  await ensureDeviceCampaignReady()
  await changeCampaign(() => ended)
  onTestFinished(followCampaign())
  // Taken from the ended table because that one has its endedAt. The default merely satisfies the
  // type.
  const [session = evening] = ended.journal.sessions
  const component = () => <SessionRecapDialog session={session} archived={archived} onClose={() => {}} />
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  const draft = () => screen.findByLabelText<HTMLTextAreaElement>('Recap text')
  // 50,000 copper are 500 gp.
  expect((await draft()).value).toContain('A chest: 500 gp')
  // Lands in the campaign after the archive was made, so the draft is right only if it takes in
  // later lines, too.
  await changeCampaign((table) => play(table, { id: 'undo', ...undo }))
  await act(showNewest)
  await waitFor(async () => expect((await draft()).value).not.toContain('A chest'))
})
