/*
 * Fills the browser's database with ten books of 2,000 entries, then times the first search, the
 * keys after it, and turning to the next entry. The parts follow on from each other: the keys are
 * typed into the page that the first search left open, and the last word typed leaves the list
 * from which an entry is opened.
 */
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openCampaignPage } from './campaign-page.ts'
import { clockOn, middleTime, reportTime, slowestOf, timesOf } from './measure.ts'

/** What somebody waits for who looks something up in ten thick books: after each key, until the answer is painted. */
const page = await openCampaignPage(largeCampaign())
await page.evaluate(async () => {
  const db = await new Promise<IDBDatabase>((done) => {
    const request = indexedDB.open('velto', 3)
    request.onsuccess = () => done(request.result)
  })
  const words = 'the party takes a toll of silver at each old bridge where a giant sleeps under wet stones'.split(' ')
  // Mixed but repeatable text: with 18 words, seed 0 takes every seventh, which begins "the at
  // sleeps", and seed 1 begins "party old stones".
  const textOf = (seed: number) =>
    Array.from({ length: 260 }, (_, index) => words[(index * (seed + 7) + (seed % 13)) % words.length]).join(' ')
  for (let book = 0; book < 10; book += 1) {
    const transaction = db.transaction(['books', 'articles'], 'readwrite')
    const id = `book-${book}`
    const about = { title: `Book ${book}`, fileName: 'a.pdf', pageCount: 300, articleCount: 2000, importedAt: book }
    transaction.objectStore('books').put({ id, ...about })
    // All entries are put without a pause, as a transaction closes by itself once it has nothing
    // left to do.
    for (let index = 0; index < 2000; index += 1)
      transaction.objectStore('articles').put({
        id: `${id}-${index}`,
        bookId: id,
        title: `Rule ${index} of ${words[index % words.length]}`,
        text: `${textOf(index)} dragon ${index}`,
        pageStart: index / 7,
        pageEnd: index / 7,
        favorite: false,
      })
    await new Promise((done) => (transaction.oncomplete = done))
  }
  db.close()
})

const field = page.getByRole('searchbox', { name: 'Search entries' })
const found = page.getByRole('list', { name: 'Found entries' })
/**
 * Leaving for a blank page drops what the application held in memory, so this search has to read
 * the entries again.
 */
const first = await middleTime(1, async () => {
  await page.goto('about:blank')
  await page.goto('/books')
  await field.click()
  return clockOn(page, async () => {
    await field.pressSequentially('dr')
    await found.getByRole('listitem').first().waitFor({ timeout: 60_000 })
  })
})
reportTime('the first search, which reads 20,000 entries', first)

/** From each key until what it found is painted: the typed words are marked there. */
const typed = ['dragon 1999', 'giant'].flatMap((words) =>
  Array.from({ length: words.length - 1 }, (_, index) => words.slice(0, index + 2)),
)
/**
 * Fourteen rounds: ten beginnings from "dr" to "dragon 1999", and four from "gi" to "giant". The
 * pause before a key is not part of its time.
 */
const keys = await timesOf(typed.length, async (round) => {
  await page.waitForTimeout(250)
  return field.evaluate(
    (input: HTMLInputElement, text) => {
      return window.pressed(
        () => window.write(input, text),
        () => document.querySelector('mark')?.textContent === text.trim(),
      )
    },
    typed[round % typed.length] ?? '',
  )
})
reportTime('the slowest key of a search in 20,000 entries', slowestOf(keys), 50)

await found.getByRole('link').first().click()
/**
 * Each round goes on from the entry where the last one ended, so five different entries are turned
 * to.
 */
const turned = await middleTime(5, () =>
  page.evaluate(async () => {
    const link = () => document.querySelector<HTMLElement>('[rel="next"]')
    while (!link()) await new Promise(requestAnimationFrame)
    const title = () => document.querySelector('h1')?.textContent
    const before = title()
    // A new title alone is not enough: the link onwards has to be there too, or the entry could
    // not yet be left again.
    return window.pressed(
      () => link()?.click(),
      () => title() !== before && link() !== null,
    )
  }),
)
reportTime('the next entry of a book of 2,000', turned, 50)
