import { openLargeCampaign } from './campaign-page.ts'
import { middleTime, reportTime } from './measure.ts'

/** The whole action on years of play in a real browser: from the press on Buy to the painted result. */
const page = await openLargeCampaign()

/** What somebody feels who buys one thing after a look at the shelf, and then one thing right after another. */
async function reportPurchase(what: string, most: number): Promise<void> {
  const purchase = async (rest: number) =>
    middleTime(30, (round) =>
      page.evaluate(
        async ([rest, round]) => {
          // A row takes no press while its last purchase is still being stored.
          await new Promise((done) => setTimeout(done, round % 8 === 0 ? 1000 : rest))
          const rows = Array.from(document.querySelectorAll('main li'))
          // A hasty second press on the same button counts with the first, unless something was typed in between.
          const row = rows.filter((item) => item.textContent.includes('left'))[round % 8]
          window.dispatchEvent(new Event('input'))
          const left = row?.textContent
          const buy = row?.querySelector<HTMLElement>('[type=submit]')
          return window.pressed(
            () => buy?.click(),
            () => row?.textContent !== left,
          )
        },
        [rest, round] as const,
      ),
    )
  reportTime(what, await purchase(400), most)
  reportTime('  each right after the last', await purchase(0))
}

/** What fills a shop's page: it loads while a mouse is on the link. */
const shopPath = '/shop/shop-19'
await page.goto(shopPath)
await page.getByRole('list', { name: 'Shop items' }).waitFor({ timeout: 60_000 })

const enter = (path: string) =>
  page.evaluate(async (path) => {
    const items = () => document.querySelector('[aria-label="Shop items"] li')
    window.goTo('/')
    while (items()) await new Promise(requestAnimationFrame)
    await new Promise((done) => setTimeout(done, 500))
    return window.pressed(
      () => window.goTo(path),
      () => items() !== null,
    )
  }, path)
reportTime('opening a shop of 10,000 things', await middleTime(5, () => enter(shopPath)), 300)

await page.getByRole('group', { name: 'Counter purse' }).getByRole('combobox').selectOption('purse-0')
await reportPurchase('a purchase, from the press to the painted result', 30)

// A mouse is on a link before it presses it, and the screen loads from then on.
await page.getByRole('navigation').getByRole('link', { name: 'Party' }).first().hover()
await page.waitForTimeout(200)

const openParty = () =>
  page.evaluate(async () => {
    const goods = () => document.querySelector('[aria-label="Goods"] li')
    const find = (selector: string, name: string) =>
      Array.from(document.querySelectorAll<HTMLElement>(selector)).find(({ textContent }) =>
        textContent.startsWith(name),
      )
    find('nav a', 'Desk')?.click()
    while (goods() || find('[role="tab"]', 'Funds')) await new Promise(requestAnimationFrame)
    await new Promise((done) => setTimeout(done, 500))
    return window.pressed(
      async () => {
        find('nav a', 'Party')?.click()
        while (!find('[role="tab"]', 'Funds')) await new Promise(requestAnimationFrame)
        find('[role="tab"]', 'Funds')?.click()
      },
      () => goods() !== null,
    )
  })
reportTime('opening the party with 5,000 holdings', await middleTime(5, openParty), 300)

/** From the press on Select until every box in sight shows that all is selected. */
const selectAll = () =>
  page.evaluate(async () => {
    const find = (selector: string) => document.querySelector<HTMLElement>(selector)
    const select = () => find('.inventory .section-head button')?.click()
    const bar = () => find('[aria-label="Selected items"]')
    // Sooner, the press would count as the second half of the last one.
    await new Promise((done) => setTimeout(done, 600))
    if (bar()) select()
    await new Promise((done) => setTimeout(done, 600))
    while (bar()) await new Promise(requestAnimationFrame)
    return window.pressed(
      async () => {
        select()
        while (!bar()) await new Promise(requestAnimationFrame)
        find('[aria-label="Selected items"] input')?.click()
      },
      () => find('[aria-label="Goods"] input:checked') !== null,
    )
  })
reportTime('selecting all 5,000 holdings', await middleTime(5, selectAll), 300)

await page.goto(`/party?section=funds&beside=${encodeURIComponent(shopPath)}`)
await page.getByRole('list', { name: 'Goods' }).waitFor({ timeout: 60_000 })
await page.getByRole('list', { name: 'Shop items' }).waitFor()
await reportPurchase('a purchase beside the party and its 5,000 holdings', 40)
await selectAll()
await reportPurchase('the same with all of them selected', 40)

await page.goto(`/?beside=${encodeURIComponent(shopPath)}`)
await page.getByRole('heading', { name: 'Campaign tools' }).first().waitFor({ timeout: 60_000 })
await page.getByRole('list', { name: 'Shop items' }).waitFor()
await reportPurchase('a purchase beside the Desk', 40)
