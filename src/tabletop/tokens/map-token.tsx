import { clsx } from 'clsx'
import { EyeOff, Lock } from 'lucide-react'
import { type CSSProperties, memo, type MouseEvent, useCallback, useId, useRef } from 'react'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { type TokenBox, tokenBox, tokenCentre } from '#model/rules/maps/tokens.ts'
import { Person } from '#ui/icons/person.tsx'
import type { Size } from '../camera/camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import { discSize, letterSize, nameParts, pixelBox, squareName, tokenInitial } from './token-look.ts'

interface MapTokenButtonProps {
  token: MapToken
  grid: MapGrid
  /** What stands at it; empty for nothing. */
  name: string
  /** The place in it of the word that tells it apart from the others. */
  telling: number
  isNamedAbove: boolean
  isCrowded: boolean
  /** How many others stand on the very same squares, below it. */
  pile: number
  portrait: string | undefined
  isSelected: boolean
  /** It is being dragged: it stays, faded, while the preview shows where to. */
  isMoving: boolean
  /** The player moves it, or plays this very character. */
  isMine: boolean
  isPlayed: boolean
  isActing: boolean
  isFallen: boolean
  /** It is the player's, whose turn it isn't. */
  isWaiting: boolean
  onActivate: (token: MapToken, event: MouseEvent) => void
}

/** One token. While the pointer moves another one, or the map, it isn't drawn again. */
export const MapTokenButton = memo(function MapTokenButton(props: MapTokenButtonProps) {
  const { token, grid, name, isNamedAbove, pile, portrait, isSelected, isMoving, isMine, isActing, isWaiting } = props
  const { id, label, kind, visibility, style, sizeClass, footprint, anchor } = token
  const isHidden = visibility === 'dm'
  const [shared, telling, rest] = nameParts(name, label, props.telling)
  const button = useRef<HTMLButtonElement>(null)
  const squareId = useId()
  const isTiny = useRef(false)
  /** Where squares are small, it stays as large while the map is zoomed. */
  const disc = useRef(0)
  const { top, size } = tokenBox(token)
  // A name below a token lies behind whoever stands in the next row. Who acts, one's own and the chosen ones lie on top,
  // but never on somebody smaller, such as their rider.
  const zIndex =
    size > 1
      ? 25 - 3 * size + (isSelected ? 2 : isMine || isActing ? 1 : 0)
      : Math.ceil(top) + 25 + pile + (isSelected ? 400 : isMine ? 200 : isActing ? 100 : 0)
  const place = useCallback(
    (picture: Size) => {
      const { current } = button
      if (!current) return
      const { left, top, width, height } = pixelBox(grid, tokenBox(token), picture)
      const [x, y] = [left + width * (0.5 + pile * 0.28), top + height * (0.5 - pile * 0.12)]
      current.style.translate = `${x}px ${y}px`
      const isSmall = width < 30
      if (isTiny.current !== isSmall) current.toggleAttribute('data-tiny', isSmall)
      isTiny.current = isSmall
      const wanted = discSize({ width, height }, token)
      if (disc.current !== wanted) sizeFace(current.firstElementChild, wanted)
      disc.current = wanted
    },
    [grid, token, pile],
  )
  usePlace(place)
  const isSized = sizeClass !== undefined || footprint !== undefined || anchor !== undefined
  return (
    <>
      {/* Before there were sizes, a token could only be drawn larger. */}
      {style && style.size !== 1 && !isSized && !isMoving && (
        <Foot grid={grid} box={boxAbout(token, style.size)} className="map-token-halo" color={style.color} />
      )}
      {(isSelected || isSized) && !isMoving && (
        <Foot
          grid={grid}
          box={tokenBox(token)}
          around={isSelected ? token : undefined}
          className={clsx(isSelected && 'is-selected')}
        />
      )}
      <button
        ref={button}
        type="button"
        data-map-token={id}
        className={clsx('map-token', `map-token-${kind}`, {
          'dm-only': isHidden,
          ghost: isMoving,
          mine: isMine,
          acting: isActing,
          fallen: props.isFallen,
          tinted: style?.color !== undefined,
          'is-named-above': isNamedAbove,
          'is-crowded': props.isCrowded,
        })}
        style={{ ...rimOf(style?.color), zIndex }}
        title={`Combatant: ${label}`}
        aria-describedby={squareId}
        // Whoever sees "You" there can say so.
        aria-label={isHidden ? `${label} (DM only)` : props.isPlayed ? `${label}, you` : label}
        aria-pressed={isSelected}
        onClick={(event) => props.onActivate(token, event)}
      >
        <span className="map-token-face">
          <TokenFace token={token} portrait={portrait} />
          {name && (
            <span className="map-token-name">
              {isHidden && <EyeOff aria-hidden />}
              {shared && <span className="aside">{shared}</span>}
              {telling && <span>{telling}</span>}
              {rest && <span className="aside rest">{rest}</span>}
            </span>
          )}
          {isWaiting && (
            <span className="map-token-lock">
              <Lock size={11} strokeWidth={3} aria-hidden />
            </span>
          )}
        </span>
        {/* Whoever doesn't see the map goes by it, as by the squares that are told of each move. */}
        <span id={squareId} hidden>
          {props.isFallen && 'Dead, '}
          {squareName(token)}
        </span>
      </button>
    </>
  )
})

const rimOf = (color?: string) => (color ? ({ '--rim': color } as CSSProperties) : undefined)

/** Characters have a face, everybody else a letter. */
export function TokenFace({ token, portrait }: { token: MapToken; portrait?: string | undefined }) {
  if (token.kind === 'character') return <Person name={token.label} portrait={portrait} />
  // For the eye alone: read aloud, the letter would be a part of the name.
  return <span className="map-token-letter" data-letter={tokenInitial(token)} />
}

export function sizeFace(face: Element | null, disc: number): void {
  if (!(face instanceof HTMLElement)) return
  face.style.width = `${disc}px`
  face.style.fontSize = `${letterSize(disc)}px`
}

function boxAbout(token: MapToken, size: number): TokenBox {
  const { x, y } = tokenCentre(token)
  return { left: x - size / 2, top: y - size / 2, size }
}

interface FootProps {
  grid: MapGrid
  box: TokenBox
  /** Where squares are small, it grows until it shows around this token's disc. */
  around?: MapToken | undefined
  className?: string
  color?: string | undefined
}

/** The squares that something covers. */
function Foot({ grid, box, around, className, color }: FootProps) {
  const element = useRef<HTMLDivElement>(null)
  const { left, top, size } = box
  const place = useCallback(
    (picture: Size) => {
      if (!element.current) return
      const squares = pixelBox(grid, { left, top, size }, picture)
      const least = around ? discSize(squares, around) + 10 : 0
      const [wider, higher] = [Math.max(0, least - squares.width), Math.max(0, least - squares.height)]
      layOver(element.current, {
        left: squares.left - wider / 2,
        top: squares.top - higher / 2,
        width: squares.width + wider,
        height: squares.height + higher,
      })
    },
    [grid, left, top, size, around],
  )
  usePlace(place)
  return <div ref={element} className={clsx('map-token-foot', className)} style={rimOf(color)} />
}

export function layOver({ style }: HTMLElement, box: Size & { left: number; top: number }): void {
  style.translate = `${box.left}px ${box.top}px`
  style.width = `${box.width}px`
  style.height = `${box.height}px`
}
