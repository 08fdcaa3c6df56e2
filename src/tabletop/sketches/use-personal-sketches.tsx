/*
 * Lets somebody draw lines and place words over a map, and keeps them under a key made from the
 * view scope and the map. A press goes through `down`, `move` and `up`: the growing line lives in
 * a store of its own, and `up` turns it, or the typed words, into a sketch. Adding, undoing and
 * redoing all pass through `save`, which reads the stored list afresh, changes it and writes it
 * back. The hook hands its caller the press handlers, the overlay that shows the sketches and the
 * controls that choose pen and ink.
 */
import { Eraser, Redo2, Undo2 } from 'lucide-react'
import { memo, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { distance } from '#model/rules/maps/distance.ts'
import { randomId } from '#contract/cryptography.ts'
import { type Store, useOwnStore, useStored } from '#platform/store.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { linePoints, PictureDrawing } from '../camera/picture-drawing.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { ViewScope } from '../camera/view-memory.ts'
import { roundStrokePoint, thinStroke } from '../tools/thin-stroke.ts'
import { keepSketches, mostSketches, type PersonalSketch, readSketches, sketchKey } from './stored-sketches.ts'
import './sketches.css'

export interface PersonalSketches {
  /** Presses on the map draw. */
  active: boolean
  setActive: (on: boolean) => void
  controls: ReactNode
  /** The drawing, for the `PictureLayer`. */
  overlay: ReactNode
  /**
   * Points are fractions of the picture's width and height, so a sketch stays in its place at
   * whatever size the picture is drawn.
   */
  down: (point: MapPoint) => void
  move: (point: MapPoint) => void
  up: (point: MapPoint) => void
  /** Forgets the line that is being drawn. */
  drop: () => void
  cancel: () => void
}

type Pen = 'pen' | 'text'

const pens = { pen: 'Freehand drawing', text: 'Text annotation' }

const noPoints: readonly MapPoint[] = []
/**
 * A growing line that reaches this many points is thinned before it takes another, so the store
 * never holds more.
 */
const mostPoints = 1000
/** Points nearer than this to the last one are left out while drawing. */
const leastStep = 0.001
/** Finer than the line itself, however near one looks. */
const tolerance = 0.0003

const tooMany = `This map has ${mostSketches} personal annotations. Erase one before adding another.`
const noRoom = 'This browser has no space left for your annotations: they stay until you close this page.'

/** What somebody draws and writes over a map for themselves. It never enters the campaign. */
export function usePersonalSketches(scope: ViewScope, mapId: string, camera: MapCameraControl): PersonalSketches {
  const key = sketchKey(scope, mapId)
  // Everything that belongs to one map begins together here. The redo list starts empty, as what
  // was undone on one map must not be put back on another.
  const open = () => ({ key, sketches: readSketches(scope, mapId), redo: [] as readonly PersonalSketch[], status: '' })
  const [kept, setKept] = useState(open)
  const [active, setActive] = useState(false)
  const [pen, setPen] = useState<Pen>('pen')
  const [ink, setInk] = useState('#edc56b')
  const [text, setText] = useState('')
  // Kept out of React state so that a pointer move renders `Stroke` alone, not the controls and
  // the finished sketches.
  const stroke = useOwnStore(() => noPoints)
  const wordsField = useRef<HTMLInputElement>(null)
  let shown = kept
  // Another map or scope swaps the state during this very render, so the old map's sketches are
  // never shown or saved under the new key. `setKept` takes effect in the next render; until then
  // `shown` carries the new state. Drawing is switched off as well.
  if (kept.key !== key) {
    shown = open()
    setKept(shown)
    setActive(false)
  }
  const { sketches, redo, status } = shown

  // An effect event sees the scope and map of the latest render, while the listener is renewed for
  // a new key alone. What can be redone and the status stay as they are.
  const readAgain = useEffectEvent(() => setKept((before) => ({ ...before, sketches: readSketches(scope, mapId) })))
  useEffect(() => {
    const follow = (event: StorageEvent) => {
      // The browser sends this event to other windows, not to the one that wrote, so a save here
      // doesn't come back as a change.
      if (event.key === key) readAgain()
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [key])

  /** Changes what is kept, not what this window last saw: somebody may draw in two. */
  const save = (
    change: (all: readonly PersonalSketch[]) => readonly PersonalSketch[],
    undone: readonly PersonalSketch[],
  ) => {
    const next = change(readSketches(scope, mapId))
    // Beyond the limit nothing is written: sketches and redo list stay, and the message alone is
    // new. Redoing into a full map ends here too.
    if (next.length > mostSketches) return setKept({ ...shown, status: tooMany })
    const isKept = keepSketches(scope, mapId, next)
    // The list is shown even when it couldn't be written; the status then says that it won't
    // outlast the page.
    return setKept({ key, sketches: next, redo: undone, status: isKept ? '' : noRoom })
  }
  // A new annotation empties the redo list. Its random id is what undo finds it by later.
  const add = (sketch: Pick<PersonalSketch, 'points' | 'text'>) =>
    save((all) => [...all, { id: randomId(), color: ink, ...sketch }], [])
  const last = sketches.at(-1)
  // Goes by id, not by position, so a sketch that another window has added meanwhile survives.
  // With sketches a and b, undoing leaves a and puts b at the end of the redo list, from where
  // redo takes it first.
  const undo = () => last && save((all) => all.filter(({ id }) => id !== last.id), [...redo, last])
  const undone = redo.at(-1)

  return {
    active,
    setActive,
    down: (point) => stroke.write([point]),
    move(point) {
      const drawn = stroke.read()
      const before = drawn.at(-1)
      // Without an earlier point there is no press, or its line was dropped, so the move is
      // ignored. On a picture 2000 pixels wide, a step of 0.001 is 2 pixels.
      if (pen !== 'pen' || !before || distance(point.x - before.x, point.y - before.y) < leastStep) return
      const points = drawn.length < mostPoints ? drawn : thinStroke(drawn, tolerance)
      // Where thinning removes nothing from a full line, the new point is left out and the line
      // stays as it is.
      if (points.length < mostPoints) stroke.write([...points, point])
    },
    up(point) {
      const drawn = stroke.read()
      // Cleared before anything is added, whichever pen is chosen: the finished sketch takes the
      // place of the live line instead of lying under it.
      stroke.write(noPoints)
      const words = text.trim().slice(0, 160)
      if (pen === 'text') {
        // Words go where the pointer is let go, not where it was pressed. If there are none yet,
        // the field takes the focus so that they can be typed.
        if (words) add({ points: [roundStrokePoint(point)], text: words })
        else wordsField.current?.focus()
        return
      }
      const points = thinStroke(drawn, tolerance)
      // A tap leaves a single point and a dropped line none, too few for a line, so neither is
      // kept.
      if (points.length > 1) add({ points })
    },
    drop: () => stroke.write(noPoints),
    // Goes further than `drop`: the line is forgotten and presses on the map stop drawing.
    cancel() {
      stroke.write(noPoints)
      setActive(false)
    },
    overlay: (
      <PictureDrawing camera={camera} label="Personal map annotations">
        {(picture) => (
          <>
            {sketches.map((sketch) => (
              <Sketch key={sketch.id} sketch={sketch} {...picture} />
            ))}
            <Stroke stroke={stroke} color={ink} {...picture} />
          </>
        )}
      </PictureDrawing>
    ),
    controls: (
      <div className="grid gap-3">
        <SegmentedControl label="Annotation tool" options={pens} value={pen} onChange={setPen} />
        <div className="flex items-center gap-1">
          <label className="map-ink">
            Ink
            <input
              type="color"
              aria-label="Drawing color"
              value={ink}
              onChange={(event) => setInk(event.target.value)}
            />
          </label>
          <IconButton label="Undo drawing" disabled={!last} onClick={undo}>
            <Undo2 aria-hidden />
          </IconButton>
          <IconButton
            label="Redo drawing"
            disabled={!undone}
            onClick={() => undone && save((all) => [...all, undone], redo.slice(0, -1))}
          >
            <Redo2 aria-hidden />
          </IconButton>
          <IconButton label="Erase last annotation" disabled={!last} onClick={undo}>
            <Eraser aria-hidden />
          </IconButton>
        </div>
        {pen === 'text' && (
          <TextField
            label="Annotation"
            ref={wordsField}
            aria-label="Annotation text"
            maxLength={160}
            value={text}
            onChange={setText}
          />
        )}
        {status && <p role="status">{status}</p>}
        <p className="help">
          {pen === 'pen' ? 'Draw on the map.' : 'Tap the map to place text.'} Personal notes on this device
          {scope.ephemeral && ' for this guest session'}. Use a map marker to share a campaign note.
          {scope.ephemeral &&
            ' They are gone once this page is closed or reloaded: write what should last into your journal.'}
        </p>
      </div>
    ),
  }
}

interface Drawn {
  width: number
  height: number
}

/**
 * Being memoized, finished sketches aren't drawn again when the same sketch comes with the same
 * picture size.
 */
const Sketch = memo(function Sketch({ sketch, ...picture }: Drawn & { sketch: PersonalSketch }) {
  const { points, color, text } = sketch
  const [first] = points
  // What has no words is a line. Words stand at their first point: x 0.25 on a picture 800 pixels
  // wide is 200.
  if (!text || !first) return <polyline className="map-sketch" stroke={color} points={linePoints(points, picture)} />
  return (
    // What browsers put in the place of a translated text can't be seen in a drawing.
    <text className="map-sketch-text notranslate" fill={color} x={first.x * picture.width} y={first.y * picture.height}>
      {text}
    </text>
  )
})

/** The line under the pointer: while it grows, nothing else is drawn. */
function Stroke({ stroke, color, ...picture }: Drawn & { stroke: Store<readonly MapPoint[]>; color: string }) {
  const points = useStored(stroke)
  // From the second point on there is something to see; a mere press draws nothing.
  return points.length > 1 && <polyline className="map-sketch" stroke={color} points={linePoints(points, picture)} />
}
