/*
 * Tests that a request for a roll is answered with one stored roll, and that outdated sheets and
 * other people's characters are refused. Each test begins with Ana and Ben in a campaign on an
 * emptied device, and the seat is put back afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '../db/change-table.ts'
import { defaultSeat, setSeat } from '../device/seat.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { readDeviceRolls, rollOnDevice } from './character-rolls.ts'
import { runDeviceCommand } from './run-command.ts'

beforeEach(emptyDevice)
// Has to follow `emptyDevice`, and Vitest runs these hooks in the order they are written.
beforeEach(() => changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })))
afterEach(() => setSeat(defaultSeat))

/**
 * Forty dice of a thousand sides practically never fall the same twice, so equal rolls mean that
 * the stored one was given again.
 */
const request = (requestKey: string) => ({ requestKey, revision: 0, kind: 'custom', formula: '40d1000' }) as const
const [first, second] = [request('the-first-request'), request('the-second-request')]

test('a request gets one roll, however often it comes and whatever happened since', async () => {
  const [{ roll }, again] = await Promise.all([rollOnDevice('ana', first), rollOnDevice('ana', first)])
  expect(again.roll).toEqual(roll)
  // Raises the character's revision to 1. The first request still gets its roll with revision 0,
  // while a new one with 0 is refused.
  await runDeviceCommand({ kind: 'portrait', purseId: 'ana', portrait: '/art/hero.webp' })
  expect((await rollOnDevice('ana', first)).roll).toEqual(roll)
  await expect(rollOnDevice('ana', second)).rejects.toThrow('Reload your character before rolling.')
  const next = await rollOnDevice('ana', { ...second, revision: 1 })
  // The newest roll comes first.
  expect(await readDeviceRolls('ana')).toEqual({ rolls: [next.roll, roll], more: false })
  expect(next.roll.seq).toBe(2)
})

test('a player rolls for the own characters only', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await rollOnDevice('ana', first)
  await expect(rollOnDevice('ben', first)).rejects.toThrow('You do not control this character.')
  await expect(readDeviceRolls('ben')).rejects.toThrow('You do not control this character.')
})
