/*
 * Switches a map's square grid on or off and edits its tile counts, scale, diagonal rule and
 * rectangle. Each edit goes to `change` as a function of the newest draft, so quick edits in a row
 * build on each other and not on the rendered map. Changing the columns also works out the rows,
 * whereas other fields change only themselves. The rectangle is stored as shares of the picture
 * from 0 to 1 but typed in percent, which `ShareInput` converts.
 */
import { useState } from 'react'
import { clamp } from '#model/base/clamp.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { defaultGridForImage, mostSquares, settingsOnGrid } from '#model/rules/maps/geometry.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberField, NumberInput } from '#ui/controls/number-input.tsx'
import { type SearchOption, SearchSelectField } from '#ui/controls/search-select.tsx'

interface CombatGridSettingsProps {
  map: MapRecord
  /** Changes the draft as it is by then. */
  change: (update: (map: MapRecord) => MapRecord) => void
}

const diagonals: readonly SearchOption<MapGrid['diagonal']>[] = [
  { value: 'equal', label: 'One tile per diagonal step' },
  { value: 'euclidean', label: 'Straight-line distance' },
  { value: 'orthogonal', label: 'Horizontal + vertical distance' },
  { value: 'alternating', label: 'Alternating 5/10/5 (every second diagonal costs double)' },
]

const sizes = [
  { key: 'columns', label: 'Grid columns', min: 1, max: 200, step: 1 },
  { key: 'rows', label: 'Grid rows', min: 1, max: 200, step: 1 },
  { key: 'feetPerTile', label: 'Feet per tile', min: 0.1, max: 1_000_000, step: 'any' },
] as const

/**
 * The minimums are percents, as typed, while the grid stores shares. Width and height start at 1,
 * so the rectangle can't be typed down to nothing.
 */
const edges = [
  { key: 'x', label: 'Grid left (%)', min: 0 },
  { key: 'y', label: 'Grid top (%)', min: 0 },
  { key: 'width', label: 'Grid width (%)', min: 1 },
  { key: 'height', label: 'Grid height (%)', min: 1 },
] as const

/** The map with the grid that it would have been given with its picture, as far as that picture's proportions are known. */
function withNewGrid(map: Omit<MapRecord, 'grid'>): MapRecord {
  const { tabletop, scale } = map
  // Without a picture's size the height is taken as 1000: a known aspect of 1.5 gives 1500 by
  // 1000, an unknown one a square.
  const grid = defaultGridForImage(tabletop?.media ?? { width: 1000 * (scale?.aspect ?? 1), height: 1000 }, map)
  return { ...map, grid, ...(scale && { tabletop: settingsOnGrid(grid, map) }) }
}

/** Squares stay square: so many across make so many down. Whoever counts others on the picture types these afterwards. */
function resized({ tabletop, scale }: MapRecord, grid: MapGrid, key: keyof MapGrid, value: number): MapGrid {
  const next = { ...grid, [key]: value }
  const aspect = tabletop?.media ? tabletop.media.width / tabletop.media.height : scale?.aspect
  // Only the columns move the rows. `!(value >= 1)` also catches NaN, which `value < 1` would let
  // through, and keeps zero out of the division below.
  if (key !== 'columns' || !aspect || !(value >= 1)) return next
  const { x, y, width, height } = grid
  // The height of one square as a share of the picture's height. With an aspect of 1.5 and 30
  // columns over the full width it is 1 / 30 * 1.5 = 0.05, so 20 rows fill the picture.
  const square = (width / value) * aspect
  // Until somebody aligns it, the grid reaches as far down as whole squares do, also in a picture cut a little short.
  const isAligned = x > 0 || y > 0 || width < 1 || 1 - height >= height / grid.rows
  // An aligned grid keeps its height and gets the nearest count of rows: 0.5 high with squares of
  // 0.05 makes 10. Otherwise whole squares are counted down the picture, and 0.1 lets a last row
  // count that lacks up to a tenth. With an aspect of 1.5 and 31 columns, 20.67 squares fit, which
  // makes 20 rows and a height of about 0.968.
  const rows = clamp(isAligned ? Math.round(height / square) : Math.floor(1 / square + 0.1), 1, mostSquares)
  return { ...next, rows, height: isAligned ? height : Math.min(1, rows * square) }
}

/** The square grid of a map that is being edited. */
export function CombatGridSettings({ map, change }: CombatGridSettingsProps) {
  const { grid, tokens = [] } = map
  const resize = (key: (typeof sizes)[number]['key'], value: number) =>
    change((draft) => (draft.grid ? { ...draft, grid: resized(draft, draft.grid, key, value) } : draft))
  const set = (changes: Partial<MapGrid>) =>
    change((draft) => (draft.grid ? { ...draft, grid: { ...draft.grid, ...changes } } : draft))
  const enable = (isOn: boolean) =>
    change(({ grid: before, ...draft }) => {
      // Switching on keeps a grid that is there already. Switching off drops it by leaving it out
      // of the rest, unless the draft has tokens: then it is put back.
      if (isOn) return before ? { ...draft, grid: before } : withNewGrid(draft)
      return before && draft.tokens?.length ? { ...draft, grid: before } : draft
    })
  return (
    <FoldSection
      title="Combat grid settings"
      hint={grid ? `${grid.columns} × ${grid.rows} tiles` : 'No tile grid'}
      defaultOpen={grid !== undefined}
    >
      <div className="map-editor-fields">
        <CheckboxRow label="Enable tile grid" checked={grid !== undefined} onChange={enable} />
        {grid && (
          <>
            <div className="map-editor-numbers">
              {sizes.map(({ key, label, ...limits }) => (
                <NumberField
                  key={key}
                  label={label}
                  {...limits}
                  value={grid[key]}
                  onChange={(value) => resize(key, value)}
                />
              ))}
            </div>
            <SearchSelectField
              label="Diagonal distance"
              hint="Tiles default to 5 ft. Match columns and rows to the image, then align the grid rectangle. Distances use your chosen diagonal rule; the DM handles terrain and movement limits."
              value={grid.diagonal}
              options={diagonals}
              onChange={(diagonal) => set({ diagonal })}
            />
            <div className="map-editor-numbers">
              {edges.map(({ key, label, min }) => (
                <FormField key={key} label={label}>
                  <ShareInput min={min} value={grid[key]} onChange={(value) => set({ [key]: value })} />
                </FormField>
              ))}
            </div>
          </>
        )}
        {tokens.length > 0 && <p className="small hint">Remove all tokens before disabling the grid.</p>}
      </div>
    </FoldSection>
  )
}

interface ShareInputProps {
  /**
   * A share from 0 to 1, unlike `min`, which is in percent.
   */
  value: number
  min: number
  onChange: (value: number) => void
}

/** A part of the picture, in percent. It shows one decimal, but never rounds what is being typed. */
function ShareInput({ value, min, onChange }: ShareInputProps) {
  // Keeps what was typed beside the share it became. While `value` is still exactly that share,
  // the typed number is shown: 12.34 becomes 0.1234 and isn't cut to 12.3. Once the value changes
  // from elsewhere, the rounded one shows again.
  const [typed, setTyped] = useState<{ percent: number; value: number }>()
  return (
    <NumberInput
      min={min}
      max={100}
      step="any"
      value={typed?.value === value ? typed.percent : Math.round(value * 1000) / 10}
      onChange={(percent) => {
        // 12.3 / 100 isn't 0.123.
        const share = Math.round(percent * 1000) / 100_000
        setTyped({ percent, value: share })
        onChange(share)
      }}
    />
  )
}
