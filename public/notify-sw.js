/*
 * The site's one worker: a browser runs a single one for an address. It keeps the application's files on the device, so
 * that a campaign opens, and every screen of it, without a connection. It also shows notices, and leads on from them.
 */

/** What the application consists of. The build writes it here, on this line (`tools/offline-files.ts`). */
const build = { name: 'none', files: [], later: [] }
const cachePrefix = 'coinreckoner-build-'
const ownCache = cachePrefix + build.name
/** Open windows may still need the files of the build before. */
const keptBuilds = 2
/** What is large, such as whatever reads pictures: only on devices that used it. It outlives the builds. */
const laterCache = 'coinreckoner-engines'
const emblemFolder = '/icons/game-icons/'
/** Any address of the application brings the same page; the plain one may lead to the website instead. */
const shell = '/party'
/** So long, a busy device may take to find what it keeps. */
const patience = 3000
/** Where the signal is weak, nothing fails and nothing comes: so long a page waits for the server. */
const pagePatience = 1000
/** So long where the page before waited in vain: phones load it anew whenever they are picked up. */
const shortPatience = 200
/** Tells of that among the large files: browsers end a worker after half a minute, and it forgets. */
const silenceMark = '/silence'

self.addEventListener('install', (event) => {
  self.skipWaiting()
  event.waitUntil(keepBuild())
})

self.addEventListener('activate', (event) => event.waitUntil(Promise.all([self.clients.claim(), forgetOldFiles()])))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== self.location.origin) return
  let answer
  if (request.mode === 'navigate') answer = openPage(request)
  else if (build.later.includes(pathname)) answer = openLargeFile(event)
  else if (pathname.startsWith('/assets/') || build.files.includes(pathname)) answer = openFile(request)
  else if (pathname.startsWith(emblemFolder)) answer = openEmblem(request, pathname.slice(emblemFolder.length))
  const range = request.headers.get('range')
  if (answer && range) answer = answer.then((file) => partOf(file, range))
  // The page hears of a failure, if it still waits: one that was left cancels its requests, which is no error here.
  if (answer) event.respondWith(answer.catch(() => Response.error()))
})

/** Players ask for a piece of music in parts. Where all of it comes instead, WebKit gives it up. */
async function partOf(file, range) {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? []
  if (from === undefined || file.status !== 200) return file
  const whole = await file.blob()
  if (Number(from) >= whole.size) return new Response(null, { status: 416 })
  const last = Math.min(Number(to || Infinity), whole.size - 1)
  const part = whole.slice(Number(from), last + 1, whole.type)
  const place = { 'content-length': part.size, 'content-range': `bytes ${from}-${last}/${whole.size}` }
  return new Response(part, { status: 206, headers: place })
}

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

/** What comes in time, if anything. */
function soon(awaited, time = patience) {
  const silence = new Promise((done) => {
    setTimeout(done, time)
  })
  return Promise.race([awaited, silence]).catch(() => undefined)
}

/**
 * What the device keeps, or else what the server gives. While a new build is written, a busy device may take very long to
 * find something: then whichever comes first. Open windows may still need what the server has no more.
 */
async function keptOr(kept, ask) {
  const found = await soon(kept)
  if (found) return found
  const asked = ask()
  const late = kept.catch(() => undefined).then((file) => file ?? asked)
  const first = await Promise.race([late, asked]).catch(() => late)
  return first.status < 400 ? first : ((await soon(late)) ?? first)
}

/** The page as the server gives it, or else the one that the device keeps. */
async function openPage(request) {
  const asked = fetch(request)
  const mark = soon(caches.match(silenceMark, { cacheName: laterCache }))
  const page = await Promise.race([
    soon(asked),
    mark.then((found) => soon(asked, found ? shortPatience : pagePatience)),
  ])
  noteSilence(asked, !page).catch(() => {})
  // What stands before a server that is down answers in its place.
  if (page && page.status < 500 && (!isPage(page) || (await soon(fetchScripts(page.clone()), pagePatience))))
    return page
  return keptOr(caches.match(shell, { cacheName: ownCache }), () => asked)
}

/** An update's page is nothing without its scripts: a weak line brings them in minutes, and one that breaks never does. */
async function fetchScripts(page) {
  const scripts = (await scriptsOf(page)).filter((script) => !build.files.includes(script))
  return Promise.all(scripts.map(async (script) => (await openFile(script)).blob()))
}

const scriptsOf = async (page) => (await page.text()).match(/(?<=<script [^>]*src=")\/assets\/[^"]+/g) ?? []

async function noteSilence(asked, isSilent) {
  const cache = await caches.open(laterCache)
  if (isSilent) await cache.put(silenceMark, new Response())
  await asked
  await cache.delete(silenceMark)
}

/** A file under /assets/ never changes, whichever build it is of. One that the device can't read is fetched again. */
function openFile(request) {
  const find = async (options) => caches.match(request, options).catch(() => undefined)
  const kept = find({ cacheName: ownCache }).then((file) => file ?? find())
  return keptOr(kept, () => fetch(request))
}

/** The drawings, by name: the build has them in one file. */
let emblems

async function openEmblem(request, name) {
  emblems ??= readEmblems().catch(() => undefined)
  const drawing = (await soon(emblems))?.[name]
  if (drawing) return new Response(drawing, { headers: { 'content-type': 'image/svg+xml' } })
  return fetch(request)
}

async function readEmblems() {
  const file = build.files.find((path) => path.startsWith('/assets/emblems-'))
  return (await caches.match(file, { cacheName: ownCache })).json()
}

async function openLargeFile(event) {
  const { request } = event
  const cache = await caches.open(laterCache)
  const kept = await cache.match(request.url)
  if (kept) return kept
  const file = await fetch(request)
  if (isPage(file)) return file
  // A part of a piece of music can't be kept. Unless the server is asked, Firefox calls the whole of it a part, too.
  const whole = () => cache.add(new Request(request.url, { cache: 'no-cache' }))
  const keeping = file.status === 200 ? cache.put(request.url, file.clone()) : whole()
  // Without room for it on the device, it works for now.
  event.waitUntil(keeping.catch(() => {}))
  return file
}

/** Fetches what the device lacks. What was broken off goes on from there the next time that a page opens. */
async function keepBuild() {
  const cache = await caches.open(ownCache)
  const kept = new Set(Array.from(await cache.keys(), ({ url }) => new URL(url).pathname))
  const missing = build.files.filter((file) => !kept.has(file))
  const keepEach = async () => {
    for (let file = missing.pop(); file; file = missing.pop()) await keepFile(cache, file)
  }
  try {
    // Few at once: on a slow line, the first screens would wait for what nobody needs yet.
    await Promise.all(Array.from({ length: 2 }, keepEach))
    // Last, since it tells that a build is whole.
    if (build.files.length > 0) await keepFile(cache, shell)
  } catch (error) {
    // The room is for campaigns.
    if (error.name === 'QuotaExceededError') await caches.delete(ownCache)
    throw error
  }
}

const isPage = ({ headers }) => headers.get('content-type')?.startsWith('text/html')

async function keepFile(cache, path) {
  const isLasting = path.startsWith('/assets/')
  const known = isLasting && (await caches.match(path))
  const file = known || (await fetch(path, { cache: isLasting ? 'default' : 'no-cache' }))
  // A network that wants a login answers everything with its own page.
  const isOurs = path === shell ? (await scriptsOf(file.clone())).length > 0 : !isPage(file)
  if (!file.ok || !isOurs) throw new Error(`${path} could not be read.`)
  await cache.put(path, file)
}

async function forgetOldFiles() {
  const builds = (await caches.keys()).filter((name) => name.startsWith(cachePrefix))
  const areWhole = await Promise.all(builds.map((name) => caches.match(shell, { cacheName: name })))
  const needed = builds.filter((_, index) => areWhole[index]).slice(-keptBuilds)
  await Promise.all(builds.filter((name) => !needed.includes(name)).map((name) => caches.delete(name)))
  const large = await caches.open(laterCache)
  for (const { url } of await large.keys()) if (!build.later.includes(new URL(url).pathname)) await large.delete(url)
}
