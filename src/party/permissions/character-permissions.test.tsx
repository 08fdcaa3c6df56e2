/*
 * Checks the list of individual permissions against a real campaign on an emptied device. Clicks
 * go through the same commands as in the app, and the boxes are read again once the followed
 * campaign has changed, hence the many waits. The first test traces how a field's own decision and
 * the permission for the whole sheet work together; the second decides something for a character
 * that has been removed meanwhile.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { runCommand } from '#ledger/run.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { purse } from '#model/testing/campaign.ts'
import { serviceTown } from '#model/testing/services.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CharacterPermissionsList } from './character-permissions.tsx'

/** With people of the world, whose sheets are the DM's own. */
const town = serviceTown({ providers: [], purses: [purse({ editingAllowed: true })] })

// The device is seeded before the town replaces its campaign. Ana's fold must then be opened,
// because her boxes aren't on the page until it is.
beforeEach(async () => {
  await emptyDevice()
  await ensureDeviceCampaignReady()
  await changeCampaign(() => town)
  onTestFinished(followCampaign())
  render(<CharacterPermissionsList />)
  await userEvent.click(await screen.findByText('Ana · Individual permissions'))
})

const box = (label: string) => screen.getByRole('checkbox', { name: `Ana: ${label}` })
/**
 * Gives the labels of the unticked boxes. Cutting five characters removes "Ana: " from the front,
 * so this holds for Ana alone.
 */
const locked = () =>
  screen.getAllByRole('checkbox', { checked: false }).map((one) => one.getAttribute('aria-label')?.slice(5))
/**
 * These two are unticked even though Ana's whole sheet may be edited, as each needs a grant of its
 * own.
 */
const money = ['Add / edit inventory', 'Adjust currency']

test('a field follows the whole sheet until the DM decides on it alone; goods and money never do', async () => {
  expect(screen.queryByText(/Mira/)).toBeNull()
  expect(locked()).toEqual(money)

  // The first click forbids the ability scores on their own, although the sheet is open.
  await userEvent.click(await whenReady(() => box('Ability scores')))
  await waitFor(() => expect(locked()).toEqual(['Ability scores', ...money]))
  await unhurried()
  // The second click allows them again, but now as a decision of their own, which looks the same
  // as before while the sheet is open.
  await userEvent.click(await whenReady(() => box('Ability scores')))
  await waitFor(() => expect(locked()).toEqual(money))
  // Closing the whole sheet shows the difference: the other fields follow it and lose their ticks,
  // while the ability scores keep theirs.
  await act(() => runCommand({ kind: 'character-editing', purseId: 'ana', allowed: false }))
  await waitFor(() => expect(screen.getAllByRole('checkbox', { checked: true })).toEqual([box('Ability scores')]))
})

test('what is decided for a character that is gone says so', async () => {
  const refused = vi.spyOn(toast, 'error')
  // Another window, of which this one hasn't heard yet.
  await changeCampaign((table) => ({ ...table, purses: table.purses.filter(({ id }) => id !== 'ana') }))
  // The box is still there, as the screen shows the campaign from before the removal. The command
  // meets the stored one and is refused.
  await userEvent.click(box('Known spells'))
  await waitFor(() => expect(refused).toHaveBeenCalledWith('Account no longer exists.'))
})
