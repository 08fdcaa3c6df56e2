/*
 * Renders the reveal sheet over a stored campaign and checks what it counts, whom it offers and
 * which audience ends up in storage. The table is written first and the snapshot has to be ready
 * before the sheet is drawn, because confirming changes the stored campaign while the sheet itself
 * draws from its props.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { campaign, position, purse, quest } from '#model/testing/campaign.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { QuestRevealSheet } from './quest-reveal-sheet.tsx'

test('a character who is hidden just then goes on knowing of a quest that others are told of', async () => {
  await emptyDevice()
  const entry = { id: 'l', at: 1, text: 'You alone heard it.', shared: true }
  // Only the first entry counts for the preview: `dm` isn't shared, and `o` belongs to an
  // objective that isn't among the open ones. Hence 1 entry below.
  const log = [entry, { ...entry, id: 'dm', shared: false }, { ...entry, id: 'o', objectiveId: 'hidden' }]
  const known = quest({ audience: { kind: 'characters', purseIds: ['ana', 'ben'] }, log })
  const table = campaign({
    purses: ['ana', 'ben', 'cleo', 'dan'].map((id) => purse({ id, name: id })),
    journal: {
      quests: { quests: [known] },
      world: {
        ...emptyWorld(),
        characterPositions: ['ben', 'dan'].map((purseId) => position({ purseId, visible: false })),
      },
    },
  })
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  render(<QuestRevealSheet table={table} quest={known} close={() => undefined} />)
  screen.getByText(/^They also read its chronicle so far: 1 entry/)
  // ben is hidden but already knows, so he is offered; dan is hidden and doesn't know, so he
  // isn't. That leaves ana, ben and cleo.
  expect(screen.getAllByRole('checkbox', { name: /^(ana|ben|cleo|dan)/ })).toHaveLength(3)
  await userEvent.click(screen.getByRole('checkbox', { name: 'cleo' }))
  await userEvent.click(screen.getByRole('button', { name: 'Reveal to 3 characters' }))
  const audience = async () => (await readCampaign()).journal.quests?.quests[0]?.audience
  await waitFor(async () => expect(await audience()).toMatchObject({ purseIds: ['ana', 'ben', 'cleo'] }))
})
