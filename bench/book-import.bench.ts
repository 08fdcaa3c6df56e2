import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { PDFDocument } from 'pdf-lib'
import { campaign } from '#model/testing/campaign.ts'
import { randomBook } from '#platform/reading/testing/random-book.ts'
import { photographed } from '../journeys/photographed.ts'
import { makeFolder } from './begun.ts'
import { openCampaignPage } from './campaign-page.ts'
import { longestTask } from './longest-task.ts'
import { middleTime, reportTime } from './measure.ts'

/** Whoever plays on while a long book is read into the library never waits for it. */
const page = await openCampaignPage(campaign())
const photo = await photographed(page, ['The salt road', 'Whoever follows it for a day', 'meets nobody but sheep.'])

const document = await PDFDocument.load((await randomBook(1, 298)).bytes)
const picture = await document.embedPng(photo)
for (const at of [100, 200]) document.insertPage(at, [picture.width, picture.height]).drawImage(picture)
// From the disk, as users choose it: handing its bytes to the browser would hold up the page.
const book = join(await makeFolder(), 'long.pdf')
await writeFile(book, await document.save())

const longest = await middleTime(1, async () => {
  await page.goto('about:blank')
  await page.goto('/books')
  const file = page.locator('input[type=file][accept*=pdf]')
  await file.waitFor({ state: 'attached' })
  return longestTask(page, async () => {
    await file.setInputFiles(book)
    await page.getByText('PDF added.').waitFor({ timeout: 300_000 })
  })
})
reportTime(`the longest task while a book of ${document.getPageCount()} pages is read`, longest, 100)
