import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { browserOptions } from '../../journeys/browser-options.ts'
import { createDmAccount, type DmAccount, moveIn, skipOpening } from '../../journeys/dm-account.ts'
import { startServer } from '../../journeys/start-server.ts'
import { evening, playedCampaign } from './campaign.ts'
import { fight, spoils } from './encounters.ts'

export const phone = { viewport: { width: 390, height: 560 }, isMobile: true, hasTouch: true }
export const desk = { viewport: { width: 1024, height: 900 } }

interface Studio {
  /** Somebody with an empty device. */
  travel: (options: BrowserContextOptions, account?: DmAccount) => Promise<{ page: Page; context: BrowserContext }>
  /** The DM, with the campaign on the device. */
  openDm: (options: BrowserContextOptions) => Promise<Page>
  /** An empty page of the website, on which time passes as it does. */
  openCuttingRoom: () => Promise<Page>
  close: () => Promise<void>
}

/** The built application in a real browser, on a server of its own. */
export async function openStudio(): Promise<Studio> {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-shots-'))
  const server = await startServer(data)
  const browser = await chromium.launch(browserOptions)

  const travel: Studio['travel'] = async (options, account) => {
    const context = await browser.newContext({
      baseURL: server.site,
      reducedMotion: 'reduce',
      serviceWorkers: 'block',
      locale: 'en-US',
      timezoneId: 'UTC',
      ...options,
    })
    context.setDefaultTimeout(60_000)
    // Before all else: what the next scripts write is as old as this clock says.
    await context.clock.setFixedTime(evening)
    if (account) {
      await context.addInitScript(moveIn, account)
      await context.addInitScript(settleIn)
    }
    await context.addInitScript(skipOpening)
    return { context, page: await context.newPage() }
  }

  const openDm: Studio['openDm'] = async (options) => {
    const account = await createDmAccount(server.site, `dm-${Date.now()}@example.org`)
    const { page } = await travel(options, account)
    await page.goto('/settings')
    const map = await drawn(page, await readFile(new URL('tollgate.svg', import.meta.url), 'utf8'))
    const backup = { ...playedCampaign(map), localEncounters: [fight, spoils] }
    await openCampaign(page, backup)
    return page
  }

  const openCuttingRoom: Studio['openCuttingRoom'] = async () => {
    const page = await browser.newPage({ baseURL: server.site })
    await page.goto('/features')
    return page
  }

  const close = async () => {
    await browser.close()
    await server.stop()
    await rm(data, { recursive: true, force: true })
  }
  return { travel, openDm, openCuttingRoom, close }
}

/** The campaign's name, and what the DM chose on the first evening. */
function settleIn() {
  if (window.origin === 'null' || window.localStorage.getItem('velto.campaigns.v1')) return
  const kept = {
    'velto.campaigns.v1': JSON.stringify([{ id: 'main', name: 'Falkson & Company', db: 'velto' }]),
    'velto.prefs.v1': JSON.stringify({ showDollars: false }),
    'coinreckon.map.toolNames.v1': 'hidden',
  }
  for (const [key, value] of Object.entries(kept)) window.localStorage.setItem(key, value)
}

/** A drawing as the picture that a DM would choose. */
function drawn(page: Page, drawing: string): Promise<string> {
  return page.evaluate(async (svg) => {
    const image = new Image()
    image.src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
    await image.decode()
    const canvas = document.createElement('canvas')
    canvas.width = image.width
    canvas.height = image.height
    canvas.getContext('2d')?.drawImage(image, 0, 0)
    return canvas.toDataURL('image/webp', 0.85)
  }, drawing)
}

export interface Clip {
  x: number
  y: number
  width: number
  height: number
}

/** What the window shows there as WebP, which only Chromium itself writes, in Base64. `width` is that of the picture. */
export async function photograph(page: Page, clip: Clip, width: number, quality = 66): Promise<string> {
  const devtools = await page.context().newCDPSession(page)
  const { data } = await devtools.send('Page.captureScreenshot', {
    format: 'webp',
    quality,
    clip: { ...clip, scale: width / clip.width },
  })
  await devtools.detach()
  return data
}

/** Loads a campaign that comes as a file, as from another device. It begins at the settings. */
async function openCampaign(page: Page, { realm, ...stores }: CampaignTable & { localEncounters?: unknown }) {
  const file = { kind: 'velto', version: 2, exportedAt: 1, books: [], articles: [], settings: realm, ...stores }
  const buffer = Buffer.from(JSON.stringify(file))
  const backups = page.getByRole('button', { name: /^Account & backups/ })
  // A phone has them folded.
  if ((await backups.getAttribute('aria-expanded')) === 'false') await backups.click()
  await page.getByLabel('Backup file').setInputFiles({ name: 'found.json', mimeType: 'application/json', buffer })
  await page.getByRole('button', { name: 'Import backup' }).click()
  await page.getByText('Backup imported.').waitFor()
  // By its name: the device may have made a copy of its own since.
  const row = page.getByRole('listitem').filter({ hasText: 'found' }).first()
  await row.getByRole('button', { name: 'Load', exact: true }).click()
  await page.getByRole('button', { name: 'Load backup', exact: true }).click()
  await page.getByText('Copy restored on this device.').waitFor()
}
