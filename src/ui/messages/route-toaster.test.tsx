import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, waitFor } from '@testing-library/react'
import { toast } from 'sonner'
import { expect, test } from 'vitest'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { RouteToaster } from './route-toaster.tsx'

test('messages leave with their screen, not with the dialog that sent them, and make room for newer ones', async () => {
  const history = createMemoryHistory({ initialEntries: ['/party?action=split'] })
  const routeTree = createRootRoute({ component: RouteToaster })
  const router = createRouter({ routeTree, history })
  await router.load()
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  const shown = () => toast.getToasts().map(({ id }) => id)
  act(() => {
    toast.success('Coins split.', { id: 'split' })
    toast.loading('Saving…', { id: 'saving' })
    toast('Ana wants to leave.', { id: 'vote', duration: Infinity })
  })
  act(() => history.replace('/party'))
  expect(shown()).toEqual(['split', 'saving', 'vote'])
  act(() => history.push('/maps'))
  expect(shown()).toEqual(['saving', 'vote'])

  for (const id of ['a', 'b', 'c', 'd']) act(() => void toast.success('Bought.', { id }))
  await waitFor(() => expect(shown()).toEqual(['saving', 'vote', 'b', 'c', 'd']))
})
