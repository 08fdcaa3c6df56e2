/*
 * Renders the controls for fog, both beside a tool and in the map's settings. FogSettings is the
 * frame that the brush and polygon settings fill with a field of their own; FogActions holds what
 * concerns the whole map and is used inside that frame as well as in the exploration panel. Tool
 * choices are read and written through useChoices, while the fog itself comes from desk.scene.
 * Steps and whole-map actions go through changeWholeFog, which may ask the DM first; a
 * consolidation is computed and shown before it is sent.
 */
import { Redo2, Undo2 } from 'lucide-react'
import { type ReactNode, useDeferredValue, useMemo, useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { maxFogShapes, type FogState } from '#model/records/world/fog.ts'
import type { TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { type FogConsolidation, consolidateFog } from '#model/rules/maps/consolidate-fog.ts'
import { changeFog, type FogChange } from '#model/rules/maps/change-fog.ts'
import { fogHistoryBytes } from '#model/rules/maps/fog.ts'
import { useStored } from '#platform/store.ts'
import { roomSaveLimitLabel } from '#rooms/room-size.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { changeWholeFog, paintPolygon, sendFog } from './fog-changes.ts'
import type { ToolDesk } from './scene-tool.ts'
import { useChoices } from './tool-choices.ts'

const operations = { reveal: 'Reveal', conceal: 'Conceal' }

/** What a stroke does, and the way back from the last one. What concerns the whole map is folded away. */
export function FogSettings({ desk, children }: { desk: ToolDesk; children?: ReactNode }) {
  // The choice is stored as a boolean, while the control works with the keys of the operations; it
  // is translated in both directions here.
  const [{ reveal }, choose] = useChoices(desk.choices)
  return (
    <div className="map-tool-settings">
      <div className="map-fog-line">
        <SegmentedControl
          label="Operation"
          options={operations}
          value={reveal ? 'reveal' : 'conceal'}
          onChange={(value) => choose({ reveal: value === 'reveal' })}
        />
        <FogSteps desk={desk} />
      </div>
      {children}
      <Disclosure summary="Whole map">
        <FogActions desk={desk} />
      </Disclosure>
    </div>
  )
}

export function BrushSettings({ desk }: { desk: ToolDesk }) {
  // The radius is a fraction of the picture, not a number of pixels: 0.05 is shown as 5.0 %.
  const [{ radius }, choose] = useChoices(desk.choices)
  return (
    <FogSettings desk={desk}>
      <RangeField
        label="Brush size"
        min={0.005}
        max={0.2}
        step={0.005}
        value={radius}
        onChange={(next) => choose({ radius: next })}
        display={`${(radius * 100).toFixed(1)} %`}
      />
    </FogSettings>
  )
}

export function PolygonSettings({ desk }: { desk: ToolDesk }) {
  // Follows the draft store, so the count and the button change with the corners. Fewer than three
  // enclose no area and can't be applied.
  const { length } = useStored(desk.draft).points
  return (
    <FogSettings desk={desk}>
      <Button disabled={length < 3 || desk.isLocked} onClick={() => paintPolygon(desk)}>
        Apply polygon ({countOf(length, 'point')})
      </Button>
    </FogSettings>
  )
}

/**
 * The literal types from "as const" let an action be passed on as a FogChange and compared below.
 */
const steps = [
  { action: 'undo', label: 'Undo fog', keys: 'Ctrl+Z', icon: Undo2 },
  { action: 'redo', label: 'Redo fog', keys: 'Ctrl+Shift+Z', icon: Redo2 },
] as const

/** The way back and forth again, as icons beside a tool. */
function FogSteps({ desk, isNamed = false }: { desk: ToolDesk; isNamed?: boolean }) {
  const { isLocked, scene } = desk
  return steps.map(({ action, label, keys, icon: Icon }) => {
    // Each direction has a list of its own in the scene; an empty one means that there is no step
    // to take.
    const isPossible = !isLocked && (action === 'undo' ? scene.fogUndo : scene.fogRedo).length > 0
    const press = {
      disabled: !isPossible,
      title: `${label} · ${keys}`,
      // Going through changeWholeFog matters here: undoing the step that switched fog on can open
      // the map, and that needs the DM's consent.
      onClick: () => changeWholeFog(desk, { action }),
    }
    return isNamed ? (
      <Button key={action} variant="secondary" {...press}>
        {label}
      </Button>
    ) : (
      <IconButton key={action} label={label} {...press}>
        <Icon className="ico" aria-hidden />
      </IconButton>
    )
  })
}

/** What changes the whole map's fog. */
export function FogActions({ desk, hasSteps = false }: { desk: ToolDesk; hasSteps?: boolean }) {
  const { isLocked, scene } = desk
  // Takes just actions that need no further data, since the change is built from the name alone.
  const action = (label: string, wanted: FogChange['action']) => (
    <Button variant="secondary" disabled={isLocked} onClick={() => changeWholeFog(desk, { action: wanted })}>
      {label}
    </Button>
  )
  return (
    <div className="map-tool-settings">
      <div className="map-panel-actions">
        {hasSteps && <FogSteps desk={desk} isNamed />}
        {action('Reveal all', 'reveal-all')}
        {action('Conceal all', 'conceal-all')}
        {scene.fog.enabled ? action('Disable manual fog', 'disable') : action('Enable manual fog', 'enable')}
      </div>
      <FogStorage scene={scene} />
      <Consolidation desk={desk} />
    </div>
  )
}

/**
 * Counts 1000 bytes to a kilobyte and never shows less than 1: 200 bytes would round to 0, and
 * 2600 become 3.
 */
const kilobytes = (bytes: number) => Math.max(1, Math.round(bytes / 1000))
/**
 * Either limit alone turns the hint into an alert: few shapes with many points can be as heavy as
 * many small ones.
 */
const manyBytes = 400_000
const manyShapes = 450

function FogStorage({ scene }: { scene: TabletopSettings }) {
  // Measuring years of fog takes a moment: a stroke shows first.
  const settled = useDeferredValue(scene)
  // Keyed on the deferred scene, so the measuring runs when that one changes and not on renders in
  // between. The shape count below comes from the same scene, so both numbers belong together.
  const bytes = useMemo(() => fogHistoryBytes(settled), [settled])
  const { length } = settled.fog.shapes
  const isLarge = bytes >= manyBytes || length >= manyShapes
  return (
    <p className={isLarge ? 'error' : 'small hint'} role={isLarge ? 'alert' : undefined} data-fog-storage={bytes}>
      Fog storage: {length} of {maxFogShapes} shapes · {kilobytes(bytes)} KB including undo history
      {isLarge &&
        `. This map's fog is getting large; a shared campaign stops saving above ${roomSaveLimitLabel} in total. Consolidate fog, or prefer rectangles, polygons or a larger brush for big areas.`}
    </p>
  )
}

const shapesText = (count: number) => countOf(count, 'shape')

/** Fewer shapes that show the same; the DM sees first what comes of it. */
function Consolidation({ desk }: { desk: ToolDesk }) {
  const { isLocked, scene } = desk
  const { fog } = scene
  // The fog that a proposal was computed from is kept with it. There is no effect to clear it:
  // comparing that fog with the present one is enough to tell whether it still holds.
  const [proposal, setProposal] = useState<FogConsolidation & { of: FogState }>()
  // Compared by identity: as soon as the scene has another fog object, the proposal is out of date
  // and the first button returns. Without this, an old result could replace shapes painted in the
  // meantime.
  if (proposal?.of !== fog)
    return (
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={isLocked || fog.shapes.length === 0}
        onClick={() => setProposal({ ...consolidateFog(fog), of: fog })}
      >
        Consolidate fog…
      </Button>
    )
  const { before, after, removed, merged, fog: result } = proposal
  // Getting the very same fog object back means that nothing could be merged or removed, so there
  // is nothing to confirm.
  if (result === fog)
    return (
      <p role="status" className="small">
        Fog is already consolidated: none of its {shapesText(before)} can be merged or removed without changing what
        players see.
      </p>
    )
  // Carries the result that the DM has seen instead of computing it anew. The same change is run
  // through changeFog below to measure the storage, because the undo step it adds counts too.
  const consolidate: FogChange = { action: 'consolidate', result }
  return (
    <div className="map-tool-settings">
      <p className="font-semibold">
        Consolidate fog: {shapesText(before)} → {shapesText(after)}
      </p>
      <p className="small">
        {removed} with no visible effect removed{merged > 0 && `, ${merged} fewer after merging rectangles`}. What
        players see stays exactly the same. Brush strokes, ellipses and freehand polygons that still show are kept as
        they are. Afterwards fog storage is about {kilobytes(fogHistoryBytes(changeFog(scene, consolidate)))} KB
        including undo history.
      </p>
      <p className="small hint">
        One Undo fog restores the separate shapes. Earlier undo steps stay unchanged (as with any fog change, the oldest
        is dropped once 20 are saved), and Redo fog is cleared.
      </p>
      <div className="map-panel-actions">
        <Button disabled={isLocked} onClick={() => sendFog(desk, consolidate)}>
          Consolidate to {after}
        </Button>
        <Button variant="secondary" onClick={() => setProposal(undefined)}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
