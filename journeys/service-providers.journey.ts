/*
 * Walks a DM with a phone through offering services and answering a request for one.
 * `setUpServices` creates the three providers and counts its taps; the test then gives the inn a
 * rumour, asks the sage about a ring, and answers from the review page. The answer must finally
 * show up in the conversation where the question was asked.
 */
import { expect, test } from 'vitest'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { harbour, setUpServices } from './service-town.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, phone, travel } from './travel.ts'

test('with a thumb, the DM sets up an inn, a sage and a scribe, and answers what is asked there', async () => {
  const account = await createDmAccount(stage().site, 'providers@example.org')
  const { page: dm } = await travel('/shop/shop#services', { asDm: true, account, campaign: harbour, ...onPhone })
  // Three minutes leave nine seconds for each.
  const presses = await setUpServices(dm)
  // The helper counts one tap to begin and five for each of three providers: 1 + 3 × 5 = 16, four
  // below the limit.
  expect(presses).toBeLessThanOrEqual(20)

  const inn = dm.getByRole('article', { name: 'Inn · Maro' })
  await inn.getByRole('button', { name: 'Configure Inn' }).tap()
  await inn.getByRole('button', { name: 'Add rumour' }).tap()
  await inn.getByRole('button', { name: /^A new rumour/ }).tap()
  await inn.getByLabel('Teaser (players see this)').fill('Somebody buys old sea charts.')
  await inn.getByLabel('Full text (DM only until bought)').fill('It is the harbour master.')
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await inn.getByRole('button', { name: 'Save provider' }).tap()
  await inn.getByText('1 rumour for sale.').waitFor()
  await expect.poll(() => dm.evaluate(() => document.documentElement.scrollWidth)).toBe(phone.width)

  await goTo(dm, '/features/npcs?npc=elspeth')
  // The replies build on one another, so their order matters. The second pattern lets a digit
  // stand before the bracket.
  for (const reply of [/What is this thing/, /^\d?\s*\[Identify/, /This one/])
    await dm.getByRole('button', { name: reply }).tap()
  await dm.getByText("Sent to the DM's queue.").waitFor()

  await goTo(dm, '/features/review')
  const request = dm.getByRole('article', { name: 'Service request: Ana, Identify Odd ring' })
  await request.getByLabel(/^What Elspeth says/).fill('It remembers every hand that wore it.')
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await request.getByRole('button', { name: 'Answer · charge 50 gp' }).tap()
  // Looks for the new state by the start of the name. `request` couldn't tell, as a plain string
  // matches anywhere in a name.
  await dm.getByRole('article', { name: /^Approved: Service request/ }).waitFor()
  await goTo(dm, '/features/npcs?npc=elspeth')
  await dm.getByText('It remembers every hand that wore it.').first().waitFor()
})
