/*
 * Tells how the map is measured, switches its tile mode, and can give it a grid of its own making.
 * The settings and the grid panel share one button for tile mode, fed by the same three values,
 * and both offer it only on a map with a grid. No state is kept here: changes leave through the
 * callbacks or through the action that the form submits.
 */
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { withAutomaticGrid } from './automatic-grid.ts'

/**
 * Each wording ends the sentence that begins with "diagonals", as in "diagonals count as one
 * tile". The type asks for an entry for every kind, so a new kind doesn't compile without its
 * words.
 */
const diagonals: Readonly<Record<MapGrid['diagonal'], string>> = {
  equal: 'count as one tile',
  euclidean: 'as straight lines',
  orthogonal: 'as horizontal and vertical steps',
  alternating: 'alternate 5/10/5',
}

/** How squares are shown: by whoever looks at the map, or by the fight that is played on it. */
export interface TileMode {
  isOn: boolean
  toggle: () => void
  /** The view that a fight gives everybody. */
  encounterView: 'grid' | 'theatre' | undefined
}

/**
 * A fight overrules the viewer: with any encounterView the button is disabled and names that view,
 * while aria-pressed still follows isOn.
 */
export function TileModeButton({ isOn, toggle, encounterView }: TileMode) {
  const ownLabel = isOn ? 'Leave tile mode' : 'Enter tile mode'
  // Worked out even without a fight, when it would wrongly read "theatre"; it is shown only if
  // encounterView is set.
  const label = encounterView === 'grid' ? 'Encounter grid active' : 'Encounter theatre view'
  return (
    <Button variant="outline" aria-pressed={isOn} disabled={encounterView !== undefined} onClick={toggle}>
      {encounterView ? label : ownLabel}
    </Button>
  )
}

/** What distances on the map are measured by. */
export function GridPanel({ map, tiles, edit }: { map: MapRecord; tiles: TileMode; edit: () => void }) {
  const { grid, scale } = map
  return (
    <div className="map-forms">
      <p>
        {grid
          ? `Combat grid: ${grid.columns} × ${grid.rows} tiles, ${grid.feetPerTile} ft per tile, diagonals ${diagonals[grid.diagonal]}.`
          : 'No combat grid on this map.'}{' '}
        {scale
          ? `Scale bar: ${scale.distance} ${scale.unit}.`
          : 'No scale bar yet: Plan journey (J) asks for one on a map without a grid.'}
      </p>
      <div className="map-position">
        <Button variant="outline" onClick={edit}>
          Edit grid, scale and map
        </Button>
        {grid && <TileModeButton {...tiles} />}
      </div>
    </div>
  )
}

export function AutomaticGridForm({ map }: { map: MapRecord }) {
  // The grid is made on submit, not while rendering, as the image may have to be decoded first to
  // learn its size. If that fails, the promise rejects before there is an action, so nothing is
  // saved. A map that already has a grid comes back unchanged.
  const submit = async () => ({
    kind: 'map-save' as const,
    mapId: map.id,
    before: map,
    map: await withAutomaticGrid(map),
  })
  // A scale bar in miles gives the first text; one in feet, or none at all, gives the second with
  // its 5 ft squares.
  return (
    <>
      <WorldActionForm label="Add tokens with an automatic grid" variant="secondary" submit={submit} />
      <p className="small hint">
        {map.scale && map.scale.unit !== 'ft'
          ? 'Adds a hidden grid over the whole image, measured by the scale bar.'
          : 'Adds a hidden grid of 5 ft squares over the whole image (from the scale bar when the map has one).'}{' '}
        Grid mode stays off, so tokens move freely.
      </p>
    </>
  )
}

/** How the map's squares are played on, for the settings. */
export function CombatSettings({ map, tiles, isDm }: { map: MapRecord; tiles: TileMode; isDm: boolean }) {
  // This test comes first, so the notes about the fight and about moving tokens appear only where
  // there are squares.
  const { grid } = map
  if (!grid) return <p>This map has no combat grid.</p>
  return (
    <>
      <TileModeButton {...tiles} />
      {tiles.encounterView && <p className="small hint">Return to exploration to change the local grid view.</p>}
      {tiles.isOn && !isDm && (
        <p className="small hint">
          Combat grid · {grid.feetPerTile} ft per tile. Move assigned tokens when permitted by the DM; combatants that
          are hidden from you aren’t shown.
        </p>
      )}
    </>
  )
}
