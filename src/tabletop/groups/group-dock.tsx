/*
 * Draws the toolbar for the tokens selected on a map, or nothing when no group action applies. On
 * each render the selected ids are looked up in the map's tokens, and the resulting list goes to
 * the token actions or to `place`. What is being placed lives in an external store, so Place and
 * Move look pressed for as long as that store names their mode. Movement stands apart from the
 * selection: it sends a command that changes a setting of the whole map.
 */
import { useSyncExternalStore } from 'react'
import { byName } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { tokenSizeClasses } from '#model/records/world/token-size.ts'
import { type MovementMode, mapMovementMode } from '#model/rules/maps/movement.ts'
import { tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import { Button } from '#ui/controls/button.tsx'
import type { ChoiceOption } from '#ui/controls/option.ts'
import { ActionMenu, MenuChoices, MenuItem } from '#ui/menus/action-menu.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { tokenActionsOn } from '../actions/token-actions.ts'
import type { MapViewportProps } from '../view/viewport-props.ts'
import type { Placement } from '../tools/placement.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import './groups.css'

/**
 * `tools` has to belong to the same `map`: selected ids are looked up in that map's tokens, and
 * ids from elsewhere simply drop out.
 */
interface GroupDockProps extends Pick<MapViewportProps, 'map' | 'maps' | 'table' | 'selectMap'> {
  tools: Pick<Toolbox, 'selection' | 'group' | 'busy' | 'act'>
  /** Begins to set the selected tokens down. */
  place: (group: Omit<Placement, 'formation'>) => void
}

const movements: readonly ChoiceOption<MovementMode>[] = [
  { value: 'auto', label: 'Automatic: free, taking turns in combat' },
  { value: 'off', label: 'Off: the DM moves tokens' },
  { value: 'approval', label: 'Ask the DM: moves wait for your approval' },
]

/**
 * The short form shown on the button itself. The Record type demands an entry for every mode, so a
 * new mode fails to compile here, while the list above would compile without it.
 */
const shortMovements: Readonly<Record<MovementMode, string>> = { auto: 'Auto', off: 'Off', approval: 'Ask' }

/**
 * Without `as const` the modes would widen to plain strings and no longer fit what `place` takes.
 */
const ways = [
  { label: 'Place', mode: 'formation' },
  { label: 'Move', mode: 'same shape' },
] as const

/** What the DM does with several tokens at once. */
export function GroupDock({ map, maps, table, selectMap, tools, place }: GroupDockProps) {
  const { selection, group, busy, act } = tools
  const { isAdding, setAdding } = selection
  const { placing } = group
  const isPhone = useMapToolLayout() === 'phone'
  // The snapshot is a plain string or undefined, which React compares by value, so other changes
  // in the store don't draw the dock again.
  const placingMode = useSyncExternalStore(placing.subscribe, () => placing.read()?.mode)
  const isPlacingParty = useSyncExternalStore(placing.subscribe, () => placing.read()?.isParty === true)
  const { id: mapId, grid } = map
  // An id whose token is gone from the map gives an empty array, which flatMap drops, so the count
  // covers existing tokens only.
  const tokens = selection.ids.flatMap((id) => findById(map.tokens ?? [], id) ?? [])
  // One token is enough on a phone; elsewhere it takes two. While adding, the dock stays even with
  // none selected, because its Select button is the way to end that. The hooks above must run
  // before this return.
  if (!grid || isPlacingParty || !(tokens.length > 1 || isAdding || (isPhone && tokens.length > 0))) return null

  // `every` is true for an empty list, hence the length check. A mixed group counts as not hidden:
  // with one of two tokens hidden the button says Hide, and the next press after that shows both.
  const isHidden = tokens.length > 0 && tokens.every(({ visibility }) => visibility === 'dm')
  const isLocked = tokens.length > 0 && tokens.every(({ locked }) => locked)
  const movement = mapMovementMode(map)
  const targets = byName(maps).filter((other) => other.id !== mapId && other.grid)
  // Movement and Clear test only `busy`, so they also work with nothing selected.
  const isOff = busy || tokens.length === 0
  // Called after the early return, so this must stay a plain function that uses no hooks.
  const tokenActions = tokenActionsOn({ map, table, tools, selectMap })
  return (
    <div role="toolbar" aria-label={`${countOf(tokens.length, 'token')} selected`} className="map-dock">
      <strong>{tokens.length} selected</strong>
      <span className="map-dock-cut" aria-hidden />
      {/* Also on a tablet that was turned since: a tap would only select, and nothing would say why. */}
      {(isPhone || isAdding) && (
        <DockButton isPressed={isAdding} disabled={busy} onClick={() => setAdding(!isAdding)}>
          Select
        </DockButton>
      )}
      {ways.map(({ label, mode }) => (
        <DockButton
          key={mode}
          isPressed={placingMode === mode}
          disabled={isOff}
          // A phone has no Escape.
          onClick={() => (placingMode === mode ? group.stop() : place({ tokens, mode }))}
        >
          {label}
        </DockButton>
      ))}
      <DockButton disabled={isOff} onClick={() => tokenActions.hide(tokens, !isHidden)}>
        {isHidden ? 'Show' : 'Hide'}
      </DockButton>
      <DockButton disabled={isOff} onClick={() => tokenActions.lock(tokens, !isLocked)}>
        {isLocked ? 'Unlock' : 'Lock'}
      </DockButton>
      <DockButton disabled={isOff} onClick={() => void tokenActions.joinFight(tokens)}>
        Initiative
      </DockButton>
      <ActionMenu label="Size" trigger={<DockButton disabled={isOff}>Size</DockButton>}>
        {tokenSizeClasses.map((sizeClass) => (
          <MenuItem
            key={sizeClass}
            label={tokenSizeLabels[sizeClass]}
            onSelect={() => tokenActions.size(tokens, sizeClass)}
          />
        ))}
      </ActionMenu>
      <ActionMenu label="Send to" trigger={<DockButton disabled={isOff}>Send to</DockButton>}>
        {targets.map((target) => (
          <MenuItem key={target.id} label={target.name} onSelect={() => tokenActions.send(tokens, target)} />
        ))}
        {targets.length === 0 && <p className="hint py-2 px-3">No other map with a grid.</p>}
      </ActionMenu>
      <ActionMenu
        label="Movement"
        trigger={
          <DockButton disabled={busy}>
            Movement{' '}
            <small>
              {shortMovements[movement]} <span className="arrow">▾</span>
            </small>
          </DockButton>
        }
      >
        <MenuChoices
          value={movement}
          options={movements}
          onChange={(mode) =>
            act({
              kind: 'map-tabletop',
              mapId,
              before: map.tabletop ?? null,
              settings: { ...mapTabletopSettings(map), movement: mode, playerMovement: mode !== 'off' },
            })
          }
        />
      </ActionMenu>
      <span className="map-dock-cut" aria-hidden />
      <DockButton
        disabled={busy}
        onClick={() => {
          // Both steps are needed: with `isAdding` still on, an empty selection would leave the
          // dock open.
          selection.select([])
          setAdding(false)
        }}
      >
        Clear
      </DockButton>
    </div>
  )
}

/**
 * Left out, `isPressed` is undefined and React writes no aria-pressed, so plain actions aren't
 * announced as toggles. The other props come last and therefore win over the variant.
 */
function DockButton({ isPressed, ...rest }: React.ComponentProps<typeof Button> & { isPressed?: boolean }) {
  return <Button variant="ghost" aria-pressed={isPressed} {...rest} />
}
