/*
 * The site's one worker: a browser runs a single one for an address. It keeps the application's files on the device, so
 * that a campaign opens, and every screen of it, without a connection. It also shows notices, and leads on from them.
 */

/** One cache for each build; open windows may still need the files of the build before. */
const cachePrefix = 'coinreckoner-build-'
const keptBuilds = 2
/** What reads PDF files and pictures: large, and only on devices that used it. It outlives the builds. */
const engineCache = 'coinreckoner-engines'
const isEngine = (pathname) => pathname.startsWith('/ocr/') || /^\/assets\/.*\.(?:mjs|wasm)$/.test(pathname)
const emblemFolder = '/icons/game-icons/'
/** Any address of the application brings the same page; the plain one may lead to the website instead. */
const shell = '/party'

self.addEventListener('install', (event) => {
  self.skipWaiting()
  event.waitUntil(keepBuild())
})

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== self.location.origin) return
  let answer
  if (request.mode === 'navigate') answer = openPage(event)
  else if (isEngine(pathname)) answer = openEngineFile(event)
  else if (pathname.startsWith('/assets/')) answer = openFile(request)
  else if (pathname.startsWith(emblemFolder)) answer = openEmblem(request, pathname.slice(emblemFolder.length))
  // The page hears of a failure, if it still waits: one that was left cancels its requests, which is no error here.
  if (answer) event.respondWith(answer.catch(() => Response.error()))
})

const chat = '/share?chat=1'

/** A push says that there is something to read, and nothing of what it is. */
self.addEventListener('push', (event) => {
  event.waitUntil(
    self.registration.showNotification('New Coinreckoner message', {
      body: 'Open Multiplayer to read your party’s messages.',
      icon: '/favicon.svg',
      tag: 'coinreckon-chat',
      data: { url: chat },
    }),
  )
})

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(lead(event.notification.data?.url ?? chat))
})

async function lead(url) {
  const [page] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  if (!page) return self.clients.openWindow(url)
  // The page goes there by itself: loaded anew, it would lose what is being written there.
  page.postMessage({ open: url })
  return page.focus()
}

async function openPage(event) {
  try {
    const page = await fetch(event.request)
    // A failure here costs nothing: the next page that opens tries again.
    event.waitUntil(keepBuild().catch(() => {}))
    return page
  } catch (error) {
    for (const name of (await keptNames()).toReversed()) {
      const page = await (await caches.open(name)).match(shell)
      if (page) return page
    }
    throw error
  }
}

/** A file under /assets/ never changes. One that the device can't read is fetched again. */
async function openFile(request) {
  return (await caches.match(request).catch(() => undefined)) ?? fetch(request)
}

/** The drawings of the newest build that is kept, by name: it has them in one file. */
let emblems

async function openEmblem(request, name) {
  emblems ??= readEmblems().catch(() => undefined)
  const drawing = (await emblems)?.[name]
  if (drawing) return new Response(drawing, { headers: { 'content-type': 'image/svg+xml' } })
  return fetch(request)
}

async function readEmblems() {
  for (const name of (await keptNames()).toReversed()) {
    const cache = await caches.open(name)
    const file = (await cache.keys()).find(({ url }) => url.includes('/assets/emblems-'))
    if (file) return (await cache.match(file)).json()
  }
  return undefined
}

async function openEngineFile(event) {
  const { request } = event
  const cache = await caches.open(engineCache)
  const kept = await cache.match(request.url)
  if (kept) return kept
  const file = await fetch(request)
  // Without room for it on the device, it works for now.
  if (file.ok) event.waitUntil(keepEngineFile(cache, request.url, file.clone()).catch(() => {}))
  return file
}

/** In place of the file's earlier versions, whose names differ in their hash or their folder. */
async function keepEngineFile(cache, url, file) {
  const plainName = (address) => address.replace(/-[\w-]{8}(?=\.\w+$)/, '').replace(/\/v\d+\//, '/')
  await cache.put(url, file)
  for (const { url: other } of await cache.keys())
    if (other !== url && plainName(other) === plainName(url)) await cache.delete(other)
}

/** Oldest first. */
async function keptNames() {
  return (await caches.keys()).filter((name) => name.startsWith(cachePrefix))
}

async function keepBuild() {
  const response = await fetch('/.vite/manifest.json', { cache: 'no-cache' })
  if (!response.ok) throw new Error('The list of files could not be read.')
  const manifest = await response.json()
  const name = cachePrefix + manifest['index.html'].file
  const builds = await keptNames()
  if (builds.includes(name)) return
  // The site owner's monitor is of no use to anybody else, nor without a connection.
  const parts = Object.entries(manifest).filter(([source]) => !source.startsWith('src/monitor/'))
  const files = parts.flatMap(([, { file, css = [], assets = [] }]) => [file, ...css, ...assets])
  const needed = new Set(files.filter((file) => /\.(?:js|css|woff2|svg|json)$/.test(file)))
  const cache = await caches.open(name)
  try {
    await cache.addAll([
      shell,
      '/favicon.svg',
      '/art/property-default.webp',
      ...Array.from(needed, (file) => `/${file}`),
    ])
  } catch (error) {
    // Half a build would look like a whole one.
    await caches.delete(name)
    throw error
  }
  emblems = undefined
  await Promise.all(builds.slice(0, 1 - keptBuilds).map((old) => caches.delete(old)))
}
