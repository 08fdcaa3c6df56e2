/*
 * Keeps the tool in hand together with the unfinished work of a map, and joins them into one
 * toolbox for the tabletop. The stores, the selection, token moving and the commands of the map
 * are bundled into a desk, which tools, panels and menu actions get as their argument. Pointer
 * input goes through mapPress and keys through keyboard; both hand the desk to the current tool
 * unless that tool is locked out. Changing the tool first drops drafts, and a change of map puts
 * the select tool back in hand during the same render.
 */
import { type KeyboardEvent, Suspense, useCallback, useEffect, useMemo, useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { tokenOf } from '#model/rules/maps/token-squares.ts'
import { randomId } from '#contract/cryptography.ts'
import { shareWithPlayers, wayToCall } from '#maps/share-with-players.ts'
import { latinKey } from '#platform/latin-key.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import { tellOutcome } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { guardContextChange } from '#shell/drafts/context-guard.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { mayPlaceAreas } from './area-tool.tsx'
import type { BrushStroke } from './brush-stroke.ts'
import { changeWholeFog, revealAround } from './fog-changes.ts'
import { addLightAt } from './light-tool.tsx'
import { type BegunPress, mapPress } from './map-press.ts'
import { measuredText } from './measure-tool.tsx'
import { aimPlacement, type Placement, placeGroup } from './placement.ts'
import { noDraft } from './pointed-tools.ts'
import { SceneDrawing } from './scene-drawing.tsx'
import type { SceneTool, ToolDesk, ToolDraft, TurnStatus } from './scene-tool.ts'
import { claimAt } from './select-tool.ts'
import { noMoves } from './token-moves.ts'
import { firstChoices } from './tool-choices.ts'
import { ToolFeedback } from './tool-feedback.tsx'
import { ToolOverlay } from './tool-overlay.tsx'
import { type SceneToolId, toolTable } from './tool-table.ts'
import type { Toolbox } from './toolbox.ts'
import { useGroupTools } from './use-group-tools.ts'
import { useMapCommands } from './use-map-commands.ts'
import { useTokenMoving } from './use-token-moving.ts'
import { useTokenSelection } from './use-token-selection.ts'
import { toggleWall } from './wall-tool.tsx'

const Exploration = lazyPart(async () => (await import('./exploration.tsx')).Exploration)

interface ToolboxInput {
  map: MapRecord
  table: CampaignTable
  camera: MapCameraControl
  /** The token that was chosen elsewhere, such as in a list. */
  selectedToken: string
  /**
   * Gets the focus of a selection made here: the first token unless another was named, and '' when
   * the new selection is empty.
   */
  onTokenSelect: (tokenId: string) => void
  /** A token was chosen to be looked at. */
  onInspect?: () => void
  /** Something was tapped that has its row among the options of the tool in hand. */
  onRowWanted?: () => void
  turnStatus?: TurnStatus | undefined
}

export function useToolbox(input: ToolboxInput): Toolbox {
  const { map, table, camera, selectedToken, onTokenSelect, onInspect, onRowWanted, turnStatus: turn } = input
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const commands = useMapCommands(map, isDm)
  const { scene, act, isBusy, isClosed, isLocked, isSending } = commands

  const [toolId, setTool] = useState<SceneToolId>('select')
  const tool: SceneTool = toolTable[toolId]
  // While the map is locked, tools that change it stay in hand but get neither keys nor presses;
  // others go on working.
  const isUsable = !(tool.changesMap && isLocked)
  const [claimed, setClaimed] = useState('')
  // Another map: nothing of the last one is left.
  const [shownMap, setShownMap] = useState(map.id)
  // True just for the render in which another map arrives. State set while rendering makes React
  // render again at once, and by then shownMap matches, so the hooks below must use the flag in
  // this pass.
  const isOtherMap = shownMap !== map.id
  if (isOtherMap) {
    setShownMap(map.id)
    setTool('select')
  }
  // Also where somebody else, such as the DM, was faster.
  if (claimed && (isOtherMap || tokenOf(map, claimed))) setClaimed('')
  const selection = useTokenSelection({ isOtherMap, selectedToken, onTokenSelect, onInspect })

  // Stores instead of state: handlers read what is current at the time of an event, not what the
  // last render saw, and a drag can write often while listeners alone follow.
  const choices = useOwnStore(() => firstChoices)
  const pointed = useOwnStore(() => '')
  const draft = useOwnStore<ToolDraft>(() => noDraft)
  const stroke = useOwnStore<BrushStroke | undefined>(() => undefined)
  const placing = useOwnStore<Placement | undefined>(() => undefined)
  const begun = useOwnStore<BegunPress | undefined>(() => undefined)

  const moving = useTokenMoving({
    map,
    isSending,
    isPressed: () => begun.read() !== undefined,
    // A function, because desk is declared further down and itself contains moving. It must not be
    // called while this hook is still rendering up to that point, or reading desk throws.
    desk: () => desk,
    onDropped: commands.hush,
  })
  const desk: ToolDesk = {
    map,
    table,
    seat,
    turn,
    camera,
    isBusy,
    isClosed,
    isLocked,
    selection,
    moving,
    claimed,
    endClaim: () => setClaimed(''),
    choices,
    scene,
    change: commands.change,
    refuse: commands.refuse,
    draft,
    stroke,
    pointed,
    // The id is written before the caller hears of it, so options that open in response already
    // find the row they should show.
    leadTo(id) {
      pointed.write(id)
      onRowWanted?.()
    },
    placing,
    // Wrapped, since cancel is a const assigned later and cannot be read yet while this object is
    // built.
    putAway: () => cancel(),
    act,
  }

  const { moves } = moving
  const { box } = selection
  // Has to keep its identity between renders: the effect below returns it as its cleanup, so a new
  // function each time would wipe a drag at the next render.
  const dropDrafts = useCallback(() => {
    for (const store of [begun, stroke, placing, box]) store.write(undefined)
    draft.write(noDraft)
    moves.write(noMoves)
  }, [begun, stroke, placing, box, draft, moves])
  // Runs as cleanup, so drafts go when the map changes or the hook unmounts, not when it first
  // mounts.
  useEffect(() => dropDrafts, [map.id, dropDrafts])
  // Leaves a claim alone; Escape drops that separately, and starting a claim relies on it.
  const cancel = () => {
    dropDrafts()
    setTool('select')
  }
  /** A square that was refused is no matter any more. */
  const dropClaim = () => {
    setClaimed('')
    commands.hush()
  }
  // Says whether the tool was taken up. The guard may hold the change back and is handed the same
  // call to repeat it. Refusals come before dropDrafts, so the old tool keeps its unfinished work.
  const activateTool = (next: SceneToolId): boolean => {
    if (!guardContextChange(() => activateTool(next))) return false
    const { isFor }: SceneTool = toolTable[next]
    if (isFor?.(desk) === false) return false
    dropDrafts()
    setTool(next)
    return true
  }

  // Returns true when the key was used up here, and then the browser's own action is prevented.
  // Escape tidies up yet returns false, so its event stays unprevented for whoever handles it
  // next.
  const keyboard = (event: KeyboardEvent, centre?: MapPoint): boolean => {
    const { key, ctrlKey, metaKey, target, currentTarget } = event
    if (key === 'Escape') {
      if (claimed) dropClaim()
      selection.setAdding(false)
      cancel()
      return false
    }
    const isOnMap = target === currentTarget
    const isOnToken = target instanceof HTMLElement && target.dataset.mapToken !== undefined
    // Without preventDefault the browser would select the text of the page. The first token
    // becomes the focus, or '' on a map that has none.
    if ((isOnMap || isOnToken) && isDm && (ctrlKey || metaKey) && latinKey(event) === 'a') {
      event.preventDefault()
      selection.select((map.tokens ?? []).map(({ id }) => id))
      return true
    }
    // A token has no use for arrow keys of its own: whoever chose it by keyboard goes on from there.
    if (!(isOnMap || (isOnToken && key.startsWith('Arrow'))) || !isUsable || !tool.key?.(desk, event, centre))
      return false
    event.preventDefault()
    return true
  }

  const session = tabletopSessionOf(readWorld(table.journal.world))
  const group = useGroupTools({ map, session, placing, takeUp: () => activateTool('place'), putAway: cancel })
  const { Settings, Overlay } = tool
  return {
    tool: toolId,
    toolLabel: tool.label,
    activateTool,
    cancel,
    press: mapPress({ desk, tool, isUsable, begun, dropDrafts }),
    keyboard,

    selection,
    moving,
    group,
    claim: {
      purseId: claimed,
      start(purseId) {
        cancel()
        setClaimed(purseId)
      },
      cancel: dropClaim,
    },
    measurement: useMeasurement(map, toolId, draft),
    fog: {
      stroke,
      // Tells whether the step was meant for the fog, not whether anything changed: with a fog
      // tool in hand and an empty undo list the DM gets true and no change, with the select tool
      // false.
      step(action) {
        const isPossible = (action === 'undo' ? scene.fogUndo : scene.fogRedo).length > 0 && !isLocked
        const isMeant = isDm && toolId.startsWith('fog-')
        if (isMeant && isPossible) changeWholeFog(desk, { action })
        return isMeant
      },
    },

    contextControls: Settings && (
      <Suspense>
        <Settings desk={desk} />
      </Suspense>
    ),
    feedback: <ToolFeedback {...commands.told} moving={moving} isBusy={isBusy} />,
    overlay: (
      <ToolOverlay moves={moves} draft={tool.changesMap ? draft : undefined}>
        <SceneDrawing {...{ scene, camera, pointed, isDm }} grid={map.grid} tool={toolId} />
        {Overlay && <Overlay desk={desk} />}
      </ToolOverlay>
    ),
    exploration: isDm && <Exploration desk={desk} />,

    scene,
    toggleDoor: (door) => toggleWall(desk, door),
    placesAreas: mayPlaceAreas({ seat, scene }),
    views: {
      // A hidden map is handed to shareWithPlayers and no view is sent. Otherwise the fresh nonce
      // makes sharing the same view twice two different records.
      share(view) {
        if (!map.visible) return void shareWithPlayers(map)
        act(
          {
            kind: 'tabletop-session',
            before: readWorld(table.journal.world).tabletop ?? null,
            session: { ...session, camera: { mapId: map.id, view, nonce: randomId() } },
          },
          // Nothing moves on the DM's own device, nor for players who look at another map.
          (outcome) => tellOutcome(outcome, 'Players on this map see this view now.', { next: wayToCall(map) }),
        )
      },
      saveInitial: (initialView) =>
        act({
          kind: 'map-tabletop',
          mapId: map.id,
          before: map.tabletop ?? null,
          settings: { ...mapTabletopSettings(map), initialView },
        }),
    },
    menu: {
      // The draft is written after the tool is taken up, because activateTool empties it. Start
      // and hover are the same point, so measuring begins at no distance.
      measureFrom(point) {
        if (activateTool('measure')) draft.write({ points: [point], hover: point })
      },
      revealAround: (point) => revealAround(desk, point),
      addLightAt: (point) => addLightAt(desk, point),
      claimAt: (purseId, point) => claimAt(desk, purseId, point),
      placeAt(tokens, point) {
        group.start(tokens)
        aimPlacement(desk, point)
        placeGroup(desk)
      },
    },
    busy: isBusy,
    act,
  }
}

/** The measured distance changes with the pointer: who shows it listens to the draft. */
function useMeasurement(map: MapRecord, tool: SceneToolId, draft: Store<ToolDraft>): Toolbox['measurement'] {
  // Keeps the same object until map, tool or draft store changes, so listeners need not subscribe
  // anew at every render. With another tool the text is ''.
  return useMemo(
    () => ({
      subscribe: draft.subscribe,
      read: () => (tool === 'measure' ? measuredText(map, draft.read()) : ''),
    }),
    [map, tool, draft],
  )
}
