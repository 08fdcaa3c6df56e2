/*
 * Edits the size, lock, visibility, controllers, look and sight of one token as a draft and saves
 * them as one world action. The draft holds only those controls; on each render they are laid over
 * the token as it is now, which gives the complete token to be saved. Position therefore comes
 * from the current token or from resizing it, never from the draft. Each change of the dirty state
 * is reported to the parent, and grid mode stands among the fields without being part of the
 * draft.
 */
import { useEffect, useEffectEvent } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { tokenSizeClasses, tokenSizeSquares } from '#model/records/world/token-size.ts'
import { resizeToken } from '#model/rules/maps/resize-token.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import type { GridMode } from '../grid-mode/use-grid-mode.tsx'
import { changeSides } from '../turns/initiative-changes.ts'

/** What the form is about. Where the token stands is none of it: it can be moved meanwhile. */
type Controls = Pick<
  MapToken,
  'sizeClass' | 'footprint' | 'locked' | 'visibility' | 'controllerPurseIds' | 'style' | 'vision'
>

/**
 * Must pick the same fields as Controls. Position is left out, so a move made while the form is
 * open changes none of the stored values that the draft is given.
 */
const controlsOf = (token: MapToken): Controls => {
  const { sizeClass, footprint, locked, visibility, controllerPurseIds, style, vision } = token
  return { sizeClass, footprint, locked, visibility, controllerPurseIds, style, vision }
}

/**
 * Lays the draft over the token. Size goes through resizeToken, which gets the grid and the walls,
 * and only if it really changed, so that saving a new color can't shift the token. The other
 * controls are copied as they are.
 */
function changedToken(map: MapRecord, grid: MapGrid, token: MapToken, draft: Controls): MapToken {
  const { sizeClass, footprint, ...rest } = draft
  const isResized = sizeClass !== token.sizeClass || footprint !== token.footprint
  const sized = isResized ? resizeToken(token, { sizeClass, footprint }, grid, mapTabletopSettings(map).walls) : token
  // A control set to undefined must vanish rather than remain as an empty key: a draft with locked
  // undefined gives a token without locked. The cast is needed because Object.fromEntries forgets
  // the type.
  const entries = Object.entries({ ...sized, ...rest }).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as MapToken
}

const customSquares = [0.25, 1, 2, 3, 4, 5, 6, 7, 8]
/**
 * Only shown while no color is set. It isn't among the defaults of setStyle, so changing the size
 * of a token without a color leaves it without one.
 */
const defaultColor = '#d8b76d'

/**
 * Any size below 1 is read as a quarter, which fits because 0.25 is the only such custom size. 1
 * gives “1 square” and 3 gives “3×3 squares”.
 */
function squaresText(squares: number): string {
  if (squares < 1) return 'quarter square'
  return squares === 1 ? '1 square' : `${squares}×${squares} squares`
}

const controllersText = (count: number) => (count === 0 ? 'Nobody else moves it' : `${count} more`)

interface TokenControlsProps {
  map: MapRecord
  grid: MapGrid
  token: MapToken
  table: CampaignTable
  gridMode: GridMode
  onDirty: (isDirty: boolean) => void
}

/** How large a token is, who sees it and who may move it. */
export function TokenControls({ map, grid, token, table, gridMode, onDirty }: TokenControlsProps) {
  // The form name carries both map and token, so the drafts of two tokens aren't mixed up.
  const edit = useDraft({ form: `token/${map.id}/${token.id}`, subject: 'token controls', stored: controlsOf(token) })
  // Unticking the lock on a token that never had one sets undefined instead of false, so the draft
  // matches what is stored again.
  const { draft, isDirty, change: set } = edit
  // MapInspector passes a new function on each render, and calling it sets a new list there. As a
  // dependency of the effect it could start the effect again and again; as an effect event it is
  // called only when isDirty changes.
  const tellDirty = useEffectEvent(onDirty)
  useEffect(() => tellDirty(isDirty), [isDirty])
  // Worked out on every render and not just on saving, because the line about the anchor shows
  // where the token will stand with the size now chosen.
  const next = changedToken(map, grid, token, draft)
  // These can be undefined in the draft, so each field supplies what it shows then: medium size,
  // 60 feet of sight or no further controllers. Showing such a value doesn't store it.
  const { sizeClass, footprint, controllerPurseIds = [], style, vision } = draft
  // The order of the spreads decides: defaults, then the draft, then the change. A token with only
  // a color that gets size 2 ends with that color, size 2 and labels “always”.
  const setStyle = (changed: Partial<NonNullable<MapToken['style']>>) =>
    set({ style: { size: 1, labels: 'always', ...style, ...changed } })
  // Follows the same order as setStyle, so the first change to sight also writes the defaults.
  // Setting darkvision to 30 on a token without vision stores it as enabled with a range of 60.
  // The defaults must agree with what the fields show.
  const setVision = (changed: Partial<NonNullable<MapToken['vision']>>) =>
    set({ vision: { enabled: true, rangeFeet: 60, darkvisionFeet: 0, ...vision, ...changed } })
  return (
    <WorldActionForm
      label="Save token controls"
      variant={isDirty ? 'primary' : 'secondary'}
      edit={edit}
      submit={() => ({ kind: 'map-token', mapId: map.id, grid, tokenId: token.id, before: token, token: next })}
      onDone={() => void changeSides(token, next)}
    >
      <SelectField
        label="Size"
        hint={token.kind === 'creature' && sizeClass ? 'From the SRD stat block. DM can override.' : 'DM can override.'}
        options={tokenSizeClasses.map((each) => ({
          value: each,
          label: `${tokenSizeLabels[each]} · ${squaresText(tokenSizeSquares[each])}`,
        }))}
        value={sizeClass ?? 'medium'}
        onChange={(sizeClass) => set({ sizeClass })}
      />
      <SelectField
        label="Custom squares"
        none="— (use size)"
        options={customSquares.map((squares) => ({ value: squares, label: squaresText(squares) }))}
        value={footprint}
        onChange={(squares) => set({ footprint: squares || undefined })}
      />
      <p className="small">
        Anchor: {next.anchor ? 'Top-left square' : 'Centre square'} · col {next.column + 1}, row {next.row + 1}
      </p>
      <GridModeSelect mode={gridMode} />
      <CheckboxRow
        label="Lock player movement"
        checked={draft.locked ?? false}
        onChange={(isLocked) => set({ locked: isLocked || (token.locked === undefined ? undefined : false) })}
      />
      <SelectField label="Visibility" options={{ party: 'Shared', dm: 'DM only' }} {...edit.field('visibility')} />
      <FoldSection title="Additional controllers" hint={controllersText(controllerPurseIds.length)}>
        <TickRows
          rows={pursesToChoose(table).filter(({ kind }) => kind === 'character')}
          ticked={controllerPurseIds}
          onTick={(ticked) => set({ controllerPurseIds: ticked })}
        />
        {controllerPurseIds.length > 0 && draft.visibility === 'dm' && (
          <p role="status">Only you see this token. Its players can move it once its visibility is “Shared”.</p>
        )}
      </FoldSection>
      <FoldSection title="Look" hint="Color, size and label">
        <div className="map-numbers">
          <FormField label="Token color">
            <input
              type="color"
              className="map-color"
              value={style?.color ?? defaultColor}
              onChange={({ currentTarget }) => setStyle({ color: currentTarget.value })}
            />
          </FormField>
          <NumberField
            label="Token size (cells)"
            min={0.25}
            max={8}
            step={0.25}
            value={style?.size ?? 1}
            onChange={(size) => setStyle({ size })}
          />
        </div>
        <SelectField
          label="Label"
          hint={
            style?.labels === 'never' &&
            token.kind !== 'character' &&
            'Players still read the name in the turn order. To tell them another one, change the “Token label” under “Combat token”.'
          }
          options={{ always: 'Always', selected: 'When selected', never: 'Hidden' }}
          value={style?.labels ?? 'always'}
          onChange={(labels) => setStyle({ labels })}
        />
      </FoldSection>
      {token.kind === 'character' && (
        <FoldSection
          title="Sight"
          hint={vision?.enabled === false ? 'Sees nothing for its player' : `${vision?.rangeFeet ?? 60} ft`}
        >
          <CheckboxRow
            label="Use as a vision source"
            checked={vision?.enabled ?? true}
            onChange={(enabled) => setVision({ enabled })}
          />
          <div className="map-numbers">
            <NumberField
              label="Sight range (feet)"
              min={0.1}
              max={1_000_000}
              step="any"
              value={vision?.rangeFeet ?? 60}
              onChange={(rangeFeet) => setVision({ rangeFeet })}
            />
            <NumberField
              label="Darkvision range (feet)"
              min={0}
              max={1_000_000}
              step="any"
              value={vision?.darkvisionFeet ?? 0}
              onChange={(darkvisionFeet) => setVision({ darkvisionFeet })}
            />
          </div>
        </FoldSection>
      )}
      {isDirty && (
        <Button variant="outline" className="justify-self-start" onClick={edit.discard}>
          Reload current token controls
        </Button>
      )}
    </WorldActionForm>
  )
}

/** Grid mode as a field among others. */
function GridModeSelect({ mode: { isOn, isBusy, set } }: { mode: GridMode }) {
  // Choosing here calls the set of the grid mode directly. The token draft stays untouched, so
  // neither saving nor reloading the form has a part in it.
  return (
    <SelectField
      label="Grid mode"
      options={[
        { value: true, label: 'On · snap to squares' },
        { value: false, label: 'Off · move freely' },
      ]}
      value={isOn}
      disabled={isBusy}
      onChange={set}
    />
  )
}
