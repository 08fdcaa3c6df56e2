import { openLargeCampaign } from './campaign-page.ts'
import { middleOf, ms, report } from './measure.ts'

/** The whole action on years of play in a real browser: from the press on Buy to the painted result. */
const { page, close } = await openLargeCampaign()

/** The middle of many purchases, each from the press until the frame with its result is on screen. */
async function purchase(rest: number): Promise<number> {
  const times = await page.evaluate(async (rest) => {
    const all: number[] = []
    for (let round = 0; round < 30; round += 1) {
      await new Promise((done) => setTimeout(done, rest))
      const rows = Array.from(document.querySelectorAll('main li')).filter((item) => item.textContent.includes('left'))
      // A hasty second press on the same button counts with the first, unless something was typed in between.
      const row = rows[round % 8]
      window.dispatchEvent(new Event('input'))
      const left = row?.textContent
      const start = performance.now()
      row?.querySelector<HTMLElement>('[type=submit]')?.click()
      while (row?.textContent === left) await new Promise(requestAnimationFrame)
      await window.painted()
      all.push(performance.now() - start)
    }
    return all
  }, rest)
  return middleOf(times)
}

/** What somebody feels who buys one thing after a look at the shelf, and then one thing right after another. */
async function reportPurchase(what: string, most: number): Promise<void> {
  const rested = await purchase(400)
  report(what, ms(rested), rested < most)
  report('  each right after the last', ms(await purchase(0)))
}

/** What fills a shop's page: it loads while a mouse is on the link. */
const shopPath = '/shop/shop-19'
await page.goto(shopPath)
await page.getByRole('list', { name: 'Shop items' }).waitFor({ timeout: 60_000 })

/** From the press on a link to the painted shop. */
const entered = await page.evaluate(async (path) => {
  const goTo = (to: string) => {
    window.history.pushState({}, '', to)
    window.dispatchEvent(new PopStateEvent('popstate'))
  }
  const items = () => document.querySelector('[aria-label="Shop items"] li')
  goTo('/')
  while (items()) await new Promise(requestAnimationFrame)
  await new Promise((done) => setTimeout(done, 500))
  const start = performance.now()
  goTo(path)
  while (!items()) await new Promise(requestAnimationFrame)
  await window.painted()
  return performance.now() - start
}, shopPath)
report('opening a shop of 10,000 things', ms(entered), entered < 300)

await page.getByRole('group', { name: 'Counter purse' }).getByRole('combobox').selectOption('purse-0')
await reportPurchase('a purchase, from the press to the painted result', 45)

// A mouse is on a link before it presses it, and the screen loads from then on.
await page.getByRole('navigation').getByRole('link', { name: 'Party' }).first().hover()
await page.waitForTimeout(200)

/** From the press on a link to the painted screen. */
const opened = await page.evaluate(async () => {
  const link = Array.from(document.querySelectorAll('nav a')).find((item) => item.textContent === 'Party')
  const start = performance.now()
  if (link instanceof HTMLElement) link.click()
  while (!document.querySelector('#party-tab-funds, [role="tab"]')) await new Promise(requestAnimationFrame)
  const tab = Array.from(document.querySelectorAll('[role="tab"]')).find((item) =>
    item.textContent?.startsWith('Funds'),
  )
  if (tab instanceof HTMLElement) tab.click()
  while (!document.querySelector('[aria-label="Goods"] li')) await new Promise(requestAnimationFrame)
  await window.painted()
  return performance.now() - start
})
report('opening the party with 5,000 holdings', ms(opened), opened < 300)

/** From the press on Select until every box in sight shows that all is selected. */
async function selectAll(): Promise<number> {
  return page.evaluate(async () => {
    const start = performance.now()
    const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)
    find('.inventory .section-head button')?.click()
    while (!find('[aria-label="Selected items"]')) await new Promise(requestAnimationFrame)
    find('[aria-label="Selected items"] input')?.click()
    while (!find('[aria-label="Goods"] input:checked')) await new Promise(requestAnimationFrame)
    await window.painted()
    return performance.now() - start
  })
}
const selected = await selectAll()
report('selecting all 5,000 holdings', ms(selected), selected < 300)

await page.goto(`/party?section=funds&beside=${encodeURIComponent(shopPath)}`)
await page.getByRole('list', { name: 'Goods' }).waitFor({ timeout: 60_000 })
await page.getByRole('list', { name: 'Shop items' }).waitFor()
await reportPurchase('a purchase beside the party and its 5,000 holdings', 50)
await selectAll()
await reportPurchase('the same with all of them selected', 50)

await page.goto(`/?beside=${encodeURIComponent(shopPath)}`)
await page.getByRole('heading', { name: 'Campaign tools' }).first().waitFor({ timeout: 60_000 })
await page.getByRole('list', { name: 'Shop items' }).waitFor()
await reportPurchase('a purchase beside the Desk', 50)
await close()
