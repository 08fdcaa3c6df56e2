/*
 * Plays through service conversations on the rendered screen, from stored campaign to clicked
 * replies. Each test readies the device's campaign, replaces it with a small service town, and
 * starts following it before the conversation is rendered, since Mira draws nothing without a
 * table. The helpers then press replies by their words, so the tests depend on the wording and on
 * the order in which the replies are reached.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { purse } from '#model/testing/campaign.ts'
import { person, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { NpcConversation } from '../npc-conversation.tsx'

// Storage outlives a rendered screen, so without this a draft or campaign from one test could show
// up in the next.
beforeEach(emptyDevice)

/**
 * Reads the table anew on each render, so the conversation follows what its own replies change.
 */
function Mira() {
  const table = useTable()
  const mira = table?.journal.world?.npcs.find(({ id }) => id === 'mira')
  return table && mira && <NpcConversation npc={mira} table={table} />
}

/**
 * Finds a reply by part of its accessible name, waits for unhurried, and only then clicks.
 */
async function answer(name: RegExp) {
  const reply = await screen.findByRole('button', { name })
  await unhurried()
  await userEvent.click(reply)
}

function meet() {
  const router = createRouter({
    routeTree: createRootRoute({ component: Mira }),
    history: createMemoryHistory({ initialEntries: ['/'] }),
  })
  // The cast gets a router made just for this test past the type that RouterProvider expects.
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/**
 * Walks from the first words to the letter form. It renders afresh, so a test that calls it twice
 * has to clean up in between.
 */
async function openLetter() {
  meet()
  await answer(/I need a letter delivered/)
  await answer(/To someone I know/)
  return screen.findByLabelText<HTMLTextAreaElement>('Letter text')
}

test('a letter that somebody is called away from waits for them, with the one it is meant for', async () => {
  await ensureDeviceCampaignReady()
  // A thread between Ana and an NPC makes that NPC somebody she knows, and so a possible
  // recipient.
  const thread = (npcId: string) => ({ id: `${npcId}:ana`, npcId, purseId: 'ana', messages: [] })
  await changeCampaign(() =>
    serviceTown({
      providers: [serviceProvider('courier', { destinations: [{ locationId: 'mill', deciMiles: 125, days: 4 }] })],
      people: [person('elm', { locationId: 'mill' }), person('oak', { locationId: 'mill' })],
      world: { conversations: [thread('elm'), thread('oak')] },
    }),
  )
  // What followCampaign returns ends the following, and runs even when an expectation fails.
  onTestFinished(followCampaign())
  const text = await openLetter()
  await userEvent.click(screen.getByRole('radio', { name: /Oak/ }))
  await userEvent.type(text, 'Trust nobody.')
  // Unmounting without sending stands for being called away: what remains afterwards must come
  // from outside the components.
  cleanup()

  const kept = await openLetter()
  // The text field can be there before the kept draft has been filled in, hence the polling.
  await expect.poll(() => kept.value).toBe('Trust nobody.')
  expect(screen.getByRole<HTMLInputElement>('radio', { name: /Oak/ }).checked).toBe(true)
  await answer(/Send it\./)
  await screen.findByText('Rider leaves at noon.')
  cleanup()
  // Once sent, the draft must be gone, or the next letter would begin with the old text.
  expect((await openLetter()).value).toBe('')
})

test('whoever can’t pay doesn’t read later that they did', async () => {
  await ensureDeviceCampaignReady()
  // Five copper is less than the offering, so the payment is refused after the words have been
  // said.
  await changeCampaign(() => serviceTown({ providers: [serviceProvider('temple')], purses: [purse({ copper: 5 })] }))
  onTestFinished(followCampaign())
  meet()
  await answer(/I need a priest/)
  await answer(/Cure Wounds/)
  await answer(/Here's the offering/)
  await screen.findByText(/can't afford/)
  // The query gives null instead of throwing, so the same helper shows that the words stand there
  // at first and are gone after "Never mind".
  const said = () => within(screen.getByRole('list')).queryByText(/Here's the offering/)
  expect(said()).not.toBeNull()
  await answer(/Never mind/)
  expect(said()).toBeNull()
})
