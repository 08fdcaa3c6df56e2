/*
 * Puts one map together: hooks build the camera, fight, panels, tools and travel, and the frame
 * below hands them to the surface, rails, panels and foot. The order of the hooks follows their
 * needs, as later ones take what earlier ones return. Most of it is bundled in `hands`, from which
 * the view actions are made, and then the menus and keys on top of those. Presses come back from
 * the surface as callbacks and are given to whatever is going on: a ping, a journey, a placement,
 * a claim or the selection.
 */
import { Suspense, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { sameRecordReference } from '#model/records/world/record-reference.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { isRedactedMapImage } from '#model/view/world/player-map-view.ts'
import { mapRecordKinds } from '#model/rules/maps/map-record-entries.ts'
import { isOwnToken } from '#model/rules/maps/movement.ts'
import { tokenOf } from '#model/rules/maps/token-squares.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import type { ShownKinds } from '../frame/layers-panel.tsx'
import { useMapMenus } from '../actions/use-map-menus.tsx'
import { PlayRail, SetupBar } from '../frame/map-rail.tsx'
import { MapTitleBar } from '../frame/map-title-bar.tsx'
import { OpenedByKey } from '../frame/side-panel.tsx'
import { MapWorkspaceFrame } from '../frame/map-workspace-frame.tsx'
import { setupRailTools } from '../frame/setup-tools.ts'
import { ToolNamesHint } from '../frame/tool-names-hint.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { useTitleBar } from '../frame/use-title-bar.ts'
import { MapAnnouncer } from '../pings/map-announcer.tsx'
import { useMapPings } from '../pings/map-pings.ts'
import { useHere } from '../here/use-here.ts'
import { useQuestsOnMap } from '../quests/use-quests-on-map.ts'
import { usePersonalSketches } from '../sketches/use-personal-sketches.tsx'
import { MapFoot } from './map-foot.tsx'
import { useSpreadingWheel } from '../groups/use-spreading-wheel.ts'
import { MapSurface } from './map-surface.tsx'
import { inspectorTool, partyTool } from './group-tools.ts'
import { type FoundOnMaps, mapRecords, mapSubtitle, searchEntries } from './map-records.ts'
import { useFollowMe } from '../follow/use-follow-me.ts'
import { useGridMode } from '../grid-mode/use-grid-mode.tsx'
import { usePartyPlacement } from '../groups/use-party-placement.tsx'
import { useToolbox } from '../tools/use-toolbox.tsx'
import { VoyageTrails } from '../travel/voyage-trails.tsx'
import { MapCombatStatus, TurnStrip } from '../turns/combat-status.tsx'
import { speedInFeet } from '../turns/movement-chips.tsx'
import { useMapFight } from '../turns/use-map-fight.ts'
import { ownPoint } from './party-on-map.ts'
import { playTools } from './play-tools.ts'
import { SidePanels } from './side-panels.tsx'
import { TravelHandles, TravelLines } from './travel-parts.tsx'
import { useMapCamera } from './use-map-camera.ts'
import { useMapKeys } from './use-map-keys.ts'
import { useNewTokens } from './use-new-tokens.ts'
import { usePanels } from './use-panels.ts'
import { usePlanRequest, useTravel } from './use-travel.ts'
import { useViewActions } from './use-view-actions.ts'
import type { MapViewportProps } from './viewport-props.ts'
import './map-viewport.css'

/**
 * Circles and marks come from the same module, so it is loaded once for both. They are two parts
 * because circles lie on the picture while marks stand above it.
 */
const QuestCircles = lazyPart(async () => (await import('../quests/quest-layer.tsx')).QuestCircles, Nothing)
const QuestMarks = lazyPart(async () => (await import('../quests/quest-layer.tsx')).QuestMarks, Nothing)
const SplitRequests = lazyPart(async () => (await import('../zones/split-requests.tsx')).SplitRequests, '')

const ReviewNews = lazyPart(async () => (await import('../frame/review-news.tsx')).ReviewNews, Nothing)

/** Loads with the first move that the DM looks at. */
const AskedMove = lazyPart(async () => (await import('../requests/asked-move.tsx')).AskedMove)

/**
 * The first value of the layer switches. It is shared by all views, so it must not be changed in
 * place; a switch has to set a new set.
 */
const everyKind: ShownKinds = new Set(mapRecordKinds)

/** One map as a seat sees it, with the tools and panels around it. */
export function MapViewport(props: MapViewportProps) {
  const { map, table, setup, placementKind, point, viewScope, party, groupPins, selectMap, parentMap } = props
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // The camera needs the ratio, and the surface reports it through tellRatio, so both are held
  // here above the two.
  const { ratio, tellRatio } = useRatio(props)
  // The first of the seat's purses that has a token on this map decides; the others aren't looked
  // at.
  const ownToken = seat.purseIds.map((purseId) => tokenOf(map, purseId)).find((each) => each !== undefined)
  // Falls back to the party's point when the seat has no place of its own here. It may still be
  // undefined.
  const ownPlace = ownPoint(table, map, seat) ?? party
  const fight = useMapFight(map, table, seat)
  const { movement } = fight
  const isPhone = useMapToolLayout() === 'phone'
  // Without a place of its own or the party's, the view goes by the first group pin. `own` is set
  // for players alone, and needs both a grid and a token. The strip is counted where it lies over
  // the map, which it doesn't on a phone.
  const { camera, isPlaced } = useMapCamera({
    mapId: map.id,
    ratio,
    asked: useAskedView(props, isDm),
    initialView: mapTabletopSettings(map).initialView,
    focus: ownPlace ?? groupPins[0]?.point,
    own: !isDm && map.grid && ownToken ? tokenImagePoint(map.grid, ownToken) : undefined,
    hasStrip: movement.combat && !isPhone,
    scope: viewScope,
  })
  const { selectedToken, onTokenSelect } = props
  // Has to come before the tools, whose callbacks open the inspector and the row of options.
  const panels = usePanels(map.id)
  // A form that places something stays: a token that is pressed meanwhile is chosen for it. So does what tells of a fight.
  const onInspect = () => {
    if (!setup?.tool && !placementKind && !panels.isOfFight) panels.show('inspector')
  }
  // Tools are told about turns on a player's seat only; for the DM they get undefined.
  const turnStatus = isDm ? undefined : movement
  const onRowWanted = () => panels.showOptions(true)
  const tools = useToolbox({ map, table, camera, selectedToken, onTokenSelect, onInspect, onRowWanted, turnStatus })
  const pings = useMapPings(map.id)
  const partyPlacement = usePartyPlacement({ map, table, group: tools.group })
  useSpreadingWheel(camera, tools.group)
  useNewTokens(props, camera)
  const gridMode = useGridMode(map, tools.busy)
  const sketches = usePersonalSketches(viewScope, map.id, camera)
  const bar = useTitleBar(map.id)
  const travel = useTravel({ props, seat, camera, isPlaced, ratio, panels })
  const { planner } = travel
  // The callback opens the quests panel, so the hook needs no knowledge of panels.
  const quests = useQuestsOnMap(map, seat, props.questId, () => panels.show('quests'))
  const here = useHere(table, map, seat)
  // What most parts of the view work with, in one bundle. It is a new object in each render, so it
  // doesn't serve as a dependency of an effect or a memo; take the single fields for that.
  const hands = { props, camera, tools, sketches, panels, partyPlacement, travel, pings, fight, quests, here }
  // Comes after everything in `hands` and before the menus and keys, which both call into it.
  const actions = useViewActions(hands)
  usePlanRequest(props, isDm, travel, actions, panels)
  useFollowMe({
    mapId: map.id,
    isLed: props.isLed,
    seat,
    // A journey that is already being planned isn't started over.
    proposeJourney: () => !planner.isOpen && actions.startRoute(),
  })
  // Three states in which a press on the map already has a meaning. The menus are told, so that
  // they can take it into account.
  const isBusy = sketches.active || tools.tool === 'place' || planner.isOpen
  const menus = useMapMenus({ ...hands, seat, actions, isBusy, isFree: movement.myTurn })
  // Last of the chain, because a key can open a menu as well as run an action.
  const pressKey = useMapKeys({ ...hands, bar, actions, openMenu: menus.openMenu })
  // Whoever works by keyboard goes on at the map.
  const isFormWaiting = panels.open === 'settings' && actions.isFormWaiting
  useEffect(() => {
    // Without preventScroll the browser might scroll the page to bring the map into view. The
    // element is missing until the surface has attached it.
    if (isFormWaiting) camera.element?.focus({ preventScroll: true })
  }, [isFormWaiting, camera])

  // Taken out of props singly, so that the list below is rebuilt when one of them changes and not
  // with each new props object.
  const { entities, tileMode } = props
  const records = useMemo(
    () => mapRecords({ map, entities, party, groupPins, tileMode }, isDm),
    [map, entities, party, groupPins, tileMode, isDm],
  )
  const announcement = useRecordRequest(props, records, panels.showRecords)
  // Held here because the surface draws by it and the side panels change it.
  const [shown, setShown] = useState(everyKind)
  // The move request that the DM looks at, or undefined for none. Its id is also the key of the
  // dialog, so that going from one request to the next starts afresh.
  const [askedId, lookAt] = useState<string>()
  const squares = useSquares(props)

  const { tokens = [] } = map
  // In a fight, whoever leads a pack looks for the one whose turn it is.
  const ownActing = movement.myTurn ? findById(tokens, movement.acting?.tokenId ?? '') : undefined
  // With several tokens selected, the first one counts for centring.
  const selected = findById(tokens, tools.selection.ids[0] ?? '')
  // The DM looks for whoever of the party stands here, where nothing else says where it is.
  const ofParty = isDm && !ownPlace ? tokens.find(({ kind }) => kind === 'character') : undefined
  // From the most deliberate to the vaguest: what is selected, who acts now, the seat's own token,
  // any other token that belongs to the seat, and for the DM a character of the party.
  const token = selected ?? ownActing ?? ownToken ?? tokens.find((each) => isOwnToken(each, seat)) ?? ofParty
  // An open record goes before any token. A token without a grid has no point on the picture, so
  // then the place of the seat or party is used. If that is missing too, the lens can't centre.
  const centre = panels.records[0]?.point ?? (token && map.grid ? tokenImagePoint(map.grid, token) : ownPlace)
  // Undefined unless it is the turn of a token of this seat, so the strip and the token layer show
  // no range for others.
  const speedFeet = ownActing && walkingSpeed(ownActing, table)
  // Shown in one of two spots: over the map, or on a phone in the place of the setup bar. Where
  // there is none, the title bar tells of the fight.
  const strip = movement.combat && fight.order && !panels.isHidden && (
    <TurnStrip map={map} movement={movement} order={fight.order} speedFeet={speedFeet} />
  )
  const hasQuests = quests !== undefined && quests.list.length > 0
  const selectFound = ({ mapId, place }: FoundOnMaps) => {
    // A hit on another map changes maps. With a place the view opens there at zoom 1.5; a hit on
    // the map as a whole passes no view along.
    if (mapId !== map.id) return selectMap(mapId, place && { ...place.point, zoom: 1.5 })
    // The map that is already open, found by its own name, has no place, so nothing happens.
    return place && actions.showRecord(place)
  }
  return (
    <MapWorkspaceFrame
      title={map.name}
      interfaceHidden={panels.isHidden}
      head={
        <MapTitleBar
          bar={bar}
          map={map}
          maps={props.maps}
          navigation={props.navigation}
          results={() => searchEntries(props, records)}
          selectResult={selectFound}
          settingsOpen={panels.open === 'settings'}
          toggleSettings={() => panels.toggle('settings')}
          hidden={panels.isHidden}
          setHidden={panels.hideInterface}
          parent={parentMap}
          onBack={() => runWithContextGuard(props.goParent)}
          closePanel={() => {
            // Goes back one step at a time: an open panel is closed first, and the row of options
            // is put away only if there was no panel to close.
            if (actions.closePanel()) return true
            panels.showOptions(false)
            return panels.hasOptions
          }}
          compactSearch={setup !== undefined}
          subtitle={mapSubtitle(props, isDm ? fight.isOn : movement.combat)}
          status={!strip && <MapCombatStatus map={map} fight={fight} isSilent={panels.open === 'encounter'} />}
        />
      }
      play={
        <PlayRail
          tools={[
            ...playTools({
              ...hands,
              here: props.placeBar ? undefined : here,
              actions,
              openMenu: menus.openMenu,
              isArmed: setup?.tool !== undefined,
              isDm,
            }),
            ...(setup ? [] : [inspectorTool({ ...hands, actions }, false)]),
          ]}
        />
      }
      setup={
        setup ? (
          <SetupBar
            tools={[
              ...setupRailTools({ tool: setup.tool, arm: actions.arm, tools, selectTool: actions.selectTool }),
              ...(map.grid ? [partyTool({ ...hands, actions })] : []),
              inspectorTool({ ...hands, actions }, true),
            ]}
          />
        ) : (
          isPhone && strip
        )
      }
    >
      <MapSurface
        {...{ map, table, groupPins, tileMode, isDm, camera, isPlaced, ratio, tools, sketches, records, shown }}
        point={point ?? (panels.open === 'encounter' ? undefined : panels.at)}
        onRatio={tellRatio}
        selected={panels.records}
        turn={fight.turn}
        speedFeet={speedFeet}
        pings={pings}
        gridShown={squares?.shown ?? false}
        placing={planner.isOpen ? 'route' : placementKind}
        lines={
          <>
            {hasQuests && <QuestCircles quests={quests} />}
            <TravelLines {...{ props, travel, camera }} />
            {shown.has('Ship') && <VoyageTrails {...{ table, map, camera }} />}
          </>
        }
        standing={(isClick, groups) => (
          <>
            {hasQuests && (
              <QuestMarks
                {...{ quests, camera, isPlaced, groups, isClick }}
                mapId={map.id}
                onPress={(questId) => {
                  quests.choose(questId)
                  panels.show('quests')
                }}
              />
            )}
            <TravelHandles {...{ props, travel, camera }} />
          </>
        )}
        onTap={({ x, y }) => {
          // Points are fractions of the picture, edges included: x = 1 is its right edge, and x =
          // 1.02 lies beside it. The camera can show such ground, so taps out there do arrive.
          const isInside = x >= 0 && x <= 1 && y >= 0 && y <= 1
          // The first match takes the tap, so the order of these lines is the precedence. A ping
          // is the one of them that isn't held to the inside of the picture.
          if (tools.tool === 'ping') return actions.pingAt({ x, y })
          if (planner.isOpen) return isInside && planner.tap({ x, y })
          if (placementKind) return isInside && actions.place({ x, y })
          // A claim waits for a square: the tap hands over the purse together with the point.
          if (tools.claim.purseId) return isInside && tools.menu.claimAt(tools.claim.purseId, { x, y })
          // A tap beside everything lets go of what was chosen.
          if (panels.records.length > 0) panels.close()
          tools.moving.dropRefused()
          // Selecting nothing clears the selection. This is reached when no tool, journey,
          // placement or claim wanted the tap.
          return tools.selection.select([])
        }}
        onPressIcon={actions.pressIcon}
        onPressToken={(pressed, event) => {
          // Pings the token's own point and not the spot pressed, so that the ping belongs to the
          // token. Without a grid there is no such point, and the press goes on below.
          if (tools.tool === 'ping' && map.grid) return actions.pingUnder(event, tokenImagePoint(map.grid, pressed))
          // While a journey is planned a token serves as a waypoint, and isn't selected.
          if (planner.isOpen) return map.grid && planner.tap(tokenImagePoint(map.grid, pressed))
          // An open record goes before a token when centring, so leaving it open would keep
          // "Center" away from the token just pressed.
          if (panels.records.length > 0) panels.close()
          // A pointer's press was the tools' already.
          if (event.detail === 0) tools.selection.choose(pressed.id, event.shiftKey)
        }}
        onPressRequest={lookAt}
        onKeyDown={pressKey}
        hold={menus.hold}
        onMenu={menus.openMenu}
      />
      <Suspense>
        {askedId !== undefined && <AskedMove key={askedId} requestId={askedId} onClose={() => lookAt(undefined)} />}
      </Suspense>
      <p role="status" className="read-aloud">
        {menus.announcement || announcement}
      </p>
      {seat.role === 'player' && table.journal.world?.zoneRequests && <SplitRequests table={table} seat={seat} />}
      {isDm && <ReviewNews />}
      {!isPhone && strip}
      <MapAnnouncer map={map} table={table} pings={pings} />
      <OpenedByKey value={panels.isByKey}>
        <SidePanels {...{ ...hands, seat, actions, placed: records, shown, setShown, squares, gridMode }} />
      </OpenedByKey>
      {menus.element}
      <ToolNamesHint onChoice={() => camera.element?.focus({ preventScroll: true })} />
      <MapFoot {...{ ...hands, seat, actions, centre }} />
    </MapWorkspaceFrame>
  )
}

/** How far a character goes, as its sheet says. Of a familiar, nothing tells. */
const walkingSpeed = ({ kind, entityId = '' }: MapToken, { purses }: CampaignTable): number | undefined =>
  kind === 'character' ? speedInFeet(findById(purses, entityId)?.sheet?.speed ?? '') : undefined

/** The picture's width divided by its height: a file's is known, another picture tells it once it is there. */
function useRatio({ map }: MapViewportProps) {
  // The map's id is kept with the ratio, because the picture of the next map reports later.
  // Without it, the new map would be laid out for a moment in the proportions of the old one.
  const [told, setTold] = useState<{ mapId: string; ratio: number }>()
  const { media } = mapTabletopSettings(map)
  // Squares go before what a picture reports: a redacted picture need not have the proportions of
  // the real one. Known media sizes, used below, go before both.
  const own = squaresRatio(map) ?? (told?.mapId === map.id ? told.ratio : undefined)
  return {
    ratio: media ? media.width / media.height : own,
    tellRatio: (ratio: number) => setTold({ mapId: map.id, ratio }),
  }
}

/** Of a map whose picture players wait for: its squares are square. */
function squaresRatio(map: MapRecord): number | undefined {
  const { grid } = map
  // Columns divided by the grid's width give how many squares would span the whole picture, and
  // rows likewise. With 30 columns on 0.75 of the width and 20 rows on the full height, that is 40
  // by 20 squares, so a ratio of 2.
  return grid && isRedactedMapImage(map) ? grid.columns / grid.width / (grid.rows / grid.height) : undefined
}

/** A link's view, or for players the one that the DM sends. */
function useAskedView({ map, table, entryCamera }: MapViewportProps, isDm: boolean) {
  const { camera } = tabletopSessionOf(readWorld(table.journal.world))
  // A link's view wins on either kind of seat, provided that it is meant for this map.
  if (entryCamera?.mapId === map.id) return entryCamera
  // The DM isn't moved by the view sent to the players. One sent for another map is ignored here.
  return !isDm && camera?.mapId === map.id ? camera : undefined
}

/** Shows the record that an address names, once for each time that it is asked for. */
function useRecordRequest(
  { map, openRecord, onRecordMissing }: MapViewportProps,
  records: ReturnType<typeof mapRecords>,
  show: (found: ReturnType<typeof mapRecords>) => void,
): string {
  // A request for another map is left alone: it is neither shown nor reported as missing.
  const asked = openRecord?.mapId === map.id ? openRecord : undefined
  // A ship under way is on its voyage, and not in its port.
  const found =
    asked &&
    (records.find(({ shipId }) => shipId === asked.reference.id) ??
      records.find(({ reference }) => sameRecordReference(reference, asked.reference)))
  // An effect event reads the latest record and callbacks without making them dependencies of the
  // effect below.
  const answer = useEffectEvent(() => {
    if (found) show([found])
    else if (asked) onRecordMissing()
  })
  // The nonce marks one act of asking, so asking again for the same record shows it again. Were
  // the records a dependency, any change on the map would reopen a panel that has been closed
  // since.
  useEffect(() => answer(), [asked?.nonce])
  // Read aloud through the status line of the view, unless a menu has something to announce.
  return found ? `Showing ${found.label} on ${map.name}` : ''
}

/** Whether the squares are drawn, and the switch for that. */
function useSquares({ map, tileMode, gridLocked, toggleGrid }: MapViewportProps) {
  // The viewer's own switch, on at first. It has to be called before the early return below, or
  // the order of hooks would depend on the grid.
  const [isOn, setOn] = useState(true)
  const { gridHidden, snap } = mapTabletopSettings(map)
  if (!map.grid) return undefined
  // Hidden squares stay hidden even when the grid is locked. A lock overrules the viewer's switch
  // and snap; without it both have to be on.
  return {
    shown: tileMode && !gridHidden && (gridLocked || (isOn && snap)),
    locked: gridLocked,
    // Outside tile mode this turns the mode on and the squares with it, even if they were switched
    // off before. Within tile mode it just flips the squares and leaves the mode alone.
    toggle() {
      if (!tileMode) toggleGrid()
      setOn(!tileMode || !isOn)
    },
  }
}
