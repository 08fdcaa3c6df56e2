import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openLargeCampaign } from './campaign-page.ts'
import { ms, report } from './measure.ts'

/** Who has received how much, over sixty ended sessions: each left a whole campaign of 5 MB behind as text. */
const archives = 60
const { page, close } = await openLargeCampaign()
const { purses, stock, holdings, journal } = largeCampaign()

const size = await page.evaluate(
  async ({ rest, count }) => {
    const db = await new Promise<IDBDatabase>((done) => {
      const request = indexedDB.open('velto')
      request.onsuccess = () => done(request.result)
    })
    const idOf = (index: number) => `evening-${index}`
    const snapshotOf = (index: number) => {
      const ledger = Array.from({ length: 500 }, (_, line) => ({
        id: `${idOf(index)}-${line}`,
        purseId: `purse-${line % 40}`,
        shopId: null,
        summary: line % 5 ? 'Bought 1 torch' : 'Encounter loot: Goblins',
        copper: line,
        at: 1_600_000_000_000 + index * 90_000 + line,
        transactionType: line % 5 ? 'purchase' : 'adjustment',
      }))
      const text = JSON.stringify({ ...rest, ledger })
      // What is left to 5 MB is told in the records of the campaign.
      const { stock: goods } = rest
      const more = Math.ceil((5_000_000 - text.length) / JSON.stringify(goods).length)
      const all = Array.from({ length: Math.max(0, more) }, () => goods).flat()
      return JSON.stringify({ ...rest, ledger, stock: [...goods, ...all] })
    }
    let total = 0
    for (let index = 0; index < count; index += 1) {
      const transaction = db.transaction('meta', 'readwrite')
      const snapshot = snapshotOf(index)
      total += snapshot.length
      transaction.objectStore('meta').put({ id: `report-snapshot:${idOf(index)}`, snapshot })
      await new Promise((done) => (transaction.oncomplete = done))
    }
    const evenings = Array.from({ length: count }, (_, index) => ({ id: idOf(index), name: `Evening ${index + 1}` }))
    const at = (index: number) => 1_600_000_000_000 + index * 90_000
    const sessions = evenings.map((evening, index) => ({ ...evening, startedAt: at(index), endedAt: at(index + 1) }))
    const reports = evenings.map((evening, index) => ({
      ...evening,
      at: at(index + 1),
      snapshotRecord: `report-snapshot:${idOf(index)}`,
    }))
    const transaction = db.transaction('meta', 'readwrite')
    const meta = transaction.objectStore('meta')
    meta.put({ id: 'journal', sections: ['reports'], value: { ...rest.journal, sessions } })
    meta.put({ id: 'journal:reports', value: reports })
    meta.put({ id: 'revision', stamp: 'with-archives' })
    await new Promise((done) => (transaction.oncomplete = done))
    db.close()
    return total / count
  },
  { rest: { purses, stock, holdings, journal }, count: archives },
)
report('an archived campaign', `${(size / 1e6).toFixed(1)} MB`)

await page.goto('/party')
await page.getByRole('tab', { name: 'Fairness' }).waitFor({ timeout: 120_000 })
await page
  .getByText(purses[0]?.name ?? '')
  .first()
  .waitFor({ timeout: 120_000 })

/** From the press on the tab to the painted totals, and the longest time in which the page answered nobody. */
async function look(): Promise<{ time: number; longest: number }> {
  return page.evaluate(async () => {
    const tabOf = (name: string) =>
      Array.from(document.querySelectorAll<HTMLElement>('[role="tab"]')).find((tab) => tab.textContent.startsWith(name))
    tabOf('Characters')?.click()
    await new Promise((done) => setTimeout(done, 500))
    const start = performance.now()
    let last = start
    let longest = 0
    tabOf('Fairness')?.click()
    while (!document.querySelector('.fairness-rows')) {
      await new Promise((done) => setTimeout(done))
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    await new Promise(requestAnimationFrame)
    return { time: performance.now() - start, longest }
  })
}

const first = await look()
report('the first look at Fairness', ms(first.time))
report('the page stops for, at most', ms(first.longest), first.longest < 100)
const second = await look()
report('the second look at Fairness', ms(second.time), second.time < 100)
await close()
