/*
 * Plays a page that is hidden and shown again, and collects the values handed to `note`.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useOnceInSight } from './use-once-in-sight.ts'

test('what comes to a hidden page counts as seen when the user is back, and only once', () => {
  const hidden = vi.spyOn(document, 'hidden', 'get')
  const turn = (isHidden: boolean) => {
    hidden.mockReturnValue(isHidden)
    act(() => void document.dispatchEvent(new Event('visibilitychange')))
  }
  const note = vi.fn<(value: string) => void>()
  const seen = () => note.mock.calls.flat()
  const { rerender } = renderHook((value) => useOnceInSight(value, note), { initialProps: 'old' })
  // Leaving and coming back adds nothing, since "old" was noted on mount.
  turn(true)
  turn(false)
  expect(seen()).toEqual(['old'])
  turn(true)
  // The effect runs for the new value while `hidden` is true, so the value waits for the next
  // `visibilitychange`.
  rerender('new')
  expect(seen()).toEqual(['old'])
  turn(false)
  expect(seen()).toEqual(['old', 'new'])
  hidden.mockRestore()
})
