/*
 * Judges the playlist player by what really sounds. A listener is put into the page before the
 * application and records on window the audio elements and the open blob addresses; later calls
 * read that record and name a song by its length. On this rest the checks of scenes, pausing and
 * preview. The stored library is also opened directly, to damage it and to compare tracks with
 * files after the browser has been killed. Functions handed to evaluate run in the page, so they
 * can use nothing defined outside them.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { crashBrowser, openProfile } from './mortal-browser.ts'
import { phone, travel } from './travel.ts'

/**
 * The record kept on window: audio elements in the order they were made, which are never taken
 * out, and blob addresses that have been created and not yet revoked. An empty set means that no
 * address to an audio file is open.
 */
interface Heard {
  outputs: HTMLAudioElement[]
  addresses: Set<string>
}

/** Runs in every page before the application: remembers what can sound, and the addresses that were made for files. */
function listen() {
  const heard: Heard = { outputs: [], addresses: new Set() }
  Object.assign(window, { heard })
  window.Audio = class extends Audio {
    constructor(address?: string) {
      super(address)
      heard.outputs.push(this)
    }
  }
  const create = URL.createObjectURL.bind(URL)
  const revoke = URL.revokeObjectURL.bind(URL)
  URL.createObjectURL = (file) => {
    const address = create(file)
    // Other files can get addresses too, so the type decides; ogg is named by itself because such
    // files can come as application/ogg. Revoking an address that isn't in the set does no harm to
    // the record.
    if (file instanceof Blob && /audio|ogg/.test(file.type)) heard.addresses.add(address)
    return address
  }
  URL.revokeObjectURL = (address) => {
    heard.addresses.delete(address)
    revoke(address)
  }
}

/** The lengths of the songs, in tenths of a second: by them it is known what is heard. */
const songs = { weir: 16, loot: 9, nave: 25, bell: 30 }
type Song = keyof typeof songs

/** What moves on at this moment, told by the elements themselves. */
async function heardIn(page: Page): Promise<(string | undefined)[]> {
  const lengths = await page.evaluate(async () => {
    const { outputs } = (window as unknown as { heard: Heard }).heard
    // Two looks 100 ms apart: an element counts if it has the same source and its time has moved
    // on. One whose song changed in between is left out, and so is one made in between, as it has
    // no earlier look.
    const before = outputs.map(({ src, currentTime }) => ({ src, currentTime }))
    await new Promise((done) => setTimeout(done, 100))
    return outputs
      .filter(({ src, currentTime }, index) => src === before[index]?.src && currentTime > before[index].currentTime)
      .filter(({ src }) => src.startsWith('blob:'))
      .map(({ duration }) => duration * 10)
  })
  // A length in tenths matches within just under two: 26 is one from nave's 25 and four from
  // bell's 30, so it is nave. What fits no song becomes undefined and makes the comparisons fail.
  return lengths.map((length) => Object.keys(songs).find((song) => Math.abs(songs[song as Song] - length) < 2))
}

const openAddresses = (page: Page) => page.evaluate(() => (window as unknown as { heard: Heard }).heard.addresses.size)

/**
 * The list must match exactly, so two songs sounding together don't pass where one is named, and
 * naming none asks for silence. Polling waits until it matches once.
 */
const expectHeard = (page: Page, ...expected: Song[]) => expect.poll(() => heardIn(page)).toEqual(expected)

/** Playwright's browsers show every page; this one believes that nobody looks at it. */
const show = (page: Page, isSeen: boolean) =>
  page.evaluate((seen) => {
    // Defined on the document itself, this hides the browser's own value; configurable lets the
    // second call define it again. The change alone tells nobody, so the event is sent by hand.
    Object.defineProperty(document, 'hidden', { value: !seen, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, isSeen)

/**
 * Returns as soon as the button is pressed, not when the file is stored. Callers that need the
 * track wait for the heading's new count; the crash test wants the import still under way.
 */
async function importSong(page: Page, file: string | { name: string; mimeType: string; buffer: Buffer }) {
  await page.getByLabel('Audio file · up to 50 MB').setInputFiles(file)
  await page.getByLabel('Creator').fill('Mara')
  await page.getByRole('checkbox', { name: 'I have permission to use this file.' }).check()
  await page.getByRole('button', { name: /^Add audio to/ }).click()
}

async function createPlaylist(page: Page, name: string) {
  await page.getByLabel('New playlist name').fill(name)
  await page.getByRole('button', { name: 'Create playlist' }).click()
  await page.getByRole('heading', { name: `${name} · 0 tracks` }).waitFor()
}

const goTo = (page: Page, section: string) =>
  page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name: section }).click()

test('with the server gone, the DM fills playlists, and they play on through the scenes', async () => {
  const { page } = await travel('/features/music', {
    asDm: true,
    before: listen,
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  await page.getByRole('button', { name: 'Play playlist' }).waitFor()
  // Once the service worker is ready it can answer the reload without a network, so the page must
  // not go offline before.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()

  await createPlaylist(page, 'Chapel')
  const files = [
    'journeys/songs/weir.mp3',
    'public/audio/cc0/loot.wav',
    'journeys/songs/nave.ogg',
    'journeys/songs/bell.flac',
  ]
  for (const [index, file] of files.entries()) {
    await importSong(page, file)
    await page.getByRole('heading', { name: new RegExp(`^Chapel · ${index + 1} tracks?$`) }).waitFor()
  }
  // The song bell came last of four, so three moves bring it to the top. The order is then bell,
  // weir, loot, nave, which is why weir is heard after bell.
  for (let steps = 0; steps < 3; steps += 1) await page.getByRole('button', { name: 'Move bell up' }).click()
  await expect.poll(() => page.getByRole('button', { name: 'Move bell up' }).isDisabled()).toBe(true)
  await page.getByRole('button', { name: 'Play playlist' }).click()
  await expectHeard(page, 'bell')
  await expectHeard(page, 'weir')

  await page.getByRole('checkbox', { name: 'Shuffle' }).click()
  await page.getByRole('button', { name: 'Stop' }).first().click()
  await page.getByRole('button', { name: 'Play playlist' }).click()
  const round = new Set<string | undefined>()
  // Listens until four different names have come. An unknown song would count as undefined, and
  // the comparison below would show it.
  while (round.size < 4) for (const song of await heardIn(page)) round.add(song)
  expect(round).toEqual(new Set(Object.keys(songs)))

  // Two scenes have a song of their own.
  for (const [name, song] of [
    ['Road', 'nave'],
    ['Stalls', 'weir'],
  ] as const) {
    await createPlaylist(page, name)
    await page.getByLabel('Add a library track').selectOption(song)
    await page.getByRole('heading', { name: `${name} · 1 track` }).waitFor()
  }
  await page.getByLabel('Tavern / characters').selectOption('Road')
  await page.getByLabel('Market', { exact: true }).selectOption('Stalls')
  await page.getByRole('checkbox', { name: 'Follow assigned scene playlists' }).click()
  await goTo(page, 'Party')
  await expectHeard(page, 'nave')
  await goTo(page, 'Market')
  await expectHeard(page, 'weir')

  const player = page.getByRole('complementary', { name: 'Active local playlist' })
  await show(page, false)
  await expectHeard(page)
  await show(page, true)
  await player.getByText('paused').waitFor()
  await page.emulateMedia({ media: 'print' })
  await player.waitFor({ state: 'hidden' })
  await page.emulateMedia({ media: null })
  // Paused stays paused even across a change of scene: the party page has nave for its own, yet
  // Play goes on with weir.
  await goTo(page, 'Party')
  await expect.poll(() => heardIn(page)).toEqual([])
  await player.getByRole('button', { name: 'Play' }).click()
  await expectHeard(page, 'weir')

  await page.getByRole('button', { name: 'Preview as player' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Kaito' }).click()
  await page.getByText('Previewing as Kaito').waitFor()
  await expectHeard(page)
  await expect.poll(() => player.count()).toBe(0)
  await expect.poll(() => openAddresses(page)).toBe(0)
  await page.getByRole('button', { name: 'Stop preview' }).click()

  await page.getByRole('link', { name: 'Music & Ambience' }).click()
  await page.getByRole('button', { name: 'Stalls' }).click()
  await page.getByRole('button', { name: 'Play playlist' }).click()
  await expectHeard(page, 'weir')
  await player.getByRole('button', { name: 'Stop' }).click()
  await expectHeard(page)
  await expect.poll(() => openAddresses(page)).toBe(0)
})

test('another window shows a volume once it is let go, and tracks sorted by keyboard; what can’t be played or read is told', async () => {
  const { page, openWindow } = await travel('/features/music', { asDm: true, before: listen, viewport: phone })
  const slider = page.getByRole('slider', { name: 'Playlist music' })
  await page.getByRole('button', { name: 'Play playlist' }).click()
  const { x, y, width, height } = (await slider.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const volume = () => page.evaluate(() => (window as unknown as { heard: Heard }).heard.outputs[0]?.volume)
  await page.mouse.move(x + width * 0.4, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width * 0.6, y + height / 2)
  await page.mouse.move(x + width * 0.9, y + height / 2, { steps: 10 })
  // Measured while the mouse button is still down, before the volume is let go. One digit of
  // precision allows 0.05 either way, so 0.87 to 0.97 will do.
  await expect.poll(volume).toBeCloseTo(0.92, 1)
  await page.mouse.up()
  const set = Number(await slider.inputValue())
  for (let press = 0; press < 5; press += 1) await page.keyboard.press('ArrowLeft')
  expect(Number(await slider.inputValue())).toBe(set - 5)
  await expect.poll(volume).toBeCloseTo((set - 5) / 100)
  await page.getByText('Saved on this device.', { exact: true }).waitFor()
  await expectUsable(page)
  await page.getByRole('button', { name: 'Stop' }).first().click()

  const other = await openWindow()
  expect(Number(await other.getByRole('slider', { name: 'Playlist music' }).inputValue())).toBe(set - 5)
  await other.getByRole('heading', { name: 'Exploration · 2 tracks' }).waitFor()
  await page.getByLabel('Add a library track').selectOption('Battle Theme')
  await other.getByRole('heading', { name: 'Exploration · 3 tracks' }).waitFor()
  // All windows are heard by the same people.
  for (const heard of [page, other]) await heard.getByRole('button', { name: 'Play playlist' }).click()
  await page.getByText('Now playing · paused').waitFor()
  await other.getByText('Now playing · playing').waitFor()
  for (const heard of [page, other]) await heard.getByRole('button', { name: 'Stop' }).first().click()

  // The handle keeps the array in the page, where the observer goes on adding to it; each
  // jsonValue call copies its present state. So the list tells of places in between, and 2, 1, 0
  // means the row never jumped back.
  const places = await page.evaluateHandle(() => {
    const list = document.querySelector('.music-tracks')
    const place = () =>
      [...(list?.querySelectorAll('strong') ?? [])].findIndex((name) => name.textContent === 'Battle Theme')
    const seen = [place()]
    if (list) new MutationObserver(() => seen.push(place())).observe(list, { childList: true })
    return seen
  })
  // Focus is set once. The second Enter works only if focus moves along with the row; at the top,
  // where it can't go further up, focus is expected on the button that moves it down.
  await page.getByRole('button', { name: 'Move Battle Theme up' }).focus()
  for (const reached of [1, 0]) {
    await page.keyboard.press('Enter')
    await expect.poll(async () => (await places.jsonValue()).at(-1)).toBe(reached)
    await page.getByText('Saved on this device.', { exact: true }).waitFor()
  }
  await expect.poll(() => places.jsonValue()).toEqual([2, 1, 0])
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Move Battle Theme down')
  await expect.poll(() => other.locator('.music-tracks strong').first().textContent()).toBe('Battle Theme')
  await other.close()

  // Nothing that is stored gets lost.
  await importSong(page, 'journeys/songs/weir.mp3')
  await page.getByRole('heading', { name: 'Exploration · 4 tracks' }).waitFor()
  // These bytes are no audio and the type is empty. The import still takes the file, under a name
  // of 214 characters, and the refusal comes at playing.
  await importSong(page, { name: `${'La '.repeat(70)}.mp3`, mimeType: '', buffer: Buffer.from('La la la') })
  await page.getByRole('button', { name: /^La La .* Mara$/ }).click()
  await page.getByText('This file could not play on this device. Try another audio format.').waitFor()

  await page.evaluate(damageLibrary, 51)
  await page.reload()
  await page.getByText('Saved audio library is unreadable. Your files have not been changed.').waitFor()
  await page.getByRole('button', { name: 'Retry audio storage' }).waitFor()
  await page.evaluate(damageLibrary, 3)
  // What loads last looks for the library once more: it may be quicker than the button.
  const retry = () =>
    [...document.querySelectorAll('button')].find((button) => button.textContent === 'Retry audio storage')?.click()
  await page.evaluate(retry)
  await page.getByRole('button', { name: 'weir Mara' }).click()
  await expectHeard(page, 'weir')
})

/** Gives the stored library that many playlists. */
async function damageLibrary(playlists: number) {
  const answer = <T>(request: IDBRequest<T>) =>
    new Promise<T>((done) => (request.onsuccess = () => done(request.result)))
  const db = await answer(indexedDB.open('coinreckon.local-audio.v1'))
  const store = db.transaction('library', 'readwrite').objectStore('library')
  const library = await answer<{ playlists: unknown[] }>(store.get('current'))
  // Keeps at most the first three, then fills up with empty playlists whose ids are their places.
  // If there are three, a call with 51 adds 48, and a later one with 3 takes the same 48 off.
  library.playlists.length = Math.min(3, library.playlists.length)
  while (library.playlists.length < playlists)
    library.playlists.push({ id: `${library.playlists.length}`, name: 'More', tracks: [] })
  await answer(store.put(library, 'current'))
  db.close()
}

test('whenever the browser dies amid changes, every track has its file and every file its track', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-music-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  const file = join(folder, 'long.mp3')
  await writeFile(file, Buffer.alloc(8_000_000, 'la'))
  const counts: number[] = []
  // The profile folder outlives each browser, so a later round begins with what the last crash
  // left. It checks that state, starts one change and is killed a moment later.
  for (let crash = 0; crash < 8; crash += 1) {
    const page = await openProfile(join(folder, 'profile'), '/features/music')
    await page.getByLabel('Audio file · up to 50 MB').waitFor()
    const { tracks, files } = await page.evaluate(readMusic)
    expect(files).toEqual(tracks)
    counts.push(files.length)
    // Imports until three files are kept and then deletes one, so both kinds of change get
    // interrupted and the store doesn't grow beyond three.
    if (files.length > 2) {
      await page.getByRole('button', { name: 'Delete local file' }).first().click()
      await page.getByRole('button', { name: 'Confirm delete file' }).click()
    } else await importSong(page, file)
    // Any moment will do, the more different ones the better.
    await page.waitForTimeout(Math.random() * 60)
    await crashBrowser(page)
  }
  // Empty lists would be equal too. At least once two files must have survived, or the rounds have
  // proved little.
  expect(Math.max(...counts)).toBeGreaterThan(1)
})

/** What the library lists and what is kept beside it, by id and size, read without the application's help. */
async function readMusic() {
  const answer = <T>(request: IDBRequest<T>) =>
    new Promise<T>((done) => (request.onsuccess = () => done(request.result)))
  const db = await answer(indexedDB.open('coinreckon.local-audio.v1'))
  // One transaction over both stores shows them in a single state. The three requests are made
  // together, because a transaction closes once it has nothing left to wait for.
  const transaction = db.transaction(['library', 'files'])
  const [library, ids, blobs] = await Promise.all([
    answer<{ tracks: { id: string; bytes: number; bundled?: string }[] } | undefined>(
      transaction.objectStore('library').get('current'),
    ),
    answer(transaction.objectStore('files').getAllKeys() as IDBRequest<string[]>),
    answer<Blob[]>(transaction.objectStore('files').getAll()),
  ])
  db.close()
  // Keys and files come in the same order, so they are paired by index below. The size is counted
  // by reading the bytes, so a file whose content is gone would be noticed.
  const sizes = await Promise.all(blobs.map(async (blob) => (await blob.arrayBuffer()).byteLength))
  // Tracks marked as bundled are not expected to have a file in this store and are left out; a
  // library that was never saved gives an empty list.
  const imported = (library?.tracks ?? []).filter(({ bundled }) => !bundled)
  return {
    tracks: imported.map(({ id, bytes }) => `${id} ${bytes}`).toSorted(),
    files: ids.map((id, index) => `${id} ${sizes[index]}`).toSorted(),
  }
}
