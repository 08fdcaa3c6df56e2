/*
 * Takes one browser profile from an earlier build to this one, through days offline and two
 * crashes, and checks in the room what came home. A small server plays the earlier build, and the
 * page there fills its own storage and registers the old worker. A line with one fixed address
 * stands between browser and servers: it can lead elsewhere, be cut and be mended, while storage
 * and worker stay with their origin. The order matters: the new worker must be in charge before
 * the line is cut.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { callServer } from '#contract/call-server.ts'
import { isPublicPage, pages } from '#contract/pages.ts'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { featureRegistry } from '#shell/links/feature-registry.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { readSeat, startRoom } from './host-campaign.ts'
import { crashBrowser, openProfile } from './mortal-browser.ts'
import { openLine } from './open-line.ts'
import { stage } from './stage.ts'
import { goTo } from './travel.ts'

/** What a browser kept of commit 52405cb1: the worker as it was, and a campaign that was played on there. */
const earlier = (file: string) => readFile(new URL(`earlier-build/${file}`, import.meta.url), 'utf8')
const laterPart = '/assets/later-0a1b2c3d.js'

/** Gives that build as far as its worker needs it: all of its files would be 20 MB. */
async function startEarlierBuild(): Promise<string> {
  // From each path to its content type and its text. The manifest names the later part without the
  // leading slash, hence the `slice(1)`.
  const files = new Map([
    ['/notify-sw.js', ['text/javascript', await earlier('notify-sw.js')]],
    [laterPart, ['text/javascript', 'A later part']],
    [
      '/.vite/manifest.json',
      [
        'application/json',
        JSON.stringify({ 'index.html': { file: 'assets/index-jAyyY1Lo.css' }, later: { file: laterPart.slice(1) } }),
      ],
    ],
  ])
  // Any path that isn't in the map gets the page, so `/party` opens here as well.
  const server = createServer(({ url = '' }, answer) => {
    const [type = '', text] = files.get(url) ?? ['text/html', '<!doctype html><title>The earlier build</title>']
    answer.setHeader('content-type', type).end(text)
  })
  onTestFinished(() => void server.close())
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

interface Stored {
  texts: Record<string, string>
  databases: {
    name: string
    version: number
    stores: { name: string; keyPath: string | null; indexes: [string, string][]; records: unknown[] }[]
  }[]
}

/** Runs in the page of the earlier build. */
async function becomeEarlierDevice({ texts, databases }: Stored) {
  // Playwright sends this function to the page as text, so it can use its argument and what the
  // browser has, but nothing else of this module.
  for (const [key, text] of Object.entries(texts)) localStorage.setItem(key, text)
  for (const { name, version, stores } of databases) {
    const opening = indexedDB.open(name, version)
    // The browser calls this only where the database is new or has a lower version, and stores can
    // be created at no other time. The handler is set in the same turn as `open`, before the event
    // can come.
    opening.onupgradeneeded = () => {
      for (const { name: store, keyPath, indexes, records } of stores) {
        const kept = opening.result.createObjectStore(store, { keyPath })
        for (const [index, path] of indexes) kept.createIndex(index, path)
        for (const record of records) kept.put(record)
      }
    }
    await new Promise((done, fail) => Object.assign(opening, { onsuccess: done, onerror: fail }))
    // A connection left open could hold up a later build that wants to raise the version.
    opening.result.close()
  }
  const { active } = await navigator.serviceWorker.register('/notify-sw.js').then(() => navigator.serviceWorker.ready)
  // `ready` may resolve while the worker is still activating, so its next change of state is
  // awaited.
  if (active?.state !== 'activated') await new Promise((done) => active?.addEventListener('statechange', done))
}

/** The worker of this build has all that it needs, and serves the pages from now on. */
async function awaitUpdate(page: Page) {
  // The name is read from the worker that the server gives out now. Without a match it is
  // undefined, and the poll below waits in vain for a cache of that name.
  const build = /^const build = \{"name":"(\w+)"/m.exec(await (await fetch(`${stage().site}/notify-sw.js`)).text())?.[1]
  await expect.poll(() => page.evaluate(() => caches.keys())).toContain(`coinreckoner-build-${build}`)
  await expect
    .poll(() =>
      page.evaluate(async () => {
        // As texts, a registration that isn't there gives "undefined" three times, which can't be
        // taken for the "null" of one with no worker installing or waiting.
        const found = await navigator.serviceWorker.getRegistration()
        return [found?.installing, found?.waiting, found?.active?.state].map(String)
      }),
    )
    .toEqual(['null', 'null', 'activated'])
}

/** All that open in a campaign’s window, without a record of their own. */
const screens = [
  ...Object.keys(featureRegistry).map((id) => `/features/${id}`),
  ...Object.keys(pages).filter((path) => !/\$|player-display/.test(path) && !isPublicPage(path)),
]

test('a device that an earlier build served takes this one along for a weekend without a connection, and brings all of it home', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'coinreckoner-weekend-'))
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }))
  const line = await openLine(await startEarlierBuild())
  // Each call opens the same profile at the same address, so what was stored before a crash is
  // there for the next browser.
  const open = (path: string) => openProfile(profile, path, { baseURL: line.site, serviceWorkers: 'allow' })
  const before = await open('/party')
  // The kept records name their owner by a placeholder. It becomes the id of this stage's DM
  // before the text is parsed, so it changes wherever it stands.
  const stored = JSON.parse((await earlier('storage.json')).replaceAll('the-owner', stage().dm.id)) as Stored
  await before.evaluate(becomeEarlierDevice, stored)

  line.leadTo(stage().site)
  const page = await before.context().newPage()
  await page.goto('/party')
  await page.getByText('1 in the party').waitFor()
  await awaitUpdate(page)

  line.cut()
  // What is still open from before goes on, too.
  await expect.poll(() => before.evaluate(async (part) => (await fetch(part)).text(), laterPart)).toBe('A later part')
  await before.close()
  // Listening begins after the line is cut and the old page closed, so the list holds just what
  // this build asks for in vain while offline.
  const missing: string[] = []
  page.on('requestfailed', (request) => {
    // Which build is online, only the server knows.
    if (!/\/(?:api|_serverFn)\/|release-identity/.test(request.url())) missing.push(request.url())
  })
  await page.reload()
  await page.getByText('1 in the party').waitFor()
  for (const path of screens) {
    await goTo(page, path)
    // The path stands on both sides so that a failure tells which screen it was.
    expect([path, await page.getByText('Something went wrong').count()]).toEqual([path, 0])
  }
  expect(missing).toEqual([])

  await goTo(page, '/maps?map=cave')
  await page.getByRole('button', { name: 'Fog brush', exact: true }).click()
  await page.getByText('Whole map').click()
  await page.getByRole('button', { name: 'Conceal all' }).click()
  await goTo(page, '/party')
  await handToPlayer(page)
  await goTo(page, '/maps?map=cave')
  await page.locator('.map-layer img').first().waitFor()
  await goTo(page, '/party')
  await takeBack(page)

  // Buys the first thing on offer in one shop. The message tells where the purchase went: recorded
  // at once, or kept on the device until the room can be reached.
  const buy = async (window: Page, told = 'Purchase recorded.') => {
    await window.getByRole('main').getByRole('link', { name: 'The Full Sack' }).first().click()
    await window.getByRole('button', { name: /^Buy/ }).first().click()
    await window.getByText(told).first().waitFor()
  }
  await goTo(page, '/market')
  await buy(page)
  // The purchase has to be stored by now, since the browser gets no chance to save anything on its
  // way out.
  await crashBrowser(page)

  // On the way home there is a signal, through which nothing comes.
  await line.mend()
  // The line is whole again but leads nowhere, so the next window must open from what the device
  // has, and a second purchase is made there.
  line.leadTo()
  const after = await open('/market')
  await buy(after)
  line.leadTo(stage().site)
  await goTo(after, '/share')
  await startRoom(after)
  const { code, token } = await readSeat(after)
  // Goes straight to the server and past the line, so the room can be read whatever state the line
  // is in.
  const send: typeof fetch = (path, init) => fetch(`${stage().site}${path as string}`, init)
  // Flattens the room into one list: the names of all holdings, then for each purse its coins in
  // copper and its hit points, undefined without a sheet.
  const inRoom = async () => {
    const { table } = await callServer('readCloudRoom', { code, token, tabletopProtocol, unsectioned: true }, send)
    const { holdings = [], purses = [] } = table
    return [
      ...holdings.map(({ name }) => name),
      ...purses.flatMap(({ coins, sheet }) => [coinsToCopper(coins), sheet?.hp]),
    ]
  }
  await expect.poll(inRoom).toEqual(['Lantern', 'Lantern', 'Lantern', 8500, undefined])

  // Away again while the room is open, what is done waits for it, whatever becomes of the browser.
  line.cut()
  await goTo(after, '/market')
  await buy(after, 'this waits on your device')
  await goTo(after, '/characters?id=party%3Aana')
  await after.getByRole('button', { name: 'Edit sheet' }).click()
  for (const [label, value] of [
    ['Maximum HP', '20'],
    ['Current HP', '12'],
  ] as const)
    await after.getByLabel(label).fill(value)
  await after.getByRole('button', { name: 'Save character' }).click()
  await after.getByRole('main').getByText('this waits on your device').waitFor()
  await crashBrowser(after)
  await line.mend()
  await open('/party')
  // Nothing is pressed after the crash: opening the page is enough to send what waited. The fourth
  // lantern takes the purse from 8500 to 8000, and the 12 is the current HP from the edited sheet.
  // Exactly four lanterns also means that no purchase arrived twice.
  await expect.poll(inRoom).toEqual(['Lantern', 'Lantern', 'Lantern', 'Lantern', 8000, 12])
})
