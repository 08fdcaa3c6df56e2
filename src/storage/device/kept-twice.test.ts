import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'

/** A page that has just been opened on this device. */
async function openPage() {
  forgetModules()
  const { keepValue, readValue } = await import('#platform/device-values.ts')
  const { restoreLostTexts } = await import('./kept-twice.ts')
  return { keepValue, readValue, restoreLostTexts }
}

test('what a browser lost as it died is there again, each as it was last kept, and nothing that was changed since', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory())
  vi.stubGlobal('localStorage', new MemoryStorage())
  const page = await openPage()
  page.keepValue('list', 'One')
  page.keepValue('token', 'secret')
  const onDisk = Object.entries(localStorage)
  page.keepValue('list', 'One, Two')
  page.keepValue('seat', 'player')
  page.keepValue('list', 'One, Two, Three')
  page.keepValue('token', null)
  const readAll = async () => {
    const next = await openPage()
    const isAny = await next.restoreLostTexts()
    return [isAny, ...['list', 'token', 'seat'].map((key) => next.readValue(key))]
  }
  const dieAndReopen = () => {
    vi.stubGlobal('localStorage', Object.assign(new MemoryStorage(), Object.fromEntries(onDisk)))
    return readAll()
  }
  // The database follows a moment after.
  await expect.poll(dieAndReopen).toEqual([true, 'One, Two, Three', null, 'player'])
  const later = await openPage()
  later.keepValue('list', 'One')
  expect(await readAll()).toEqual([false, 'One', null, 'player'])
})
