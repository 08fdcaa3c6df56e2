/*
 * Follows one hook through a player's seat, a fight on the device and a fight in a room, and
 * checks which reason it gives for keeping the books shut. Each test starts from an emptied device
 * with the campaign followed. The seat, the room and the followed campaign outlive a rendered
 * hook, so they are put back after each test.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setActiveCampaignId } from '#storage/state/active-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { encounterRequest } from './encounters/encounter-request.ts'
import { followCampaign } from './snapshot.ts'
import { useReferenceAccess } from './use-reference-access.ts'

let close: () => void
beforeEach(async () => {
  await emptyDevice()
  close = followCampaign()
})
afterEach(() =>
  act(() => {
    close()
    publishNoRoom()
    setSeat(defaultSeat)
  }),
)

const isFighting = (active: boolean) =>
  writeTransaction(['meta'], (transaction) => {
    const rows = [{ id: 'local-a', body: {}, status: active ? 'active' : 'review' }]
    // The put replaces the whole row under this id, so a second call overwrites the first: after
    // false, no active encounter is left in it.
    transaction.objectStore('meta').put({ id: 'localEncounters', rows })
  })

test('players put their books away while a fight goes on, on this device or in the room', async () => {
  await isFighting(true)
  setSeat({ ...defaultSeat, role: 'player' })
  const { result } = renderHook(useReferenceAccess)
  const reason = () => result.current.access('spells').reason
  // The device's answer comes from an effect after the first render, so at this point the fight is
  // still undefined and nothing is ready.
  expect(reason()).toBe('Checking reference access…')
  await waitFor(() => expect(reason()).toContain('paused while an encounter is active'))

  await isFighting(false)
  setSeat(defaultSeat)
  // A new seat alone doesn't make the hook ask the device again. An encounter change does.
  await act(() => encounterRequest('encounters/create', { code: 'device' }))
  await waitFor(() => expect(result.current.active).toBe(false))
  act(() => setSeat({ ...defaultSeat, role: 'player' }))
  await waitFor(() => expect(result.current.access()).toEqual({ allowed: true, reason: '' }))

  act(() => publishRoomState({ joined: true, role: 'player' }))
  // Once joined, only the room's word on a fight counts, and it has not given one yet; the
  // device's earlier answer no longer helps.
  await waitFor(() => expect(reason()).toBe('Checking reference access…'))
  act(() => publishRoomState({ encounterActive: true }))
  await waitFor(() => expect(reason()).toContain('paused'))
})

test('what is known of one campaign says nothing of the next', async () => {
  const { result, rerender } = renderHook(useReferenceAccess)
  await waitFor(() => expect(result.current.ready).toBe(true))
  setActiveCampaignId('another')
  rerender()
  // The old answer carries the campaign it was given for, so it stops counting on this very
  // render, before a new one can arrive.
  expect(result.current.ready).toBe(false)
})
