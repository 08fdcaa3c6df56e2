/*
 * Builds a small PDF, imports it as the DM and uses it while the browser is offline: searching,
 * turning pages and switching to print. Back online, the DM shares one page with the room and
 * fills a shop from the prices in the book. A player who joins afterwards must find the shared
 * page in the library but not the book itself. The words looked for come from the builder at the
 * top, so the two have to change together.
 */
import { PDFDocument, StandardFonts } from 'pdf-lib'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { hostCampaign, joinRoom, readLink } from './host-campaign.ts'
import { photographed } from './photographed.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone } from './travel.ts'

/** A rulebook of two columns, whose last page is only a picture. */
async function rulebook(page: Page): Promise<Buffer> {
  const book = await PDFDocument.create()
  const font = await book.embedFont(StandardFonts.TimesRoman)
  const bold = await book.embedFont(StandardFonts.TimesRomanBold)
  const write = (columns: { title: string; lines: string[] }[]) => {
    const sheet = book.addPage([612, 792])
    for (const [column, { title, lines }] of columns.entries()) {
      // The columns start at x 54 and 314. PDF measures y from the foot of the page, so it falls
      // from line to line: the fifth line sits at 676 − 56 = 620.
      const x = 54 + 260 * column
      sheet.drawText(title, { x, y: 700, size: 18, font: bold })
      for (const [index, line] of lines.entries()) sheet.drawText(line, { x, y: 676 - 14 * index, size: 10, font })
    }
  }
  const tale = (about: string) => [
    `The ${about} is told of at every table`,
    'between the river and the northern road,',
    'and nobody agrees on how its story ends.',
    'Most say that it began in a hard winter.',
  ]
  write([
    { title: 'The Toll Bridge', lines: [...tale('toll bridge'), 'Its keeper was once a moth.'] },
    {
      title: 'Goods of the Ferry',
      lines: ['Ferry lantern 4 gp', 'Tarred rope 2 gp', 'Eel basket 3 sp', 'Boat hook 5 sp'],
    },
  ])
  write([
    { title: 'The Drowned Bell', lines: tale('drowned bell') },
    { title: 'The Salt Road', lines: tale('salt road') },
  ])
  // These words are in the file only as pixels, so finding 'herring boats' on page 3 shows that
  // text was read from the picture.
  const picture = await book.embedPng(
    await photographed(page, ['The Lighthouse', 'A keeper lights the old lamp', 'when the herring boats come home.']),
  )
  // The height follows the picture's own proportions: 1000 by 400 pixels would become 500 by 200.
  // With its foot at 480 on a page 792 high, anything taller than 312 would be cut off.
  book
    .addPage([612, 792])
    .drawImage(picture, { x: 56, y: 480, width: 500, height: (500 * picture.height) / picture.width })
  return Buffer.from(await book.save())
}

test('the DM reads a book of their own without a connection, sells from it and shares a page', async () => {
  const dm = await hostCampaign(stage().site, 'reader@example.test', {
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  const link = await readLink(dm)
  await goTo(dm, '/books')
  const buffer = await rulebook(dm)
  await dm
    .getByLabel('PDFs to import')
    .setInputFiles({ name: 'Rivers and Tolls.pdf', mimeType: 'application/pdf', buffer })
  await dm.getByText('PDF added.').waitFor()
  await atEachWidth(dm, expectUsable)

  // Without an active service worker nothing could answer for the network once the line is cut, so
  // going offline has to wait for it.
  await dm.evaluate(() => navigator.serviceWorker.ready)
  await dm.context().setOffline(true)
  const search = dm.getByRole('searchbox', { name: 'Search entries' })
  // The way to what is found draws the whole frame anew, and nothing that is typed meanwhile is lost.
  await search.focus()
  // Thirteen keys 60 ms apart stretch over more than half a second, so a redraw can fall between
  // them; fill() would set the text in one go.
  await dm.keyboard.type('herring boats', { delay: 60 })
  await dm.getByRole('link', { name: /Page 3/ }).waitFor()
  await search.fill('once a moth')
  await dm.getByRole('link', { name: /The Toll Bridge/ }).click()
  await dm.getByRole('heading', { name: 'The Toll Bridge' }).waitFor()
  await dm.getByRole('link', { name: /Next/ }).click()
  // The book prints a small 'of', but a name given as a string is matched without regard to case,
  // so either spelling is found.
  await dm.getByRole('heading', { name: 'Goods Of The Ferry' }).waitFor()
  const next = dm.getByRole('link', { name: /The Drowned Bell/ })
  await next.waitFor()
  await dm.emulateMedia({ media: 'print' })
  await next.waitFor({ state: 'hidden' })
  await dm.emulateMedia({ media: null })
  await atEachWidth(dm, expectUsable)
  await dm.context().setOffline(false)

  // The DM stands on the ferry's goods, so one step back leads to The Toll Bridge, the page that
  // the player looks for later.
  await dm.getByRole('link', { name: /Previous/ }).click()
  await dm.getByRole('button', { name: 'Share with players' }).click()
  await dm.getByRole('button', { name: 'Handout', pressed: true }).waitFor()

  await dm.getByRole('link', { name: 'Rivers and Tolls' }).click()
  await dm.getByRole('link', { name: 'Stock a shop from this PDF' }).click()
  await dm.getByRole('button', { name: 'Find prices' }).click()
  // The ferry's list has four prices; leaving out the boat hook makes the three items reported
  // below.
  await dm.getByRole('checkbox', { name: 'Import Boat hook' }).uncheck()
  await dm.getByRole('combobox', { name: 'Shop for the chosen prices' }).selectOption('New shop')
  await dm.getByRole('textbox', { name: 'New shop name' }).fill('The ferry’s shed')
  await atEachWidth(dm, expectUsable)
  await dm.getByRole('button', { name: 'Add selected items to shop' }).click()
  await dm.getByText('Added 3 items.').waitFor()

  const player = await joinRoom(link, 'Kaito', onPhone)
  await goTo(player, '/library')
  await player.getByText('The Toll Bridge', { exact: true }).click()
  await player.getByText('Its keeper was once a moth.').waitFor()
  await atEachWidth(player, expectUsable)
  await goTo(player, '/books')
  await player.getByText('The Toll Bridge', { exact: true }).waitFor({ state: 'detached' })
  await expect.poll(() => player.getByText('Rivers and Tolls').count()).toBe(0)
})
