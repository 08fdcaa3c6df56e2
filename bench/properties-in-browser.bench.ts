/*
 * Writes 500 houses with pictures straight into the page's database and then measures the property
 * pages: finding earlier purchases, opening the register, searching it and scrolling through it.
 * Opening and searching are measured twice, once for the time until the answer shows and once for
 * the longest task meanwhile. The steps build on each other: the houses must be stored before the
 * first page is opened, and the search and the scrolling work on the register that the step before
 * left open.
 */
import { longestTask } from './longest-task.ts'
import { middleTime, reportTime } from './measure.ts'
import { house, openYearOfEvenings } from './year-of-evenings.ts'

/** Looking for a house among 500 with pictures, while sixty ended sessions are searched for what is owned already. */
const { page } = await openYearOfEvenings()
/**
 * The first copy keeps the id of the house and so replaces its record; the others become owned-1
 * to owned-19.
 */
const owned = Array.from({ length: 20 }, (_, index) => ({ ...house, ...(index > 0 && { id: `owned-${index}` }) }))
const size = await page.evaluate(async (houses) => {
  const canvas = document.createElement('canvas')
  canvas.width = 768
  canvas.height = 480
  const drawing = canvas.getContext('2d')
  // The canvas isn't emptied between houses, so each picture is painted over the last. 400 spots
  // of 60 by 40 pixels make 960,000, more than twice the canvas of 368,640.
  const listings = Array.from({ length: 500 }, (_, index) => {
    // Noise enough for a picture of the usual size; every one is another.
    for (let spot = 0; spot < 400; spot += 1) {
      if (drawing) drawing.fillStyle = `hsl(${Math.random() * 360} 40% 50%)`
      drawing?.fillRect(Math.random() * 768, Math.random() * 480, 60, 40)
    }
    return {
      id: `house-${index}`,
      name: `House ${index}`,
      kind: 'property',
      copper: 50_000 + index,
      quantity: 1,
      notes: 'Fourteen beds, one ghost, and a licence older than the road. '.repeat(8),
      property: { type: 'inn', rooms: index, features: ['Stable', 'Cellar'], images: [canvas.toDataURL('image/webp')] },
    }
  })
  const db = await new Promise<IDBDatabase>((done) => {
    const request = indexedDB.open('velto')
    request.onsuccess = () => done(request.result)
  })
  // One transaction for both stores, so that the holdings, the listings and the new stamp are
  // there together or not at all.
  const transaction = db.transaction(['meta', 'holdings'], 'readwrite')
  for (const holding of houses) transaction.objectStore('holdings').put(holding)
  transaction.objectStore('meta').put({ id: 'listings', listings })
  transaction.objectStore('meta').put({ id: 'revision', stamp: 'with-houses' })
  // The data is certain to be stored only when the transaction completes, not when the last put
  // returns.
  await new Promise((done) => (transaction.oncomplete = done))
  db.close()
  return JSON.stringify(listings).length
}, owned)
console.log(`  500 houses with ${(size / 1_000_000).toFixed(0)} MB of pictures`)

await page.goto('/features/properties?list=sale')
await page.getByText('500 properties found').waitFor({ timeout: 120_000 })
/**
 * One steady round is enough, but up to five are tried when the machine's speed changes, so each
 * has to start from the same state.
 */
const reading = await middleTime(1, async () => {
  // Leaving for an empty page ends the application, so that nothing found in an earlier round is
  // still in its memory.
  await page.goto('about:blank')
  await page.goto('/features/properties?property=house')
  await page.getByRole('tab', { name: 'Deed' }).waitFor()
  // What the page loads behind its first part isn't meant.
  await page.waitForTimeout(3000)
  return longestTask(page, async () => {
    await page.getByRole('tab', { name: 'Deed' }).click()
    await page.getByText('Linked original property records · 60').waitFor({ timeout: 300_000 })
  })
})
reportTime('finding what was bought in all ended sessions, the longest task', reading, 100)

/**
 * Gives the time from going to the path until the selector finds something. The selector must not
 * match on the page before, or the wait would be over at once.
 */
const goTo = (path: string, until: string) =>
  page.evaluate(
    ([address, selector]) =>
      window.pressed(
        () => window.goTo(address),
        () => document.querySelector(selector) !== null,
      ),
    [path, until] as const,
  )
async function openRegister() {
  await goTo('/party', '[role="tab"]')
  await page.waitForTimeout(2000)
  // Clears away what the last visit left, so that collecting it doesn't fall into the time of the
  // opening.
  await page.requestGC()
  return goTo('/features/properties?list=sale', '.property-card')
}
reportTime('opening the property register', await middleTime(3, openRegister), 300)
const opening = await middleTime(3, () =>
  longestTask(page, async () => {
    // The visit to the other page and its two seconds are traced as well, and the second
    // afterwards catches work that follows the first cards.
    await openRegister()
    await page.waitForTimeout(1000)
  }),
)
reportTime('  its longest task', opening, 100)

/**
 * Each text differs from the one before it, also from the last back to the first, because the
 * search counts as answered only when the line with the number found changes.
 */
const texts = ['house 1', 'house 12', 'house 123', 'house 12', 'house 1', '', 'house 4', 'house 42', '']
let letters = 0
const search = () => {
  // Counted up before it is used, so the first search is for the second text. The count runs on
  // through both measurements, which keeps the texts in turn.
  letters += 1
  return page.evaluate(
    (text) => {
      const input = document.querySelector<HTMLInputElement>('.property-tools input[type=search]')
      const found = () => document.querySelector('.property-found')?.textContent
      const before = found()
      return window.pressed(
        () => window.write(input, text),
        () => found() !== before,
      )
    },
    texts[letters % texts.length] ?? '',
  )
}
reportTime('a letter in its search', await middleTime(texts.length, search), 50)
const searching = await middleTime(1, () =>
  longestTask(page, async () => {
    for (let letter = 0; letter < texts.length; letter += 1) await search()
  }),
)
reportTime('  its longest task', searching, 100)

const scrolling = await middleTime(1, async () => {
  // All of them again, from the first on.
  await page.locator('.property-tools input[type=search]').fill('')
  // Far more than was scrolled, so that it ends at the top.
  await page.mouse.wheel(0, -100_000)
  await page.waitForTimeout(500)
  return longestTask(page, async () => {
    // Twenty turns of the wheel go down 30,000 pixels, with a pause after each for the houses that
    // come into view.
    for (let step = 0; step < 20; step += 1) {
      await page.mouse.wheel(0, 1500)
      await page.waitForTimeout(100)
    }
  })
})
reportTime('scrolling through the houses, the longest task', scrolling, 100)
