/*
 * Feeds pieces of a page to `sayNewStatus` and reads what lands in its region. The pieces that
 * must stay silent come first, so that one wrongly said would spoil the exact match with “Saved.”.
 */
import { expect, test, vi } from 'vitest'
import { sayNewStatus } from './say-new-status.ts'

test('a message is said once that joins the page with its text, and of a new part of the page only its news', async () => {
  // The region's shadow root is closed, and its element gives no access to it. Only a spy that is
  // in place before `sayNewStatus` runs can catch it.
  const attach = vi.spyOn(Element.prototype, 'attachShadow')
  const end = sayNewStatus()
  const region: ShadowRoot = attach.mock.results[0]?.value
  const add = (html: string) => {
    const part = document.createElement('div')
    part.innerHTML = html
    document.body.append(part)
    return part.querySelector('[role]')
  }
  add('<h2>Shops</h2><p role="status">12 shops</p>')
  add('<span role="status" aria-live="off">3 found</span>')
  add('<p role="status"></p>')
  add('<p role="status">Loading…</p>')?.remove()
  const saved = add('<p role="status"><b>Saved.</b></p>')
  // Or who hears the region would hear this, too.
  await expect.poll(() => saved?.getAttribute('aria-live')).toBe('off')
  await expect.poll(() => region.textContent).toBe('Saved.')
  add('<p role="status" data-news>Your turn</p><p>30 ft</p>')
  // A sentence stays for five seconds, so the second one joins the first.
  await expect.poll(() => region.textContent).toBe('Saved.Your turn')
  // What is told there later is heard there.
  expect(saved?.hasAttribute('aria-live')).toBe(false)
  end()
  attach.mockRestore()
  document.body.replaceChildren()
})
