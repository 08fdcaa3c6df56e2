/*
 * Checks where the focus is after Tab when a heading has it and the first button may be scrolled
 * away. The test DOM lays nothing out, so each case sets the boxes and the hit test by hand.
 */
import { fireEvent } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { goOnInSight } from './go-on-in-sight.ts'

test.each([
  ['what was scrolled away is passed over', -200, false, 'seen'],
  ['what is in sight comes by itself', 40, false, 'place'],
  ['whoever pressed there goes on there', -200, true, 'place'],
])('%s', (_, top, isPressed, expected) => {
  onTestFinished(goOnInSight())
  document.body.innerHTML =
    '<main><h2 id="place" tabindex="-1">Quest</h2><button id="first"></button><button id="seen"></button></main>'
  const find = (id: string) => document.getElementById(id) ?? expect.unreachable()
  // With top at -200, the first button ends at -160, above the window, while the other spans 90 to
  // 130. With top at 40, nothing was passed, so the handler leaves Tab to the browser, and the
  // simulated key moves no focus.
  for (const [id, at] of [['first', top] as const, ['seen', 90] as const]) {
    const box = new DOMRect(0, at, 40, 40)
    vi.spyOn(find(id), 'getBoundingClientRect').mockReturnValue(box)
    vi.spyOn(find(id), 'getClientRects').mockReturnValue([box] as unknown as DOMRectList)
  }
  document.elementFromPoint = () => find('seen')
  find('place').focus()
  if (isPressed) fireEvent.pointerDown(find('place'))
  fireEvent.keyDown(find('place'), { key: 'Tab' })
  expect(document.activeElement?.id).toBe(expected)
})
