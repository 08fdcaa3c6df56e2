/*
 * Draws on the screen at the table whatever frame came last over the display line, and passes on
 * the dice rolls that come the same way. The session id in the address says which line to follow;
 * without a usable one the page shows a fault and follows nothing. Until a frame arrives, and
 * while the display is paused, a waiting screen stands in for the table. Otherwise the frame is
 * split into the map and a side column with turn order and loot. The map first measures its stage
 * and its picture, then works out one plane on which everything is placed by shares of the
 * picture.
 */
import { Maximize, Play } from 'lucide-react'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import type { DisplayCamera, PlayerDisplayFrame } from '#model/records/world/player-display.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import { isOfEarlierBuild } from '#platform/other-build.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { PlayerDisplayDice } from '#shell/dice/player-display-dice.tsx'
import { BrandMark } from '#ui/brand-mark.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AreaShape } from '../tools/area-shape.tsx'
import { followDisplayLine, isPlayerDisplaySessionId } from './display-line.ts'
import { nameTokens } from './name-tokens.ts'
import './player-display.css'

/** The screen at the table: it shows what the DM's window sends it, and knows nothing else. */
export function PlayerDisplayPage() {
  const { frame, fault } = useFrame()
  const [message, setMessage] = useState('')
  // Shown at first, so that the fullscreen button can be found. Any pointer movement brings the
  // bar back. Only a mouse that leaves hides it, since a touch pointer also leaves when the finger
  // is lifted.
  const [hasControls, setControls] = useState(true)
  // Compared with `false` on purpose: before the first frame the value is undefined, and that must
  // not count as showing.
  const isShowing = frame?.paused === false
  useScreenAwake(isShowing)
  const showFullscreen = async () => {
    try {
      // The same button leads in and out. Both calls may reject, and where the browser lacks them
      // the call itself throws: awaited inside the `try`, either ends in the message below.
      if (document.fullscreenElement) await document.exitFullscreen()
      else await document.documentElement.requestFullscreen()
      setMessage('')
    } catch {
      setMessage('Fullscreen is unavailable here. Use your browser’s fullscreen control.')
    }
  }
  return (
    <main
      className="tv"
      data-fantasy-theme="ironbound-dragon"
      onPointerMove={() => setControls(true)}
      // The way back to the DM's own screen is a movement, too.
      onPointerLeave={({ pointerType }) => pointerType === 'mouse' && setControls(false)}
    >
      <div className="tv-dice">
        <PlayerDisplayDice />
      </div>
      {hasControls && (
        <header className="tv-bar">
          <p>Coinreckoner · Player display</p>
          <Button variant="secondary" onClick={showFullscreen}>
            <Maximize className="ico" aria-hidden />
            Fullscreen
          </Button>
          <Button variant="ghost" onClick={() => setControls(false)}>
            Hide controls
          </Button>
        </header>
      )}
      {(fault || message) && (
        <div className="tv-fault">
          <ErrorLine>{fault || message}</ErrorLine>
        </div>
      )}
      {isShowing ? <Table frame={frame} /> : <Waiting isPaused={frame?.paused === true} />}
    </main>
  )
}

/** Nobody touches a television: left alone, it goes dark in the middle of a scene. */
function useScreenAwake(isShowing: boolean): void {
  useEffect(() => {
    if (!isShowing || !('wakeLock' in navigator)) return undefined
    // A refusal becomes undefined, so the promise never rejects and the steps chained to it need
    // no handling of their own.
    const ask = () => navigator.wakeLock.request('screen').catch(() => undefined)
    // Holds the promise and not the lock, so that a later step can wait for a request that is
    // still open.
    let lock = ask()
    // The browser takes it back whenever the page is hidden.
    const stop = whileSeen(() => {
      // A lock that is still held is kept. One that was released, or never granted, is asked for
      // again. Chaining to the earlier promise keeps two requests from running side by side and
      // losing track of one lock.
      lock = lock.then((held) => (held?.released === false ? held : ask()))
    })
    // Runs when the display is paused as well as when the page goes. Listening ends first, so that
    // no new lock is asked for after the release; the `then` also catches a lock that is granted
    // only later.
    return () => {
      stop()
      void lock.then((held) => held?.release())
    }
  }, [isShowing])
}

function useFrame(): { frame: PlayerDisplayFrame | undefined; fault: string } {
  const [frame, setFrame] = useState<PlayerDisplayFrame>()
  // Read once: "#abc" gives "abc", and no hash gives an empty string. A later change of the hash
  // has no effect until the page is loaded again.
  const [sessionId] = useState(() => window.location.hash.slice(1))
  const fault = faultOf(sessionId)
  useEffect(() => {
    // An empty fault means that the line can be followed. The function returned below ends that
    // when the page goes.
    if (fault) return undefined
    return followDisplayLine(sessionId, {
      onFrame: setFrame,
      // Puts the roll on this page's own bus, as one made at the table.
      onRoll: (roll) => publishRoll(roll, 'table'),
      onUnread: () => void goOnWithNewest(),
    })
  }, [sessionId, fault])
  return { frame, fault }
}

/** Nobody reloads a television: after an update, it stayed dark beside the DM's new window. */
async function goOnWithNewest(): Promise<void> {
  // Reloads only if this page is the older side. Otherwise a message it can't read would reload it
  // without any gain, perhaps over and over. The hash outlasts a reload, so the same session is
  // followed again.
  if (await isOfEarlierBuild()) window.location.reload()
}

/**
 * Returns an empty string if all is well. The id is checked first, since without it there is
 * nothing to connect to in any browser.
 */
function faultOf(sessionId: string): string {
  if (!isPlayerDisplaySessionId(sessionId)) return 'Open a player display from your DM’s Coinreckoner window.'
  if ('BroadcastChannel' in globalThis) return ''
  return 'This browser cannot connect a player display. Use a supported desktop browser.'
}

function Waiting({ isPaused }: { isPaused: boolean }) {
  return (
    <div className="tv-wait" role="status">
      <span className="tv-mark">
        <BrandMark />
      </span>
      <h1>{isPaused ? 'Display paused' : 'Waiting for the DM'}</h1>
      <p>The DM controls what appears on this screen.</p>
    </div>
  )
}

/** Nobody scrolls a television, and the loot stands below everybody who fought for it, however many are shown. */
const comeIntoView = (element: HTMLElement | null) => element?.scrollIntoView()

function Table({ frame: { map, encounter, loot, camera } }: { frame: PlayerDisplayFrame }) {
  // A frame that isn't paused may still be empty, for instance before the DM has chosen a map.
  if (!map && !encounter && !loot) {
    return (
      <p className="tv-wait" role="status">
        The DM is preparing the display.
      </p>
    )
  }
  // An empty string sets the data attribute and undefined leaves it out, so styles can tell which
  // halves are there. The loot is keyed by the number of combatants: when that changes, the
  // section mounts anew and its ref scrolls it into view again.
  return (
    <div className="tv-table" data-map={map ? '' : undefined} data-side={encounter || loot ? '' : undefined}>
      {map && <Stage map={map} camera={camera} />}
      {(encounter || loot) && (
        <aside className="tv-side">
          {encounter && <TurnOrder encounter={encounter} />}
          {loot && (
            <section key={encounter?.combatants.length} ref={comeIntoView} className="sheet" data-tone="paper">
              <h2>Loot awarded</h2>
              <ul className="lines">
                {loot.items.map(({ name, quantity }, index) => (
                  <li key={index}>
                    {quantity} × {name}
                  </li>
                ))}
              </ul>
              {/* Its first line says when, to the millisecond: the table was there. */}
              <p className="tv-words">{loot.text.replace(/^.*\n/, '')}</p>
            </section>
          )}
        </aside>
      )}
    </div>
  )
}

/**
 * A status without an entry here reads "Encounter ready". `review` also arrives for a fight that
 * merely left its map, as the controller sends it that way.
 */
const statusTexts: Record<string, string> = {
  active: 'Encounter in progress',
  awarded: 'Loot awarded',
  review: 'Encounter concluded',
}

/**
 * Null means that a value isn't told, and its line is left out. Hit points of 0 are a value: they
 * are shown, and marked as a loss.
 */
function TurnOrder({ encounter }: { encounter: NonNullable<PlayerDisplayFrame['encounter']> }) {
  const order = useRef<HTMLOListElement>(null)
  const { round, status, combatants } = encounter
  // Serves only to run the effect again when the turn passes. It is -1 when nobody acts; then no
  // entry is marked and nothing scrolls.
  const turn = combatants.findIndex(({ active }) => active)
  // Nobody scrolls a television: whoever acts stands above those who are next, also once the screen has another size.
  useEffect(() => {
    const { current } = order
    if (!current) return undefined
    // An observer also reports once when it starts to observe, so this does the first scroll of
    // each turn too.
    const observer = new ResizeObserver(() =>
      current.querySelector('[aria-current]')?.scrollIntoView({ block: 'center' }),
    )
    observer.observe(current)
    return () => observer.disconnect()
  }, [turn])
  return (
    <section>
      <h2>Round {round}</h2>
      <p className="hint">{statusTexts[status] ?? 'Encounter ready'}</p>
      <ol ref={order} className="tv-order">
        {combatants.map(({ name, initiative, active, hp, maxHp, conditions }, index) => (
          <li key={index} aria-current={active || undefined}>
            <p className="tv-name">
              {active && (
                <>
                  <span className="read-aloud">▶ </span>
                  <Play className="tv-arrow" fill="currentColor" aria-hidden />
                </>
              )}
              {name}
            </p>
            <p className="tv-more">
              {initiative !== null && <span>Initiative {initiative}</span>}
              {hp !== null && (
                <span className={hp <= 0 ? 'loss' : undefined}>
                  HP {hp} / {maxHp}
                </span>
              )}
              {conditions && <span>{conditions}</span>}
            </p>
          </li>
        ))}
      </ol>
    </section>
  )
}

interface Size {
  width: number
  height: number
}

const unmeasured: Size = { width: 1, height: 1 }

/** How large the map lies on the screen, before it is turned. */
export function playerDisplayPlaneSize(
  picture: Size,
  stage: Size,
  grid: MapGrid | null,
  { rotation, zoom, tilePixels }: DisplayCamera,
): Size {
  const scale = zoom / 100
  // With a tile size the stage no longer matters. The grid covers only a share of the picture, so
  // the plane is larger than the grid: 20 columns of 70 pixels over a width of 0.8 make 1400 / 0.8
  // = 1750 pixels. Columns and rows are reckoned apart, which makes the tiles square even if the
  // picture has to stretch.
  if (grid && tilePixels > 0) {
    const square = tilePixels * scale
    return { width: (square * grid.columns) / grid.width, height: (square * grid.rows) / grid.height }
  }
  // A map on its side has to fit with its width into the stage's height. A picture of 1000 × 500
  // turned by 90° on a stage of 1920 × 1080 gets min(1080 / 1000, 1920 / 500) = 1.08 at zoom 100.
  // The plane is 1080 × 540, and once turned it fills the height.
  const [across, down] = rotation % 180 === 0 ? [stage.width, stage.height] : [stage.height, stage.width]
  const fit = Math.min(across / picture.width, down / picture.height) * scale
  return { width: picture.width * fit, height: picture.height * fit }
}

const percent = (share: number) => `${share * 100}%`
/**
 * Places are shares of the picture from 0 to 1, so 0.25 becomes "25%". They hold at any size of
 * the plane without being reckoned again.
 */
const at = ({ x, y }: { x: number; y: number }): CSSProperties => ({ left: percent(x), top: percent(y) })

interface StageProps {
  map: NonNullable<PlayerDisplayFrame['map']>
  camera: DisplayCamera
}

type ShownToken = StageProps['map']['tokens'][number]

function Stage({ map, camera }: StageProps) {
  const [stage, setStage] = useState(unmeasured)
  const [letter, setLetter] = useState(0)
  // Set when an image has loaded. Until then the size of the one before stays in use.
  const [picture, setPicture] = useState(unmeasured)
  const element = useRef<HTMLElement>(null)
  useEffect(() => {
    const { current } = element
    if (!current) return undefined
    const measure = () => {
      setStage({ width: current.clientWidth, height: current.clientHeight })
      // The computed size comes as text such as "24px", of which the number is kept. It is read
      // along with the stage, as the styles may tie one to the other.
      setLetter(Number.parseFloat(getComputedStyle(current).fontSize))
    }
    const observer = new ResizeObserver(measure)
    observer.observe(current)
    measure()
    return () => observer.disconnect()
  }, [])
  const { grid, markers, tokens, areas } = map
  const { panX, panY, rotation } = camera
  const { width, height } = playerDisplayPlaneSize(picture, stage, grid, camera)
  // The side of a grid square in pixels, the shorter one if it isn't square. Without a grid it is
  // 0, and the faces then take their size from the lettering alone.
  const square = grid ? Math.min((width * grid.width) / grid.columns, (height * grid.height) / grid.rows) : 0
  // A face fills 82 % of its squares, but never shrinks below 1.63 times the letter size. With
  // squares of 70 pixels a token gets 57.4, one that is two squares wide 114.8; with letters of 20
  // pixels none is smaller than 32.6.
  const faceOf = ({ squares = 1 }: ShownToken) => Math.max(letter * 1.63, square * squares * 0.82)
  // A rider lies on their horse.
  const wideFirst = tokens.toSorted((a, b) => (b.squares ?? 1) - (a.squares ?? 1))
  // Where the plane's middle lies on the stage, in pixels. It has to agree with `left` and `top`
  // of the plane below, or the names would be fitted to the wrong edges.
  const [middleX, middleY] = [stage.width * (0.5 + panX / 100), stage.height * (0.5 + panY / 100)]
  // The stage's edges as seen from the plane's middle, before any turning. On a stage 1920 wide
  // with `panX` 25 the middle is at 1440, so left is -1440 and right is 480.
  const screen = { left: -middleX, right: stage.width - middleX, top: -middleY, bottom: stage.height - middleY }
  // `left` and `top` place the plane's corner, and the translation then pulls its middle there,
  // around which it turns. `--upright` holds the opposite angle, with which styles can turn
  // lettering back.
  const plane: CSSProperties & Record<`--${string}`, string> = {
    left: `${50 + panX}%`,
    top: `${50 + panY}%`,
    width,
    height,
    transform: `translate(-50%, -50%) rotate(${rotation}deg)`,
    '--upright': `${-rotation}deg`,
  }
  // A token without a face shows the first character of its trimmed label, or "?" if nothing is
  // left of it. `Array.from` splits by code points, so a character outside the basic range isn't
  // cut in half.
  return (
    <section ref={element} className="tv-stage" aria-label={`Player map: ${map.name}`}>
      <div className="tv-plane" style={plane}>
        <img
          src={map.image}
          alt={map.name}
          draggable={false}
          onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
            // While a map is covered, a single pixel stands for it: its squares and tokens stay where they are.
            if (naturalWidth > 1) setPicture({ width: naturalWidth, height: naturalHeight })
          }}
        />
        {grid && map.showGrid && <GridLines grid={grid} />}
        {grid && areas.length > 0 && (
          <svg className="tv-areas" viewBox={`0 0 ${width} ${height}`} aria-hidden>
            {areas.map((area, index) => (
              <AreaShape key={index} area={area} grid={grid} picture={{ width, height }} />
            ))}
          </svg>
        )}
        {markers.map((marker, index) => (
          <span key={index} className="tv-marker" style={at(marker)}>
            {marker.label}
          </span>
        ))}
        {/* All names lie below all faces: what has no free place left hides nobody. */}
        {nameTokens(tokens, { width, height }, screen, { rotation, faceOf, letter }).map(
          ({ token, away, aside }, index) => (
            <span
              key={index}
              className="tv-label"
              data-active={token.active || undefined}
              data-fallen={token.fallen}
              style={{ ...at(token), '--away': `${away}px`, '--aside': `${aside}px` } as CSSProperties}
            >
              {token.label}
            </span>
          ),
        )}
        {wideFirst.map((token, index) => (
          <span
            key={index}
            className="tv-face"
            data-active={token.active || undefined}
            data-fallen={token.fallen}
            data-letter={
              token.face === undefined ? (Array.from(token.label.trim())[0]?.toUpperCase() ?? '?') : undefined
            }
            style={{ ...at(token), '--face': `${faceOf(token)}px` } as CSSProperties}
          >
            {token.face !== undefined && <Person name={token.label} portrait={token.face} />}
          </span>
        ))}
      </div>
    </section>
  )
}

function GridLines({ grid: { x, y, width, height, columns, rows } }: { grid: MapGrid }) {
  // One line more than there are fields, since both outer edges count. Four columns from 0.1 over
  // a width of 0.8 give 10, 30, 50, 70 and 90.
  const places = (count: number, from: number, length: number) =>
    Array.from({ length: count + 1 }, (_, index) => (from + (index * length) / count) * 100)
  const [left, right, top, bottom] = [x * 100, (x + width) * 100, y * 100, (y + height) * 100]
  // Each line is a move and one stroke, such as "M30 10V90" for a column. Joined, they make a
  // single path for the whole grid.
  const lines = [
    ...places(columns, x, width).map((place) => `M${place} ${top}V${bottom}`),
    ...places(rows, y, height).map((place) => `M${left} ${place}H${right}`),
  ]
  // The view box is stretched over the picture without keeping its proportions, so shares times
  // 100 serve as coordinates on both axes.
  return (
    <svg className="tv-grid" viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden>
      <path d={lines.join('')} />
    </svg>
  )
}
