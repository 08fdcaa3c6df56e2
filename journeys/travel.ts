import type { AnyRouter } from '@tanstack/react-router'
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { hastyPause } from '#platform/one-press.ts'
import { seatKey } from '#storage/device/seat.ts'
import { browserOptions } from './browser-options.ts'
import { keepCampaign } from './keep-campaign.ts'
import { type DmAccount, moveIn, skipOpening } from './dm-account.ts'
import { stage } from './stage.ts'

/** Widths that every screen is used at. */
export const wide = { width: 1440, height: 900 }
export const phone = { width: 360, height: 740 }
export const onPhone = { viewport: phone, hasTouch: true, isMobile: true }

/**
 * The browser of this thread, which ends with it: one for all would have each word of theirs pass the test run's main
 * thread twice.
 */
let browser: Promise<Browser> | undefined

/**
 * Each takes a tenth and more off the work of opening a page. Pages of journeys live for seconds: to compile their scripts
 * into quick ones takes longer than they then run, except for what reckons through a whole file, such as the hash of a map.
 * And where there is no graphics card, one needn't be imitated to put a page together.
 */
const timeSavers = [
  '--js-flags=--no-maglev --invocation-count-for-turbofan=60000 --invocation-count-for-osr=10000',
  '--disable-gpu',
]
export const quickBrowser = { ...browserOptions, args: [...(browserOptions.args ?? []), ...timeSavers] }

/** Where nothing of the application loads yet, for whoever has to prepare its page first. */
export const blank = '/favicon.svg'

interface TravelOptions extends BrowserContextOptions {
  /** Signed in, at the device's own campaign with its sample content. */
  account?: DmAccount
  /** The same with the account that the journeys share, and past the opening screen. */
  asDm?: boolean
  /** What was played on the device before. */
  campaign?: CampaignTable
  /** An error that belongs to the journey. */
  expectedFault?: RegExp
  /** Runs on every page before the application does. */
  before?: () => void
}

interface Traveller {
  page: Page
  /** Another window of the same person. */
  openWindow: (path?: string) => Promise<Page>
}

/**
 * A new person with an empty device, standing on a page. Anything that a page throws or logs as an error fails the
 * journey; a failed journey leaves a picture of each of its windows in journeys/failures/.
 */
export async function travel(
  path = '/',
  {
    asDm = false,
    account = asDm ? stage().dm : undefined,
    campaign,
    expectedFault,
    before,
    baseURL = stage().site,
    ...options
  }: TravelOptions = {},
): Promise<Traveller> {
  browser ??= chromium.launch(quickBrowser)
  const context = await (
    await browser
  ).newContext({
    baseURL,
    viewport: wide,
    reducedMotion: 'reduce',
    // It would answer for the server: only journeys without a connection want it.
    serviceWorkers: 'block',
    ...options,
  })
  // Without it, the plain address leads to the website.
  if (path === '/') await context.addCookies([{ name: 'coinreckon-app', value: '1', url: baseURL }])
  await context.addInitScript(keepMessages)
  if (account) await context.addInitScript(moveIn, account)
  if (asDm) await context.addInitScript(skipOpening)
  if (before) await context.addInitScript(before)
  await context.addInitScript(declineGuide)
  // Only what hangs fails for its time: a busy machine is no fault.
  context.setDefaultTimeout(120_000)
  const faults: string[] = []
  const refusals: Promise<string>[] = []
  context.on('page', (page) => {
    page.on('pageerror', (error) => faults.push(error.stack ?? error.message))
    page.on('console', (message) => {
      if (message.type() === 'error') faults.push(message.text())
    })
    page.on('response', (answer) => {
      if (answer.status() < 400) return
      const text = answer.text().catch(() => '')
      refusals.push(text.then((said) => `${answer.status()} ${answer.url()} ${said}`))
    })
  })
  const openWindow = async (to = path) => {
    const page = await context.newPage()
    readBeforeTapping(page)
    await page.goto(to)
    return page
  }
  onTestFinished(async ({ task }) => {
    const surprises = faults.filter((fault) => !expectedFault?.test(fault))
    if (surprises.length > 0 || task.result?.state === 'fail') await takePictures(context, task.name)
    const told = surprises.length > 0 ? [...surprises, ...(await Promise.all(refusals))] : []
    await context.close()
    if (told.length > 0) throw new Error(`The page reported errors:\n${told.join('\n')}`)
  })
  if (!campaign) return { page: await openWindow(), openWindow }
  const page = await openWindow(blank)
  await keepCampaign(page, campaign)
  await page.goto(path)
  return { page, openWindow }
}

let isPatient = false

/**
 * Nobody taps what they haven't read yet, and the application takes no such tap. Without this, it would depend on how busy
 * the machine is whether a journey's tap counts.
 */
function readBeforeTapping(page: Page): void {
  if (isPatient) return
  isPatient = true
  const locators = Object.getPrototypeOf(page.locator('html')) as Locator
  const tap = Reflect.get(locators, 'tap') as Locator['tap']
  locators.tap = async function (this: Locator, options) {
    await tap.call(this, { ...options, trial: true })
    await this.page().waitForTimeout(hastyPause)
    await tap.call(this, options)
  }
}

/** Looks at a page as it stands in each width, and leaves the window as it was: most journeys needn't be played twice. */
export async function atEachWidth(page: Page, look: (page: Page) => Promise<void>): Promise<void> {
  const own = page.viewportSize() ?? wide
  for (const size of [own.width === phone.width ? wide : phone, own]) {
    await page.setViewportSize(size)
    await look(page)
  }
}

/** To another screen as by a link: to load the page anew takes three times the work, and is a matter of its own. */
export async function goTo(page: Page, path: string): Promise<void> {
  // A page that is only beginning wouldn't notice.
  await arrive(page)
  await page.evaluate((href) => window.history.pushState(null, '', href), path)
  await arrive(page)
}

/** Until the next screen is there, the one before it answers, and takes along what is opened over it. */
export async function arrive(page: Page): Promise<void> {
  await page.waitForFunction(hasArrived)
}

/** Runs in the page. */
function hasArrived(): boolean {
  const { __TSR_ROUTER__: router } = window as unknown as { __TSR_ROUTER__?: AnyRouter }
  // Until its first screen is drawn, the router hears of no other address.
  if (!router?.history.subscribers.size) return false
  const { location, resolvedLocation, status } = router.state
  // The last screen's messages take a moment to leave, and may say what this one says.
  if (document.querySelector('[data-sonner-toast][data-removed=true]')) return false
  return status === 'idle' && resolvedLocation?.href === location.href && location.href === router.latestLocation.href
}

/** From any screen to the shop that every new campaign has. */
export async function goToShop(page: Page): Promise<void> {
  await page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name: 'Market' }).click()
  await openShop(page)
}

/** From the market to that shop. */
export async function openShop(page: Page | Locator): Promise<void> {
  await page.getByRole('main').getByRole('link', { name: 'Hearth & Nail' }).first().click()
  await page.getByRole('heading', { name: 'Shop inventory' }).waitFor()
}

/** What it sells, with the button that buys one. */
export function ropeIn(page: Page | Locator) {
  return page.getByRole('listitem').filter({ hasText: 'Hempen rope' })
}

/** Goes on from the element with the focus until another one has it, as somebody without a mouse does. */
export async function tabTo(target: Locator) {
  // Found once: to look through the whole page after each key would take longer than all else.
  const element = await target.elementHandle()
  const hasFocus = () => element?.evaluate((node) => node === document.activeElement)
  for (let steps = 0; steps < 100 && !(await hasFocus()); steps += 1) await target.page().keyboard.press('Tab')
  await expect.poll(hasFocus).toBe(true)
}

export const byMouse = (target: Locator) => target.click()
export const byKeyboard = async (target: Locator) => {
  await tabTo(target)
  await target.page().keyboard.press('Enter')
}

/** Taps a point of the window that shows a part of this, such as a map: as soon as nothing else lies there. */
export async function tapOn(target: Locator, x: number, y: number) {
  const { x: left = 0, y: top = 0 } = (await target.boundingBox()) ?? {}
  await target.tap({ position: { x: x - left, y: y - top } })
}

/** Presses like a hasty thumb: again and again at the same place, whatever lies there by then. */
export async function pressHastily(target: Locator, pauses: readonly number[] = [200]) {
  const page = target.page()
  const hasTouch = await page.evaluate(() => navigator.maxTouchPoints > 0)
  const devtools = await page.context().newCDPSession(page)
  // Nobody presses what they haven't read yet.
  await target.waitFor()
  await page.waitForTimeout(hastyPause)
  const start = page.evaluate(
    () =>
      new Promise<[number, number, number]>((tell) => {
        const hear = (event: PointerEvent) =>
          tell([event.clientX, event.clientY, performance.timeOrigin + event.timeStamp])
        window.addEventListener('pointerdown', hear, { capture: true, once: true })
      }),
  )
  // The thumb doesn't wait until the page has answered.
  const first = hasTouch ? target.tap() : target.click()
  const [x, y, at] = await start
  let passed = 0
  for (const pause of pauses) {
    await page.waitForTimeout(pause)
    passed += pause
    // Said with each press, since a busy machine delivers it late: a real finger's time comes from the screen, too.
    const timestamp = (at + passed) / 1000
    if (hasTouch) {
      await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }], timestamp })
      await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp })
    } else {
      const button = { x, y, button: 'left', clickCount: 1, timestamp } as const
      await devtools.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...button })
      await devtools.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...button })
    }
  }
  await first
  await devtools.detach()
}

/** The device becomes a player's, with the party's fund and the shop that is open. */
export async function sitDownAsPlayer(page: Page) {
  const purseId = await page.getByLabel('Paying from').inputValue()
  const seat = { role: 'player', purseIds: [purseId], shopIds: [new URL(page.url()).pathname.split('/').at(-1)] }
  await page.evaluate(([key, value]) => window.localStorage.setItem(key, value), [
    seatKey('main'),
    JSON.stringify(seat),
  ] as const)
  await page.reload()
  await page.getByText('Only the dungeon master can change prices.').waitFor()
}

/**
 * Runs in every page before the application: messages, which leave after some seconds, stay until a busy machine gets
 * there. But they leave before it gives up pressing what lies under them.
 */
export function keepMessages() {
  const setTimer = window.setTimeout.bind(window)
  // The timer of a message is the one that tells of `onAutoClose`. Others, such as the next look at a room, keep their time.
  window.setTimeout = ((run: () => void, delay = 0, ...values: []) =>
    setTimer(run, String(run).includes('onAutoClose') ? 60_000 : delay, ...values)) as typeof setTimeout
}

/** Runs in every page before the application: what Safari 17.2 lacks, the oldest that we serve, is gone. */
export function likeOldestSafari() {
  const lacking: [object | undefined, PropertyKey[]][] = [
    [window, ['Iterator', 'requestIdleCallback', 'scheduler', 'Temporal']],
    [Object.getPrototypeOf(Object.getPrototypeOf([].values())), ['drop', 'every', 'filter', 'find', 'flatMap']],
    [
      Object.getPrototypeOf(Object.getPrototypeOf([].values())),
      ['forEach', 'map', 'reduce', 'some', 'take', 'toArray'],
    ],
    [AbortSignal, ['any']],
    [ArrayBuffer.prototype, ['resizable', 'transfer', 'transferToFixedLength']],
    [Blob.prototype, ['bytes']],
    [Element.prototype, ['moveBefore']],
    [Map, ['groupBy']],
    [Map.prototype, ['getOrInsert', 'getOrInsertComputed']],
    [Object, ['groupBy']],
    [Promise, ['try', 'withResolvers']],
    [ReadableStream, ['from']],
    [ReadableStream.prototype, ['values', Symbol.asyncIterator]],
    [RegExp, ['escape']],
    [Response.prototype, ['bytes']],
    [Uint8Array, ['fromBase64', 'fromHex']],
    [Uint8Array.prototype, ['setFromBase64', 'setFromHex', 'toBase64', 'toHex']],
    [URL, ['parse']],
    [WeakMap.prototype, ['getOrInsert', 'getOrInsertComputed']],
  ]
  for (const [owner, names] of lacking) for (const name of names) if (owner) Reflect.deleteProperty(owner, name)
}

/** Runs in every page before the application: the guide offers itself once to each device, over whatever is there. */
export function declineGuide() {
  if (window.origin !== 'null') window.localStorage.setItem('velto.guide.offer.v3', 'no')
}

let pictures = 0

async function takePictures(context: BrowserContext, journey: string) {
  for (const page of context.pages()) {
    pictures += 1
    const path = `journeys/failures/${journey.replace(/\W+/g, '-')}-${pictures}.png`
    // A page that can't be drawn any more must not hide why the journey failed.
    await page.screenshot({ path }).catch((error: unknown) => console.error(error))
  }
}

/** Follows a link of the page as people do who keep the page open. */
export async function openInNewTab(link: Locator): Promise<Page> {
  const opened = link.page().context().waitForEvent('page')
  await link.click({ modifiers: ['ControlOrMeta'] })
  return opened
}
