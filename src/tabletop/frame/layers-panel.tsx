/*
 * Draws the side panel that switches what a map shows, with a list of record kinds that can also
 * be used without the panel. The two components here keep no state of their own: a press calls
 * back to the owner, and the switches change once new props arrive. The grid, grid mode and quest
 * parts are drawn only when their prop is given, while the list of kinds is there regardless.
 */
import { type MapRecordKind, mapRecordKinds } from '#model/rules/maps/map-record-entries.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import type { GridMode } from '../grid-mode/use-grid-mode.tsx'
import { QuestLayerSwitches } from '../quests/quest-layer-switches.tsx'
import type { QuestsOnMap } from '../quests/use-quests-on-map.ts'
import { SidePanel } from './side-panel.tsx'

/**
 * Read-only, because a change is made by handing over a new set, not by altering this one.
 */
export type ShownKinds = ReadonlySet<MapRecordKind>

interface KindFilterProps {
  shown: ShownKinds
  setShown: (shown: ShownKinds) => void
  /**
   * Left out, it falls back to the whole of mapRecordKinds.
   */
  kinds?: readonly MapRecordKind[]
}

/** Which kinds of things are drawn on the map. */
export function KindFilter({ shown, setShown, kinds = mapRecordKinds }: KindFilterProps) {
  // Checking a box copies the shown kinds and adds one; unchecking copies them without it. With
  // NPC and one other kind shown, unchecking NPC hands setShown a set of just the other.
  return (
    <fieldset className="map-kinds">
      <legend className="caps hint">Show on map</legend>
      <div>
        {kinds.map((kind) => (
          <CheckboxRow
            key={kind}
            label={kind === 'NPC' ? 'Characters / NPCs' : kind}
            checked={shown.has(kind)}
            onChange={(isOn) => setShown(new Set(isOn ? [...shown, kind] : [...shown].filter((one) => one !== kind)))}
          />
        ))}
      </div>
      <div className="map-panel-actions">
        <Button variant="secondary" onClick={() => setShown(new Set(kinds))}>
          Show all
        </Button>
        <Button variant="secondary" onClick={() => setShown(new Set())}>
          Hide all
        </Button>
      </div>
    </fieldset>
  )
}

interface LayersPanelProps extends KindFilterProps {
  /** Only on a map with a grid. */
  grid?: { shown: boolean; locked: boolean; toggle: () => void } | undefined
  /** For the DM: whether tokens stand on squares. */
  gridMode?: Pick<GridMode, 'isOn' | 'isBusy' | 'set'> | undefined
  quests?: QuestsOnMap | undefined
  /** Leads to the settings of the view. */
  onMore: () => void
  onClose: () => void
}

/**
 * What is left after the named props, shown, setShown and kinds, goes to KindFilter as it came. A
 * prop added to this panel has to be named here too, or it travels along in the filter.
 */
export function LayersPanel({ grid, gridMode, quests, onMore, onClose, ...filter }: LayersPanelProps) {
  return (
    <SidePanel id="map-layers" title="Layers" closeLabel="Close layers" onClose={onClose}>
      {grid && (
        <button
          type="button"
          className="map-layer-switch"
          aria-pressed={grid.shown}
          disabled={grid.locked}
          title={grid.locked ? 'Encounter controls the grid' : 'Grid display'}
          onClick={grid.toggle}
        >
          Grid display <span>{grid.shown ? 'On' : 'Off'}</span>
        </button>
      )}
      {gridMode && (
        <button
          type="button"
          className="map-layer-switch"
          aria-pressed={gridMode.isOn}
          disabled={gridMode.isBusy}
          onClick={() => gridMode.set(!gridMode.isOn)}
        >
          Grid mode <span>{gridMode.isOn ? 'On' : 'Off'}</span>
        </button>
      )}
      <KindFilter {...filter} />
      {quests && <QuestLayerSwitches quests={quests} />}
      <LinkButton onClick={onMore}>
        More in Settings › View <span className="arrow">→</span>
      </LinkButton>
    </SidePanel>
  )
}
