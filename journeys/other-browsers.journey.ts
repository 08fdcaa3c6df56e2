import { existsSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { onTestFinished, test } from 'vitest'
import { createDmAccount, moveIn } from './dm-account.ts'
import { filledSheet } from './filled-sheet.ts'
import { startFirefox } from './firefox.ts'
import { openLine } from './open-line.ts'
import { stage } from './stage.ts'
import { declineGuide, keepMessages, phone } from './travel.ts'
import { seenPlaces, twoRooms } from './two-rooms.ts'
import { type OtherBrowser, type Visitor, visitor } from './visitor.ts'
import { startWebKit } from './webkit.ts'

const { FIREFOX = '/usr/bin/firefox-esr', WEBKIT_DRIVER = '/usr/bin/WebKitWebDriver' } = process.env

test.runIf(existsSync(FIREFOX))('an evening at the table in Firefox', async () => {
  await playEvening('firefox', await startFirefox(FIREFOX))
})

test.runIf(existsSync(WEBKIT_DRIVER))('an evening at the table in WebKit', async () => {
  await playEvening('webkit', await startWebKit(WEBKIT_DRIVER))
})

/** What matters most at a table, once: the rules behind it, and all else on these screens, other journeys try. */
async function playEvening(name: string, browser: OtherBrowser) {
  onTestFinished(browser.close)
  const dm = visitor(await browser.openWindow({ width: 1280, height: 800 }))
  const player = visitor(await browser.openWindow(phone))
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await takePictures(name, { dm, player })
  })
  const { site } = stage()
  const line = await openLine(site)

  await enter(dm, line.site, '/settings', await createDmAccount(site, `${name}-${Date.now()}@example.org`))
  const { realm, ...stores } = twoRooms
  const file = { kind: 'velto', version: 2, exportedAt: 1, books: [], articles: [], settings: realm, ...stores }
  const buffer = Buffer.from(JSON.stringify(file))
  await dm.choose('Backup file', { name: 'found.json', mimeType: 'application/json', buffer })
  await dm.press('button', 'Import backup')
  await dm.press('button', 'Load', 'found')
  await dm.press('button', 'Load backup')
  await dm.read('Copy restored on this device.')

  // A PDF becomes a character.
  await dm.press('link', 'Party')
  await dm.press('link', /^Open sheet/)
  await dm.press('link', /Character sheets$/)
  await dm.choose('Import a new character', await filledSheet())
  await dm.press('button', 'Use reviewed character')
  await dm.read('Hill dwarf · Fighter 4 · Toll keeper')

  // On the way to the table, there is no connection.
  await dm.ask(() => navigator.serviceWorker.ready.then(() => true))
  line.cut()
  await enter(dm, line.site, '/party')
  await dm.read('Brannoch Ironfoot')
  await line.mend()
  await dm.press('button', 'Retry')

  await dm.press('link', 'Desk')
  await dm.press('link', 'Multiplayer settings')
  await dm.press('button', 'Start a room')
  await dm.read('Everyone can make changes.')
  await dm.ask(() => {
    navigator.clipboard.writeText = (text) => Promise.resolve(void (document.documentElement.title = text))
  })
  await dm.press('button', 'Share join link')
  const link = new URL(await dm.until('A link', () => dm.ask(() => document.documentElement.title)))
  await enter(player, line.site, link.pathname + link.search)
  await player.press('field', 'Ada')
  await player.type('Your name', 'Jo')
  await player.press('button', /^Join room/)
  await player.read('Your character')

  // What somebody sees of a map is drawn on the DM's device.
  const sees = (places: boolean[]) =>
    player.until(`A view of ${String(places)}`, async () => String(await player.ask(seenPlaces)) === String(places))
  await player.press('link', 'Maps')
  await dm.press('link', 'Maps')
  await sees([true, false, false])
  await dm.press('button', 'Door')
  await sees([true, true, false])
  // A single tap covers for players what it covers on the DM's own map.
  await dm.press('button', 'Fog brush')
  await dm.press('button', 'Conceal')
  await dm.pressAt('.map-layer', 0.34, 0.09)
  await sees([false, true, false])
  await dm.until('Its fog', () => dm.ask(isCovered, 0.34, 0.09))

  await player.press('link', 'Close map')
  await player.press('link', 'Market')
  await player.press('link', 'The Full Sack')
  await player.press('button', /^Buy/)
  await player.read('Purchase recorded.')

  await player.press('link', 'Home')
  await player.press('link', /^Open character sheet/)
  await player.press('button', '−1 HP')
  await player.read('9 / 10')
  await player.press('button', 'Roll dice')
  await player.read('Last roll')

  await player.press('link', 'Messages')
  await player.type(
    /^Message to/,
    'Who has the rope? We need it at the well, and the lamp, and somebody who goes down there first.',
  )
  await player.until('All of the text', () => player.ask(isReadWhole))
  await player.press('button', 'Send')
  await dm.press('button', 'Map settings')
  await dm.press('button', 'Import map')
  const photo = Buffer.from(await dm.ask(takePhoto), 'base64')
  await dm.choose('Map artwork or video', { name: 'attic.jpg', mimeType: 'image/jpeg', buffer: photo })
  await dm.read('Map image ready.')
  await dm.press('button', 'Save map')
  // The notice that it is saved would be gone before a busy machine reads it.
  await dm.read('Attic DM only')
  await dm.press('link', 'Close map')
  await dm.press('link', /Messages/)
  await dm.read('Who has the rope?')
}

/** Runs in a page: whether the field that is written in shows all its text. */
function isReadWhole(): boolean {
  const { clientHeight = 0, scrollHeight = 0 } = document.activeElement ?? {}
  return clientHeight > 0 && scrollHeight <= clientHeight
}

/** Runs in a page: a JPEG as Base64. */
function takePhoto(): string {
  return document.createElement('canvas').toDataURL('image/jpeg').replace(/^.*,/, '')
}

/** Runs in the DM's page. */
function isCovered(x: number, y: number): boolean {
  const fog = document.querySelector<HTMLCanvasElement>('canvas.map-fog')
  const [column, row] = fog ? [x * fog.width, y * fog.height] : [0, 0]
  return (fog?.getContext('2d')?.getImageData(column, row, 1, 1).data[3] ?? 0) > 128
}

/** Opens the application, for the first time where an account is given. */
async function enter(who: Visitor, site: string, path: string, account?: Awaited<ReturnType<typeof createDmAccount>>) {
  if (account) {
    // A page of the same origin that isn't the application.
    await who.goTo(`${site}/favicon.svg`)
    await who.ask(moveIn, account)
  }
  await who.goTo(site + path)
  await who.ask(keepMessages)
  await who.ask(declineGuide)
  await who.press('button', /^Coinreckoner\. /)
}

async function takePictures(browser: string, people: Record<string, Visitor>) {
  await mkdir('journeys/failures', { recursive: true })
  for (const [name, { takePicture }] of Object.entries(people))
    await writeFile(`journeys/failures/${browser}-${name}.png`, await takePicture(), 'base64')
}
