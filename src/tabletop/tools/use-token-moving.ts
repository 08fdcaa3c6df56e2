import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { squarePosition } from '#model/rules/maps/token-squares.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import type { ToolDesk } from './scene-tool.ts'
import { noMoves, passesWall, sendMoves, steppedMoves, type TokenMove, underWay } from './token-moves.ts'

/** How tokens get from one square to another, and what becomes of it. */
export interface TokenMoving {
  /** Where they would stand: while they are dragged, until that is stored, and after a refusal. */
  moves: Store<readonly TokenMove[]>
  /** Among them those that were refused, or never got through. */
  refused: Store<readonly TokenMove[]>
  /** Moves tokens, or sends a refused move again. */
  send: (moves: readonly TokenMove[]) => void
  /** Whether the refused move would pass a wall that the DM may ignore. */
  isWalled: () => boolean
  /** Sends the refused move again, and such a one through the wall. */
  retry: () => void
  /** Moves the selected tokens by so many squares, once what is on its way is done. */
  step: (dx: number, dy: number) => void
  /** Lets go of a move that was refused, and says whether there was one. */
  dropRefused: () => boolean
  /** A token that somebody just tried to move out of turn. */
  notTurn: string
  refuseTurn: (tokenId: string) => void
  /** The DM moves tokens through walls. */
  ignoresWalls: boolean
  setIgnoresWalls: (on: boolean) => void
}

interface TokenMovingInput {
  map: MapRecord
  /** Something is on its way. */
  isSending: boolean
  isPressed: () => boolean
  desk: () => ToolDesk
  /** What was told of the refused move is no news any more. */
  onDropped: () => void
}

const refusalMs = 4000
const noTokens: NonNullable<MapRecord['tokens']> = []

export function useTokenMoving({ map, isSending, isPressed, desk, onDropped }: TokenMovingInput): TokenMoving {
  const moves = useOwnStore(() => noMoves)
  const refused = useOwnStore(() => noMoves)
  const [notTurn, refuseTurn] = useShortly('')
  const [ignoresWalls, setIgnoresWalls] = useState(false)

  const waiting = useRef({ dx: 0, dy: 0 })
  const step = (dx: number, dy: number) => sendMoves(desk(), steppedMoves(map, desk().selection.ids, dx, dy))
  const goOn = useEffectEvent(() => {
    const { dx, dy } = waiting.current
    waiting.current = { dx: 0, dy: 0 }
    if (dx !== 0 || dy !== 0) step(dx, dy)
  })
  const { tokens = noTokens } = map
  const isStale = ({ tokenId, before }: TokenMove) => {
    const token = findById(tokens, tokenId)
    return !token || !sameParts(squarePosition(token), before)
  }
  const dropStale = useEffectEvent(() => {
    // Somebody else moved the token that a refused move still shows elsewhere.
    if (!isSending && !isPressed() && moves.read().some(isStale)) moves.write(noMoves)
  })
  useEffect(() => dropStale(), [tokens, isSending])
  const tellRefused = useEffectEvent(() => {
    if (isPressed() || moves.read().length === 0 || underWay.has(moves.read())) return
    refused.write([...moves.read()])
    moves.write(refused.read())
  })
  useEffect(() => {
    if (isSending) return
    tellRefused()
    goOn()
  }, [isSending])

  const isWalled = () => passesWall(desk(), moves.read())
  return {
    moves,
    refused,
    // Another list than the refused one, though it may hold the same moves.
    send: (wanted) => sendMoves(desk(), [...wanted]),
    isWalled,
    retry: () => sendMoves(desk(), [...moves.read()], { isForced: isWalled() }),
    step(dx, dy) {
      if (!isSending) return step(dx, dy)
      const { current } = waiting
      waiting.current = { dx: current.dx + dx, dy: current.dy + dy }
    },
    dropRefused() {
      if (isSending || moves.read().length === 0) return false
      moves.write(noMoves)
      onDropped()
      return true
    },
    notTurn,
    refuseTurn,
    ignoresWalls,
    setIgnoresWalls,
  }
}

/** Whether the moves that are shown were refused. */
export function useIsRefused({ moves, refused }: Pick<TokenMoving, 'moves' | 'refused'>): boolean {
  return useSyncExternalStore(moves.subscribe, () => moves.read().length > 0 && moves.read() === refused.read())
}

/** A value that goes again after a few seconds. */
function useShortly<Value>(usual: Value): [Value, (value: Value) => void] {
  const [value, setValue] = useState(usual)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return [
    value,
    (next) => {
      clearTimeout(timer.current)
      setValue(next)
      timer.current = setTimeout(setValue, refusalMs, usual)
    },
  ]
}
