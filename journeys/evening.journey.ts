import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { skipOpening } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goToShop, phone, pressHastily, ropeIn, travel, wide } from './travel.ts'

const atDesk = { viewport: wide }
const onPhone = { viewport: phone, hasTouch: true, isMobile: true }

const chip = (page: Page) => page.getByRole('button', { name: /Session controls/ })
const dialog = (page: Page) => page.getByRole('dialog')
const press = (page: Page, name: string) => dialog(page).getByRole('button', { name }).click()

describe.each([
  ['a DM at a desk and a player with a phone', atDesk, onPhone],
  ['a DM with a phone and a player at a desk', onPhone, atDesk],
])('%s', (_, dmDevice, playerDevice) => {
  test('play an evening, from the days before it to its recap', async () => {
    const dm = await hostCampaign(stage().site, `evening-${Date.now()}-${Math.random()}@example.org`, dmDevice)
    const { page: player } = await travel(await readLink(dm), { before: skipOpening, ...playerDevice })
    await player.getByRole('radio', { name: 'Hemi' }).check()
    await player.getByLabel('Your name').fill('Mara')
    await player.getByRole('button', { name: 'Join room' }).click()
    await player.getByText("You're playing Hemi").waitFor()

    await chip(dm).click()
    await dialog(dm).getByLabel('Name of the next session').fill('Session 7: the toll road')
    await press(dm, 'Start session')
    await dialog(dm).getByLabel('Downtime days').fill('3')
    await press(dm, 'Preview downtime calculations')
    await dialog(dm).getByRole('region', { name: 'Downtime before this session' }).getByText('3 days').waitFor()
    expect(await findBarriers(dm)).toEqual([])
    await dialog(dm).getByLabel('I approve the downtime plan.').check()
    await pressHastily(dialog(dm).getByRole('button', { name: 'Approve downtime & start session' }))
    await dm.getByRole('button', { name: 'Session 7 · day 3. Session controls' }).waitFor()

    await dm.goto('/party?section=funds')
    await dm.getByRole('button', { name: 'Split coins from Party fund' }).click()
    await dialog(dm).getByLabel('Amount to split').fill('20 gp')
    await press(dm, 'Review split')
    await press(dm, 'Split coins')
    await dm.getByText('Coins split.').waitFor()

    await dm.goto('/features/time')
    await dm.getByRole('button', { name: 'Long rest · 8 h' }).click()
    await dm.getByText('Day 3, 08:00').waitFor()
    expect(await findBarriers(dm)).toEqual([])
    await dm.getByRole('button', { name: 'Approve & advance session time' }).click()
    await dm.getByRole('heading', { name: 'Campaign day 3 · 08:00' }).waitFor()

    await goToShop(player)
    await player.getByLabel('Paying from').getByText('4 gp').waitFor({ state: 'attached' })
    await ropeIn(player).getByRole('button', { name: 'Buy' }).click()
    await player.getByText('Purchase recorded.').waitFor()
    await player.goto('/features/bank')
    await player.getByLabel('Payment amount in copper').fill('84')
    await player.getByLabel('Payment description').fill('Stabling')
    await player.getByRole('button', { name: 'Submit request' }).click()
    await player.getByRole('listitem').filter({ hasText: 'Stabling' }).getByText('Pending').waitFor()

    await dm.goto('/features/bank')
    await dm.getByRole('button', { name: 'Approve payment' }).click()
    const paid = player.getByRole('main').getByRole('listitem').filter({ hasText: 'Stabling' })
    await paid.getByText('Approved').waitFor()

    await chip(dm).click()
    await press(dm, 'End recorded session')
    await dialog(dm).getByText('Your full records (DM only)').click()
    await dialog(dm).getByText('Hearth & Nail: bought 1 time for 2 sp.').waitFor()
    const draft = dialog(dm).getByLabel('Recap text')
    const told = await draft.inputValue()
    expect(told).toContain('4 gp to Hemi')
    expect(told).not.toContain('Hearth & Nail')
    await draft.fill(`${told}\n- Nobody paid the toll.`)
    await press(dm, 'Share with the party')
    await dialog(dm).getByText('Shared with the party on').waitFor()
    await dm.keyboard.press('Escape')
    await expect.poll(() => chip(dm).evaluate((button) => button === document.activeElement)).toBe(true)

    await player.goto('/?view=overview#sessions')
    const evening = player.getByRole('article', { name: 'Session 7: the toll road' })
    await evening.getByText('Ended').waitFor()
    await evening.getByRole('button', { name: 'Recap' }).click()
    const own = dialog(player).getByRole('region', { name: 'Your recap' })
    await own.getByText('Hearth & Nail: bought 1 time for 2 sp.').waitFor()
    await own.getByText('Coin split from Party fund: your share 4 gp.').waitFor()
    await own.getByText('3 days passed before the session.').waitFor()
    await dialog(player).getByText('Shared with the party on').waitFor()
    expect(await dialog(player).textContent()).not.toContain('Kaito')
    expect(await findBarriers(player)).toEqual([])

    await player.goto('/features/journal')
    await player.getByRole('article').getByText('Nobody paid the toll.').waitFor()
    await player.getByRole('button', { name: 'Write an entry' }).click()
    await player.keyboard.type('What I owe')
    await player.getByLabel('Journal entry text').fill('The stable, and Kaito.')
    await player.getByLabel('Attach Session 7: the toll road').check()
    expect(await findBarriers(player)).toEqual([])
    await player.getByRole('button', { name: 'Save note' }).click()
    await player.getByRole('article').getByText('Private player').waitFor()
    await player.getByRole('button', { name: /^Read attached report/ }).click()
    await press(player, 'Load this session')
    await dialog(player).getByText('Stabling').first().waitFor()
    expect(await findBarriers(player)).toEqual([])

    await dm.goto('/features/journal')
    await dm.getByRole('article').getByText('Nobody paid the toll.').waitFor()
    expect(await dm.getByText('What I owe').count()).toBe(0)
  })
})
