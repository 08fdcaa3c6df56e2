/*
 * Tests when the guide is offered on its own and that an answer lasts. Fake timers step up to the
 * last millisecond before the offer and then past it; the answer is checked through localStorage.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { GuideOffer } from './guide-offer.tsx'

/**
 * Has to equal the key in the component, or the stored answers here would go unnoticed.
 */
const key = 'velto.guide.offer.v3'
const offer = () => screen.queryByRole('dialog', { name: 'View the instructions?' })

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})
afterEach(() => void vi.useRealTimers())

async function pass(milliseconds: number) {
  // The dialog's script comes after the time has.
  await act(() => vi.advanceTimersByTimeAsync(milliseconds))
  await act(() => vi.dynamicImportSettled())
}

test.each([
  ['whoever has just come in', false, 1499],
  ['whoever came through the opening screen', true, 249],
])('%s is offered the guide after a while', async (_, isSettled, before) => {
  if (isSettled) sessionStorage.setItem('velto.dawn.v1', '1')
  vi.useFakeTimers()
  render(<GuideOffer />)
  // Waiting 1499 and then 1 reaches 1500 exactly; 249 and 1 reach 250.
  await pass(before)
  expect(offer()).toBe(null)
  await pass(1)
  expect(offer()).not.toBe(null)
})

test('what another window was answered meanwhile holds here', async () => {
  vi.useFakeTimers()
  render(<GuideOffer />)
  localStorage.setItem(key, 'yes')
  await pass(5000)
  expect(offer()).toBe(null)
})

test('closing the offer declines it for good', async () => {
  // With the marker the offer comes after 250 ms of real time, within the second that findByRole
  // waits by default.
  sessionStorage.setItem('velto.dawn.v1', '1')
  const user = userEvent.setup()
  const { unmount } = render(<GuideOffer />)
  await screen.findByRole('dialog', { name: 'View the instructions?' })
  await user.keyboard('{Escape}')
  expect([offer(), localStorage.getItem(key)]).toEqual([null, 'no'])
  unmount()
  vi.useFakeTimers()
  render(<GuideOffer />)
  await pass(5000)
  expect(offer()).toBe(null)
})
