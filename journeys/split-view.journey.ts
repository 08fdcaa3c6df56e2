import { expect, test } from 'vitest'
import { arrive, goTo, openShop, ropeIn, travel, wide } from './travel.ts'

/** Runs in the page before the application: in Safari, a pressed button or link leaves the focus to what lies around it. */
function pressLikeSafari() {
  window.addEventListener('mousedown', (event) => {
    const control = event.target instanceof Element && event.target.closest('a, button')
    if (!control) return
    event.preventDefault()
    const around = control.parentElement?.closest<HTMLElement>('[tabindex]')
    if (around) around.focus({ preventScroll: true })
    else if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  })
}

test('two screens stand beside each other, and no draft is lost between them', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true, viewport: wide, before: pressLikeSafari })
  const left = page.getByRole('group', { name: 'Left pane: Party' })
  const right = page.getByRole('group', { name: /^Right pane/ })
  await page.getByRole('button', { name: 'Open beside' }).press('Enter')
  // Enter again at once would count as half of the first.
  await page.getByRole('menuitem', { name: 'Library' }).press('Shift')
  await page.getByRole('menuitem', { name: 'Library' }).press('Enter')
  await expect.poll(() => right.evaluate((pane) => pane === document.activeElement)).toBe(true)
  await page.getByRole('button', { name: 'Single screen' }).click()
  await page.getByRole('button', { name: 'Split view' }).click()
  await right.getByRole('heading', { name: 'Library', exact: true }).waitFor()
  // The menu leads the new pane. The other one is what somebody wanted to keep.
  for (const name of ['Library', 'Market']) {
    await page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name }).click()
    await right.getByRole('heading', { name, exact: true }).waitFor()
  }
  await left.getByRole('heading', { name: 'Party', exact: true }).waitFor()
  await openShop(right)

  // A printer gets the screen in use, whole, though its paper would be too narrow for two.
  await page.emulateMedia({ media: 'print' })
  await page.setViewportSize({ width: 794, height: 1123 })
  expect([await left.isVisible(), await right.isVisible()]).toEqual([false, true])
  await page.setViewportSize(wide)
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollHeight)).toBeGreaterThan(wide.height)
  await page.emulateMedia({ media: null })

  // What is bought on one side arrives on the other.
  await ropeIn(right).getByRole('button', { name: 'Buy' }).click()
  await left.getByText('Hempen rope, 50 ft').waitFor()

  await page.getByRole('button', { name: 'Swap panes' }).first().click()
  const party = page.getByRole('group', { name: 'Right pane: Party' })
  await party.getByRole('link', { name: 'Party fund' }).click()
  const gold = party.getByRole('textbox', { name: 'Gold' })
  await gold.fill('99')
  // What is looked up meanwhile stands beside it, unless it is on the same screen.
  for (const [name, other] of [
    ['Funds & inventory', '/shop/'],
    ['Funds & inventory', '/shop/'],
    ['Journal', '/features/journal'],
  ] as const) {
    await page.keyboard.press('Control+k')
    await page.getByRole('combobox', { name: /^Search screens/ }).fill(name)
    // On a slow device, the first ones are still those from before.
    await page.getByRole('option', { name: new RegExp(`^${name}`), selected: true }).click()
    await expect.poll(() => page.getByRole('combobox', { name: /^Search screens/ }).count()).toBe(0)
    await arrive(page)
    await expect.poll(() => page.url()).toContain(other)
  }
  await page.getByRole('group', { name: 'Left pane: Journal' }).waitFor()
  await expect.poll(() => gold.inputValue()).toBe('99')
  const question = page.getByRole('alertdialog')

  for (const leave of [
    () => party.getByRole('button', { name: 'Close this pane' }).click(),
    () => page.getByRole('button', { name: 'Swap panes' }).first().click(),
    async () => {
      await party.getByRole('button', { name: /Choose another screen/ }).click()
      await page.getByRole('menuitem', { name: 'DM Desk' }).click()
    },
  ]) {
    await leave()
    await question.getByText('Discard unsaved Party fund coin changes and leave this view?').waitFor()
    await question.getByRole('button', { name: 'Keep editing' }).click()
    await question.waitFor({ state: 'hidden' })
    await expect.poll(() => gold.inputValue()).toBe('99')
    expect(new URL(page.url()).searchParams.get('beside')).toMatch(/^\/party/)
  }

  await party.getByRole('button', { name: 'Close this pane' }).click()
  await question.getByRole('button', { name: 'Discard changes' }).click()
  await party.waitFor({ state: 'hidden' })
  expect(new URL(page.url()).searchParams.has('beside')).toBe(false)

  // Players have fewer screens, in both panes.
  await goTo(page, '/party')
  await page.getByRole('button', { name: 'Preview as player' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Kaito' }).click()
  await page.getByText('Previewing as Kaito').waitFor()
  await page.getByRole('button', { name: 'Split view' }).click()
  await right.getByRole('heading', { name: 'Home', exact: true }).waitFor()
  await page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name: 'Market' }).click()
  await right.getByRole('heading', { name: 'Not available in preview' }).waitFor()
})
