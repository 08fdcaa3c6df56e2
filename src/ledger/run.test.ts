import { afterEach, beforeEach, expect, test } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { runCommand } from './run.ts'

beforeEach(emptyDevice)
afterEach(() => setGuestSession(false))

test('an action that waits for the rules never ends in another campaign', async () => {
  const table = campaign()
  await changeCampaign(() => table)
  setGuestSession(true)
  await changeCampaign(() => table)
  const action = runCommand({ kind: 'post', purseId: 'ana', copper: 5, summary: 'Found' })
  setGuestSession(false)
  await expect(action).rejects.toThrow('The campaign or seat changed before this action could finish.')
  expect(await readCampaign()).toEqual(table)
})
