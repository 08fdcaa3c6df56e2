/*
 * Renders the settings against an emptied device and checks what reaches the stored campaign, not
 * just what the screen shows. The path runs from a click on the spells checkbox through the saved
 * notice to `readCampaign`, first for unticking and then for ticking again.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ReferenceAccessSettings } from './reference-access-settings.tsx'

beforeEach(emptyDevice)

test('each tick is saved at once, and sections keep their order', async () => {
  const close = followCampaign()
  onTestFinished(() => act(close))
  render(<ReferenceAccessSettings />)
  const spells = () => screen.getByRole<HTMLInputElement>('checkbox', { name: 'Allow spells lookup' })
  const policy = async () => (await readCampaign()).journal.referenceAccess
  // The fieldset is disabled until the ledger is ready, and clicks on a disabled checkbox do
  // nothing.
  await waitFor(() => expect(screen.getByRole<HTMLFieldSetElement>('group').disabled).toBe(false))
  await userEvent.click(spells())
  await screen.findByText('Player reference access saved.')
  expect(await policy()).toEqual({ enabled: true, sections: ['items', 'creatures'], allowDuringEncounters: false })
  await unhurried()
  await userEvent.click(spells())
  // Spells returns between the other two instead of at the end. The notice would read the same as
  // after the first save, so the stored record is polled instead.
  await waitFor(async () => expect((await policy())?.sections).toEqual(['items', 'spells', 'creatures']))
})
