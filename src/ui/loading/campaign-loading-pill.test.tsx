/*
 * Drives the loading pill through the functions of the large-load module, inside a router with its
 * history in memory and on a fake clock. The tests cover when the notice appears, how it is put
 * away, and how a download is paused and resumed.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  addLargeLoadProgress,
  assertLoadNotPaused,
  continueLargeLoad,
  endLargeLoad,
  startLargeLoad,
} from '#platform/large-load.ts'
import { CampaignLoadingPill } from './campaign-loading-pill.tsx'

/**
 * It rejects, so resuming has to work even when the refresh fails.
 */
const refreshRoom = vi.fn(() => Promise.reject(new Error('offline')))

async function openPage() {
  const history = createMemoryHistory({ initialEntries: ['/maps'] })
  const routeTree = createRootRoute({ component: () => <CampaignLoadingPill refreshRoom={refreshRoom} /> })
  const router = createRouter({ routeTree, history })
  await router.load()
  render(<RouterProvider router={router as never} />)
  return history
}

/**
 * The start is flushed before the clock moves, so that a timer set in response to it falls within
 * the 250 ms.
 */
function load(bytes: number, sections = 2) {
  act(() => startLargeLoad('BRINE1', bytes, sections))
  act(() => void vi.advanceTimersByTime(250))
}

beforeEach(() => void vi.useFakeTimers())

// The load and its pause live outside the component and would otherwise reach into the next test.
afterEach(() => {
  endLargeLoad()
  continueLargeLoad()
  vi.useRealTimers()
})

test('only a large download that lasts is worth a notice, and it is never done before its end', async () => {
  await openPage()
  load(299_999)
  expect(screen.queryByRole('dialog')).toBeNull()
  load(300_000)
  screen.getByRole('dialog', { name: 'Loading your campaign… 0%/100%' })
  expect(document.activeElement?.textContent).toBe('Keep waiting')
  // 400,000 of 300,000 bytes would be 133%: the share stops at 99%, and the amount at the
  // announced size, until the load ends.
  act(() => addLargeLoadProgress(400_000, 1))
  expect(screen.getByRole('progressbar').getAttribute('aria-valuetext')).toBe('99% · 0.3 MB of 0.3 MB · 1 of 2 parts')
  act(endLargeLoad)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('who keeps waiting can work on, until the next download', async () => {
  await openPage()
  load(500_000)
  fireEvent.click(screen.getByRole('button', { name: 'Keep waiting' }))
  expect(screen.queryByRole('dialog')).toBeNull()
  screen.getByText('Loading your campaign… 0%/100%')
  act(endLargeLoad)
  // A fresh start brings the dialog back, so the earlier choice to wait held for one download.
  load(500_000)
  screen.getByRole('dialog')
})

test('going back pauses the download until it is taken up again', async () => {
  const history = await openPage()
  load(500_000)
  fireEvent.click(screen.getByRole('button', { name: 'Go back' }))
  expect(history.location.href).toBe('/?view=home')
  expect(() => assertLoadNotPaused('BRINE1')).toThrow('is paused')
  fireEvent.click(screen.getByRole('button', { name: 'Continue loading' }))
  expect(refreshRoom).toHaveBeenCalledOnce()
  // No expect is needed: while paused, this throws and fails the test.
  assertLoadNotPaused('BRINE1')
  expect(screen.queryByRole('status')).toBeNull()
})
