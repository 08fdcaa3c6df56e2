/*
 * Plays a browser that dies before its local storage reaches the disk, while the database has the
 * later texts already. A snapshot taken midway stands for the disk, and each openPage loads the
 * modules afresh as a new page would. The database lives through the whole test, so it alone can
 * supply what the snapshot lacks.
 */
import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'

/** A page that has just been opened on this device. */
async function openPage() {
  // The module remembers which keys its own page has kept and doesn't restore those, so a reopened
  // page must start with that set empty.
  forgetModules()
  const { anybodysKey, keepValue, readValue } = await import('#platform/device-values.ts')
  const { restoreLostTexts } = await import('./kept-twice.ts')
  return {
    keep: (key: string, text: string | null) => keepValue(anybodysKey(key), text),
    read: (key: string) => readValue(anybodysKey(key)),
    restoreLostTexts,
  }
}

test('what a browser lost as it died is there again, each as it was last kept, and nothing that was changed since', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory())
  vi.stubGlobal('localStorage', new MemoryStorage())
  const page = await openPage()
  page.keep('list', 'One')
  page.keep('token', 'secret')
  // The count stored here is that of the token, so the four later changes all count higher. The
  // database has one record per key: of the two later lists only the last is left.
  const onDisk = Object.entries(localStorage)
  page.keep('list', 'One, Two')
  page.keep('seat', 'player')
  page.keep('list', 'One, Two, Three')
  page.keep('token', null)
  const readAll = async () => {
    const next = await openPage()
    const isAny = await next.restoreLostTexts()
    return [isAny, ...['list', 'token', 'seat'].map((key) => next.read(key))]
  }
  const dieAndReopen = () => {
    // Each try starts from the same snapshot: what an earlier try restored would otherwise be
    // there already.
    vi.stubGlobal('localStorage', Object.assign(new MemoryStorage(), Object.fromEntries(onDisk)))
    return readAll()
  }
  // The database follows a moment after.
  await expect.poll(dieAndReopen).toEqual([true, 'One, Two, Three', null, 'player'])
  const later = await openPage()
  // The storage survives this time, and its count has moved on with this text, so no record lies
  // above it.
  later.keep('list', 'One')
  expect(await readAll()).toEqual([false, 'One', null, 'player'])
})
