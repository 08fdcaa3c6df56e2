/*
 * Turns key presses into actions on the map. A table of handlers is built on each render, and a
 * handler answers whether it had a use for the key. Keys reach that table through pressMapKey by
 * two ways that exclude each other: a listener on the document passes on what is pressed outside
 * the map, and the returned handler what is pressed on it, after the menu keys and the tools have
 * had their turn. When pressMapKey says yes, the browser's own response to the key is prevented.
 */
import { type KeyboardEvent, useEffect, useEffectEvent } from 'react'
import type { MapToken } from '#model/records/world/map-token.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { modifierKey } from '#shell/shortcuts/modifier-key.ts'
import type { tokenActionsOn } from '../actions/token-actions.ts'
import type { ScreenPoint } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { TitleBarControl } from '../frame/use-title-bar.ts'
import type { QuestsOnMap } from '../quests/use-quests-on-map.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import { turned } from '../tools/use-group-tools.ts'
import { type MapKeyActions, pressMapKey } from './map-keys.ts'
import { tokenAt } from './use-map-pointer.ts'
import type { MapFight } from '../turns/use-map-fight.ts'
import type { MapPanel, Panels } from './use-panels.ts'
import type { Travel } from './use-travel.ts'
import type { ViewActions } from './use-view-actions.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface MapKeysInput {
  props: MapViewportProps
  camera: MapCameraControl
  tools: Toolbox
  sketches: PersonalSketches
  panels: Panels
  travel: Travel
  bar: TitleBarControl
  actions: ViewActions
  fight: MapFight
  quests: QuestsOnMap | undefined
  openMenu: (at: ScreenPoint, tokenId?: string, sheet?: boolean) => void
}

/**
 * Answers true whatever the action came to, so that a handler can be written as condition &&
 * did(action): false means that the condition failed and nothing was run.
 */
const did = (action: () => void): boolean => {
  action()
  return true
}

/** Where somebody writes or answers, letters are letters. */
const elsewhere =
  'input, textarea, select, [contenteditable], [aria-modal="true"], [role="alertdialog"], [role="listbox"], [role="menu"]'

/** What takes tokens away loads with the first key that does. */
async function removeTokens(input: Parameters<typeof tokenActionsOn>[0], tokens: readonly MapToken[]): Promise<void> {
  // The import at the top is of the type alone and is gone at run time, so it doesn't load the
  // module.
  const { tokenActionsOn: actionsOn } = await import('../actions/token-actions.ts')
  await actionsOn(input).remove(tokens)
}

/** Listens to the keys of the whole page, and gives the listener for those that are pressed on the map. */
export function useMapKeys({
  props,
  camera,
  tools,
  sketches,
  panels,
  travel,
  bar,
  actions,
  fight,
  quests,
  openMenu,
}: MapKeysInput) {
  const { setup, parentMap, placementKind } = props
  const { planner } = travel
  const goParent = () => parentMap !== undefined && did(() => runWithContextGuard(props.goParent))
  const togglePanel = (panel: MapPanel) =>
    did(() => {
      // panels.open below is still the value of this render: if it equals the panel, this toggle
      // was asked to close it.
      panels.toggle(panel, true)
      // The key was pressed in the panel that goes.
      if (panels.open === panel) camera.element?.focus({ preventScroll: true })
    })
  const keys: MapKeyActions = {
    selectTool: (tool) => (tool !== 'template' || tools.placesAreas) && did(() => actions.selectTool(tool)),
    stepFog: tools.fog.step,
    sketch: () => did(actions.startSketching),
    toggleLayers: () => togglePanel('layers'),
    toggleInitiative: () => (setup !== undefined || fight.isOn) && togglePanel('initiative'),
    toggleQuests: () => quests !== undefined && togglePanel('quests'),
    toggleHere: () => !props.placeBar && togglePanel('here'),
    togglePinging: () => !actions.isSilent && did(actions.togglePinging),
    arm: (tool) => setup !== undefined && did(() => actions.arm(tool)),
    reveal: (tool) => setup !== undefined && did(() => actions.selectTool(tool)),
    rotate: () => tools.group.form(turned),
    placeParty: () => setup !== undefined && props.map.grid !== undefined && did(actions.placeParty),
    inspect: () => setup !== undefined && did(() => actions.inspect(true)),
    removeTokens() {
      const { tokens = [] } = props.map
      // Ids in the selection that have no token on this map drop out here; if none is left, the
      // key isn't used.
      const chosen = tokens.filter(({ id }) => tools.selection.ids.includes(id))
      // Elsewhere on the page, the key isn't about tokens.
      const isAtMap = camera.element?.contains(document.activeElement) === true
      // The removal isn't waited for: the answer is true while the tokens may still be there.
      return (
        setup !== undefined && isAtMap && chosen.length > 0 && did(() => void removeTokens({ ...props, tools }, chosen))
      )
    },
    planRoute: () => did(actions.planRoute),
    goParent,
    stepBack() {
      // A route being drawn comes first, so that taking back a point neither removes tokens nor
      // leaves the map.
      if (planner.isDrawing) return did(planner.removeLast)
      // Apple's keyboards call this key “delete”, and tablets have no other one.
      return (modifierKey() === '⌘' && keys.removeTokens()) || goParent()
    },
    search: () =>
      did(() => {
        panels.hideInterface(false)
        bar.openSearch()
      }),
    toggleInterface: () => did(() => panels.hideInterface(!panels.isHidden)),
    zoom: (factor) => did(() => camera.zoom(factor)),
    pan: (dx, dy) => did(() => camera.panBy(dx, dy)),
    fit: () => did(camera.fit),
    // The keyboard has no pointer, so the middle of the view stands in for it. A ping goes before
    // a route, and a route before what is being picked.
    placeAtCentre() {
      if (tools.tool === 'ping') return did(() => actions.pingAt(camera.currentView()))
      if (planner.isDrawing) return did(() => planner.addAt(camera.centre()))
      return actions.isPicking && did(() => actions.place(camera.centre()))
    },
    // Each press undoes one layer: the chain ends at the first step that had something to end, and
    // the tool and the selection go last.
    escape() {
      if (tools.press.drop()) return true
      if (bar.closeMenus() || tools.group.stop() || actions.closePanel()) return true
      if (tools.moving.dropRefused()) return true
      if (panels.isHidden) return did(() => panels.hideInterface(false))
      const isBusy = panels.hasOptions || sketches.active || placementKind !== undefined || setup?.tool !== undefined
      const isChosen = tools.claim.purseId !== '' || tools.selection.ids.length > 0
      // False only with the select tool and nothing open or chosen. With two tokens selected and
      // nothing else going on, the first press clears them and the next one ends here.
      if (!isBusy && !isChosen && tools.tool === 'select') return false
      actions.dropTool()
      tools.selection.select([])
      return true
    },
  }
  const pressOnPage = useEffectEvent((event: globalThis.KeyboardEvent) => {
    const { target, defaultPrevented } = event
    // What is pressed on the map was heard there.
    if (defaultPrevented || !(target instanceof Element) || camera.element?.contains(target)) return
    if (!target.closest(elsewhere) && pressMapKey(event, false, keys)) event.preventDefault()
  })
  // Listens once for as long as the component is mounted; the effect event still sees the keys and
  // camera of the latest render.
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => pressOnPage(event)
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])
  return (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) {
      event.preventDefault()
      const tokenId = tokenAt(event.target)
      // The menu opens at the middle of the pressed token, or else of the map: a box at left 100,
      // top 40 and 60 wide and high gives 130, 70.
      const target = tokenId && event.target instanceof Element ? event.target : event.currentTarget
      const { left, top, width, height } = target.getBoundingClientRect()
      openMenu({ x: left + width / 2, y: top + height / 2 }, tokenId)
      return
    }
    // Escape skips the tools, so that they can't keep it from the steps of escape above.
    if (event.key !== 'Escape' && tools.keyboard(event, camera.centre())) return
    // The second argument is true only if the map's element itself has the focus, not something
    // inside it.
    if (pressMapKey(event, event.target === event.currentTarget, keys)) event.preventDefault()
  }
}
