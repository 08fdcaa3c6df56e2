/*
 * Holds the state of a map's tools and gives the view its handlers, controls and drawings. A press
 * goes to the tool in hand, which answers with an object that takes the drags and the release;
 * tools reach state and commands through the `desk`. Results leave either as commands through
 * `act` or as scene changes through `change`. What follows the pointer is kept in stores or a ref,
 * so that moving it needn't render the hook again. Changing the tool or the map and cancelling all
 * drop the unsaved drafts.
 */
import {
  type KeyboardEvent,
  lazy,
  Suspense,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { findById } from '#model/base/index-of-id.ts'
import { distance } from '#model/rules/maps/geometry.ts'
import { squarePosition } from '#model/rules/maps/token-squares.ts'
import { randomId } from '#contract/cryptography.ts'
import { type Store, useOwnStore, useStored } from '#platform/store.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { guardContextChange } from '#shell/drafts/context-guard.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { mayPlaceAreas } from './area-tool.tsx'
import type { BrushStroke } from './brush-stroke.ts'
import { revealAround, sendFog } from './fog-changes.ts'
import { addLightAt } from './light-tool.tsx'
import { measuredText } from './measure-tool.tsx'
import { noDraft } from './pointed-tools.ts'
import { useSceneChanges } from './scene-changes.ts'
import { SceneDrawing } from './scene-drawing.tsx'
import { aimPlacement, type Placement, placeGroup } from './placement.ts'
import type { Press, ToolDesk, ToolDraft } from './scene-tool.ts'
import type { SceneToolId, SceneTools, SelectionBox, TokenMove, TurnStatus } from './scene-tools.ts'
import { claimAt } from './select-tool.ts'
import { sendMoves, steppedMoves } from './token-moves.ts'
import { firstChoices } from './tool-choices.ts'
import { ToolFeedback } from './tool-feedback.tsx'
import { ToolOverlay } from './tool-overlay.tsx'
import { useGroupTools } from './use-group-tools.ts'
import { toolTable } from './tool-table.ts'
import { toggleWall } from './wall-tool.tsx'

/**
 * Loaded when first drawn, which happens for the DM alone. Until then it suspends, so whoever
 * draws `exploration` needs a `Suspense` around it.
 */
const Exploration = lazy(async () => ({ default: (await import('./exploration.tsx')).Exploration }))

interface SceneToolsInput {
  map: MapRecord
  table: CampaignTable
  camera: MapCameraControl
  /** The token that was chosen elsewhere, such as in a list. */
  selectedToken: string
  onTokenSelect: (tokenId: string) => void
  /** A token was chosen to be looked at. */
  onInspect?: () => void
  turnStatus?: TurnStatus | undefined
}

/** How far a press may stray and still be a click, as a share of the picture at 100 %. */
const stillness = 0.004
const refusalMs = 4000

const silence = { notice: '', error: '' }
const noMoves: readonly TokenMove[] = []
const noTokens: readonly string[] = []
/**
 * One shared array, because `tokens` is an effect's dependency: a new empty array in each render
 * would run that effect each time.
 */
const noTokensHere: NonNullable<MapRecord['tokens']> = []

export function useSceneTools(input: SceneToolsInput): SceneTools {
  const { map, table, camera, selectedToken, onTokenSelect, turnStatus: turn } = input
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const room = useRoomLink()
  const { send, ...form } = useCommandForm({
    done: 'Map updated.',
    failed: 'The map action was rejected. Your draft is retained.',
  })
  // Players move their tokens on anybody's turn: in a fight, its order decides.
  const isWaiting = room.joined && !room.mine && isDm
  // View-only locks both roles, waiting locks just the DM. `isBusy` adds the time in which a
  // command is being sent.
  const isLocked = room.viewOnly === true || isWaiting
  const isBusy = form.isBusy || isLocked
  const changes = useSceneChanges(map)
  const { scene } = changes
  const refusal = useStored(changes.error)

  const [toolId, setTool] = useState<SceneToolId>('select')
  const [selected, setSelected] = useState(noTokens)
  const [selectMode, setSelectMode] = useState(false)
  const [claimed, setClaimed] = useState('')
  const [notTurn, refuseTurn] = useShortly('')
  const choices = useOwnStore(() => firstChoices)
  const draft = useOwnStore<ToolDraft>(() => noDraft)
  const stroke = useOwnStore<BrushStroke | undefined>(() => undefined)
  const pointed = useOwnStore(() => '')
  const moves = useOwnStore(() => noMoves)
  const placing = useOwnStore<Placement | undefined>(() => undefined)
  const [ignoresWalls, setIgnoresWalls] = useState(false)
  const selectionBox = useOwnStore<SelectionBox | undefined>(() => undefined)
  // The press in hand. `before` is the draft as it was when the press began, so that a dropped
  // press can give it back.
  const press = useRef<{ start: MapPoint; isMoved: boolean; press: Press; before: ToolDraft }>(undefined)

  const tool = toolTable[toolId]
  // Tools that don't change the map still work while it is locked.
  const isUsable = !(tool.changesMap && isLocked)
  // Id of the map on which the last command was sent. Its outcome is shown while this equals the
  // open map's id.
  const [toldOn, setToldOn] = useState('')
  // A command given while busy is dropped, not queued. An earlier refusal is cleared first, since
  // it would hide the outcome of this command in the feedback.
  const act: ToolDesk['act'] = (command, onSuccess) => {
    if (isBusy) return
    changes.error.write('')
    setToldOn(map.id)
    void send(
      () => (typeof command === 'function' ? command() : command),
      (_, outcome) => onSuccess?.(outcome),
    )
  }
  const select: ToolDesk['select'] = (tokenIds, focus = tokenIds[0] ?? '') => {
    setSelected(tokenIds)
    onTokenSelect(focus)
  }
  // Steps that came while a command was under way, added up. Two to the right and one back leave a
  // `dx` of 1, sent as a single move.
  const waiting = useRef({ dx: 0, dy: 0 })
  const desk: ToolDesk = {
    map,
    table,
    seat,
    turn,
    camera,
    isBusy,
    isSending: form.isBusy,
    isLocked,
    choices,
    scene,
    // Asks for `isLocked`, not `isBusy`: scene changes may go on while a command is being sent.
    change(next) {
      if (isLocked) return false
      // What became of the last action is no news any more.
      setToldOn('')
      return changes.change(next)
    },
    refuse: changes.error.write,
    stroke,
    pointed,
    stepLater: (dx, dy) => {
      const { current } = waiting
      waiting.current = { dx: current.dx + dx, dy: current.dy + dy }
    },
    selected,
    select,
    refuseTurn,
    claimed,
    draft,
    moves,
    placing,
    ignoresWalls,
    inspect: () => input.onInspect?.(),
    // `cancel` is declared further down, so it may be read only when this is called; naming it
    // directly here would throw.
    putAway: () => cancel(),
    selectionBox,
    act,
    endClaim: () => setClaimed(''),
  }
  // Emptied before sending, so the same steps can't go out twice. As an effect event it uses the
  // newest map and selection. Steps that cancel out send nothing.
  const goOn = useEffectEvent(() => {
    const { dx, dy } = waiting.current
    waiting.current = { dx: 0, dy: 0 }
    if (dx !== 0 || dy !== 0) sendMoves(desk, steppedMoves(map, selected, dx, dy))
  })
  useEffect(() => {
    if (!form.isBusy) goOn()
  }, [form.isBusy])

  const { tokens = noTokensHere } = map
  // A move is stale when its token is gone or no longer stands where the move began. That is also
  // so once the move itself was stored.
  const isStale = ({ tokenId, before }: TokenMove) => {
    const token = findById(tokens, tokenId)
    return !token || !sameParts(squarePosition(token), before)
  }
  // One stale move drops the whole list. It waits while a command is under way or a press is held,
  // as those moves are still in use.
  const dropStale = useEffectEvent(() => {
    // Somebody else moved the token that a refused move still shows elsewhere.
    if (!form.isBusy && !press.current && moves.read().some(isStale)) moves.write(noMoves)
  })
  useEffect(() => dropStale(), [tokens, form.isBusy])

  // Must keep its identity between renders: it is the cleanup of an effect below, which would
  // otherwise drop the drafts after each render.
  const dropDrafts = useCallback(() => {
    press.current = undefined
    draft.write(noDraft)
    stroke.write(undefined)
    moves.write(noMoves)
    placing.write(undefined)
    selectionBox.write(undefined)
  }, [draft, stroke, moves, placing, selectionBox])
  const cancel = () => {
    dropDrafts()
    setTool('select')
  }
  // Drafts are dropped only after both checks, so a refusal costs nothing. The guard gets the same
  // call to run again later. A tool without `isFor` is open to everybody.
  const activateTool = (next: SceneToolId): boolean => {
    if (!guardContextChange(() => activateTool(next))) return false
    if (toolTable[next].isFor?.(desk) === false) return false
    dropDrafts()
    setTool(next)
    return true
  }

  // Another map: nothing of this one is left.
  const [shownMap, setShownMap] = useState(map.id)
  const [chosen, setChosen] = useState('')
  // Kept as a constant, because `selected` still holds the old map's tokens in this render.
  // Without it, a token with an id found in the old selection would not be selected anew.
  const isOtherMap = shownMap !== map.id
  if (isOtherMap) {
    setShownMap(map.id)
    setTool('select')
    setSelected(noTokens)
    setClaimed('')
  }
  // Acts when the outside choice changes. If ana and wolf are selected and ana comes back as the
  // focus, the group stays; a token outside the group replaces it, and an empty choice clears it.
  if (chosen !== selectedToken) {
    setChosen(selectedToken)
    if (!selectedToken) setSelected(noTokens)
    else if (isOtherMap || !selected.includes(selectedToken)) setSelected([selectedToken])
  }
  // `dropDrafts` is returned as the cleanup, so it runs when the map changes or the hook goes
  // away, not at the start.
  useEffect(() => dropDrafts, [map.id, dropDrafts])

  const keyboard = (event: KeyboardEvent, centre?: MapPoint): boolean => {
    const { key, ctrlKey, metaKey, target, currentTarget } = event
    // Works wherever the focus is. It answers false and leaves the event alone, so others can
    // respond to Escape too.
    if (key === 'Escape') {
      setClaimed('')
      setSelectMode(false)
      cancel()
      return false
    }
    const isOnMap = target === currentTarget
    if (isOnMap && isDm && (ctrlKey || metaKey) && key.toLowerCase() === 'a') {
      event.preventDefault()
      select((map.tokens ?? []).map(({ id }) => id))
      return true
    }
    // A token has no use for arrow keys of its own: whoever chose it by keyboard goes on from there.
    const isOnToken = target instanceof HTMLElement && target.dataset.mapToken !== undefined && key.startsWith('Arrow')
    // The browser's own action is prevented only if the tool had a use for the key.
    if (!(isOnMap || isOnToken) || !isUsable || !tool.key?.(desk, event, centre)) return false
    event.preventDefault()
    return true
  }

  const session = tabletopSessionOf(readWorld(table.journal.world))
  // `activateTool` empties `placing`, so `start` has to take up the tool first and write the group
  // afterwards.
  const group = useGroupTools({ map, session, placing, takeUp: () => activateTool('place'), putAway: cancel })
  const { Settings, Overlay } = tool
  return {
    tool: toolId,
    toolLabel: tool.label,
    activateTool,
    // The answer says whether the tool took the press; if not, it is the view's to use. Select
    // mode adds to the selection only where a token is under the pointer. The draft is read first,
    // as the tool may change it at once.
    pointerDown(point, tokenId, additive = false) {
      const before = draft.read()
      const begun =
        isUsable && tool.press?.(desk, point, { tokenId, additive: additive || (selectMode && tokenId !== undefined) })
      press.current = begun ? { start: point, isMoved: false, press: begun, before } : undefined
      return press.current !== undefined
    },
    pointerMove(point) {
      if (tool.hovers) draft.write({ ...draft.read(), hover: point })
      tool.hover?.(desk, point)
      const { current } = press
      if (!current) return false
      const { start } = current
      // Zooming out below 1 doesn't loosen the limit. Once passed, `isMoved` stays true, so a
      // token brought back to its start was still dragged.
      const way = distance(point.x - start.x, point.y - start.y) * Math.max(1, camera.read().camera.scale)
      if (!current.isMoved && way < stillness) return true
      current.isMoved = true
      current.press.drag?.(desk, point)
      return true
    },
    pointerUp(point) {
      const { current } = press
      // Cleared before the release, so nothing that the release sets off finds a press in hand.
      press.current = undefined
      current?.press.release(desk, point, current.isMoved)
      return current !== undefined
    },
    keyboard,
    choose(tokenId, additive = false) {
      if (!additive) {
        select([tokenId])
        return input.onInspect?.()
      }
      // An additive choice toggles. From ana and wolf, choosing wolf leaves ana; choosing bat adds
      // it and makes it the focus.
      const rest = selected.filter((id) => id !== tokenId)
      return rest.length < selected.length ? select(rest) : select([...selected, tokenId], tokenId)
    },
    dropPress() {
      // Has to be read before `dropDrafts`, which clears the press.
      const { before = noDraft } = press.current ?? {}
      dropDrafts()
      // What was drawn by earlier presses stays.
      draft.write(before)
    },
    cancel,
    dropRefused() {
      // A move still being sent isn't refused yet and can't be put back.
      if (form.isBusy || moves.read().length === 0) return false
      moves.write(noMoves)
      setToldOn('')
      return true
    },

    selected,
    moves,
    selectionBox,
    measurement: useMeasurement(map, toolId, draft),
    notTurn,

    contextControls: Settings && (
      <Suspense>
        <Settings desk={desk} />
      </Suspense>
    ),
    feedback: <ToolFeedback {...(refusal ? { notice: '', error: refusal } : toldOn === map.id ? form : silence)} />,
    overlay: (
      <ToolOverlay moves={moves} draft={tool.changesMap ? draft : undefined}>
        <SceneDrawing {...{ scene, camera, pointed, isDm }} grid={map.grid} tool={toolId} />
        {Overlay && <Overlay desk={desk} />}
      </ToolOverlay>
    ),
    exploration: isDm && <Exploration desk={desk} />,

    scene,
    stroke,
    stepFog(action) {
      // For a DM with a fog tool in hand the answer is true even when there is nothing to step to,
      // and then nothing is sent.
      const isPossible = (action === 'undo' ? scene.fogUndo : scene.fogRedo).length > 0 && !isLocked
      return isDm && toolId.startsWith('fog-') && (!isPossible || sendFog(desk, { action }))
    },
    toggleDoor: (door) => toggleWall(desk, door),
    placesAreas: mayPlaceAreas({ seat, scene }),

    // The new `nonce` makes sharing the same view twice two different sessions.
    shareCamera: (view) =>
      act({
        kind: 'tabletop-session',
        before: readWorld(table.journal.world).tabletop ?? null,
        session: { ...session, camera: { mapId: map.id, view, nonce: randomId() } },
      }),
    saveInitialView: (initialView) =>
      act({
        kind: 'map-tabletop',
        mapId: map.id,
        before: map.tabletop ?? null,
        settings: { ...mapTabletopSettings(map), initialView },
      }),
    menu: {
      measureFrom(point) {
        // Taking up the tool drops the draft, so the first point is written after it.
        if (activateTool('measure')) draft.write({ points: [point], hover: point })
      },
      revealAround: (point) => revealAround(desk, point),
      addLightAt: (point) => addLightAt(desk, point),
      selectOnly: (tokenIds) => select(tokenIds),
      claimAt: (purseId, point) => claimAt(desk, purseId, point),
      placeAt(tokens, point) {
        // `start` writes to a store, which can be read again within the same call; React state
        // would show the group only in the next render.
        group.start(tokens)
        aimPlacement(desk, point)
        placeGroup(desk)
      },
    },
    claim: {
      purseId: claimed,
      start(purseId) {
        // Comes first, so the claim begins with the select tool and no drafts.
        cancel()
        setClaimed(purseId)
      },
      cancel: desk.endClaim,
    },
    group,
    moveTokens: (wanted) => sendMoves(desk, wanted),
    ignoresWalls,
    setIgnoresWalls,
    selectMode,
    setSelectMode,
    session,
    busy: isBusy,
    act,
  }
}

/** The measured distance changes with the pointer: who shows it listens to the draft. */
function useMeasurement(map: MapRecord, tool: SceneToolId, draft: Store<ToolDraft>): SceneTools['measurement'] {
  // The same object is kept until the map or tool changes, so listeners needn't subscribe anew in
  // each render. The draft may have points under other tools too, hence the empty text for those.
  return useMemo(
    () => ({
      subscribe: draft.subscribe,
      read: () => (tool === 'measure' ? measuredText(map, draft.read()) : ''),
    }),
    [map, tool, draft],
  )
}

/** A value that goes again after a few seconds. */
function useShortly<Value>(usual: Value): [Value, (value: Value) => void] {
  const [value, setValue] = useState(usual)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return [
    value,
    (next) => {
      // Without this, a value set at 0 s and another at 3 s would both be gone at 4 s; now the
      // second stays until 7 s.
      clearTimeout(timer.current)
      setValue(next)
      // The timer passes `usual` to `setValue`. A function wouldn't do as a value, since React
      // would call it as an updater.
      timer.current = setTimeout(setValue, refusalMs, usual)
    },
  ]
}
