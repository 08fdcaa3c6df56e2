import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { campaign, faction, holding, purse } from '#model/testing/campaign.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { PurseEditor } from './purse-editor.tsx'

// Tests write to the same storage, so what an earlier one left has to go first.
beforeEach(emptyDevice)

/**
 * The prompt host has to be there, or the questions these tests answer would have nowhere to
 * appear.
 */
function Editor({ isNew }: { isNew: boolean }) {
  // Read from the ledger instead of passed in, so the editor follows each stored change. Any purse
  // given to openAna therefore needs the id "ana".
  const ana = useLedgerValue(({ purses }) => purses.find(({ id }) => id === 'ana'))
  return (
    <>
      {ana ? <PurseEditor purse={ana} isNew={isNew} /> : 'Nobody'}
      <ThemedPromptHost />
    </>
  )
}

/**
 * Stores the campaign before following it, so the editor starts from that state. `ana` replaces
 * any purses in `others`, because it is spread in last.
 */
async function openAna(ana: Purse, others: Parameters<typeof campaign>[0] = {}, isNew = false) {
  await changeCampaign(() => campaign({ ...others, purses: [ana] }))
  // followCampaign gives back what ends the following, and the test runner calls it even after a
  // failed test.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <Editor isNew={isNew} /> })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  // The router shows its route a moment after render, so tests first wait with a findBy query.
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

test('a press that leaves the name field keeps the name', async () => {
  await openAna(purse())
  const name = await screen.findByLabelText('Funds name')
  await userEvent.clear(name)
  await userEvent.type(name, 'Adda')
  // One press does two things: it leaves the name field and sets the control. Both changes must
  // end up in the same stored purse, without one overwriting the other.
  await userEvent.click(screen.getByRole('button', { name: 'NPC' }))
  const saved = expect.objectContaining({ name: 'Adda', control: 'npc' })
  await waitFor(async () => expect((await readCampaign()).purses).toContainEqual(saved))
})

test('a list that is pasted as the name of a new character adds everybody on it, after a question', async () => {
  await openAna(purse(), {}, true)
  const name = await screen.findByLabelText('Funds name')
  await userEvent.click(name)
  // Mixes what pasted lists contain: a heading, numbering, and further columns behind tabs. Names
  // alone should be left, and leaving the field is what brings up the question.
  await userEvent.paste('Class 7b:\n1. Mia\n2. Ömer\tElf\t12\n3. Anna-Lena')
  await userEvent.tab()
  await screen.findByText('Ömer and Anna-Lena.')
  await userEvent.click(screen.getByRole('button', { name: 'Add all' }))
  const names = async () => (await readCampaign()).purses.map((one) => one.name)
  await waitFor(async () => expect(await names()).toEqual(expect.arrayContaining(['Mia', 'Ömer', 'Anna-Lena'])))
  // The heading must not become a character.
  expect(await names()).not.toContain('Class 7b:')
})

const sheet = blankCharacterSheet()

// Each row gives the purse, the rest of the campaign and the words expected in the question:
// 30,800 copper reads as 308 gp. The last row has an untouched sheet and no money, so undefined
// stands for no question at all.
test.each([
  ['with money', purse({ copper: 30_800 }), {}, '308 gp'],
  ['with goods', purse({ copper: 0 }), { holdings: [holding()] }, '1 item'],
  [
    'with Favor',
    purse({ copper: 0 }),
    { journal: { factions: [faction({ standing: { ana: [0, 300] } })] } },
    'renown and Favor with 1 faction',
  ],
  ['with a sheet', purse({ copper: 0, sheet: { ...sheet, level: 5 }, sheetRevision: 3 }), {}, '1 character sheet'],
  ['that was only just made', purse({ copper: 0, sheet, sheetRevision: 0 }), {}, undefined],
])('a character %s is removed, and the question names what goes', async (_, ana, others, gone) => {
  await openAna(ana, others)
  await userEvent.click(await screen.findByRole('button', { name: 'Remove character' }))
  if (gone) {
    await screen.findByText(new RegExp(`Gone for good: ${gone}\\.`))
    // While the question stands, nothing may have been removed yet.
    expect((await readCampaign()).purses).toContainEqual(ana)
    await userEvent.click(screen.getByRole('button', { name: 'Remove' }))
  }
  // Also covers the row without a question: if one did appear, nobody would answer it and this
  // text would never come.
  await screen.findByText('Nobody')
})

test('a new character isn’t taken from its player without a question', async () => {
  // Without money or goods this purse alone gives little to ask about; the seat published below,
  // which holds "ana", is what the question must name.
  await openAna(purse({ copper: 0 }))
  // Registered before the room is published, so the shared room state is cleared even if a later
  // step fails.
  onTestFinished(publishNoRoom)
  publishRoomState({ seats: [{ id: 's', name: 'Mo', role: 'player', pending: 0, allowParty: false, purseId: 'ana' }] })
  await userEvent.click(await screen.findByRole('button', { name: 'Remove character' }))
  // `[^]*` also matches line breaks, so the two sentences may stand in separate paragraphs.
  await screen.findByText(/Gone for good: Mo’s character\.[^]*Mo stays in the room/)
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
})

test('what somebody is given while the question stands is asked about, too', async () => {
  await openAna(purse({ copper: 2000 }))
  await userEvent.click(await screen.findByRole('button', { name: 'Remove character' }))
  await screen.findByText(/Gone for good: 20 gp\./)
  // Arrives from outside the editor while the dialog is open: 2000 and 5000 copper make the 70 gp
  // of the second question.
  await ledgerActions.post('ana', 5000, 'Reward')
  // This answer was given to the 20 gp question, so it must lead to a new one and not to the
  // removal.
  await userEvent.click(screen.getByRole('button', { name: 'Remove' }))
  await screen.findByText(/Gone for good: 70 gp\./)
  await userEvent.click(screen.getByRole('button', { name: 'Remove' }))
  await screen.findByText('Nobody')
})
