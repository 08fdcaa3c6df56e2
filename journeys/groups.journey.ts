/*
 * Takes a party of three through a whole separation in one page: split into three groups, a
 * player's request to move, an exchange of members and the merge. The device changes hands in
 * between through `handToPlayer` and `takeBack`, so the same page shows now the DM's side and now
 * Kaito's. What one side does is then looked for on the other, which is why the order of the steps
 * can't be changed.
 */
import { expect, test } from 'vitest'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { expectUsable } from './expect-usable.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

/**
 * `parentId` links the places into a tree, here coast, city, docks. The screens name a place below
 * the city by its path, as in "Stormport · Docks", without the region.
 */
const place = (id: string, name: string, kind: MarketLocation['kind'], parentId: string | null) => ({
  id,
  name,
  kind,
  parentId,
  description: '',
})

/** Three friends in a city with a harbour. */
const found = campaign({
  purses: ['Hemi', 'Kaito', 'Hrogvir'].map((name) => purse({ id: name.toLowerCase(), name })),
  journal: {
    market: {
      locations: [
        place('coast', 'The coast', 'region', null),
        place('city', 'Stormport', 'city', 'coast'),
        place('docks', 'Docks', 'area', 'city'),
      ],
      currentLocationId: 'city',
    },
  },
})

test('the party splits three ways, asks for a move, changes places and regroups', async () => {
  const { page } = await travel('/party?section=characters', { asDm: true, ...onPhone, campaign: found })
  const dialog = page.getByRole('dialog')
  // Presses a group's button in the row of one member. Both the split dialog and the later "Edit
  // groups…" dialog have such rows, so it serves for either.
  const goesTo = (who: string, group: string) =>
    dialog
      .getByRole('group', { name: `Group for ${who}` })
      .getByRole('button', { name: group })
      .click()

  await page.getByRole('button', { name: 'Split the party' }).click()
  await dialog.getByLabel('Group B name').fill('Scouts')
  await dialog.getByLabel('Where group B is').selectOption({ label: 'Docks · area' })
  await dialog.getByRole('button', { name: '+ Add another group (up to 6)' }).click()
  await dialog.getByLabel('Group C name').fill('Guards')
  await goesTo('Hemi', 'Scouts')
  // Hrogvir isn't moved, so each of the three groups has one member, the "1" at the end of the
  // summaries below. Guards gets no place of its own and stays in Stormport.
  await goesTo('Kaito', 'Guards')
  await atEachWidth(page, expectUsable)
  await dialog.getByRole('button', { name: 'Review split…' }).click()
  await dialog
    .getByLabel(/Hide this group's place/)
    .first()
    .check()
  await dialog.getByRole('button', { name: 'Split the party' }).click()
  await dialog.getByText('moved to Stormport · Docks').waitFor()
  await dialog.getByRole('button', { name: 'See groups' }).click()
  await page.getByRole('article', { name: 'Scouts, group B' }).getByText('Stormport · Docks').waitFor()
  await goTo(page, '/')
  await page.getByRole('region', { name: 'Party groups' }).getByText('Scouts · Stormport · Docks · 1').waitFor()

  await handToPlayer(page, 'Kaito')
  await goTo(page, '/party?section=characters')
  const own = page.getByRole('region', { name: 'Your group' })
  await own.getByText("You're with Guards").waitFor()
  // A group's place was hidden at the review, so the player reads this word where the DM reads a
  // place.
  await own.getByText('Elsewhere').waitFor()
  // Works wherever the region "Your group" is shown: it is used on the characters screen first,
  // and on the overview after the denial.
  const ask = async (place: string) => {
    await own.getByRole('button', { name: /Move your group/ }).click()
    await own.getByLabel('Where to').selectOption({ label: place })
    await own.getByRole('button', { name: 'Ask the DM' }).click()
    await own.getByText('waiting for the DM').waitFor()
  }
  await ask('The coast · region')

  await takeBack(page)
  const request = page.getByRole('article', { name: /Group move: Kaito/ })
  await request.getByRole('button', { name: 'Deny request…' }).click()
  await request.getByLabel('Reason (optional)').fill('The gates are shut')
  await request.getByRole('button', { name: 'Deny request' }).click()
  // The word may stand in more than one place, and waiting on several matches would throw without
  // `first()`.
  await page.getByText('Denied').first().waitFor()

  await page.setViewportSize(wide)
  await handToPlayer(page, 'Kaito')
  await own.getByText('denied · “The gates are shut”').waitFor()
  await goTo(page, '/?view=overview')
  await ask('The coast · region')
  await takeBack(page)
  await goTo(page, '/')
  // Asking alone moves nobody: until the DM approves, Guards are still in Stormport.
  await page.getByRole('region', { name: 'Party groups' }).getByText('Guards · Stormport · 1').waitFor()
  await atEachWidth(page, expectUsable)
  // Only the second request is counted, as the first has been answered. The space is optional
  // because the number may follow the name directly.
  await page.getByRole('link', { name: /^Review Inbox ?1/ }).click()
  await request.getByRole('button', { name: 'Approve move' }).click()
  await page.getByRole('link', { name: 'View groups' }).click()
  await page.getByRole('article', { name: 'Guards, group C' }).getByText('The coast').waitFor()

  await page.getByRole('button', { name: 'Edit groups…' }).click()
  // Scouts has nobody between these two presses, and the dialog has to bear that until the groups
  // are saved.
  await goesTo('Hemi', 'Guards')
  await goesTo('Kaito', 'Scouts')
  await dialog.getByRole('button', { name: 'Save groups' }).click()
  await page.getByRole('article', { name: 'Scouts, group B' }).getByText('Kaito').waitFor()

  await page.getByRole('button', { name: 'Merge…' }).click()
  await dialog.getByRole('checkbox', { name: /Guards/ }).check()
  await dialog.getByText('The party is whole again').waitFor()
  await dialog.getByRole('button', { name: 'Merge · regroup the party' }).click()
  // If the focus were lost it would fall to the body, whose text is that of the whole page, and
  // the comparison would fail.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Split the party into groups')
  await expect.poll(() => page.getByRole('article', { name: /, group/ }).count()).toBe(0)
})
