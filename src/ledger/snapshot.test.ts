import { afterEach, beforeEach, expect, test } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { followCampaign, getSnapshot, publishTable, subscribeSnapshot } from './snapshot.ts'

beforeEach(emptyDevice)
afterEach(() => {
  setGuestSession(false)
  setSeat(defaultSeat)
})

test('a device that the DM hands to a player shows what that player may know, and never more', async () => {
  const table = campaign({ purses: [purse(), purse({ id: 'spy', name: 'Spy', control: 'npc' })] })
  const shown: string[] = []
  const names = () => getSnapshot().table?.purses.map(({ name }) => name)
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  publishTable(await changeCampaign(() => table))
  expect(names()).toEqual(['Ana', 'Spy'])
  const leave = subscribeSnapshot(() => shown.push(...(names() ?? [])))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  publishTable(table)
  await expect.poll(names).toEqual(['Ana'])
  expect(shown).not.toContain('Spy')
  setSeat(defaultSeat)
  expect(names()).toEqual(['Ana', 'Spy'])
  leave()
  stop()
})

test('what was written to a campaign that was left meanwhile does not show in the next one', async () => {
  const late = await changeCampaign(() => campaign())
  setGuestSession(true)
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  publishTable(late)
  expect(getSnapshot().table).not.toBe(late)
  stop()
})
