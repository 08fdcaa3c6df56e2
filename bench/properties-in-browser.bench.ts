import { longestTask } from './longest-task.ts'
import { middleOf, ms, report } from './measure.ts'
import { house, openYearOfEvenings } from './year-of-evenings.ts'

/** Looking for a house among 500 with pictures, while sixty ended sessions are searched for what is owned already. */
const { page, close } = await openYearOfEvenings()
const owned = Array.from({ length: 20 }, (_, index) => ({ ...house, ...(index > 0 && { id: `owned-${index}` }) }))
const size = await page.evaluate(async (houses) => {
  const canvas = document.createElement('canvas')
  canvas.width = 768
  canvas.height = 480
  const drawing = canvas.getContext('2d')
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
  const transaction = db.transaction(['meta', 'holdings'], 'readwrite')
  for (const holding of houses) transaction.objectStore('holdings').put(holding)
  transaction.objectStore('meta').put({ id: 'listings', listings })
  transaction.objectStore('meta').put({ id: 'revision', stamp: 'with-houses' })
  await new Promise((done) => (transaction.oncomplete = done))
  db.close()
  return JSON.stringify(listings).length
}, owned)
console.log(`  500 houses with ${(size / 1_000_000).toFixed(0)} MB of pictures`)

await page.goto('/features/properties?list=sale')
await page.getByText('500 properties found').waitFor({ timeout: 120_000 })
await page.goto('/features/properties?property=house')
await page.getByRole('tab', { name: 'Deed' }).waitFor()
// What the page loads behind its first part isn't meant.
await page.waitForTimeout(3000)
const reading = await longestTask(page, async () => {
  await page.getByRole('tab', { name: 'Deed' }).click()
  await page.getByText('Linked original property records · 60').waitFor({ timeout: 300_000 })
})
report('finding what was bought in all ended sessions, the longest task', ms(reading), reading < 100)

const goTo = (path: string, until: string) =>
  page.evaluate(
    async ([address, selector]) => {
      const start = performance.now()
      window.history.pushState({}, '', address)
      window.dispatchEvent(new PopStateEvent('popstate'))
      while (!document.querySelector(selector)) await new Promise((done) => setTimeout(done))
      await new Promise(requestAnimationFrame)
      return performance.now() - start
    },
    [path, until] as const,
  )
await goTo('/party', '[role="tab"]')
await page.waitForTimeout(2000)
await page.requestGC()
let opened = Number.NaN
const opening = await longestTask(page, async () => {
  opened = await goTo('/features/properties?list=sale', '.property-card')
  await page.waitForTimeout(1000)
})
report('opening the property register', ms(opened), opened < 300)
report('  its longest task', ms(opening), opening < 100)

let key = Number.NaN
const searching = await longestTask(page, async () => {
  const times = await page.evaluate(async () => {
    const input = document.querySelector<HTMLInputElement>('.property-tools input[type=search]')
    // React hears only what is written past its own property.
    const value = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')
    const found = () => document.querySelector('.property-found')?.textContent
    const all: number[] = []
    for (const text of ['house 1', 'house 12', 'house 123', 'house 12', 'house 1', '', 'house 4', 'house 42', '']) {
      const before = found()
      const start = performance.now()
      value?.set?.call(input, text)
      input?.dispatchEvent(new Event('input', { bubbles: true }))
      while (found() === before) await new Promise(requestAnimationFrame)
      await window.painted()
      all.push(performance.now() - start)
    }
    return all
  })
  key = middleOf(times)
})
report('a letter in its search', ms(key), key < 50)
report('  its longest task', ms(searching), searching < 100)

const scrolling = await longestTask(page, async () => {
  for (let step = 0; step < 20; step += 1) {
    await page.mouse.wheel(0, 1500)
    await page.waitForTimeout(100)
  }
})
report('scrolling through the houses, the longest task', ms(scrolling), scrolling < 100)

await close()
