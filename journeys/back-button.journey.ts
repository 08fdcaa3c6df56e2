import { expect, test } from 'vitest'
import { phone, travel } from './travel.ts'

/** The phone app's bridge, as far as the Back button needs it. */
function withBackButton(): void {
  const page = window as unknown as {
    Capacitor: object
    pressBack: () => void
    hasExited?: boolean
    navigation: { canGoBack: boolean }
  }
  page.Capacitor = {
    isNativePlatform: () => false,
    getPlatform: () => 'web',
    isPluginAvailable: () => false,
    Plugins: {
      App: {
        addListener: async (event: string, listener: (press: { canGoBack: boolean }) => void) => {
          if (event === 'backButton') page.pressBack = () => listener({ canGoBack: page.navigation.canGoBack })
          return { remove: async () => {} }
        },
        exitApp: async () => {
          page.hasExited = true
        },
      },
    },
  }
}

test('the phone’s Back button does what a thumb expects', async () => {
  const { page } = await travel('/party', { asDm: true, viewport: phone, before: withBackButton })
  const press = () => page.evaluate('pressBack()')
  const dialog = page.getByRole('dialog')

  // A browser’s own Back closes what lies over the screen first, and asks before it loses what was typed.
  const goBack = () => page.evaluate(() => window.history.back())
  // On the first page, too, which it would leave.
  await page.getByRole('button', { name: 'More for the party' }).click()
  await page.getByRole('menu').waitFor()
  await goBack()
  await page.getByRole('menu').waitFor({ state: 'hidden' })
  // So does a part of the screen go that another one led to, also after somebody loaded the page anew.
  await page.reload()
  const inventory = page.getByRole('button', { name: /^Inventory of/ }).first()
  const length = await page.evaluate('history.length')
  for (const _ of [1, 2]) {
    await inventory.click()
    await page.getByRole('button', { name: 'Payment' }).waitFor()
    // The next tab is pressed before a busy phone is where it was.
    const arrival = await page.evaluateHandle(() => {
      const now = { isOver: false }
      window.history.forward = () => {
        Reflect.deleteProperty(window.history, 'forward')
        setTimeout(() => {
          window.history.forward()
          now.isOver = true
        }, 500)
      }
      return now
    })
    await goBack()
    await inventory.waitFor()
    await page.getByRole('tab', { name: 'Pool' }).click()
    await page.getByRole('tab', { name: 'Characters' }).click()
    // Else it would go forward out of what comes next.
    await expect.poll(() => arrival.evaluate(({ isOver }) => isOver)).toBe(true)
  }
  // Each further entry would be one more press that does nothing.
  await expect.poll(() => page.evaluate('history.length')).toBe(length)
  for (const opener of ['Settings & Management', 'No session · day 0']) {
    await page.getByRole('link', { name: 'Market' }).click()
    // The header comes anew with its screen.
    const market = page.getByRole('heading', { name: 'Market', level: 1 })
    await market.waitFor()
    await page.getByRole('button', { name: opener }).click()
    await dialog.waitFor()
    await goBack()
    await dialog.waitFor({ state: 'hidden' })
    await market.waitFor()
    await goBack()
    await page.getByRole('heading', { name: 'Party', exact: true }).waitFor()
  }

  // A dialog that stood in the address takes only itself out of it, not the screen before.
  await page.getByRole('link', { name: 'Market' }).click()
  await page.getByRole('heading', { name: 'Market', level: 1 }).waitFor()
  await page.evaluate("void __TSR_ROUTER__.navigate({ href: '/party?action=give' })")
  await dialog.waitFor()
  await goBack()
  await page.waitForURL(/party(?!.*action)/)
  await goBack()
  await page.getByRole('heading', { name: 'Market', level: 1 }).waitFor()
  await goBack()
  await page.getByRole('heading', { name: 'Party', exact: true }).waitFor()

  // What covers a map on a phone goes before the map.
  await page.getByRole('link', { name: 'Maps' }).click()
  const way = page.getByRole('region', { name: 'Map and application navigation' })
  await page.getByRole('button', { name: /map navigation menu/ }).click()
  await way.waitFor()
  await goBack()
  await way.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: 'Map settings' }).waitFor()
  await goBack()
  await page.getByRole('heading', { name: 'Party', exact: true }).waitFor()

  await page.getByRole('tab', { name: 'Funds' }).click()
  await page.getByRole('button', { name: 'Payment' }).click()
  const note = page.getByLabel('Payment note')
  await note.fill('The ferry')
  await goBack()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await expect.poll(() => note.inputValue()).toBe('The ferry')
  await note.fill('')
  await dialog.waitFor()
  await press()
  await dialog.waitFor({ state: 'hidden' })

  await page.getByRole('button', { name: 'Actions for Pack mule' }).click()
  await page.getByRole('menuitem', { name: 'Remove' }).click()
  await page.getByRole('alertdialog').waitFor()
  await press()
  await page.getByRole('alertdialog').waitFor({ state: 'hidden' })
  await page.getByText('Pack mule').waitFor()

  await page.getByRole('link', { name: 'Desk' }).click()
  await page.getByRole('link', { name: 'Party', exact: true }).click()
  await page.getByRole('tab', { name: 'Funds' }).click()
  await page.getByRole('link', { name: 'Party fund' }).click()
  const gold = page.getByRole('textbox', { name: 'Gold' })
  const question = page.getByRole('alertdialog')
  await gold.fill('99')
  // The first step back stays on the screen, so the draft isn't in danger yet.
  await press()
  await page.waitForURL(({ hash }) => hash === '')
  await press()
  await question.getByRole('button', { name: 'Keep editing' }).click()
  await question.waitFor({ state: 'hidden' })
  await expect.poll(() => gold.inputValue()).toBe('99')
  await page.waitForURL('**/party?section=funds')
  // A browser is a step back while it asks: there, another press is a no, too.
  await goBack()
  await question.waitFor()
  await goBack()
  await question.waitFor({ state: 'hidden' })
  await page.waitForURL('**/party?section=funds')
  await press()
  await question.getByRole('button', { name: 'Discard changes' }).click()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  await expect.poll(() => page.evaluate('window.hasExited')).toBeUndefined()
})

test('it leaves a campaign at the second press only', async () => {
  const { page } = await travel('/party', { asDm: true, viewport: phone, before: withBackButton })
  await page.getByRole('heading', { name: 'Party', exact: true }).waitFor()
  // The second press counts for two seconds, which a busy machine may need between two words with the page.
  const hasExited = await page.evaluate('[1, 2].map(() => (pressBack(), window.hasExited === true))')
  expect(hasExited).toEqual([false, true])
  await page.getByText('Press back again to exit').waitFor()
})
