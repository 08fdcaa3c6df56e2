/*
 * Measures in a real browser how long a page with 500 houses for sale takes to open and to search,
 * and how long its longest task is meanwhile. The listings and twenty owned houses go straight
 * into the page's IndexedDB, and the page is loaded after that to read them. The steps then run in
 * a fixed order on that one page: the ended sessions are read first, then the page is left, opened
 * again and searched. Each search step starts from the count that the step before it left on the
 * screen.
 */
import type { Listing } from '#model/records/trade/listing.ts'
import { longestTask } from './longest-task.ts'
import { ms, report } from './measure.ts'
import { house, openYearOfEvenings } from './year-of-evenings.ts'

/** The register with 500 houses that are for sale, each with its picture, and sixty ended sessions of 5 MB each. */
const { page, close } = await openYearOfEvenings()
const listings = Array.from({ length: 500 }, (_, index): Listing => ({
  id: `listing-${index}`,
  name: `House ${index}`,
  kind: 'property',
  copper: 10_000 + index,
  quantity: 1,
  notes: 'Fourteen beds, one ghost, and a licence older than the road.',
  property: { type: index % 2 ? 'inn' : 'homestead', rooms: index, features: ['Stable', 'Cellar'] },
}))
const owned = [
  house,
  ...Array.from({ length: 19 }, (_, index) => ({ ...house, id: `house-${index}`, purseId: `purse-${index}` })),
]

const size = await page.evaluate(
  async ({ listings, owned }) => {
    /** Photographs of 768 by 600 take about 60,000 characters. */
    const paint = (seed: number) => {
      const canvas = document.createElement('canvas')
      canvas.width = 768
      canvas.height = 600
      const context = canvas.getContext('2d')
      for (let spot = 0; spot < 2500; spot += 1) {
        // Scatters the spots by arithmetic instead of chance, so a seed paints the same picture in
        // every run. With seed 0, spot 4 lies at x = 844 % 768 = 76.
        const at = (factor: number, size: number) => (spot * factor + seed * 131) % size
        if (context) context.fillStyle = `hsl(${at(47, 360)} 40% ${20 + at(13, 60)}%)`
        context?.fillRect(at(211, 768), at(97, 600), 8 + at(7, 40), 8 + at(11, 30))
      }
      return canvas.toDataURL('image/webp', 0.8)
    }
    const pictures = Array.from({ length: 50 }, (_, seed) => paint(seed))
    // The 500 listings share 50 pictures: listing 73 gets picture 23.
    const pictured = listings.map((listing, index) => ({
      ...listing,
      property: { ...listing.property, images: [pictures[index % pictures.length]] },
    }))
    const db = await new Promise<IDBDatabase>((done) => {
      const request = indexedDB.open('velto')
      request.onsuccess = () => done(request.result)
    })
    const transaction = db.transaction(['meta', 'holdings'], 'readwrite')
    transaction.objectStore('meta').put({ id: 'listings', listings: pictured })
    transaction.objectStore('meta').put({ id: 'revision', stamp: 'with-houses' })
    for (const house of owned) transaction.objectStore('holdings').put(house)
    // The records have to be committed before the page is loaded again, or it could read the
    // campaign without them.
    await new Promise((done) => (transaction.oncomplete = done))
    db.close()
    return pictures[0]?.length
  },
  { listings, owned },
)
report('characters of one picture', `${size}`)

/** What one step takes, up to the painted result. */
async function look(step: { goTo: string; until: string } | { type: string }): Promise<number> {
  return page.evaluate(async (given) => {
    const start = performance.now()
    const textOf = (selector: string) => document.querySelector(selector)?.textContent ?? ''
    const [count, countBefore] = ['.property-found', textOf('.property-found')]
    const field = document.querySelector<HTMLInputElement>('main input[type=search]')
    if ('goTo' in given) {
      window.history.pushState({}, '', given.goTo)
      window.dispatchEvent(new PopStateEvent('popstate'))
    } else if (field) {
      // Goes through the prototype's setter because a library such as React puts its own value
      // property on the field, and would take the event for one that changed nothing.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, given.type)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    }
    // A typed step counts as done once the number of finds reads differently, so each text given
    // has to change that number, or the loop below never ends.
    const isThere = () => ('until' in given ? textOf('main').includes(given.until) : textOf(count) !== countBefore)
    while (!isThere()) await new Promise((done) => setTimeout(done))
    await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, step)
}

const found = '500 properties found'
await page.goto('/features/properties')
await page.getByText(found).waitFor({ timeout: 120_000 })

/**
 * The half second of rest lies outside the step's time but inside the watch for long tasks, so
 * work that trails after the result still counts there.
 */
async function reportStep(what: string, step: Parameters<typeof look>[0], most: number): Promise<void> {
  let time = 0
  const longest = await longestTask(page, async () => {
    time = await look(step)
    await page.waitForTimeout(500)
  })
  report(what, ms(time), time < most)
  report('  its longest task', ms(longest), longest < 100)
}
/**
 * Sixty, because the first ledger line of each ended session's snapshot carries the house.
 */
const reading = await longestTask(page, async () => {
  await page.getByText('Linked original property records · 60').first().waitFor({ timeout: 300_000 })
})
report('the longest task while the ended sessions are read', ms(reading), reading < 100)
await look({ goTo: '/party', until: 'Funds' })
await page.waitForTimeout(2000)
// Clears what reading the sessions left in memory, so that its collection does not fall into the
// timed steps.
await page.requestGC()
await reportStep('opening the houses', { goTo: '/features/properties', until: found }, 300)
await reportStep('a key in the search', { type: '4' }, 50)
await reportStep('another key', { type: '49' }, 50)
await close()
