import { beforeEach, expect, test, vi } from 'vitest'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import {
  armJoinTips,
  dismissJoinTips,
  forgetJoinName,
  readJoinName,
  rememberJoinName,
  shouldShowJoinTips,
} from './join-memory.ts'
import { isMembershipSaving, runMembershipSave, subscribeMembershipSaves } from './membership-saves.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})

test('a player is called as the last time, until the seat is gone', () => {
  rememberJoinName(` ${'Ana'.repeat(40)}`)
  rememberJoinName('  ')
  expect(readJoinName()).toBe('Ana'.repeat(40).slice(0, 80))
  forgetJoinName()
  expect(readJoinName()).toBe('')
})

test('tips show after joining, until somebody has had enough of them', () => {
  expect(shouldShowJoinTips()).toBe(false)
  armJoinTips()
  expect(shouldShowJoinTips()).toBe(true)
  dismissJoinTips()
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  armJoinTips()
  expect(shouldShowJoinTips()).toBe(false)
})

test('the account counts as being written until the last save ends, failed or not', async () => {
  const told: boolean[] = []
  const leave = subscribeMembershipSaves(() => told.push(isMembershipSaving()))
  const saves = [runMembershipSave(() => Promise.reject(new Error('Full.'))), runMembershipSave(async () => 1)]
  expect(await Promise.allSettled(saves)).toMatchObject([{ reason: { message: 'Full.' } }, { value: 1 }])
  expect(told).toEqual([true, true, true, false])
  leave()
})
