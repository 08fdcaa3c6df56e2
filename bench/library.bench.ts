import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openCampaignPage } from './campaign-page.ts'
import { ms, report } from './measure.ts'

/** What somebody waits for who looks something up in ten thick books: after each key, until the answer is painted. */
const { page, close } = await openCampaignPage(largeCampaign())
await page.evaluate(async () => {
  const db = await new Promise<IDBDatabase>((done) => {
    const request = indexedDB.open('velto', 3)
    request.onsuccess = () => done(request.result)
  })
  const words = 'the party takes a toll of silver at each old bridge where a giant sleeps under wet stones'.split(' ')
  const textOf = (seed: number) =>
    Array.from({ length: 260 }, (_, index) => words[(index * (seed + 7) + (seed % 13)) % words.length]).join(' ')
  for (let book = 0; book < 10; book += 1) {
    const transaction = db.transaction(['books', 'articles'], 'readwrite')
    const id = `book-${book}`
    const about = { title: `Book ${book}`, fileName: 'a.pdf', pageCount: 300, articleCount: 2000, importedAt: book }
    transaction.objectStore('books').put({ id, ...about })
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

await page.goto('/books')
const field = page.getByRole('searchbox', { name: 'Search entries' })
const found = page.getByRole('list', { name: 'Found entries' })
await field.click()
const begun = performance.now()
await field.pressSequentially('dr')
await found.getByRole('listitem').first().waitFor({ timeout: 60_000 })
report('the first search, which reads 20,000 entries', ms(performance.now() - begun))

/** From each key until what it found is painted: the typed words are marked there. */
const waits = await page.evaluateHandle(() => {
  const all: number[] = []
  const answer = async ({ timeStamp }: Event) => {
    const typed = () => document.querySelector<HTMLInputElement>('[type=search]')?.value.trim()
    while (document.querySelector('mark')?.textContent !== typed()) await new Promise(requestAnimationFrame)
    await window.painted()
    all.push(performance.now() - timeStamp)
  }
  window.addEventListener('input', (event) => void answer(event))
  return all
})
for (const words of ['dragon 1999', 'the toll'])
  for (let length = 2; length <= words.length; length += 1) {
    await field.fill(words.slice(0, length))
    await page.waitForTimeout(250)
  }
const slowest = Math.max(...(await waits.jsonValue()))
report('the slowest key of a search in 20,000 entries', ms(slowest), slowest < 50)

await found.getByRole('link').first().click()
const turned = await page.evaluate(async () => {
  const link = () => document.querySelector<HTMLElement>('[rel="next"]')
  while (!link()) await new Promise(requestAnimationFrame)
  const title = () => document.querySelector('h1')?.textContent
  const before = title()
  const start = performance.now()
  link()?.click()
  while (title() === before || !link()) await new Promise(requestAnimationFrame)
  await window.painted()
  return performance.now() - start
})
report('the next entry of a book of 2,000', ms(turned), turned < 50)
await close()
