import { PDFDocument, StandardFonts } from 'pdf-lib'
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { handDevice } from './hand-device.ts'
import { phone, travel, wide } from './travel.ts'

/** A book of one rule on each page. */
async function printBook(rules: Record<string, string>) {
  const book = await PDFDocument.create()
  book.setTitle('Rivers and Tolls')
  const [plain, bold] = await Promise.all([
    book.embedFont(StandardFonts.TimesRoman),
    book.embedFont(StandardFonts.TimesRomanBold),
  ])
  for (const [title, text] of Object.entries(rules)) {
    const page = book.addPage([420, 595])
    page.drawText(title, { x: 40, y: 540, size: 20, font: bold })
    for (let line = 0; line < 6; line += 1) page.drawText(text, { x: 40, y: 510 - 14 * line, size: 10, font: plain })
  }
  return { name: 'rivers.pdf', mimeType: 'application/pdf', buffer: Buffer.from(await book.save()) }
}

test.each([
  ['At a desk', wide],
  ['On a phone', phone],
])('%s, the DM looks things up in a book of their own, and gives one of them to the players', async (_, viewport) => {
  const { page } = await travel('/books', { asDm: true, viewport })
  await page.getByText('No PDFs yet.').waitFor()
  const book = await printBook({
    'Old Fords': 'Whoever crosses at night pays the river with a boot.',
    'Wet Rope': 'It parts at a third of what the chandler promised you.',
  })
  await page.locator('input[type=file]').setInputFiles(book)
  await page.getByText('PDF added.').waitFor()
  await expectUsable(page)
  await page.getByRole('link', { name: 'Rivers and Tolls' }).click()
  await page.getByRole('textbox', { name: 'Book title' }).waitFor()
  await expectUsable(page)
  await page.getByRole('link', { name: 'Old Fords' }).click()
  await page.getByRole('heading', { name: 'Old Fords' }).waitFor()
  await expectUsable(page)

  // The way to what is found draws the whole frame anew, and nothing that is typed meanwhile is lost.
  const search = page.getByRole('searchbox', { name: 'Search entries' })
  await search.click()
  await page.keyboard.type('chandler', { delay: 120 })
  await page.waitForURL('**/books?q=chandler')
  expect(await search.inputValue()).toBe('chandler')
  await expectUsable(page)
  await page.getByRole('link', { name: 'Wet Rope' }).click()
  await page.getByRole('button', { name: 'Share with players' }).click()
  await page.getByRole('button', { name: 'Handout' }).waitFor()
  await page.goBack()
  await page.getByRole('link', { name: 'Wet Rope' }).waitFor()

  await handDevice(page, 'player')
  await page.goto('/books')
  await page.getByRole('heading', { name: 'Dungeon master only' }).waitFor()
  await page.goto('/library')
  await page.getByText('Wet Rope').waitFor()
  expect(await page.getByText('Old Fords').count()).toBe(0)
})
