/*
 * Kills the browser in the middle of many changes and checks that the stored records still agree
 * with one another. One profile directory lives through all rounds: each round reads the records,
 * presses buttons in two windows until the crash, opens the profile again and compares. The
 * records read after one crash are the starting point of the next, so every round is judged by its
 * own changes.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { crashBrowser, openProfile } from './mortal-browser.ts'
import { readStored, type Stored } from './read-stored.ts'
import { openShop } from './travel.ts'

const crashes = 3

test('whenever the browser dies amid changes, each of them is there whole or not at all', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'coinreckoner-crash-'))
  // Processes of a killed browser may hold files for a moment longer, hence the retries.
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }))
  let before = await openAndRead(profile)
  expect(before.stored.ledger).toEqual([])
  for (let crash = 0; crash < crashes; crash += 1) {
    const recorded = await changeUntilCrash(before)
    const after = await openAndRead(profile)
    // More may be stored than was told, as the crash can fall between the saving and the notice.
    // Fewer would mean that a purchase was announced and then lost.
    expect(after.stored.ledger.length - before.stored.ledger.length).toBeGreaterThanOrEqual(recorded)
    expectWhole(before.stored, after.stored)
    before = after
  }
})

interface Opened {
  page: Page
  stored: Stored
}

async function openAndRead(profile: string): Promise<Opened> {
  const page = await openProfile(profile, '/market')
  await openShop(page)
  return { page, stored: await page.evaluate(readStored) }
}

/**
 * Buys whatever can be bought, one press after the other, while another window adds characters, until the browser dies;
 * gives how many purchases it had told as recorded by then.
 */
async function changeUntilCrash({ page, stored }: Opened): Promise<number> {
  let recorded = 0
  // Holds the crash back until at least one purchase has been announced, or a round could pass
  // without testing any.
  const bought = Promise.withResolvers<void>()
  await page.exposeFunction('tellRecorded', (count: number) => {
    recorded = count
    if (count > 0) bought.resolve()
  })
  await page.evaluate(() => {
    const { tellRecorded } = window as unknown as { tellRecorded: (count: number) => void }
    // Notices leave the page after a while, but the set keeps their elements, so each counts once
    // and the number never falls.
    const told = new Set<Element>()
    new MutationObserver(() => {
      for (const notice of document.querySelectorAll('[data-sonner-toast]'))
        if (notice.textContent.includes('Purchase recorded')) told.add(notice)
      tellRecorded(told.size)
    }).observe(document.body, { subtree: true, childList: true })
    const offers = Array.from(document.querySelectorAll('button')).filter(({ textContent }) =>
      textContent.startsWith('Buy '),
    )
    let press = 0
    // Goes round the offers: with three, the presses fall on 0, 1, 2 and 0 again.
    setInterval(() => offers[press++ % offers.length]?.click(), 15)
  })
  const second = await page.context().newPage()
  await second.goto('/party?section=funds')
  await second.getByRole('button', { name: 'Add character' }).evaluate((button: HTMLElement) => {
    setInterval(() => button.click(), 20)
  })
  // The position counts from zero, so with two such characters stored, nth(2) is the third link,
  // the first one added in this round.
  await second.getByRole('link', { name: 'New character' }).nth(newCharacters(stored).length).waitFor()
  await bought.promise
  // Any moment will do, the more different ones the better.
  await page.waitForTimeout(Math.random() * 300)
  await crashBrowser(page)
  return recorded
}

function balance({ purses }: Stored): number {
  return purses.reduce((sum, { coins }) => sum + coinsToCopper(coins), 0)
}

function newCharacters({ purses }: Stored): string[] {
  return purses.filter(({ name }) => name.startsWith('New character')).map(({ id }) => id)
}

/** Every purchase since then took its coins, its goods and its receipt, once; every character is in the history. */
function expectWhole(before: Stored, after: Stored): void {
  const lines = after.ledger.filter(({ id }) => !before.ledger.some((line) => line.id === id))
  // Compares over all purses, so it also requires that the added characters bring no coins. If the
  // new lines sum to -30, the balance must have dropped by exactly 30.
  expect(balance(after) - balance(before)).toBe(lines.reduce((sum, { copper }) => sum + copper, 0))
  const services = before.stock.filter(({ service }) => service)
  // A service leaves nothing to hold, so its lines are taken out before goods are counted.
  const goods = lines.filter(({ summary }) => !services.some(({ name }) => summary.includes(name)))
  expect(after.holdings.length - before.holdings.length).toBe(goods.length)
  // Compares the full lists and not just the new lines, so a receipt without its line fails as
  // well as a line without its receipt.
  expect(after.receipts.map(({ id }) => id).toSorted()).toEqual(after.ledger.map(({ id }) => id).toSorted())
  expect(after.events.map(({ purseId }) => purseId).toSorted()).toEqual(newCharacters(after).toSorted())
  for (const { id, name, quantity } of before.stock) {
    const left = after.stock.find((line) => line.id === id)?.quantity
    // Purchases are matched by name within the summary, so no stock name may be part of another.
    // From 5 with two bought, 3 must be left; a quantity of null stays null. The name is in the
    // compared object to show in a failure.
    const bought = lines.filter(({ summary }) => summary.includes(name)).length
    expect({ name, left }).toEqual({ name, left: quantity === null ? null : quantity - bought })
  }
}
