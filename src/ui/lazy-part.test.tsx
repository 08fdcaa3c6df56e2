/*
 * Draws parts that can't be loaded, or not yet, beside a field that stands for the rest of the
 * screen. `openPart` sets up a failing load, a server that doesn't answer and fake timers; tests
 * then let time pass and change what the server or the load gives. The last test holds its load
 * open by hand instead.
 */
import { act, render, screen } from '@testing-library/react'
import { type ComponentType, Suspense } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { lazyPart } from './lazy-part.tsx'

const part = vi.fn<() => Promise<ComponentType<{ onClose?: () => void }>>>()
let isServerThere = false

afterEach(() => vi.useRealTimers())

async function openPart(props: { onClose?: () => void } = {}) {
  vi.useFakeTimers()
  isServerThere = false
  // Reads the variable at each request, so a test can bring the server back midway.
  vi.stubGlobal('fetch', () => Promise.resolve({ ok: isServerThere }))
  part.mockReset().mockRejectedValue(new Error('The line is down.'))
  const Part = lazyPart(part)
  const Page = () => (
    <Suspense>
      <input aria-label="Note" />
      <Part {...props} />
    </Suspense>
  )
  render(<Page />)
  await pass(0)
}

const pass = (time: number) => act(() => vi.advanceTimersByTimeAsync(time))

test('a part that can’t be loaded says so in its place, and comes once the server answers', async () => {
  await openPart()
  const note = screen.getByLabelText('Note')
  await pass(10_000)
  expect(screen.getByRole('status').textContent).toContain('It comes by itself')
  // Nobody asks for it in vain: browsers may remember that it wasn't there.
  expect(part).toHaveBeenCalledTimes(1)

  isServerThere = true
  await pass(2000)
  // The server answers while the load still fails: now a press is offered.
  screen.getByRole('button', { name: 'Load again' })
  part.mockResolvedValue(() => <p>The report</p>)
  await pass(2000)
  // The part came without that press, as it is asked for again while the server answers.
  screen.getByText('The report')
  expect(screen.queryByRole('status')).toBeNull()
  // The same element as before, so what was typed in it would still be there.
  expect(screen.getByLabelText('Note')).toBe(note)
})

test('what would lie over the screen can be closed while it is missing', async () => {
  const close = vi.fn()
  await openPart({ onClose: close })
  screen.getByRole('button', { name: 'Close' }).click()
  expect(close).toHaveBeenCalledOnce()
})

test('where an update had only seconds, the build before it is a press away', async () => {
  vi.stubGlobal('caches', { match: async () => new Response() })
  await openPart()
  // The server hasn't answered and no time has passed, so only the kept build can have brought
  // this button.
  screen.getByRole('button', { name: 'Load again' })
})

test.each([
  ['words', 'Its place'],
  ['something', () => <p>Its place</p>],
])('a part that has %s to stand there meanwhile takes nothing away while it loads', async (_, meanwhile) => {
  // Replaced by the real `resolve` once the part is first drawn. Until it is called, the load
  // stays open.
  let arrive = (_: ComponentType) => {}
  const Part = lazyPart(() => new Promise<ComponentType>((resolve) => (arrive = resolve)), meanwhile)
  render(
    <Suspense>
      <input aria-label="Note" />
      <Part />
    </Suspense>,
  )
  screen.getByLabelText('Note')
  screen.getByText('Its place')
  await act(async () => arrive(() => <p>The report</p>))
  screen.getByText('The report')
})
