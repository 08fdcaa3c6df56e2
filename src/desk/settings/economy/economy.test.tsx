/*
 * Drives the economic rules through their real controls and checks both the screen and the stored
 * campaign. The tests hold the difference between moving a value and committing it: a slide stays
 * on the screen, and a chip, a released pointer or a released key saves. The last test checks the
 * two rounding functions without touching the page.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { realmDefaults, troubleLevel } from '#model/rules/prices/realm-conditions.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { EconomicRules } from './economic-rules.tsx'
import { inflationPreset } from './price-modifiers.tsx'

// The device is emptied before the campaign is followed, so nothing of an earlier test is picked
// up. What followCampaign returns is run when the test finishes, to end the following. Waiting for
// “Saved.” makes sure the sliders are there before a test looks for them.
beforeEach(async () => {
  await emptyDevice()
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: EconomicRules })
  const history = createMemoryHistory({ initialEntries: ['/#economy'] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />, { wrapper: PreferencesProvider })
  await screen.findByText('Saved.')
})

/**
 * Matches the start of the accessible name, so that text after the label does no harm. The name
 * goes into the pattern unescaped.
 */
const slider = (name: string) => screen.getByRole<HTMLInputElement>('slider', { name: new RegExp(`^${name}`) })
/**
 * Moves the slider without letting go, which by itself saves nothing.
 */
const slide = (name: string, value: number) => fireEvent.change(slider(name), { target: { value: String(value) } })
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
const realm = async () => (await readCampaign()).realm

test('a slider keeps what is moved while something else is being saved, and saves both when it is let go', async () => {
  fireEvent.click(screen.getByRole('button', { name: 'Open war' }))
  // Comes right after the chip's click without waiting, so the save of the war is still under way
  // when the plague is moved.
  slide('Plague amount', 1.2)
  // What was saved arrives on the screen, too.
  await waitFor(() => expect(getSnapshot().table?.realm).toMatchObject({ war: 2, plague: 0 }))
  // The stored plague is still 0 at this point, yet the slider has to keep its 1.2 when the saved
  // war arrives.
  expect([slider('War amount').value, slider('Plague amount').value]).toEqual(['2', '1.2'])
  screen.getByText('Release the slider to keep this.')
  fireEvent.pointerUp(slider('Plague amount'))
  await screen.findByText('Saved.')
  expect(await realm()).toMatchObject({ war: 2, plague: 1.2 })
})

test('several keys on a slider are one change, told in the words of its control', async () => {
  for (const value of [0.6, 0.8, 1]) {
    // Each released key commits, so there are three saves: 0.6, 0.8 and 1. The journal is expected
    // to fold them into a single line from the first state to the last.
    slide('War amount', value)
    fireEvent.keyUp(slider('War amount'))
  }
  await waitFor(async () => expect(await realm()).toMatchObject({ war: 1 }))
  expect((await readCampaign()).journal.events.map(({ summary }) => summary)).toEqual([
    'Economy rules: War Peace → Unrest',
  ])
})

test('what was only moved gives way to what is saved elsewhere, and to a reset', async () => {
  slide('Plague amount', 1.2)
  // Stands for a change made elsewhere. It saves a plague of 0, which has to win over the 1.2 that
  // was only moved.
  await act(() => ledgerActions.setRealm({ ...realmDefaults, season: 3 }))
  await waitFor(() => expect(slider('Plague amount').value).toBe('0'))
  slide('Plague amount', 1.2)
  await press('Reset price modifiers')
  await answerQuestion('Reset price modifiers?', true)
  await waitFor(async () => expect(await realm()).toEqual(realmDefaults))
})

test('values between two chips count as the nearer one', () => {
  // Both ties, 0.5 and 1.5, go to the middle level.
  expect([0, 0.45, 0.5, 1.5, 1.55, 2].map(troubleLevel)).toEqual([0, 0, 1, 1, 2, 2])
  // The slider moves in steps of 0.05, so these are the neighbouring stops on either side of each
  // boundary.
  expect([0.85, 0.9, 1.25, 1.3].map(inflationPreset)).toEqual([0.75, 1, 1, 1.5])
})
