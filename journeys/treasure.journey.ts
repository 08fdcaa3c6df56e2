/*
 * Follows found items from the party's fund through the treasure pool to their new owners. The
 * first test does it on the DM's device, with dice totals typed in by hand, so that winners,
 * receipt and fairness figures can be foretold to the copper. The second starts with the items
 * already in the pool and lets two players claim from phones in a room, where the app rolls and
 * either may win. Both begin with the same campaign: five arrows at 120 copper and a wand at 4000.
 */
import { expect, test } from 'vitest'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, phone, travel, wide } from './travel.ts'

/** Three friends, and what they found. */
const found = campaign({
  purses: [
    purse({ id: 'fund', name: 'Party fund', kind: 'party' }),
    ...['Ana', 'Ben', 'Cleo'].map((name) => purse({ id: name.toLowerCase(), name, control: 'player' })),
  ],
  holdings: [
    holding({ id: 'arrows', name: 'Silver arrow', purseId: 'fund', quantity: 5, unitCopper: 120 }),
    holding({ id: 'wand', name: 'Wand of frost', purseId: 'fund', unitCopper: 4000 }),
  ],
  shops: [],
  stock: [],
})
// Ana and Ben both need arrows and share the five, three to Ana's higher roll and two to Ben. Cleo
// gets the wand by a tie-break. That makes 360, 240 and 4000 copper, which the receipt and the
// fairness page have to repeat.
test('what the party found is claimed, rolled for at the table, and counted', async () => {
  const { page, openWindow } = await travel('/party?section=funds', { asDm: true, ...onPhone, campaign: found })
  for (const name of ['Silver arrow', 'Wand of frost']) {
    await page.getByRole('button', { name: `Actions for ${name}` }).click()
    await page.getByRole('menuitem', { name: 'Move to pool' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Move to pool' }).click()
    // The next item's menu is opened only after the question about this one has gone.
    await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  }

  // Lots are counted by holding, not by piece: two here, though they contain six items.
  await page.getByRole('tab', { name: 'Treasure pool, 2 lots' }).click()
  const lot = (name: string) => page.getByRole('article', { name })
  const unfold = (name: string) => page.getByRole('button', { name: `Claims on ${name}` }).click()
  // Nobody claimed it yet: it is the DM who gives it to somebody.
  await unfold('Wand of frost')
  await lot('Wand of frost').getByRole('link', { name: 'Resolve this item' }).click()
  await page.getByRole('radio', { name: 'One at a time', checked: true }).waitFor()
  // The link has to bring its item along, so the wand is already chosen.
  await expect.poll(() => page.getByLabel('Item to resolve').inputValue()).toBe('wand')
  // Before the DM has confirmed it, the first claim comes in.
  await page.getByLabel("Someone else (DM's choice)").selectOption({ label: 'Ana (not marked)' })
  // A second window puts in a claim while the first has a decision half made. The choice of Ana
  // must outlast that change, which the two waits on the first window check.
  const atTable = await openWindow('/party?section=pool')
  const wand = atTable.getByRole('article', { name: 'Wand of frost' })
  await atTable.getByRole('button', { name: 'Claims on Wand of frost' }).click()
  await wand.getByLabel('Claim for').selectOption('Ben')
  await wand.getByRole('radio', { name: 'Need' }).click()
  await page.getByRole('heading', { name: '1 waiting for you' }).waitFor()
  await page.getByText('1 item leaves the treasure pool and goes to Ana.').waitFor()
  await atTable.close()
  // More than there are is a slip: nobody gets the one from before it.
  await page.getByRole('textbox', { name: 'How many for Ana' }).fill('2')
  // There is one wand, so 2 can't be given. Had the earlier amount of one been used instead, the
  // wand would be gone, and neither the claims below nor the six items to resolve would come out.
  await page.getByRole('button', { name: 'Resolve Wand of frost' }).click()
  await page.goBack()
  await unfold('Silver arrow')
  await unfold('Wand of frost')
  for (const [name, item, choice] of [
    ['Ana', 'Silver arrow', 'Need'],
    ['Ben', 'Silver arrow', 'Need'],
    ['Cleo', 'Silver arrow', 'Greed'],
    ['Ben', 'Wand of frost', 'Need'],
    ['Cleo', 'Wand of frost', 'Need'],
  ] as const) {
    await lot(item).getByLabel('Claim for').selectOption(name)
    await lot(item).getByRole('radio', { name: choice }).click()
    // The choice has to be taken in before the loop selects the next person in the same form. The
    // wait after it checks that the claim is also listed under the right name.
    await lot(item).getByRole('radio', { name: choice, checked: true }).waitFor()
    await lot(item).getByRole('listitem').filter({ hasText: name }).getByText(choice).waitFor()
  }
  await atEachWidth(page, expectUsable)

  await page.getByRole('link', { name: 'Resolve claims in Review Inbox' }).click()
  await page.getByRole('button', { name: 'Pen & Paper' }).click()
  // Five arrows and one wand.
  const resolve = page.getByRole('button', { name: 'Resolve 6 items' })
  await page.getByLabel("Ben's d100 for Wand of frost").focus()
  // Four rolls are missing, not five: with two who need the arrows, Cleo's greed gets no roll. The
  // hint has to begin more than 60 pixels above the lower edge of the phone while a field has the
  // focus. Without a box there is no number to compare, and the check fails.
  const why = await page.getByText('Enter 4 more d100 totals').boundingBox()
  expect(why?.y).toBeLessThan(phone.height - 60)
  const roll = (who: string, item: string, total: number) =>
    page.getByLabel(`${who} for ${item}`, { exact: true }).fill(String(total))
  await roll("Ana's d100", 'Silver arrow', 80)
  await roll("Ben's d100", 'Silver arrow', 9)
  await roll("Ben's d100", 'Wand of frost', 55)
  await roll("Cleo's d100", 'Wand of frost', 55)
  // All four totals are in, but 55 against 55 leaves the wand undecided, so the button stays
  // locked until the tie-break.
  await expect.poll(() => resolve.isDisabled()).toBe(true)
  await roll("Ben's tie-break d100", 'Wand of frost', 31)
  await roll("Cleo's tie-break d100", 'Wand of frost', 32)
  await atEachWidth(page, expectUsable)
  await page.setViewportSize(wide)
  await resolve.click()
  const receipt = page.getByRole('region', { name: 'Treasure pool resolution receipt' })
  // 5 × 120 + 4000 = 4600 copper, or 46 gp.
  await receipt.getByText('6 items · 46 gp recorded value').waitFor()
  await receipt.getByRole('listitem').filter({ hasText: 'Wand of frost' }).getByText('Cleo').waitFor()

  await receipt.getByRole('link', { name: 'Back to the pool' }).click()
  await page.getByRole('tab', { name: 'Fairness' }).click()
  // The average is 4600 / 3, about 1533 copper. Ben's two arrows are worth 240, which leaves him
  // 1293 behind.
  await page.getByRole('link', { name: 'Ben: total 2 gp, 4 sp; 12 gp, 9 sp, 3 cp behind the average' }).waitFor()
  await atEachWidth(page, expectUsable)
  await page.getByRole('link', { name: 'Ana: total 3 gp, 6 sp' }).click()
  await page.getByText('Treasure pool · Silver arrow × 3').waitFor()
  await page.getByText('0 cp in coins + 3 gp, 6 sp in items = 3 gp, 6 sp.').waitFor()
})

test('players claim from their own phones, and the DM gives it to one of them', async () => {
  const account = await createDmAccount(stage().site, 'treasure@example.org')
  const pool = { at: 1, source: 'dm' } as const
  // Makes new holdings with the pool mark and leaves the shared campaign as it is, since the other
  // test needs them outside the pool.
  const pooled = { ...found, holdings: found.holdings.map((one) => ({ ...one, pool })) }
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: pooled })
  await startRoom(dm)
  const link = await readLink(dm)
  // Both join at the same time; the order of the names is kept in the resulting list.
  const players = await Promise.all(['Ana', 'Ben'].map((name) => joinRoom(link, name, onPhone)))
  for (const player of players) {
    await goTo(player, '/party?section=pool')
    const claim = player.getByRole('radiogroup', { name: /claim on Wand of frost$/ })
    await claim.getByRole('radio', { name: 'Need' }).click()
    await player.getByText('Your claim: Need').waitFor()
  }
  await goTo(dm, '/features/review')
  // Only the wand has claims, so one item is resolved and the arrows stay.
  await dm.getByRole('button', { name: 'Roll and resolve 1 item' }).click()
  const receipt = dm.getByRole('region', { name: 'Treasure pool resolution receipt' })
  // Both claimed by need and the roll is left to the app, so either name is right, but it has to
  // stand alone in its element.
  await receipt.getByText(/^(Ana|Ben)$/).waitFor()
  // The players' pages still show the pool and aren't loaded again: the five arrows left over have
  // to appear there by themselves.
  for (const player of players) await player.getByText('5 items waiting').waitFor()
})
