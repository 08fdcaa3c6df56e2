/*
 * Checks how the shown music library follows loads, saves and takeovers, on the in-memory
 * IndexedDB that the first import puts in place for the modules after it. The account that each
 * test starts with is also the owner, and `clearMemory` outdates whatever an earlier test left
 * under way.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { setSeat } from '#storage/device/seat.ts'
import { keepVerifiedAccount, ownerKey } from '#storage/device/whose.ts'
import { localAudio } from './local-audio.ts'

beforeEach(() => {
  localAudio.clearMemory()
  localStorage.setItem(ownerKey('main'), 'dana')
  keepVerifiedAccount('dana')
})

test('what is read or kept when somebody else takes over is not shown', async () => {
  const loading = localAudio.load()
  localAudio.clearMemory()
  await loading
  expect(localAudio.getSnapshot()).toEqual({ loading: false, error: '' })

  await localAudio.load()
  // The change is still stored. Only its showing is dropped, because the generation went up before
  // it resolved, so the load below finds `shuffle` on.
  const saving = localAudio.save((library) => void (library.shuffle = true))
  localAudio.clearMemory()
  await saving
  expect(localAudio.getSnapshot().library).toBeUndefined()
  await localAudio.load()
  expect(localAudio.getSnapshot().library?.shuffle).toBe(true)
})

test('a refused change leaves what is shown', async () => {
  await localAudio.load()
  const { library } = localAudio.getSnapshot()
  await expect(localAudio.save((changed) => void (changed.volume = 2))).rejects.toThrow('Saved audio settings')
  expect(localAudio.getSnapshot().library).toBe(library)
})

test('only the owner’s DM has the music at hand', async () => {
  await localAudio.load()
  keepVerifiedAccount('jo')
  localAudio.follow()
  expect(localAudio.getSnapshot().library).toBeUndefined()
  keepVerifiedAccount('dana')
  setSeat({ role: 'player', purseIds: ['kaito'], shopIds: [], openedAt: 0, elevated: false })
  localAudio.follow()
  // `load` sets `loading` before it first waits, so false here means that `follow` started none.
  expect(localAudio.getSnapshot().loading).toBe(false)
  await localAudio.load()
  expect(localAudio.getSnapshot().error).toBe('Local playlists are available to the DM.')
})
