/*
 * Keeps one piece of state, `open`, for what is shown over the map: a context menu, or a wheel
 * around a resting finger. A press is resolved to a point and token ids, `begin` loads the action
 * builder if needed and stores them, and the menu, the wheel and its slices are derived from that
 * on each render. `hold` feeds the finger's wait, moves and release into it, and `pick` carries
 * out a slice, which may also lead into a submenu or turn the wheel into a sheet. The lit slice
 * and the waiting finger live in stores beside the React state.
 */
import { type ReactNode, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapEncounterId, tokenCombatKey } from '#model/rules/maps/map-combat.ts'
import { characterToPlace } from '#model/rules/maps/character-to-place.ts'
import type { PartyMoveOptions } from '#model/rules/maps/party-move.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { reportFailure } from '#ledger/run.ts'
import { useOwnStore, useStored } from '#platform/store.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { useLeadOn } from '#shell/panes/split-view.ts'
import type { Seat } from '#storage/device/seat.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { type ScreenPoint, toScreen } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { hapticTick } from '../frame/haptic-tick.ts'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import type { PartyPlacement } from '../groups/use-party-placement.tsx'
import { useEncounterOnMap } from '../turns/use-map-fight.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import type { HoldTaker } from '../view/use-map-pointer.ts'
import type { ViewActions } from '../view/use-view-actions.ts'
import type { MapViewportProps } from '../view/viewport-props.ts'
import { entriesOf, isIdle, ringOf } from './action-menu.ts'
import type { actionsAt as ActionsAt } from './map-actions.ts'
import { placeWheel, wheelHit } from './wheel-geometry.ts'
import './actions.css'

const MapContextMenu = lazyPart(async () => (await import('./map-context-menu.tsx')).MapContextMenu, '')
/**
 * Has a name of its own so that `hold.waits` can start the download before the wheel is rendered.
 */
const loadWheel = async () => (await import('./action-wheel.tsx')).ActionWheel
const ActionWheel = lazyPart(loadWheel, '')
/** Loads with the first menu: most who look at a map open none. */
let actionsAt: typeof ActionsAt | undefined
/**
 * Shared by all users of this module. A failed import leaves `actionsAt` unset, so the next call
 * tries again.
 */
const loadActions = async () => {
  actionsAt ??= (await import('./map-actions.ts')).actionsAt
}

interface MapMenusInput {
  props: MapViewportProps
  seat: Seat
  camera: MapCameraControl
  tools: Toolbox
  actions: ViewActions
  partyPlacement: PartyPlacement
  /** Something else goes on that a menu would interrupt. */
  isBusy: boolean
  /** No fight keeps the player from placing a token now. */
  isFree: boolean
}

/**
 * Holds token ids, not tokens: they are looked up in the current map on each render, so a token
 * that changes or goes while the menu is open is not shown from an old copy.
 */
interface Open {
  kind: 'menu' | 'wheel'
  at: ScreenPoint
  point: MapPoint
  tokenIds: readonly string[]
  sheet: boolean
  /** The submenu that is open. */
  inside?: string | undefined
  /** The token from which it was opened by keyboard. */
  from?: Element | null | undefined
}

/** Moves of a resting finger that are none. */
const stillness = 6
/** So near to a marker's point, its icon was meant. */
const iconReach = 26
/** A tap that comes sooner is the finger that opened the wheel. */
const settleMs = 300
/** More than these don't fit around a finger. */
const mostOnRing = 7

/** The menu and the wheel of what can be done where somebody points. */
export function useMapMenus({ props, seat, camera, tools, actions, partyPlacement, isBusy, isFree }: MapMenusInput): {
  openMenu: (at: ScreenPoint, tokenId?: string, sheet?: boolean) => void
  hold: HoldTaker
  element: ReactNode
  announcement: string
} {
  const { map, table } = props
  const leadOn = useLeadOn()
  const isPhone = useMapToolLayout() === 'phone'
  const isDm = seat.role === 'dm'
  const [open, setOpen] = useState<Open>()
  // Without the builder no menu can be made, so the first opening waits for the import. If that
  // fails, the failure is reported and nothing opens.
  const begin = (next: Open) =>
    actionsAt
      ? setOpen(next)
      : void reportFailure(() => loadActions().then(() => setOpen(next)), 'The menu could not be opened.')
  // Lives in the hook and not in the menu, so the choices outlast a closed menu.
  const [party, setParty] = useState<PartyMoveOptions>({ follow: true, placeTokens: true })
  // A time on the `performance.now()` clock before which `pick` and the wheel's closing are
  // ignored.
  const [tapsFrom, setTapsFrom] = useState(0)
  // Index of the slice under a sliding finger. 0 is a real slice, so "none" has to be undefined.
  const hot = useOwnStore<number | undefined>(() => undefined)
  const waiting = useOwnStore<ScreenPoint | undefined>(() => undefined)

  /** Whose menu it is: the pressed token's, or that of all that are selected with it. */
  const targetAt = ({ x, y }: ScreenPoint, tokenId = ''): Pick<Open, 'point' | 'tokenIds'> => {
    const token = findById(map.tokens ?? [], tokenId)
    const isOwn = token?.kind === 'character' && seat.purseIds.includes(token.entityId ?? '')
    const ground = { point: camera.toMapPoint(x, y), tokenIds: [] }
    // A player's press on somebody else's token counts as one on the ground beneath it.
    if (!token || (!isDm && !isOwn)) return ground
    // On a grid the token's own point replaces the finger's, so centring and the search for
    // markers nearby don't depend on which part of the token was touched.
    const point = map.grid ? tokenImagePoint(map.grid, token) : ground.point
    // This check has to come before the selection is replaced. With a and b selected, a press on b
    // targets both, while a press on c selects c and targets it alone.
    if (isDm && tools.selection.ids.includes(token.id)) return { point, tokenIds: tools.selection.ids }
    if (isDm) tools.selection.select([token.id])
    return { point, tokenIds: [token.id] }
  }

  const encounterId = isDm ? mapEncounterId(map, readWorld(table.journal.world).combat) : undefined
  // The encounter is asked for just while a menu with tokens is open.
  const { value: encounter } = useEncounterOnMap(open && open.tokenIds.length > 0 ? encounterId : undefined)
  // Until the encounter is there, the token's own link to it decides. The test against undefined
  // keeps two missing encounter ids from passing as a match.
  const isFighting = (token: MapToken) =>
    encounter
      ? findById(encounter.body.combatants, tokenCombatKey(token)) !== undefined
      : token.encounterId !== undefined && token.encounterId === encounterId && token.combatantId !== undefined
  const menu =
    open &&
    actionsAt?.({
      props,
      seat,
      camera,
      tools,
      actions,
      partyPlacement,
      point: open.point,
      tokens: (map.tokens ?? []).filter(({ id }) => open.tokenIds.includes(id)),
      markers: map.markers.filter((marker) => {
        // Measured on the screen and not on the map, so the reach stays the same at any zoom. A
        // marker 15 and 20 px off is 25 away and counts; at 20 and 20 it is about 28 and doesn't.
        const [there, here] = [marker, open.point].map((point) => toScreen(camera.read(), point))
        return there && here && Math.hypot(there.x - here.x, there.y - here.y) < iconReach
      }),
      party,
      setParty,
      encounterId,
      isFighting,
      ownPurseId: isFree ? characterToPlace(table, map, seat)?.id : undefined,
      openSheet: (id) => leadOn(characterSheetHref(id)),
      openEncounter: (encounter, combatantId) =>
        leadOn(`/encounters?encounter=${encodeURIComponent(encounter)}`, { combatantId, soughtAt: Date.now() }),
    })
  // Focus returns to the element the menu was opened from, if that is still in the document, and
  // otherwise to the map. A wheel has no `from` and takes the second way.
  const close = () => {
    setOpen(undefined)
    hot.write(undefined)
    // What is done next may take the focus on.
    const back = open?.from instanceof HTMLElement && open.from.isConnected ? open.from : camera.element
    back?.focus({ preventScroll: true })
  }

  const room = camera.element?.getBoundingClientRect()
  // The slice numbers of `wheelHit` are indexes into this array, so the wheel has to be placed
  // with its length.
  const entries = menu && open?.kind === 'wheel' ? ringOf(menu, open.inside, isDm) : []
  // Players get the smaller wheel: on a map 400 px wide its radius is 108, and the DM's is 124. In
  // the DM's outer ring, a press in the top third puts the last slice straight down.
  const wheel =
    open && room && placeWheel(open.at, entries.length, room, { isSmall: !isDm, lastBelow: isDm && !open.inside })

  const hasSettled = () => performance.now() >= tapsFrom
  // Does nothing for a slice without an entry, an idle entry or a tap before the wheel has
  // settled.
  const pick = (slice: number) => {
    const entry = entries[slice]
    if (!open || !entry || isIdle(entry) || !hasSettled()) return undefined
    hot.write(undefined)
    // "more" and "back" steer the menu itself, so they are dealt with before submenus and `run`.
    if (entry.id === 'more') return setOpen({ ...open, kind: 'menu', sheet: true, inside: undefined })
    if (entry.id === 'back') return setOpen({ ...open, inside: undefined })
    if (entry.submenu) {
      // Seven entries stay on the wheel; with eight the same submenu opens as a sheet, because the
      // later spread overrides `kind`.
      const isLong = entriesOf(entry.submenu).length > mostOnRing
      return setOpen({ ...open, inside: entry.id, ...(isLong && { kind: 'menu', sheet: true }) })
    }
    close()
    return entry.run?.()
  }
  // Measured from the press and not from the wheel's middle, which may have been moved away from
  // an edge. A shift of 3 and 4 px is 5 and still counts as resting.
  const isSliding = (to: ScreenPoint) =>
    open !== undefined && Math.hypot(to.x - open.at.x, to.y - open.at.y) > stillness
  const hold: HoldTaker = {
    // A finger that is placing something may rest.
    mayOpen: () =>
      !isBusy &&
      !props.placementKind &&
      !open &&
      (tools.tool === 'pan' || tools.tool === 'select') &&
      !tools.claim.purseId,
    // A point starts the downloads and shows the progress; undefined takes it away. Failures are
    // dropped here, as `begin` loads the actions again if they are missing and reports it.
    waits(at) {
      // It is there once the finger has rested long enough.
      if (at) Promise.all([loadWheel(), loadActions()]).catch(() => {})
      waiting.write(at)
    },
    open(at, tokenId) {
      waiting.write(undefined)
      hapticTick()
      begin({ kind: 'wheel', at, sheet: true, ...targetAt(at, tokenId) })
    },
    move(to) {
      if (!wheel || !isSliding(to)) return
      const slice = wheelHit(wheel, to)
      const entry = typeof slice === 'number' ? entries[slice] : undefined
      // The hub, the outside and idle slices all become undefined. Comparing with the stored slice
      // first gives one tick per slice entered, not one per move.
      const next = entry && !isIdle(entry) ? (slice as number) : undefined
      if (next === hot.read()) return
      hot.write(next)
      if (next !== undefined) hapticTick()
    },
    release(to) {
      // No point, or a finger that hardly moved, counts as the hub, and the wheel stays open. Let
      // go at 1000 ms, it takes taps from 1300.
      const slice = to && wheel && isSliding(to) ? wheelHit(wheel, to) : 'hub'
      if (typeof slice === 'number') return pick(slice)
      if (slice === 'outside') return close()
      // Let go at once, the wheel stays for taps.
      hot.write(undefined)
      return setTapsFrom(performance.now() + settleMs)
    },
  }

  return {
    openMenu(at, tokenId, sheet = isPhone) {
      // Read before the menu opens and can take the focus itself.
      const from = tokenId === undefined ? undefined : document.activeElement
      // `targetAt` may change the DM's selection, so it is not even called while something else
      // goes on.
      if (!isBusy) begin({ kind: 'menu', at, sheet, from, ...targetAt(at, tokenId) })
    },
    hold,
    announcement: menu?.announce ?? '',
    element: (
      <>
        <HoldProgress waiting={waiting} />
        {menu && open?.kind === 'menu' && (
          <MapContextMenu menu={menu} at={open.at} sheet={open.sheet} open={open.inside} onClose={close} />
        )}
        {menu && open?.kind === 'wheel' && wheel && (
          <ActionWheel
            wheel={wheel}
            entries={entries}
            hot={hot}
            label={entriesOf(menu.groups).find(({ id }) => id === open.inside)?.label ?? menu.title}
            hub={open.tokenIds.length > 0 ? menu.title : ''}
            pick={pick}
            onClose={() => hasSettled() && close()}
          />
        )}
      </>
    ),
  }
}

/** Fills up under a finger that rests, until the wheel opens. */
function HoldProgress({ waiting }: { waiting: Parameters<typeof useStored<ScreenPoint | undefined>>[0] }) {
  // Stands before the early return, since React needs the same hooks on each render.
  const at = useStored(waiting)
  if (!at) return null
  return (
    <div className="map-hold" style={{ left: at.x, top: at.y }} aria-hidden>
      <svg viewBox="0 0 72 72">
        <circle cx="36" cy="36" r="30" />
        <circle cx="36" cy="36" r="30" />
      </svg>
      <p>Keep holding for map actions</p>
    </div>
  )
}
