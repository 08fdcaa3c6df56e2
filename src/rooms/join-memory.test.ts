/*
 * Tries out what a device remembers of joining a room: the name it offers, the tips for newcomers
 * and whether a membership is still being saved. Storage starts empty before each test, but within
 * a test the calls build on one another, so their order matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import type { RoomSeat } from '#storage/device/room/room-seat.ts'
import { earlierSeats, forgetLastSeat, holdSeat, tokensToShow, wasGuests } from '#storage/device/room/last-seats.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import {
  armJoinTips,
  dismissJoinTips,
  giveJoinName,
  readJoinName,
  rememberJoinName,
  shouldShowJoinTips,
} from './join-memory.ts'
import { isMembershipSaving, runMembershipSave, subscribeMembershipSaves } from './membership-saves.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})

test('a player is called as the last time, except where somebody else would get a guest’s private notes by that name', () => {
  // The 121 characters are trimmed to 120 and cut to 80. The blank name after them trims to
  // nothing and isn't kept, or it would replace the first.
  rememberJoinName(` ${'Ana'.repeat(40)}`)
  rememberJoinName('  ')
  const nameAt = (...at: Parameters<typeof readJoinName>) => readJoinName(...at).name
  const [hemi, kaito] = [[{ id: 'hemi' }], [{ id: 'kaito' }]]
  expect(nameAt('TABLE', hemi)).toBe('Ana'.repeat(40).slice(0, 80))
  const seat: RoomSeat = {
    code: 'TABLE',
    token: 'secret',
    seatId: 'seat',
    purseIds: ['hemi'],
    role: 'player',
    revision: 0,
    pending: [],
    batchId: 'batch',
  }
  holdSeat(seat, { character: 'Hemi', player: 'Ana', campaignName: '' })
  // Replaces the long name, so that the remembered one equals the seat's player; the checks below
  // compare the two.
  rememberJoinName('Ana')
  // Of two who share a phone, the second one may sit down while the first one still plays.
  expect([nameAt('ANEW', hemi), nameAt('TABLE', kaito), nameAt('ANEW', kaito)]).toEqual(['', '', 'Ana'])
  forgetLastSeat(seat)
  // Also once she has joined somewhere else since.
  rememberJoinName('Ana')
  expect([nameAt('TABLE', kaito), nameAt('ANEW', hemi), nameAt('OTHER', kaito)]).toEqual(['', '', 'Ana'])
  expect(['hemi', 'kaito'].map(wasGuests)).toEqual([true, false])
  // Kaito isn't among that seat's purses, so it is the player's name that brings up the token.
  // This lasts until J.K has played here, too: the same call then gives nothing.
  expect(['Ana', 'Ben'].map((name) => tokensToShow('kaito', name, 'OTHER'))).toEqual(['secret', ''])

  // Whoever wrote the name otherwise in one of the rooms has the notes of both; whose name only ends alike is somebody else.
  for (const [code, player] of [
    ['TABLE', 'J.K'],
    ['ANEW', 'j.k'],
  ] as const) {
    holdSeat({ ...seat, code }, { character: 'Hemi', player, campaignName: '' })
    forgetLastSeat({ ...seat, code })
  }
  expect(['J.K', 'j.k', 'K'].map((name) => earlierSeats('LATER', name, 'hemi').length)).toEqual([2, 2, 0])
  // On a club's tablet, it is hardly ever the last one who sits down.
  expect([nameAt('OTHER', kaito), tokensToShow('kaito', 'Ana', 'OTHER')]).toEqual(['', ''])
})

test('what somebody with an account is called is shown to nobody who sits down after them', () => {
  const nameOf = (account: string | null) => {
    keepVerifiedAccount(account)
    return readJoinName('TABLE', []).name
  }
  rememberJoinName('Kai')
  // Copies the name to kai's own key and empties the guest's, since that holds the same name. So
  // the guest reads nothing afterwards.
  giveJoinName('Kai', 'kai')
  expect([null, 'kai', 'mia'].map(nameOf)).toEqual(['', 'Kai', ''])
  // The check above ended with mia verified, so this name goes under her key and leaves kai's
  // alone.
  rememberJoinName('Mia')
  expect([null, 'kai', 'mia'].map(nameOf)).toEqual(['', 'Kai', 'Mia'])
})

test('tips show after joining, until somebody has had enough of them', () => {
  expect(shouldShowJoinTips()).toBe(false)
  armJoinTips()
  expect(shouldShowJoinTips()).toBe(true)
  dismissJoinTips()
  // An empty session storage stands for a new window. The dismissal outlasts it, so arming again
  // writes nothing.
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  armJoinTips()
  expect(shouldShowJoinTips()).toBe(false)
})

test('the account counts as being written until the last save ends, failed or not', async () => {
  const told: boolean[] = []
  const leave = subscribeMembershipSaves(() => told.push(isMembershipSaving()))
  const saves = [runMembershipSave(() => Promise.reject(new Error('Full.'))), runMembershipSave(async () => 1)]
  expect(await Promise.allSettled(saves)).toMatchObject([{ reason: { message: 'Full.' } }, { value: 1 }])
  // Two starts raise the count to 1 and 2, the first end lowers it to 1, and only the second
  // brings it to 0.
  expect(told).toEqual([true, true, true, false])
  leave()
})
