/*
 * Mounts the map menus hook in a small router and checks it through what it renders. The tests go
 * through `openMenu`, which renders the hook, waits for its opener and calls it for the one token
 * of the fixture map. They then click, pull or press Escape, and look at the route, the pane calls
 * or the items that are left. Menus are awaited with `findBy`, since the hook loads its parts on
 * demand.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { SplitViewContext, type SplitViewState } from '#shell/panes/split-view.ts'
import { defaultSeat, type Seat } from '#storage/device/seat.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import { useMapMenus } from './use-map-menus.tsx'

/**
 * `entityId` has to match both a purse in `openMenu` and the player's `purseIds`; otherwise the
 * hook takes the player's press for one on bare ground.
 */
const token = { id: 'token', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }
const map = mapRecord('bridge', { name: 'Bridge', grid: { columns: 9, rows: 9 }, tokens: [token] })

test.each([
  ['the DM', 'Open sheet', defaultSeat, { isSheet: true, button: 2 }],
  // A Mac's Ctrl and click.
  ['the DM on a wide screen', 'Open sheet', defaultSeat, { isSheet: false, button: 0 }],
  ['a player', 'Open my sheet', { ...defaultSeat, role: 'player', purseIds: ['ana'] }, { isSheet: true, button: 2 }],
] as const)('%s opens the sheet of the character whose token it is', async (_, name, seat, { isSheet, button }) => {
  const router = await openMenu(seat, isSheet)
  const entry = await screen.findByRole('menuitem', { name })
  // The mouse button that opened the menu is let go over what rose there.
  fireEvent.pointerUp(entry, { button })
  // Looked up again on purpose: this throws if the release above has already closed the menu.
  await userEvent.click(screen.getByRole('menuitem', { name }))
  await waitFor(() => expect(router.state.location.href).toBe(characterSheetHref('ana')))
})

test('a sheet that stands beside the map already is opened there', async () => {
  // With the second pane open on the characters, the link has to go there through `navigatePane`,
  // and the router stays at its starting "/".
  const navigatePane = vi.fn()
  const view = { open: true, fullWidth: null, primaryHref: '/maps', secondaryHref: '/characters', navigatePane }
  const router = await openMenu(defaultSeat, false, view)
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Open sheet' }))
  expect(navigatePane.mock.calls).toEqual([['secondary', characterSheetHref('ana'), {}]])
  expect(router.state.location.href).toBe('/')
})

test('a finger pulls a sheet of actions down, and scrolls its list', async () => {
  await openMenu(defaultSeat, true)
  const sheet = await screen.findByRole('menu')
  // Drags 100 px down, from 300 to 400, over a list scrolled by the given amount. The same drag
  // leaves the menu open at 20 and closes it at 0.
  const pull = (scrollTop: number) => {
    sheet.scrollTop = scrollTop
    fireEvent.touchStart(sheet, { touches: [{ clientY: 300 }] })
    fireEvent.touchEnd(sheet, { changedTouches: [{ clientY: 400 }] })
  }
  pull(20)
  expect(screen.queryByRole('menu')).not.toBeNull()
  pull(0)
  await waitFor(() => expect(screen.queryByRole('menu')).toBeNull())
})

test('Escape leads out of a submenu of the sheet, and then closes it', async () => {
  await openMenu(defaultSeat, true)
  // Reads the items anew at each call, because a submenu replaces them.
  const names = () => screen.queryAllByRole('menuitem').map(({ textContent }) => textContent)
  await userEvent.click(await screen.findByRole('menuitem', { name: /^Size/ }))
  expect(names()[0]).toBe('Back')
  // `keyboard` sends its keys to the focused element, so the focus has to arrive before Escape is
  // pressed.
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Back'))
  await userEvent.keyboard('{Escape}')
  expect(names()[0]).not.toBe('Back')
  await userEvent.keyboard('{Escape}')
  expect(names()).toEqual([])
})

/**
 * Hands back the router so that a test can read its location. The hook's input is a stub cast
 * through `unknown`, with little more than these paths read; a test of another action may have to
 * add to it.
 */
async function openMenu(seat: Seat, isSheet: boolean, view?: object) {
  const camera = createMapCamera()
  const table = campaign({ purses: [purse({ id: 'ben' }), purse({ id: 'ana' })] })
  let open: ReturnType<typeof useMapMenus>['openMenu'] | undefined
  function Menus() {
    const menus = useMapMenus({
      props: { map, maps: [map], table },
      seat,
      camera,
      tools: { selection: { ids: [], select() {} }, group: {}, menu: {} },
      actions: {},
      partyPlacement: {},
      isBusy: false,
      isFree: true,
    } as unknown as Parameters<typeof useMapMenus>[0])
    // Refreshed on each render, because the opener closes over the state of the render that made
    // it.
    open = menus.openMenu
    return menus.element
  }
  const router = createRouter({
    routeTree: createRootRoute({ component: Menus, notFoundComponent: () => null }),
    history: createMemoryHistory(),
  })
  const page = <RouterProvider router={router as never} />
  render(view ? <SplitViewContext value={view as SplitViewState}>{page}</SplitViewContext> : page)
  // The router renders its route asynchronously, so there is no opener right after `render`.
  await waitFor(() => expect(open).toBeDefined())
  act(() => open?.({ x: 0, y: 0 }, 'token', isSheet))
  return router
}
