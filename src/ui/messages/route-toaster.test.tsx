/*
 * Checks how messages show, leave, make room and hand on the focus, with the real router and the
 * real message library. `open` renders the toaster at an address and returns the history, by which
 * a test moves between screens. The library keeps its messages in one store outside of React, so
 * tests can send and count them without touching the component.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { toast as early, toastWithActions } from '#platform/toasts.ts'
import { RouteToaster } from './route-toaster.tsx'
import { WayOutContext } from './way-out.ts'

const findWayOut = (refusal: string) =>
  refusal.includes('downtime') ? { label: 'Review Inbox', href: '/features/review' } : undefined

async function open(address: string) {
  const history = createMemoryHistory({ initialEntries: [address] })
  const routeTree = createRootRoute({
    component: () => (
      <WayOutContext value={findWayOut}>
        <RouteToaster />
      </WayOutContext>
    ),
  })
  const router = createRouter({ routeTree, history })
  await router.load()
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  return history
}

test('what is told before anything can draw it shows as soon as it can, unless it is over by then', async () => {
  early.loading('Saving…', { id: 'save' })
  early.dismiss(early.info('Ana wants to leave.'))
  // The same id makes this replace the loading message, so a single entry is left: `save`, with
  // the type `success`.
  early.success('Saved.', { id: 'save' })
  await open('/party')
  // Readers tell only what joins a region that is there already.
  expect(screen.getByRole('region').textContent).toBe('')
  const message = (await screen.findByText('Saved.')).closest('li')
  // Readers begin with what comes first.
  await waitFor(() => expect(message?.lastElementChild?.getAttribute('aria-label')).toBe('Close message'))
  expect(early.getToasts()).toMatchObject([{ id: 'save', type: 'success' }])
  act(() => void early.dismiss())
  expect(toast.getToasts()).toEqual([])
})

test('messages leave with their screen, not with the dialog that sent them, and make room for newer ones', async () => {
  const history = await open('/party?action=split')
  const shown = () => toast.getToasts().map(({ id }) => id)
  act(() => {
    toast.success('Coins split.', { id: 'split' })
    toast.loading('Saving…', { id: 'saving' })
    toast('Ana wants to leave.', { id: 'vote', duration: Infinity })
  })
  // A replaced entry with the same path counts as the same screen, so nothing leaves. The push to
  // `/maps` is another screen: `split` goes, while a loading message and one of endless duration
  // stay.
  act(() => history.replace('/party'))
  expect(shown()).toEqual(['split', 'saving', 'vote'])
  act(() => history.push('/maps'))
  expect(shown()).toEqual(['saving', 'vote'])

  // Newest first, the list becomes d, c, b, a, vote, saving. Of those beyond the first three, only
  // `a` is of a kind that may leave.
  for (const id of ['a', 'b', 'c', 'd']) act(() => void toast.success('Bought.', { id }))
  await waitFor(() => expect(shown()).toEqual(['saving', 'vote', 'b', 'c', 'd']))
})

test('a suggestion that is taken may lead to the next one at once', async () => {
  await open('/party')
  const share = { reason: 'Players don’t see it yet.', label: 'Share it', onClick: () => {} }
  const remove = { ...share, label: 'Remove', onClick: () => toastWithActions('Removed', { next: share }) }
  act(() => toastWithActions('Placed', { next: remove }))
  fireEvent.click(await screen.findByRole('button', { name: 'Remove' }))
  // As long as a message takes to leave.
  await new Promise((done) => setTimeout(done, 300))
  // The old message has to be gone by now, and the one that its button sent must not have gone
  // with it.
  expect(screen.queryByText('Placed')).toBeNull()
  screen.getByText('Removed')
})

test('a refusal leads to where something can be done about it', async () => {
  const history = await open('/party')
  act(() => {
    // Its text lacks `downtime`, so it gets no button; a second one of the same name would make
    // the query below fail.
    toast.error('This shop is closed.')
    toast.error('Cancel the pending downtime before removing a campaign account.')
  })
  fireEvent.click(await screen.findByRole('button', { name: 'Review Inbox' }))
  expect(history.location.pathname).toBe('/features/review')
})

test('whoever is in a message keeps all of them, and goes on where they were once it is gone', async () => {
  await open('/party')
  const button = document.body.appendChild(document.createElement('button'))
  button.focus()
  act(() => void toast('Sold.', { id: 'sold', duration: Infinity }))
  const close = (await screen.findByText('Sold.')).closest('li')?.querySelector('button')
  // By Tab, one comes there from the end of the page: the library knows of nowhere to go back to.
  act(() => button.blur())
  // Focus inside the list holds up the timers: the 300 ms of the next message are over after the
  // wait of 500 ms, yet `onAutoClose` isn't called.
  act(() => close?.focus())
  const onAutoClose = vi.fn()
  act(() => void toast('Bought.', { duration: 300, onAutoClose }))
  await new Promise((done) => setTimeout(done, 500))
  expect(onAutoClose).not.toHaveBeenCalled()
  expect(document.activeElement).toBe(close)
  // The focused button vanishes with its message and the focus falls to the page's body; from
  // there it is led back to the last place outside the messages.
  act(() => void toast.dismiss('sold'))
  await waitFor(() => expect(document.activeElement).toBe(button))
  button.remove()
})

test('news that follows a refusal doesn’t lie over it', async () => {
  await open('/party')
  act(() => void toast.error('Party fund holds only 3 cp.'))
  // This newer message moves the refusal to index 1, and the list expands when its first error
  // stands above index 0. A refusal alone, at index 0, wouldn't expand it.
  act(() => void toast('Party fund paid 2 gp.'))
  const refusal = (await screen.findByText('Party fund holds only 3 cp.')).closest('li')
  await waitFor(() => expect(refusal?.dataset['expanded']).toBe('true'))
})
