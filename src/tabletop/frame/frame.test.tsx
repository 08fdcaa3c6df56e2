/*
 * Checks the frame around the map in two ways: functions for layout, arrow keys and search get
 * plain values, while rails, panels and the title bar are rendered and worked by pointer, keyboard
 * and Back. Small builders make tools, results and maps, so that a case states only the fields it
 * cares about. Tool names and local storage outlast a test, so names are hidden before each one
 * and storage is cleared after it. Tests that replace timers, window sizes or DOM methods put them
 * back when they finish.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Radio, Ruler } from 'lucide-react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { mapRecord } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { inHaste, unhurried } from '#platform/testing/unhurried.ts'
import { runBackHandlers } from '#shell/back/back-layers.ts'
import { takeEarlyKeys } from '#shell/palette/early-search.tsx'
import { getPaletteState } from '#shell/palette/palette-state.ts'
import { PlayRail, type RailTool } from './map-rail.tsx'
import { findOnMaps, type MapSearchResult } from './map-search.tsx'
import { MapTitleBar } from './map-title-bar.tsx'
import { SoughtContext } from '#ui/controls/fold-section.tsx'
import { MapWorkspaceFrame } from './map-workspace-frame.tsx'
import { SettingsDrawer } from './settings-drawer.tsx'
import { SidePanel } from './side-panel.tsx'
import { mapToolLayout } from './tool-layout.ts'
import { setToolNames, useNamesShown } from './tool-names.ts'
import { rovingToolIndex } from './use-roving-tools.ts'
import { useTitleBar } from './use-title-bar.ts'

beforeEach(() => setToolNames('hidden'))
afterEach(() => localStorage.clear())

// Height counts as well as width: 1000 wide is 'desktop' at 800 high but 'short' at 700, and 820 ×
// 1100 is a 'phone' although it is wider than the 'landscape' of 800 × 500.
test.each([
  ['desktop', 1000, 800],
  ['short', 1000, 700],
  ['landscape', 800, 500],
  ['landscape', 700, 550],
  ['phone', 550, 550],
  ['phone', 360, 340],
  ['phone', 600, 900],
  ['phone', 820, 1100],
  ['desktop', 1024, 1300],
])('the tools stand as on a %s in a room of %i × %i', (layout, width, height) => {
  expect(mapToolLayout(width, height)).toBe(layout)
})

// With four tools the indexes run from 0 to 3 and wrap around: down from 3 gives 0, up from 0
// gives 3. An arrow across the toolbar's direction gives undefined. From -1, ArrowDown leads to 1
// and not to 0, so a start outside the tools counts as the first of them.
test.each([
  ['ArrowDown', 'vertical', 3, 0],
  ['ArrowUp', 'vertical', 0, 3],
  ['ArrowLeft', 'vertical', 1, undefined],
  ['ArrowRight', 'horizontal', 1, 2],
  ['End', 'horizontal', -1, 3],
  ['ArrowDown', 'vertical', -1, 1],
] as const)('%s on a %s toolbar leads from tool %i to %s', (key, orientation, from, to) => {
  expect(rovingToolIndex(4, from, key, orientation)).toBe(to)
  // Without tools there is no index to give, whatever the key.
  expect(rovingToolIndex(0, from, key, orientation)).toBeUndefined()
})

test.each([
  ['shown', 'shown'],
  ['hidden', 'hidden'],
  ['yes', 'first-use'],
])('the kept word "%s" shows names as %s', async (kept, state) => {
  localStorage.setItem('coinreckon.map.toolNames.v1', kept)
  // The word is stored first and the modules are dropped after it, so that the fresh import starts
  // from storage and not from the 'hidden' that `beforeEach` set.
  forgetModules()
  const { useToolNames } = await import('./tool-names.ts')
  // Imported after the reset as well, so that renderer and hook come from the same round of
  // modules; a hook of one copy of React fails under the renderer of another.
  const { render: draw } = await import('@testing-library/react')
  draw(<Said use={useToolNames} />)
  expect(screen.getByRole('status').textContent).toBe(state)
})

// Names are switched on and the height is 950 in both rows, so the width alone decides.
test.each([
  [1024, 'true'],
  [960, 'false'],
])('a window of %i pixels has room for the names of tools beside the map: %s', (width, hasRoom) => {
  vi.spyOn(window, 'innerWidth', 'get').mockReturnValue(width)
  vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(950)
  onTestFinished(() => void vi.restoreAllMocks())
  setToolNames('shown')
  render(<Said use={() => String(useNamesShown())} />)
  expect(screen.getByRole('status').textContent).toBe(hasRoom)
})

/**
 * Calls the hook during a render, as hooks require, and puts its answer in an `output`, which the
 * tests find by its implicit role `status`.
 */
function Said({ use }: { use: () => string }) {
  return <output>{use()}</output>
}

/**
 * The label doubles as `key`, so results in one list need different labels.
 */
const result = (label: string, more: Partial<MapSearchResult> = {}): MapSearchResult => ({
  key: label,
  label,
  kind: 'Shop',
  context: 'Oldwater',
  mapId: 'town',
  ...more,
})

test('a search looks at name, kind and place, and gives forty at most', () => {
  const entries = [result('Smithy'), result('Marl', { kind: 'Map', context: 'regional' })]
  // The words may match in different fields and in either case: "shop" is the kind of Smithy,
  // "OLD" the start of its context Oldwater. Marl has neither and drops out.
  expect(findOnMaps(entries, ' shop OLD ').map(({ label }) => label)).toEqual(['Smithy'])
  // Blanks alone are no search, so they find nothing rather than everything.
  expect(findOnMaps(entries, '  ')).toEqual([])
  const many = Array.from({ length: 60 }, (_, index) => result(`Stall ${index}`))
  expect(findOnMaps(many, 'stall')).toHaveLength(40)
})

const tool = (label: string, more: Partial<RailTool> = {}): RailTool => ({
  id: label,
  group: 'Play',
  label,
  icon: Ruler,
  onClick: () => {},
  ...more,
})

test('a long press tells a tool’s name and leaves the tool alone', () => {
  // Set before the render, so that the timers of a press run on the fake clock.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const measure = vi.fn()
  render(<PlayRail tools={[tool('Measure', { shortcut: 'M', onClick: measure })]} />)
  const button = screen.getByRole('button', { name: 'Measure' })
  const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
  // Sends the click after the release even when the press was long, so the rail itself has to
  // ignore that click.
  const tap = (ms: number) => {
    fireEvent.pointerDown(button, { pointerType: 'touch' })
    wait(ms)
    fireEvent.pointerUp(button, { pointerType: 'touch' })
    fireEvent.click(button)
  }
  // One millisecond short of a long press: the tool runs and no name appears, even after two more
  // seconds.
  tap(499)
  wait(2000)
  expect(screen.queryByText('Measure · M')).toBeNull()
  expect(measure).toHaveBeenCalledTimes(1)
  // At 500 the name appears and the click is ignored, so the count stays at 1. The name is still
  // there 1499 ms after the release and gone at 1500.
  tap(500)
  wait(1499)
  expect(screen.getByText('Measure · M')).toBeTruthy()
  wait(1)
  expect(screen.queryByText('Measure · M')).toBeNull()
  expect(measure).toHaveBeenCalledTimes(1)
  // A short tap works again at once, so ignoring the click ended with the long press.
  tap(100)
  expect(measure).toHaveBeenCalledTimes(2)
})

test('one tool of a rail is a tab stop, and keys pass over those that can’t be used', async () => {
  // Gives each element one rectangle, so that a check for visible boxes passes in a test DOM,
  // which does no layout.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as never)
  onTestFinished(() => void vi.restoreAllMocks())
  const tools = [tool('Ping', { icon: Radio, disabled: true }), tool('Measure'), tool('Draw', { pressed: true })]
  render(<PlayRail tools={[...tools, tool('Journey')]} />)
  const stops = () =>
    screen.getAllByRole('button').flatMap((one) => (one.tabIndex === 0 ? one.getAttribute('aria-label') : []))
  // Draw has the tab stop because it is pressed, though Measure comes before it and can be used.
  expect(stops()).toEqual(['Draw', 'Map tools hotbar'])
  await userEvent.tab()
  // From Draw the first key leads to Journey; the second wraps past the end, skips the disabled
  // Ping and lands on Measure. The tab stop moves along with the focus.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Measure')
  expect(stops()).toEqual(['Measure', 'Map tools hotbar'])
})

test('the drawer shows the groups that hold a word, and all again for a jump', async () => {
  const groups = ['Combat', 'View'].map((title) => ({
    id: title,
    title,
    content: (
      <>
        {title} and grid <SoughtContext.Consumer>{(isSought) => isSought && `folded ${title}`}</SoughtContext.Consumer>
      </>
    ),
  }))
  const drawer = (jump?: { group: string }) => <SettingsDrawer open groups={groups} onClose={() => {}} jump={jump} />
  const { rerender } = render(drawer())
  const shown = () => screen.queryAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)
  const field = screen.getByRole('searchbox', { name: 'Search settings' })
  const search = async (text: string) => {
    await userEvent.clear(field)
    await userEvent.type(field, text)
    return screen.getByRole('status').textContent
  }
  // Both groups contain "grid", and case makes no difference.
  expect(await search('GRID')).toBe('2 groups match.')
  expect(await search('comb')).toBe('1 group matches.')
  expect(shown()).toEqual(['Combat'])
  // "folded View" is rendered only while `isSought` is true, so this match shows that folded
  // content is searched too.
  expect(await search('folded v')).toBe('1 group matches.')
  expect(await search('dragon')).toBe('No settings match. Try another word.')
  // The field still holds "dragon", which left no group to jump to; a jump therefore has to bring
  // all groups back.
  rerender(drawer({ group: 'View' }))
  expect(shown()).toEqual(['Combat', 'View'])
})

const map = (id: string, parentMapId?: string) => mapRecord(id, { connected: { parentMapId } })

test('the title bar finds a place, and Back goes one step at a time', async () => {
  const [vale, toll] = [map('Vale'), map('Toll', 'Vale')]
  const steps: string[] = []
  const note = (step: string) => () => void steps.push(step)
  // Stands for one open panel: the first close goes from 1 to 0 and answers true, the next reaches
  // -1 and answers false, which lets Back go on to the map.
  let panels = 1
  function Bar() {
    const [shown, setShown] = useState(toll)
    const [hidden, setHidden] = useState(false)
    // Only Toll has a parent here, so once Vale is shown, Back has no map left to go up to.
    const parent = shown === toll ? vale : undefined
    const bar = useTitleBar(shown.id)
    return (
      <MapTitleBar
        bar={bar}
        map={shown}
        maps={[vale, toll]}
        results={() => [result('Smithy'), result('Stable')]}
        selectResult={({ label }) => note(label)()}
        settingsOpen={false}
        toggleSettings={note('settings')}
        hidden={hidden}
        setHidden={setHidden}
        parent={parent}
        onBack={() => setShown(vale)}
        closePanel={() => {
          panels -= 1
          return panels >= 0
        }}
        compactSearch
      />
    )
  }
  // Kept in memory and in a variable, so that the end of the test can read where Back led.
  const history = createMemoryHistory({ initialEntries: ['/maps'] })
  const router = createRouter({ routeTree: createRootRoute({ component: Bar }), history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })

  await userEvent.click(await screen.findByRole('button', { name: 'Search maps and places' }))
  // The first result is active as soon as there is a word, so a single ArrowDown reaches the
  // second, Stable.
  await userEvent.keyboard('s{ArrowDown}{Enter}')
  expect(steps).toEqual(['Stable'])
  expect(screen.queryByRole('combobox')).toBeNull()

  // A rope is on no map, and a phone has no other way to look it up from here.
  await userEvent.click(screen.getByRole('button', { name: 'Search maps and places' }))
  // The blank at the end must be gone both from the button's name and from the text that the
  // palette receives.
  await userEvent.keyboard('rope ')
  await userEvent.click(screen.getByRole('button', { name: 'Search everything for “rope”' }))
  expect([getPaletteState(), takeEarlyKeys()?.text]).toEqual(['search', 'rope'])
  expect(screen.queryByRole('combobox')).toBeNull()

  // The pressed button disappears with the interface, so the focus has to pass to its counterpart;
  // otherwise the Enter below would press nothing.
  await userEvent.click(screen.getByRole('button', { name: 'Hide interface' }))
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Show interface' }))
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Hide interface' }))

  // The name of the button changes with the map, so it is looked up at each call by the part that
  // stays.
  const title = () => screen.getByRole('button', { name: /map navigation menu/ })
  const back = () => act(() => void runBackHandlers())
  await userEvent.click(title())
  expect(await screen.findByRole('region', { name: 'Map and application navigation' })).toBeTruthy()
  back()
  expect(title().getAttribute('aria-expanded')).toBe('false')
  // Still 1: the menu took this Back for itself, and the panel wasn't asked to close.
  expect(panels).toBe(1)
  back()
  expect(title().getAttribute('aria-label')).toBe('Vale › Toll, map navigation menu')
  back()
  expect(title().getAttribute('aria-label')).toBe('Vale, map navigation menu')
  back()
  // With menu, panel and parent used up, Back leaves the maps; the router navigates
  // asynchronously, hence the wait.
  await waitFor(() => expect(history.location.href).toBe('/?view=home'))
})

test('the keyboard goes on in a panel that loads after its button is gone, and stays on the map where something was chosen', () => {
  const frame = (panel = false) => (
    <MapWorkspaceFrame title="Vale" head={<button type="button">Ada</button>}>
      {panel && (
        <SidePanel title="Review" closeLabel="Close" onClose={() => {}}>
          Pace
        </SidePanel>
      )}
    </MapWorkspaceFrame>
  )
  const { rerender } = render(frame())
  // Renders once without the panel, which removes the one from the last call; the focus is then
  // set before a new panel mounts.
  const openFrom = (place: HTMLElement) => {
    rerender(frame())
    place.tabIndex = 0
    place.focus()
    rerender(frame(true))
    return document.activeElement
  }
  const token = screen.getByRole('button', { name: 'Ada' })
  // A control that is still there keeps the focus. The workspace region itself is where the focus
  // is left when a button has gone, so from there it moves into the dialog.
  expect(openFrom(token)).toBe(token)
  expect(openFrom(screen.getByRole('region', { name: 'Map workspace' }))).toBe(screen.getByRole('dialog'))
})

test('a keyboard that makes the window lower leaves the focus with whoever types, and says what is left', () => {
  // The getters read this object at each call, so a new height and a resize event are enough to
  // change the window.
  const room = { width: 800, height: 1180 }
  vi.spyOn(window, 'innerWidth', 'get').mockImplementation(() => room.width)
  vi.spyOn(window, 'innerHeight', 'get').mockImplementation(() => room.height)
  onTestFinished(() => void vi.restoreAllMocks())
  render(
    <MapWorkspaceFrame title="Vale" head={null}>
      <SidePanel title="Token" closeLabel="Close" onClose={() => {}} asked="token">
        <input aria-label="Column" />
        <input aria-label="Name" />
      </SidePanel>
    </MapWorkspaceFrame>,
  )
  const frame = screen.getByRole('region', { name: 'Map workspace' })
  // The second field is used on purpose: a panel that placed the focus anew would be likely to
  // choose another spot, and the test would notice.
  const name = screen.getByRole('textbox', { name: 'Name' })
  name.focus()
  const resize = (height: number) => {
    room.height = height
    act(() => void window.dispatchEvent(new Event('resize')))
    return frame.dataset
  }
  // From 1180 to 780 the window loses 400 pixels while a text field has the focus, which counts as
  // an open keyboard. The layout goes by the height that is left, 'desktop' here; at the full
  // height the same width is a 'phone'.
  expect(resize(780)).toMatchObject({ layout: 'desktop', keyboardOpen: 'true' })
  expect(document.activeElement).toBe(name)
  expect(resize(1180)).toMatchObject({ layout: 'phone', keyboardOpen: 'false' })
})

test('“More tools” goes with what is pressed next, so that it never lies over the panel of a tool', async () => {
  vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(700)
  onTestFinished(() => void vi.restoreAllMocks())
  const initiative = vi.fn()
  render(<PlayRail tools={[tool('Measure'), tool('Initiative', { group: 'Table', onClick: initiative })]} />)
  const more = screen.getByRole('button', { name: 'More tools' })
  const isOpen = () => screen.queryByRole('toolbar', { name: 'More tools' }) !== null
  await userEvent.click(more)
  await userEvent.click(screen.getByRole('button', { name: 'Initiative' }))
  expect(initiative).toHaveBeenCalledTimes(1)
  expect(isOpen()).toBe(false)
  // The pressed tool vanished with its toolbar, so the focus returns to the button that opened it.
  expect(document.activeElement).toBe(more)
  await userEvent.click(more)
  expect(isOpen()).toBe(true)
  // Measure stands outside the opened toolbar, and pressing it closes the toolbar all the same.
  await userEvent.click(screen.getByRole('button', { name: 'Measure' }))
  expect(isOpen()).toBe(false)
  await unhurried()
  // Two quick clicks count as one opening; taken as two toggles they would leave the toolbar
  // closed. After a pause, a single click closes it again.
  await inHaste(() => userEvent.dblClick(more))
  expect(isOpen()).toBe(true)
  await unhurried()
  await userEvent.click(more)
  expect(isOpen()).toBe(false)
})
