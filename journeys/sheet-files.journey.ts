/*
 * Imports character sheets from PDFs and pictures, online and offline, in one page whose state
 * carries over. The order matters: a picture fails without a connection at first, a scanned page
 * is then read online, and after that the same picture works offline. Two unusable PDFs in between
 * must each get their own message.
 */
import { PDFDocument, PDFHexString } from 'pdf-lib'
import { test } from 'vitest'
import { filledSheet } from './filled-sheet.ts'
import { photographed } from './photographed.ts'
import { phone, travel } from './travel.ts'

/** Says that it is encrypted, with a key that no empty password gives. */
async function lockedPdf(): Promise<Buffer> {
  const document = await PDFDocument.create()
  document.addPage()
  const { context } = document
  // 64 hexadecimal digits are 32 bytes, the length that the PDF standard gives both password
  // entries here.
  const key = PDFHexString.of('7a'.repeat(32))
  context.trailerInfo.Encrypt = context.obj({ Filter: 'Standard', V: 1, R: 2, O: key, U: key, P: -4 })
  context.trailerInfo.ID = context.obj([key, key])
  // The pages themselves aren't encrypted; the trailer's claim is enough for a reader to ask for a
  // password.
  return Buffer.from(await document.save({ useObjectStreams: false }))
}

test('a character comes in from a filled PDF and from a picture, later without a connection too', async () => {
  const { page } = await travel('/party?section=funds', {
    asDm: true,
    viewport: phone,
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  const file = page.getByLabel('Import a 2014 character sheet')
  const open = (name: string) => page.locator('summary').filter({ hasText: name }).click()
  const use = () => page.getByRole('button', { name: 'Use reviewed character' }).click()
  const lines = ['Character Name: Mirela', 'Class: Wizard 3', 'Armor class 12', 'Bonds: The old library']
  const photo = await photographed(page, lines)
  const picture = { name: 'mirela.png', mimeType: 'image/png', buffer: await photographed(page, lines, true) }
  // Without an active service worker, the reload without a connection further down would find no
  // page.
  await page.evaluate(() => navigator.serviceWorker.ready)

  await page.context().setOffline(true)
  await open('Kaito')
  await file.setInputFiles(picture)
  await page.getByText('Reading text in pictures needs a connection the first time on this device.').waitFor()
  await page.context().setOffline(false)

  await file.setInputFiles(await filledSheet({ photo }))
  await page.getByText(/^Page 2: scanned text/).waitFor()
  await page.getByText(/^(?:The purse stays as it is|In the purse): /).waitFor()
  await use()
  await page.getByText('Character sheet imported.').waitFor()
  // The photo says “Wizard 3”, so the class shown here comes from the rest of the sheet. “The old
  // library”, below, is on the photo.
  await page.getByText('Fighter 4 · Hill dwarf').waitFor()
  await page.getByRole('button', { name: /^2014 character sheet/ }).click()
  await page.getByText('The old library').waitFor()

  const pdf = { name: 'hero.pdf', mimeType: 'application/pdf' }
  await file.setInputFiles({ ...pdf, buffer: await lockedPdf() })
  await page.getByText('This PDF is locked with a password.').waitFor()
  await file.setInputFiles({ ...pdf, buffer: Buffer.from('%PDF-1.7\nand nothing more') })
  await page.getByText('This PDF can’t be opened. It may be damaged.').waitFor()

  await page.context().setOffline(true)
  await page.reload()
  await open('Hemi')
  // `file` must match a single input here, which is why the reload comes before Hemi is opened.
  // With Hrogvir open too, the last one is taken.
  await file.setInputFiles(picture)
  await use()
  // The picture has four lines, and none of them gives race, hit points or strength.
  await page.getByText(/^Imported. Still blank: Race, Hit points, Strength/).waitFor()
  await open('Hrogvir')
  await file.last().setInputFiles(await filledSheet({ fields: { CharacterName: 'Odalys' } }))
  await use()
  await page.locator('summary').filter({ hasText: 'Odalys' }).waitFor()
})
