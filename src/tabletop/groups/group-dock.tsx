import { useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { tokenSizeClasses } from '#model/records/world/token-size.ts'
import { type MovementMode, mapMovementMode } from '#model/rules/maps/movement.ts'
import { resizeToken } from '#model/rules/maps/resize-token.ts'
import { tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import { reportCommand, tellOutcome } from '#ledger/run.ts'
import { Button } from '#ui/controls/button.tsx'
import type { ChoiceOption } from '#ui/controls/option.ts'
import { ActionMenu, MenuChoices, MenuItem } from '#ui/menus/action-menu.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import type { Placement } from '../tools/placement.ts'
import type { SceneTools } from '../tools/scene-tools.ts'
import './groups.css'

interface GroupDockProps {
  map: MapRecord
  tools: Pick<SceneTools, 'selected' | 'selectMode' | 'setSelectMode' | 'group' | 'busy' | 'act' | 'menu'>
  /** Begins to set the selected tokens down. */
  place: (group: Omit<Placement, 'formation'>) => void
}

const movements: readonly ChoiceOption<MovementMode>[] = [
  { value: 'auto', label: 'Automatic: free, taking turns in combat' },
  { value: 'off', label: 'Off: the DM moves tokens' },
  { value: 'approval', label: 'Ask the DM: moves wait for your approval' },
]

const shortMovements: Readonly<Record<MovementMode, string>> = { auto: 'Auto', off: 'Off', approval: 'Ask' }

const mostEdited = 100

/** What the DM does with several tokens at once. */
export function GroupDock({ map, tools, place }: GroupDockProps) {
  const { selected, selectMode, setSelectMode, group, busy, act, menu } = tools
  const { placing } = group
  const isPhone = useMapToolLayout() === 'phone'
  const isPlacing = useSyncExternalStore(placing.subscribe, () => placing.read() !== undefined)
  const isPlacingParty = useSyncExternalStore(placing.subscribe, () => placing.read()?.isParty === true)
  const { id: mapId, grid } = map
  const tokens = selected.flatMap((id) => findById(map.tokens ?? [], id) ?? [])
  if (!grid || isPlacingParty || !(tokens.length > 1 || selectMode || (isPhone && tokens.length > 0))) return null

  const isHidden = tokens.length > 0 && tokens.every(({ visibility }) => visibility === 'dm')
  const isLocked = tokens.length > 0 && tokens.every(({ locked }) => locked)
  const movement = mapMovementMode(map)
  const edit = (change: (token: MapToken) => MapToken, done?: string) => {
    const edits = tokens.map((token) => ({ tokenId: token.id, before: token, token: change(token) }))
    act(
      () => {
        must(edits.length <= mostEdited, `Change at most ${mostEdited} tokens at once.`)
        return { kind: 'map-tokens-edit', mapId, edits }
      },
      (outcome) => {
        const back = edits.map(({ tokenId, before, token }) => ({ tokenId, before: token, token: before }))
        const undo = () => void reportCommand({ kind: 'map-tokens-edit', mapId, edits: back }, {})
        if (done) tellOutcome(outcome, done, { undo })
      },
    )
  }
  const isOff = busy || tokens.length === 0
  return (
    <div role="toolbar" aria-label={`${tokens.length} tokens selected`} className="map-dock">
      <strong>{tokens.length} selected</strong>
      <span className="map-dock-cut" aria-hidden />
      {isPhone && (
        <DockButton isPressed={selectMode} disabled={busy} onClick={() => setSelectMode(!selectMode)}>
          Select
        </DockButton>
      )}
      <DockButton isPressed={isPlacing} disabled={isOff} onClick={() => place({ tokens, mode: 'formation' })}>
        Place
      </DockButton>
      <DockButton disabled={isOff} onClick={() => place({ tokens, mode: 'same shape' })}>
        Move
      </DockButton>
      <DockButton
        disabled={isOff}
        onClick={() => edit((token) => ({ ...token, visibility: isHidden ? 'party' : 'dm' }))}
      >
        {isHidden ? 'Show' : 'Hide'}
      </DockButton>
      <DockButton
        disabled={isOff}
        onClick={() => edit(({ locked: _, ...token }) => (isLocked ? token : { ...token, locked: true }))}
      >
        {isLocked ? 'Unlock' : 'Lock'}
      </DockButton>
      <ActionMenu label="Size" trigger={<DockButton disabled={isOff}>Size</DockButton>}>
        {tokenSizeClasses.map((sizeClass) => (
          <MenuItem
            key={sizeClass}
            label={tokenSizeLabels[sizeClass]}
            onSelect={() =>
              edit(
                (token) => resizeToken(token, { sizeClass }, grid),
                `${tokens.length === 1 ? '1 token is' : `${tokens.length} tokens are`} ${tokenSizeLabels[sizeClass]} now`,
              )
            }
          />
        ))}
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
          menu.selectOnly([])
          setSelectMode(false)
        }}
      >
        Clear
      </DockButton>
    </div>
  )
}

function DockButton({ isPressed, ...rest }: React.ComponentProps<typeof Button> & { isPressed?: boolean }) {
  return <Button variant="ghost" aria-pressed={isPressed} {...rest} />
}
