/*
 * Runs the device's music store against an in-memory IndexedDB, through its public methods and,
 * where rules have to be bypassed, through the connection that `open` hands out. Most tests change
 * the library and then look at both object stores, because a library record and its audio files
 * must be kept or dropped together. The rest cover permission, two stores on one database, and the
 * source links that validation accepts.
 */
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { beforeEach, expect, test } from 'vitest'
import { type AudioLibrary, type AudioTrack, defaultAudioLibrary, normalizeAudioSource } from './audio-library.ts'
import { LocalAudioStore } from './local-audio-store.ts'

const details = { title: 'Rain', creator: 'Mara', source: '', license: 'Original work', notes: '' } as const
/**
 * No type is given, so `file.type` is empty and the store has to take the type from the name's
 * ending.
 */
const song = (name = 'rain.mp3', size = 3) => new File([new Uint8Array(size)], name)

/** A file that says to be larger than it is. */
const claiming = (size: number) => Object.defineProperty(song(), 'size', { value: size })

let factory: IDBFactory
let store: LocalAudioStore
let isDm: boolean

// A new factory means no database outlives its test. The store asks for `isDm` through a closure
// at each check, so a test can withdraw the permission halfway.
beforeEach(() => {
  factory = new IDBFactory()
  isDm = true
  store = new LocalAudioStore(factory, () => isDm)
})

/** Writes past every rule, as another version of the application might have. */
async function damage(change: (library: Record<string, unknown>) => void): Promise<void> {
  const library = structuredClone(await store.read()) as unknown as Record<string, unknown>
  change(library)
  // Putting the record directly skips `validateAudioLibrary`, which `change` would run before
  // saving.
  const stored = (await store.open()).transaction('library', 'readwrite').objectStore('library').put(library, 'current')
  await new Promise((done) => (stored.onsuccess = done))
}

async function storedFiles(): Promise<IDBValidKey[]> {
  const request = (await store.open()).transaction('files').objectStore('files').getAllKeys()
  return new Promise((done) => (request.onsuccess = () => done(request.result)))
}

test('an import keeps the file with its track, and a refused change keeps neither', async () => {
  expect(await store.read()).toEqual(defaultAudioLibrary())
  const { tracks, playlists } = await store.import(song('RAIN.OPUS'), details, 'combat')
  const id = tracks.at(-1)?.id ?? ''
  expect(playlists[1]?.tracks).toEqual(['mystery', id])
  expect((await store.file(id)).type).toBe('audio/ogg')
  const before = await store.read()
  // All three fail at different points: the blank title only in the validation after the file was
  // put, the unknown playlist before anything is added, and the volume after a file was deleted.
  // The abort has to undo the put and the delete alike.
  const refusals = [
    store.import(song(), { ...details, title: ' ' }, 'combat'),
    store.import(song(), details, 'gone'),
    store.change((library, files) => {
      files.delete(id)
      library.volume = 1.5
    }),
  ]
  expect((await Promise.allSettled(refusals)).map(({ status }) => status)).toEqual(refusals.map(() => 'rejected'))
  expect(await store.read()).toEqual(before)
  expect(await storedFiles()).toEqual([id])
  await expect(store.file('town')).rejects.toThrow('This audio file is missing. Import it again.')
})

test.each([
  ['QuotaExceededError', 'Device storage is full. No audio files were added.'],
  ['UnknownError', 'Audio library could not be saved. Your previous library is unchanged.'],
])('a change that ends in %s is told, and undone', async (name, sentence) => {
  const failing = store.change((library, files) => {
    library.shuffle = true
    files.put(song(), 'rain')
    const { transaction } = files
    // An own property hides the transaction's real `error`, which would be null after a plain
    // `abort()`. Nothing is thrown inside the change, so the sentence must come from this name.
    Object.defineProperty(transaction, 'error', { value: new DOMException('', name) })
    queueMicrotask(() => transaction.abort())
  })
  await expect(failing).rejects.toThrow(sentence)
  expect(await store.read()).toEqual(defaultAudioLibrary())
  expect(await storedFiles()).toEqual([])
})

test.each([
  ['another kind', song('rain.mid')],
  ['an empty file', song('rain.mp3', 0)],
  ['one byte too many', claiming(50 * 1024 * 1024 + 1)],
])('%s is refused before anything is opened', async (_, file) => {
  await expect(store.import(file, details, 'combat')).rejects.toThrow('Choose an MP3, WAV')
  // No database exists, so the refusal came before `change` could open one.
  expect(await factory.databases()).toEqual([])
})

test('the device keeps 200 MB', async () => {
  const largest = () => store.import(claiming(50 * 1024 * 1024), details, 'combat')
  // Four times 52,428,800 bytes is exactly the limit of 209,715,200, which is still allowed; one
  // byte more is refused. Only the claimed size counts here, as each file really holds three
  // bytes.
  for (let count = 0; count < 4; count += 1) await largest()
  await expect(store.import(song('rain.mp3', 1), details, 'combat')).rejects.toThrow('Saved audio settings')
  expect(await storedFiles()).toHaveLength(4)
})

const [aTrack] = defaultAudioLibrary().tracks as [AudioTrack]
test.each<[string, (library: AudioLibrary) => void, string]>([
  ['no list', (library) => Object.assign(library, { tracks: {} }), 'Saved audio library'],
  ['201 tracks', ({ tracks }) => numbered(201, (id) => tracks.push({ ...aTrack, id })), 'Saved audio library'],
  [
    '51 playlists',
    ({ playlists }) => numbered(51, (id) => playlists.push({ id, name: id, tracks: [] })),
    'audio library',
  ],
  ['an id twice', ({ tracks }) => tracks.push(aTrack), 'Saved audio track'],
  ['no track', ({ tracks }) => tracks.push(null as never), 'Saved audio track'],
  [
    'no link',
    ({ tracks }) => Object.assign(tracks[0] ?? {}, { source: 'http://example.org/' }),
    'Use an HTTPS source link',
  ],
  [
    'a link as typed',
    ({ tracks }) => Object.assign(tracks[0] ?? {}, { source: 'https://EXAMPLE.org' }),
    'Saved audio source',
  ],
  ['a lost track', ({ playlists }) => playlists[0]?.tracks.push('lost'), 'Saved playlist'],
  ['a track twice', ({ playlists }) => playlists[0]?.tracks.push('town'), 'Saved playlist'],
  ['no such scene', (library) => Object.assign(library.assignments, { moon: 'combat' }), 'Saved audio settings'],
  ['a lost playlist', (library) => Object.assign(library.assignments, { tavern: 'lost' }), 'Saved audio settings'],
  ['too loud', (library) => Object.assign(library, { volume: 1.5 }), 'Saved audio settings'],
])('a stored library with %s is left as it is', async (_, change, sentence) => {
  await store.import(song(), details, 'combat')
  await damage((library) => change(library as unknown as AudioLibrary))
  await expect(store.read()).rejects.toThrow(sentence)
  // Even a change that does nothing is refused, since the stored record is validated before the
  // callback runs.
  await expect(store.change(() => {})).rejects.toThrow(sentence)
  await expect(store.import(song(), details, 'combat')).rejects.toThrow(sentence)
  expect(await storedFiles()).toHaveLength(1)
})

function numbered(count: number, each: (id: string) => unknown): void {
  for (let index = 0; index < count; index += 1) each(`n${index}`)
}

test('a change in another window stays', async () => {
  const other = new LocalAudioStore(factory, () => true)
  await store.read()
  await other.change(({ playlists }) => void playlists.push({ id: 'rain', name: 'Rain', tracks: [] }))
  // This store read the library before the other one added a playlist. `change` reads the record
  // again inside its own transaction, so the playlist survives.
  const { playlists } = await store.change((library) => void (library.shuffle = true))
  expect(playlists.at(-1)?.name).toBe('Rain')
})

test('players have no access, not even to what is on its way', async () => {
  // The first permission check passes before the call returns; a later one, after waiting for the
  // database, finds `isDm` false.
  const reading = store.read()
  isDm = false
  await expect(reading).rejects.toThrow('Local playlists are available to the DM.')
  await expect(store.file('town')).rejects.toThrow('Local playlists are available to the DM.')
})

test.each([
  ['  ', ''],
  [' https://Example.org ', 'https://example.org/'],
  ['http://example.org', undefined],
  ['https://mara@example.org', undefined],
  [`https://example.org/${'a'.repeat(1000)}`, undefined],
])('the source link %s', (link, kept) => {
  // An empty string is a valid result, so only `undefined` marks a refusal. The last link is
  // refused for its length: 20 + 1000 characters exceed 1000.
  if (kept === undefined) expect(() => normalizeAudioSource(link)).toThrow('Use an HTTPS source link')
  else expect(normalizeAudioSource(link)).toBe(kept)
})
