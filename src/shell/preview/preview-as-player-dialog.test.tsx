/*
 * Walks through the preview dialog for two players of a campaign that also has a party fund, and
 * checks which purses the seat holds during each preview. Only one of the two published seats may
 * spend the fund.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { getSeat } from '#storage/device/seat.ts'
import { stopPlayerPreview } from '#storage/state/preview.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PreviewAsPlayerDialog } from './preview-as-player-dialog.tsx'

test('the DM sees the party’s fund as the one player does who may spend it, and not as the others', async () => {
  await emptyDevice()
  await ensureDeviceCampaignReady()
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party' })
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' }), fund] }))
  onTestFinished(followCampaign())
  onTestFinished(publishNoRoom)
  const seat = (purseId: string, allowParty: boolean) =>
    ({ id: purseId, name: 'Mo', role: 'player', pending: 0, purseId, allowParty }) as const
  publishRoomState({ seats: [seat('ana', true), seat('ben', false)] })
  render(<PreviewAsPlayerDialog />)
  for (const [name, purseIds] of [
    ['Ana', ['ana', 'fund']],
    ['Ben', ['ben']],
  ] as const) {
    // The button is there before the campaign has been read, but disabled, and a click on it would
    // then do nothing. So the test waits for it to be enabled.
    const open = await screen.findByRole<HTMLButtonElement>('button', { name: 'Preview as player' })
    await waitFor(() => expect(open.disabled).toBe(false))
    await userEvent.click(open)
    await userEvent.click(await screen.findByRole('button', { name }))
    expect(getSeat()).toMatchObject({ role: 'player', purseIds })
    // The dialog renders nothing while a preview runs, so the next player's round would not find
    // its button without this.
    stopPlayerPreview()
  }
})
