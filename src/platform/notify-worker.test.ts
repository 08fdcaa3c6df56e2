/*
 * Runs the text of the service worker in this process with fake browser objects around it, and
 * raises events at it by hand. `startWorker` gathers the handlers that the script registers;
 * `raise` then awaits the work an event hands to `waitUntil`, and `answer` the response handed to
 * `respondWith`. The fakes are globals, which the worker looks up while it handles an event. As
 * `startWorker` puts in a `caches` of its own, a test that needs another one sets it afterwards.
 */
import { readFileSync } from 'node:fs'
import { runInThisContext } from 'node:vm'
import { expect, test, vi } from 'vitest'

type Handler = (event: object) => void

/**
 * The path counts from the working directory, so the tests have to start in the folder that holds
 * `public`.
 */
const source = readFileSync('public/notify-sw.js', 'utf8')

/** The worker as a browser runs it, with the pages of the site that are open, and the files of its build. */
async function startWorker(pages: object[], files: string[] = [], later: string[] = []) {
  const handlers = new Map<string, Handler>()
  const shown: unknown[] = []
  const openWindow = vi.fn()
  vi.stubGlobal('self', {
    skipWaiting: () => undefined,
    addEventListener: (name: string, handler: Handler) => handlers.set(name, handler),
    location: new URL('https://play.example/notify-sw.js'),
    registration: { showNotification: (title: string, options: object) => shown.push({ title, ...options }) },
    clients: { matchAll: async () => pages, openWindow },
  })
  vi.stubGlobal('caches', { match: async () => new Response('kept') })
  const build = JSON.stringify({ name: '1', files, later })
  // The build line of the script gives way to the one made here. A function supplies it, because
  // `$` signs in a plain replacement string would be read as patterns. The function around the
  // script keeps its top-level names to itself, so that the next test can run it again without
  // declaring them twice.
  runInThisContext(`(() => {${source.replace(/(?<=^const build = ).*$/m, () => build)}})()`)
  const raise = async (name: string, event: object = {}) => {
    const waiting: unknown[] = []
    handlers.get(name)?.({ waitUntil: (work: unknown) => waiting.push(work), ...event })
    // Covers the work handed over before the handler returned. If any of it fails, `raise`
    // rejects, which the install test relies on.
    await Promise.all(waiting)
  }
  const answer = (request: { url: string; mode?: string; headers?: Record<string, string> }) => {
    // A plain object, since the `Request` constructor refuses the mode `navigate`.
    const asked = { method: 'GET', ...request, headers: new Headers(request.headers) }
    const event = { request: asked, waitUntil: () => undefined }
    // Stays pending if the handler never calls `respondWith`. Work given to `waitUntil` is not
    // awaited here.
    return new Promise<Response>((done) => handlers.get('fetch')?.({ ...event, respondWith: done }))
  }
  return { raise, shown, openWindow, answer }
}

test('a push tells of a message without its words, and each takes the place of the last', async () => {
  const { raise, shown } = await startWorker([])
  await raise('push', { data: { text: () => 'The password is swordfish' } })
  // Notices with the same tag replace each other, so a fixed tag is enough to show that they don't
  // pile up.
  expect(shown).toMatchObject([{ title: 'New Coinreckoner message', tag: 'coinreckon-chat' }])
  expect(JSON.stringify(shown)).not.toContain('swordfish')
})

test('a notice leads to the page that is open, which isn’t loaded anew, or else to a new one', async () => {
  const page = { postMessage: vi.fn(), focus: vi.fn() }
  const notification = { close: vi.fn(), data: { url: '/share' } }
  const open = await startWorker([page])
  await open.raise('notificationclick', { notification })
  expect(page.postMessage).toHaveBeenCalledWith({ open: '/share' })
  expect([page.focus, notification.close, open.openWindow].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
  const closed = await startWorker([])
  // This notice carries no data, so the worker has to fall back to an address of its own, the
  // chat.
  await closed.raise('notificationclick', { notification: { close: vi.fn() } })
  expect(closed.openWindow).toHaveBeenCalledWith('/share?chat=1')
})

test('a page that the server doesn’t give in time, or at all, opens as the device keeps it', async () => {
  const { answer } = await startWorker([])
  vi.stubGlobal('caches', { match: async (path: string) => (path === '/party' ? new Response('kept') : undefined) })
  const html = { headers: { 'content-type': 'text/html; charset=utf-8' } }
  const updated = '<script type="module" crossorigin src="/assets/opening-2.js"></script>'
  // The answer itself is there at once and its body follows after ten seconds: a slow body must
  // not make the worker turn to the kept page.
  const load = async (stream: ReadableStreamDefaultController) => {
    await new Promise((done) => setTimeout(done, 10_000))
    stream.enqueue(new TextEncoder().encode('download'))
    stream.close()
  }
  // Each row holds the text that should open and what `fetch` does. A failed, silent or 502 answer
  // gives way to the kept page, but a 404 is the server's own word and is passed on.
  const asked: [string, (file: unknown) => Promise<Response>][] = [
    ['kept', () => Promise.reject(new TypeError('Failed to fetch'))],
    ['kept', () => new Promise(() => {})],
    // What stands before a server that is down.
    ['kept', async () => new Response('Bad gateway', { status: 502 })],
    ['given', async () => new Response('given')],
    ['gone', async () => new Response('gone', { status: 404 })],
    [updated, async () => new Response(updated, html)],
    // The line breaks before an update's scripts.
    ['kept', async (file) => (typeof file === 'string' ? new Promise(() => {}) : new Response(updated, html))],
    ['download', async () => new Response(new ReadableStream({ pull: load }))],
  ]
  vi.useFakeTimers()
  for (const [opened, give] of asked) {
    vi.stubGlobal('fetch', give)
    const page = answer({ mode: 'navigate', url: 'https://play.example/party' })
    // Long enough for the worker to give up on a silent server; the 20 seconds after it let the
    // slow download end.
    await vi.advanceTimersByTimeAsync(3000)
    const text = page.then((file) => file.text())
    await vi.advanceTimersByTimeAsync(20_000)
    expect(await text).toBe(opened)
  }
  vi.useRealTimers()
})

test('where a page waited in vain, the next ones open soon, until the server answers again', async () => {
  const { answer } = await startWorker([])
  // What the worker notes down between page loads. `match` finds these notes too, so they carry
  // over from one `open` to the next.
  const marks = new Set<string>()
  const cache = { put: async (path: string) => marks.add(path), delete: async (path: string) => marks.delete(path) }
  const match = async (path: string) => (path === '/party' || marks.has(path) ? new Response('kept') : undefined)
  vi.stubGlobal('caches', { match, open: async () => cache })
  vi.useFakeTimers()
  const open = async (give: () => Promise<Response>) => {
    vi.stubGlobal('fetch', give)
    const begun = Date.now()
    // The fake clock moves on by 4000 in any case, so the time is taken at the moment the answer
    // comes.
    const page = answer({ mode: 'navigate', url: 'https://play.example/party' }).then(() => Date.now() - begun)
    await vi.advanceTimersByTimeAsync(4000)
    return page
  }
  const silent = () => new Promise<Response>(() => {})
  const given = async () => new Response('given')
  // The order matters: the first silence costs 1000 ms and leaves a note, the second then costs
  // 200, the answer at 0 clears the note, and the last silence costs 1000 again.
  const times = [await open(silent), await open(silent), await open(given), await open(silent)]
  expect(times).toEqual([1000, 200, 0, 1000])
  vi.useRealTimers()
})

test('a network that answers with its own login page leaves nothing of that on the device', async () => {
  const [script, page] = ['/assets/opening-1.js', '<script type="module" src="/assets/opening-1.js"></script>']
  const html = { headers: { 'content-type': 'text/html; charset=utf-8' } }
  // It comes with status 200, so the status can't tell it from the real files.
  const login = async () => new Response('<h1>Welcome to our hotel</h1>', html)
  const give = async (path: string) => (path === script ? new Response('start()') : new Response(page, html))
  const kept: string[] = []
  const cache = { keys: async () => [], put: async (path: string) => kept.push(path) }
  const install = async (ask: typeof give) => {
    const { raise } = await startWorker([], [script])
    vi.stubGlobal('caches', { match: async () => undefined, open: async () => cache })
    vi.stubGlobal('fetch', ask)
    return raise('install')
  }
  await expect(install(login)).rejects.toThrow('could not be read')
  await expect(install((path) => (path === script ? give(path) : login()))).rejects.toThrow('could not be read')
  // The first install kept nothing. The second had kept the script before its page turned out
  // wrong, and `/party` stayed out. As the list runs on, the good install adds both.
  expect(kept).toEqual([script])
  await install(give)
  expect(kept).toEqual([script, script, '/party'])
})

test('a device that never finds what it keeps leaves no page and no file waiting', async () => {
  const { answer } = await startWorker([])
  vi.stubGlobal('caches', { match: () => new Promise(() => {}) })
  vi.useFakeTimers()
  // Four seconds is longer than the worker waits for a page before it turns to the device, where
  // nothing ever comes back.
  const late = () => new Promise<Response>((done) => setTimeout(() => done(new Response('given')), 4000))
  vi.stubGlobal('fetch', late)
  const asked = [{ mode: 'navigate', url: 'https://play.example/maps' }, { url: 'https://play.example/assets/maps.js' }]
  const answers = Promise.all(asked.map(answer))
  await vi.advanceTimersByTimeAsync(8000)
  expect(await Promise.all((await answers).map((file) => file.text()))).toEqual(['given', 'given'])
  vi.useRealTimers()
})

test('a file of the last build, which the server has no more, is awaited from a busy device', async () => {
  const { answer } = await startWorker([])
  vi.stubGlobal('fetch', async () => new Response('gone', { status: 404 }))
  vi.useFakeTimers()
  for (const [found, text] of [
    [() => new Response('kept'), 'kept'],
    [() => undefined, 'gone'],
  ] as const) {
    // The 404 is there at once and the device takes four seconds, so the worker must hold the 404
    // back until the search has ended.
    const match = () => new Promise((done) => setTimeout(() => done(found()), 4000))
    vi.stubGlobal('caches', { match })
    const file = answer({ url: 'https://play.example/assets/maps.js' })
    await vi.advanceTimersByTimeAsync(8000)
    expect(await (await file).text()).toBe(text)
  }
  vi.useRealTimers()
})

// The kept file is the four bytes of `kept`, numbered 0 to 3. An end of 99 is cut to 3, and a
// start at 4 lies behind the last byte, hence 416.
test.each([
  ['bytes=0-1', 206, 'ke', 'bytes 0-1/4'],
  ['bytes=1-', 206, 'ept', 'bytes 1-3/4'],
  ['bytes=2-99', 206, 'pt', 'bytes 2-3/4'],
  ['bytes=4-', 416, '', null],
])('a player that asks for %s of a kept piece gets no more', async (range, status, text, place) => {
  const { answer } = await startWorker([])
  const part = await answer({ url: 'https://play.example/assets/song.mp3', headers: { range } })
  expect([part.status, await part.text(), part.headers.get('content-range')]).toEqual([status, text, place])
})

test('a piece of music that was played is on the device, also where the browser has its parts at hand', async () => {
  const song = 'https://play.example/audio/song.mp3'
  const { answer } = await startWorker([], [], ['/audio/song.mp3'])
  const kept: string[] = []
  /** Like Firefox, which answers with what it has heard, and keeps nothing that calls itself a part. */
  const add = async (request: string | Request) => {
    const { url, cache } = new Request(request)
    // A bare address has the cache mode `default` too, so the worker must pass a `Request` that
    // asks for another mode.
    if (cache === 'default') throw new TypeError('Cache got basic response with bad status 206')
    kept.push(url)
  }
  vi.stubGlobal('caches', { open: async () => ({ add, match: async () => undefined }) })
  vi.stubGlobal('fetch', async () => new Response('song', { status: 206 }))
  const part = await answer({ url: song, headers: { range: 'bytes=0-' } })
  // The player still gets the server's 206, while the piece is kept through a request of its own.
  expect([part.status, kept]).toEqual([206, [song]])
})
