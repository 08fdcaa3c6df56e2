import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, phone, travel } from './travel.ts'

/** Puts another text in the place of each one, as Chrome does that translates a page. This one only raises its voice. */
function translate() {
  const translateAll = () => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    const found: Text[] = []
    // Collects first and replaces later: a walker whose current node has left the page finds no
    // way on.
    while (texts.nextNode()) found.push(texts.currentNode as Text)
    for (const text of found) {
      // Skipping what lies in a `font` also skips its own work. Otherwise each round would wrap
      // the texts again, and the observer would never come to rest.
      if (
        !text.data.trim() ||
        text.parentElement?.closest('font, script, style, textarea, [translate=no], .notranslate')
      )
        continue
      const outer = document.createElement('font')
      outer.appendChild(document.createElement('font')).textContent = text.data.toUpperCase()
      // The old text node is now outside the page. Whoever still holds it and writes to it changes
      // nothing that can be seen.
      text.replaceWith(outer)
    }
  }
  let soon = 0
  // Each change starts the 20 ms anew, so a burst of them is translated once, when it is over. The
  // translation is a change as well, and the round after it finds nothing to do.
  const observer = new MutationObserver(() => {
    clearTimeout(soon)
    soon = window.setTimeout(() => document.body && translateAll(), 20)
  })
  // Watches the document, since there may be no body yet when this runs.
  observer.observe(document, { childList: true, subtree: true, characterData: true })
}

/** The same as Firefox does it: the texts of an element become one, and those that are left over go. */
function translateInPlace() {
  const join = (element: Element) => {
    const nodes = Array.from(element.childNodes)
    const isText = (node?: Node) => node instanceof Text
    // A text is done if it follows no other text and is in capitals already. Once this holds for
    // all children, the element is left alone, which ends the rounds that its own changes set off.
    const isDone = (node: Node, index: number) =>
      !isText(node) || (!isText(nodes[index - 1]) && node.textContent === node.textContent?.toUpperCase())
    if (nodes.every(isDone) || element.closest('script, style, textarea, [translate=no], .notranslate')) return
    const texts = nodes.filter(isText)
    const said = nodes.map((node) => node.textContent?.toUpperCase() ?? '')
    // Everything goes out and comes back in the old order. Elements return as the same nodes, so
    // their listeners stay.
    for (const node of nodes) node.remove()
    for (const [index, node] of nodes.entries()) {
      if (!isText(node)) element.append(node)
      else if (!isText(nodes[index - 1])) {
        // With "Pay ", "300", an element and " gp", the first run ends at 2 and becomes "PAY 300";
        // the last finds no end, −1, and takes the rest. Nodes are handed out in turn, so " GP"
        // lands in the one that held "300", and the node of " gp" stays outside.
        const end = nodes.findIndex((each, place) => place > index && !isText(each))
        const text = texts.shift() as Text
        text.data = said.slice(index, end < 0 ? undefined : end).join('')
        element.append(text)
      }
    }
  }
  let soon = 0
  const observer = new MutationObserver(() => {
    clearTimeout(soon)
    soon = window.setTimeout(() => document.body?.querySelectorAll('*').forEach(join), 20)
  })
  observer.observe(document, { childList: true, subtree: true, characterData: true })
}

test.each([
  ['Chrome', translate],
  ['Firefox', translateInPlace],
])(
  'where %s translates the pages, a room begins, somebody joins it, and sums are the new ones',
  async (name, translate) => {
    // `translate` is the function of the row here and hides the one above. The name in the address
    // keeps the two accounts apart on the same site.
    const dm = await hostCampaign(stage().site, `translated-${name}@example.org`, { before: translate })
    const { page: jo } = await travel(await readLink(dm), { viewport: phone, before: translate })
    await jo.getByRole('button', { name: / to continue/ }).click()
    await jo.getByRole('radio', { name: 'Kaito' }).check()
    await jo.getByLabel('Your name').fill('Jo')
    await jo.getByRole('button', { name: 'Join room' }).click()
    // Playwright compares plain texts without regard to case, so this finds the sentence in
    // capitals, too.
    await jo.getByText("You're playing Kaito").waitFor()

    await goTo(dm, '/party?action=pay')
    const dialog = dm.getByRole('dialog')
    await dialog.getByLabel('Payment amount').fill('300 gp')
    await dialog.getByLabel('Payment note').fill('A debt')
    await dialog.getByRole('button', { name: 'Receive funds' }).click()
    await dm.getByText('Party fund received 300 gp.').first().waitFor()
    await dialog.getByRole('button', { name: 'Close' }).click()
    // 47 gp and 300 gp make 347. The second look rules out that the old sum still stands
    // somewhere; `\b` keeps it from finding the 47 within 347.
    await expect.poll(() => dm.getByRole('main').innerText()).toMatch(/347\s*GP/)
    await expect.poll(() => dm.getByRole('main').innerText()).not.toMatch(/\b47\s*GP/)
  },
)

// An option without a value of its own gives its text, which a translator changes. So the choices
// are made here by the translated words, and what comes of them has to be the application's own
// value.
test('in a browser that translates the pages, a list gives what was chosen, not how it reads', async () => {
  const resources = [{ name: 'Focus', current: 1, max: 1, recovery: 'long' as const }]
  const { page } = await travel('/characters', {
    asDm: true,
    before: translate,
    campaign: campaign({ purses: [purse({ id: 'ada', name: 'Ada', sheet: { ...blankCharacterSheet(), resources } })] }),
  })
  await page.getByRole('link', { name: 'Ada' }).click()
  await page.getByLabel('Initiative +0 mode').selectOption('ADVANTAGE')
  await page.getByRole('button', { name: 'Initiative' }).click()
  // Two dice before the bonus show that the advantage was understood, not just displayed.
  await page
    .getByText(/^\d+, \d+ \+0 · advantage$/i)
    .first()
    .waitFor()

  await page
    .getByRole('button', { name: /^Manage/i })
    .first()
    .click()
  const recovery = page.getByLabel('Focus recovery')
  await recovery.selectOption('SHORT')
  await page.getByRole('button', { name: 'Save character' }).click()
  await page.getByText('Character saved to this campaign.').waitFor()
  await page.reload()
  await page.getByText('Focus').first().waitFor()
  await page
    .getByRole('button', { name: /^Manage/i })
    .first()
    .click()
  // The campaign began with `long`, and the page was loaded anew, so `short` can only come from
  // what was saved.
  await expect.poll(() => recovery.inputValue()).toBe('short')
})
