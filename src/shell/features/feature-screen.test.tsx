import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { AppLink } from '../links/app-link.tsx'
import { type FeatureContents, FeatureScreen } from './feature-screen.tsx'

beforeEach(emptyDevice)

/**
 * The loose type lets a test name only the features that it visits. The history begins at
 * `/features/time`, so `contents` needs a `time`.
 */
const show = (contents: object) => {
  const rootRoute = createRootRoute()
  const path = '/features/$feature'
  const component = () => <FeatureScreen contents={contents as FeatureContents} Pin={() => null} />
  const routeTree = rootRoute.addChildren([createRoute({ getParentRoute: () => rootRoute, path, component })])
  const history = createMemoryHistory({ initialEntries: ['/features/time'] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />, { wrapper: PreferencesProvider })
}

test('what a DM has half written stays when another window puts the campaign online, or takes it home', async () => {
  onTestFinished(followCampaign())
  onTestFinished(() => setRoomLink())
  show({ time: () => <input aria-label="Note" /> })
  await userEvent.type(await screen.findByLabelText('Note'), 'Half')
  // The first round puts the campaign online with a code, the second takes the link away again.
  // The DM's screen key leaves the code out, so neither round may mount the screen anew.
  for (const code of ['ROOM', undefined]) {
    const link = { joined: true, mine: true, live: true, who: '' }
    act(() => setRoomLink(code ? { ...link, code } : undefined))
    // The field is uncontrolled: its text lives in the DOM alone, and a new mount would show it
    // empty.
    expect(screen.getByLabelText<HTMLInputElement>('Note').value).toBe('Half')
  }
})

test('whoever follows a link from one feature to another by keyboard goes on there', async () => {
  onTestFinished(followCampaign())
  const contents = {
    time: () => <AppLink href="/features/properties">Configure</AppLink>,
    properties: () => 'The mill',
  }
  show(contents)
  await userEvent.click(await screen.findByRole('link', { name: 'Configure' }))
  await screen.findByText('The mill')
  // Focus may move only after the new text is there, so this waits for it instead of checking
  // once.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('main')))
})
