import { expect, test } from 'vitest'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { playedCampaign } from '#model/testing/random/played-campaign.ts'
import { featureRegistry } from '#shell/links/feature-registry.ts'
import { readStored, type Stored } from './read-stored.ts'
import { createDmAccount } from './dm-account.ts'
import { stage } from './stage.ts'
import { goTo, phone, travel, wide } from './travel.ts'

const screens = ['/party?section=funds', ...Object.keys(featureRegistry).map((id) => `/features/${id}`)]
const pressesEach = 15
const million = 1_000_000

/** What somebody may choose by mistake. */
const files = [
  ['nothing.png', ''],
  ['no-picture.webp', 'Not a picture'],
  ['null.json', 'null'],
  ['list.json', '[]'],
  ['goods.csv', 'Name,Price\nRope,1 gp'],
  ['no-book.pdf', '%PDF-'],
] as const

/** What no page should ever say. */
const nonsense = /.{0,40}(\bundefined\b|\bNaN\b|\[object Object\]|Invalid Date|Something went wrong).{0,40}/

test.each([
  ['a wide window', wide, 1],
  ['a phone', phone, 2],
])(
  'whatever is pressed and typed on any screen in %s, all of them answer, and money agrees with its ledger',
  async (_, viewport, seed) => {
    const chance = new Chance(seed)
    const trail: string[] = []
    const campaign = playedCampaign()
    // What the server refuses, the browser calls an error, too.
    const expectedFault = /the server responded with a status of 4|ERR_NAME_NOT_RESOLVED/
    // The rooms that other journeys left would lead out of the campaign, too.
    const account = await createDmAccount(stage().site, `anywhere-${seed}@example.org`)
    const { page } = await travel('/party', { asDm: true, account, campaign, viewport, expectedFault })
    page.on('dialog', (dialog) => void dialog.accept().catch(() => {}))
    page.on('filechooser', (chooser) => {
      const [name, text] = files[trail.length % files.length] ?? files[0]
      trail.push(`chose ${name}`)
      // Where the page has gone on meanwhile, nobody waits for it.
      void chooser.setFiles({ name, mimeType: '', buffer: Buffer.from(text) }).catch(() => {})
    })
    const before = unaccounted(await page.evaluate(readStored))
    for (const screen of screens) {
      await goTo(page, screen)
      trail.push(screen)
      for (let press = 0; press < pressesEach; press += 1) {
        trail.push(
          await page
            .evaluate(pressSomething, [chance.below(million), chance.below(million)] as const)
            .catch((cause: unknown) =>
              Promise.reject(new Error(`At ${page.url()}: ${trail.slice(-20).join(' · ')}`, { cause })),
            ),
        )
        const [said] = nonsense.exec(await page.evaluate(() => document.body.innerText)) ?? []
        expect(said && [said, ...trail.slice(-20)]).toBeUndefined()
      }
    }
    await page.goto('/party')
    await page.getByRole('heading', { level: 1 }).waitFor()
    expect(unaccounted(await page.evaluate(readStored))).toMatchObject(before)
  },
)

/** How much each character has that the ledger doesn't explain. */
function unaccounted({ purses, ledger, ended }: Stored) {
  return Object.fromEntries(
    purses.map(({ id, coins }) => {
      const lines = [...ended, ...ledger].filter(({ purseId }) => purseId === id)
      return [id, lines.reduce((rest, { copper }) => rest - copper, coinsToCopper(coins))]
    }),
  )
}

/** Runs in the page: presses whatever the number comes to, or types into it; says what that was. */
async function pressSomething([which, what]: readonly [number, number]): Promise<string> {
  // These lead out of the campaign, or to the browser's own windows; the ledger of a room's evening goes to its archive.
  const elsewhere =
    /sign out|delete|start over|erase|download|print|install|disconnect|end play|close room|hand .*device|open campaign|restore|resume .*campaign|reopen as|go on as/i
  const things =
    'button:enabled, summary, a[href^="/"]:not([download], [target]), input:enabled:not([type=file]), textarea:enabled, select:enabled'
  const nameOf = (element: HTMLElement) => (element.ariaLabel ?? element.textContent).replaceAll(/\s+/g, ' ').trim()
  const within = (place: Element | null | undefined) =>
    Array.from(place?.querySelectorAll<HTMLElement>(things) ?? []).filter(
      (element) => element.checkVisibility() && !elsewhere.test(nameOf(element)),
    )
  const front = Array.from(document.querySelectorAll('[role=dialog], [role=alertdialog], [role=menu], [role=listbox]'))
  const choices = [front.findLast((each) => each.checkVisibility()), document.querySelector('main'), document.body]
    .map(within)
    .find(({ length }) => length > 0)
  // What changes something is one button among many.
  const acts = choices?.filter((element) =>
    /^(buy|sell|give|pay|take|send|split|approve|add|save|create)/i.test(nameOf(element)),
  )
  const among = what % 3 === 0 && acts?.length ? acts : choices
  const chosen = among?.[which % among.length]
  if (!chosen) return 'nothing to press'
  // React hears only of what its own setter didn't write.
  const write = (field: HTMLElement, value: string) => {
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field) as object, 'value')?.set?.call(field, value)
    field.dispatchEvent(new Event(field instanceof HTMLSelectElement ? 'change' : 'input', { bubbles: true }))
  }
  // What is sent blank gets no further than the first field that has to be filled in.
  if (among === acts)
    for (const field of chosen.closest('form, [role=dialog], section')?.querySelectorAll('input, select') ?? []) {
      if (field instanceof HTMLSelectElement) write(field, field.value || (field.options[1]?.value ?? ''))
      else if (field instanceof HTMLInputElement && /^(text|number)$/.test(field.type) && field.role !== 'combobox')
        write(field, field.value || String(1 + (what % 7)))
    }
  const isText =
    chosen instanceof HTMLTextAreaElement || (chosen instanceof HTMLInputElement && !/box|radio/.test(chosen.type))
  if (isText || chosen instanceof HTMLSelectElement) {
    const texts = ['', '0', '-1', '3', '12', '999999999999', '0.5', '1,5', '5 gp', 'Zoë 🐉', 'x'.repeat(300)]
    const values = chosen instanceof HTMLSelectElement ? Array.from(chosen.options, ({ value }) => value) : texts
    const value = values[what % values.length] ?? ''
    write(chosen, value)
  } else chosen.click()
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 30)))
  return `${chosen.tagName} ${nameOf(chosen).slice(0, 60)}`
}
