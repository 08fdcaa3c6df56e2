/*
 * Runs the view section client against a small room in memory and checks what a seat gets to see.
 * A test sets the view with `show`, which replaces the entries and adds their texts; `read` and
 * `write` then go through the real client, with `answer` in place of the room's operation. The
 * spies `readSections` and `fullRead` tell which way the client took: texts along with the answer,
 * texts fetched afterwards, or the whole room. Pause and progress live in the `large-load` module
 * and outlast a single room, so the last test lifts its own pause.
 */
import { expect, test, vi } from 'vitest'
import type { RoomResponse, SectionsAnswer, ViewSection } from '#contract/rooms/room-answers.ts'
import { continueLargeLoad, getLargeLoadState, pauseLargeLoad, subscribeLargeLoad } from '#platform/large-load.ts'
import { createViewSectionClient } from './view-sections.ts'

const seat = { code: 'abcd', token: 's1.secret' }

/** A room whose view is cut into sections, as the server cuts it. */
function room() {
  // Texts by hash. They pile up over several calls of `show`, so an answer can also bring texts
  // that no entry names any more; the client drops those once the view is put together.
  const texts: Record<string, string> = {}
  let entries: ViewSection[] = []
  /** Larger answers leave the texts to be fetched. */
  const sends = { along: true }
  const fullRead = vi.fn(async () => ({ table: { full: true } }) as unknown as RoomResponse)
  // Gives at most two texts for a question, so three missing sections take two questions.
  // `missing` covers all the hashes asked for, not just those two.
  const readSections = vi.fn(async ({ hashes }: { hashes: string[] }): Promise<SectionsAnswer> => {
    const missing = hashes.filter((hash) => !(hash in texts))
    return { sections: Object.fromEntries(hashes.slice(0, 2).map((hash) => [hash, texts[hash] ?? ''])), missing }
  })
  const client = createViewSectionClient({ readSections, fullRead })
  const answer = vi.fn(async (asked: { viewSections: string[] }) => {
    const { viewSections } = asked
    const news = Object.entries(texts).filter(([hash]) => sends.along && !viewSections.includes(hash))
    const data = Object.fromEntries(news)
    return { revision: 7, table: { realm: 1, journal: { sessions: [] } }, viewSections: { entries, data } }
  })
  return {
    texts,
    sends,
    readSections,
    fullRead,
    answer,
    /** Each section: its path, its value, and for a slice its place. */
    show: (...sections: [path: string, value: unknown, c?: number, n?: number][]) => {
      entries = sections.map(([path, value, c, n]) => {
        const text = typeof value === 'string' ? value : JSON.stringify(value)
        // The hash is the text itself behind a `#`, so equal values share one hash wherever they
        // stand in the view.
        const h = `#${text}`
        texts[h] = text
        return { h, b: text.length, p: path.split('/'), ...(c !== undefined && { c, n }) }
      })
    },
    read: client.roomRead(answer as never) as (asked: typeof seat) => Promise<{ table: Record<string, never> }>,
    write: async (asked: typeof seat) => (await client.roomWrite(answer as never)(asked)).saved,
  }
}

const line = (id: string, text = '') => ({ id, text })

test('a view is put together from its parts, and what didn’t change is the very same object', async () => {
  const { show, read, answer } = room()
  const [kept, gone, stays] = [line('b'), line('c'), line('d')]
  // Slice 1 stands before slice 0 here: the expected order a, b, c, d comes about only if the
  // place counts, not the order of the entries.
  show(['ledger', [gone, stays], 1, 2], ['ledger', [line('a'), kept], 0, 2], ['journal/world', { maps: [] }])
  const { table } = await read(seat)
  expect(table).toEqual({
    realm: 1,
    journal: { sessions: [], world: { maps: [] } },
    ledger: [line('a'), kept, gone, stays],
  })
  // Without `gone`, both slices have new hashes and are parsed afresh, while `journal/world` keeps
  // its hash and is not sent again.
  show(['ledger', [line('a', 'new'), kept], 0, 2], ['ledger', [stays], 1, 2], ['journal/world', { maps: [] }])
  const next = (await read(seat)).table
  expect(next).toMatchObject({ ledger: [line('a', 'new'), kept, stays] })
  expect([next.ledger?.[1], next.ledger?.[2], next.journal]).toEqual([kept, stays, table.journal])
  expect(next.ledger?.[1]).toBe(table.ledger?.[1])
  // `stays` moved from index 3 to index 2 and came in another slice, yet has to be the same
  // object. `toEqual` would accept a copy; `toBe` doesn't.
  expect(next.ledger?.[2]).toBe(table.ledger?.[3])
  expect(next.journal).toBe(table.journal)
  expect(await read(seat)).toMatchObject({ revision: 7 })
  // Only what the latest view has is held, and another seat begins with nothing.
  expect(answer.mock.lastCall?.[0].viewSections).toHaveLength(3)
  // Another token makes another owner, and the client empties its cache before it lists what it
  // holds.
  await read({ ...seat, token: 's2.secret' })
  expect(answer.mock.lastCall?.[0].viewSections).toEqual([])
})

// After a path and its value come the slice's index and the number of slices: 2 of 2 lies outside,
// because two slices have the indexes 0 and 1.
test.each([
  ['a slice is missing', [['ledger', [], 0, 2]], 'Part of the campaign has not finished loading.'],
  [
    'the slices disagree',
    [
      ['ledger', [], 0, 2],
      ['ledger', [], 1, 3],
    ],
    'section list is unreadable',
  ],
  ['a slice lies outside', [['ledger', [], 2, 2]], 'section list is unreadable'],
  ['a slice is no list', [['ledger', {}, 0, 1]], 'section list is unreadable'],
  ['a path leads elsewhere', [['world/maps', []]], 'section list is unreadable'],
  ['a path is too deep', [['journal/world/maps', []]], 'section list is unreadable'],
  ['a path names what every object has', [['__proto__', {}]], 'section list is unreadable'],
] as const)('nothing is shown when %s; after a write, the whole room is read', async (_, sections, fault) => {
  const { show, read, write, fullRead } = room()
  show(...(sections as never as Parameters<typeof show>))
  // These errors are no `SectionsIncompleteError`, so a read passes them on at once, without
  // another attempt or a full read. A write has already happened by then and falls back to
  // `fullRead`.
  await expect(read(seat)).rejects.toThrow(fault)
  expect(fullRead).not.toHaveBeenCalled()
  expect((await write(seat))?.table).toEqual({ full: true })
  fullRead.mockRejectedValue(new Error('Offline.'))
  await expect(write(seat)).rejects.toThrow('Your change was saved, but this device could not load')
})

test('what doesn’t come along is fetched, as far as it isn’t held and the user didn’t pause it', async () => {
  const { show, sends, texts, read, write, readSections, fullRead } = room()
  sends.along = false
  // Four entries but three hashes, as `stock` and `loans` have the same text. The progress
  // therefore goes from 0 to 2 to 3, and ends as undefined when the load is over.
  show(['purses', [1]], ['shops', [2]], ['stock', [3]], ['loans', [3]])
  const shown: (number | undefined)[] = []
  const leave = subscribeLargeLoad(() => shown.push(getLargeLoadState().loading?.loadedSections))
  expect((await read(seat)).table).toMatchObject({ purses: [1], shops: [2], stock: [3], loans: [3] })
  leave()
  expect(shown).toEqual([0, 2, 3, undefined])

  // The seat says `abcd`; the client trims the code and puts it in capitals before it compares it
  // with the paused room.
  pauseLargeLoad('ABCD')
  expect((await read(seat)).table).toMatchObject({ stock: [3] })
  // There was nothing left to pause.
  expect(getLargeLoadState().paused).toBeNull()
  show(['purses', [4]])
  pauseLargeLoad('ABCD')
  // The pause is checked before the first question, so `readSections` stays at its two calls. The
  // write gets round the pause with one full read.
  await expect(read(seat)).rejects.toThrow('Loading this large campaign is paused.')
  expect((await write(seat))?.table).toEqual({ full: true })
  expect([readSections.mock.calls.length, fullRead.mock.calls.length]).toEqual([2, 1])
  continueLargeLoad()

  // Somebody changes the room between its answer and every question for the rest.
  delete texts['#[4]']
  // `#[4]` is gone from the room, so three attempts ask once each and fail. With the two calls
  // from before, that makes five, and then the whole room is read.
  expect((await read(seat)).table).toEqual({ full: true })
  expect(readSections).toHaveBeenCalledTimes(5)
})
