/*
 * Lets the DM set what players may do and see on one map. The form works on a flat draft taken
 * from the map's tabletop settings; on submit the draft is laid back over the current settings, so
 * that walls and other things it doesn't show survive. Fog is the exception: the draft holds a
 * plain yes or no, which becomes a fog change. Older maps get a separate notice that turns on
 * player movement with one press.
 */
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings, type TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { changeFog } from '#model/rules/maps/change-fog.ts'
import { isFogHiding } from '#model/rules/maps/fog.ts'
import { legacyMovementOff, mapMovementMode } from '#model/rules/maps/movement.ts'
import { characterEyes } from '#model/rules/maps/sight.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { mayShowPlayers } from '../tools/fog-changes.ts'

/**
 * The keys are the stored modes and the texts are what the DM reads, so a text may be reworded but
 * a key may not.
 */
const movements = {
  auto: 'Automatic: free, taking turns in combat',
  off: 'Off: the DM moves tokens',
  approval: "Ask the DM: players' moves wait for your approval",
}

const visions = {
  off: 'Off · manual exploration',
  party: 'Shared party vision',
  individual: 'Individual assigned-character vision',
}

/** What the form is about; walls, fog and the rest change beside it. */
const permissionsOf = (map: MapRecord) => {
  const settings = mapTabletopSettings(map)
  const { playerTemplates, snap, vision, ambientLight, unitLabel, unitsPerFoot } = settings
  // Fields that may be absent get a value here, so the form has no undefined to deal with. The
  // last field isn't a setting but is worked out from the fog, and submit has to take it out
  // again.
  return {
    movement: mapMovementMode(map),
    lockedPurseIds: settings.lockedPurseIds ?? [],
    gridHidden: settings.gridHidden ?? false,
    playerTemplates,
    snap,
    vision,
    ambientLight,
    unitLabel,
    unitsPerFoot,
    hasFog: isFogHiding(settings.fog),
  }
}

type Permissions = ReturnType<typeof permissionsOf>

interface ScenePermissionsProps {
  map: MapRecord
  table: CampaignTable
}

/** What players may do on a map, and what they see there. */
export function ScenePermissions({ map, table }: ScenePermissionsProps) {
  const stored = permissionsOf(map)
  // Keyed by map, so each map has a draft of its own.
  const edit = useDraft<Permissions>({ form: `scene/${map.id}`, subject: 'scene settings', stored })
  const { draft, change: set } = edit
  const { lockedPurseIds } = draft
  // Takes the vision from the draft but the characters from the stored map, so the warning appears
  // as soon as the DM picks a mode, before saving.
  const isBlind = draft.vision !== 'off' && characterEyes(table, map).length === 0
  const submit = async () => {
    const { hasFog, ...permissions } = draft
    // Read at the time of submitting, so that changes made beside the form since it was opened are
    // not overwritten.
    const known = mapTabletopSettings(map)
    // The spread order matters: the known settings come first and the draft's fields replace them.
    // Fog is disabled only if it was on and the draft turned it off. Stored true with draft false
    // calls changeFog; stored false skips it, whatever the draft says. The older yes-or-no field
    // for movement is kept in step: 'auto' and 'approval' give true, 'off' gives false.
    const settings: TabletopSettings = {
      ...(hasFog || !stored.hasFog ? known : changeFog(known, { action: 'disable' })),
      ...permissions,
      playerMovement: draft.movement !== 'off',
    }
    // Visible grid lines are stored as a missing field, not as false. The delete must come after
    // the spread, which has just written the draft's false.
    if (!draft.gridHidden) delete settings.gridHidden
    // Awaited before the command is returned: if the answer is no, must refuses, nothing is sent
    // and the draft stays.
    must(await mayShowPlayers(map, settings), 'Nothing was changed. Your draft is retained.')
    return { kind: 'map-tabletop' as const, mapId: map.id, before: map.tabletop ?? null, settings }
  }
  // Choosing a vision mode puts the fog back to its stored state. Otherwise the DM could tick the
  // box to turn fog off, set vision to 'off', which hides the box, and then save a fog change that
  // is no longer visible on the form.
  return (
    <FoldSection title="Scene permissions & vision" hint="Movement, line of sight, light">
      <WorldActionForm label="Save scene settings" edit={edit} submit={submit}>
        <SelectField label="Player movement" options={movements} {...edit.field('movement')} />
        <fieldset>
          <legend className="label">Characters who can&rsquo;t move on this map</legend>
          <TickRows
            rows={pursesToChoose(table).filter(({ kind }) => kind === 'character')}
            ticked={lockedPurseIds}
            onTick={(ticked) => set({ lockedPurseIds: ticked })}
          />
        </fieldset>
        <CheckboxRow label="Allow player area templates" {...edit.tick('playerTemplates')} />
        <CheckboxRow label="Snap movement to grid cells" {...edit.tick('snap')} />
        <CheckboxRow label="Hide grid lines from everyone" {...edit.tick('gridHidden')} />
        <SelectField
          label="Automatic vision"
          hint={isBlind && 'Players see nothing of this map until it has a grid and their characters stand on it.'}
          options={visions}
          value={draft.vision}
          onChange={(vision) => set({ vision, hasFog: stored.hasFog })}
        />
        {stored.hasFog && draft.vision !== 'off' && (
          <CheckboxRow
            label="Turn manual fog off"
            hint="It still covers this map: players see only what you revealed by hand, whatever their characters could see."
            checked={!draft.hasFog}
            onChange={(isOff) => set({ hasFog: !isOff })}
          />
        )}
        <CheckboxRow
          label="Ambient light"
          hint={
            draft.vision !== 'off' &&
            !draft.ambientLight &&
            'Players see only what a light on this map or their darkvision reaches.'
          }
          {...edit.tick('ambientLight')}
        />
        <TextField label="Display units" required maxLength={20} {...edit.field('unitLabel')} />
        <NumberField
          label="Display units per foot"
          min={0.000001}
          max={1_000_000}
          step="any"
          {...edit.field('unitsPerFoot')}
        />
        <Button variant="secondary" className="justify-self-start" onClick={edit.discard}>
          Reload current scene settings
        </Button>
      </WorldActionForm>
    </FoldSection>
  )
}

/** Maps of earlier days let nobody but the DM move tokens: one press changes that. */
export function MovementNotice({ map }: { map: MapRecord }) {
  // Shows nothing unless the map still has movement off in the older way.
  if (!legacyMovementOff(map)) return null
  // Sets the mode and the older yes-or-no field together, as the form does, and leaves the other
  // settings as they are.
  const settings: TabletopSettings = { ...mapTabletopSettings(map), movement: 'auto', playerMovement: true }
  return (
    <div className="banner">
      <p>
        <strong>New: let players move their own tokens</strong> — freely outside combat, and only on their turn while
        combat is active here. Player movement is off on this map.
      </p>
      <WorldActionButton input={{ kind: 'map-tabletop', mapId: map.id, before: map.tabletop ?? null, settings }}>
        Turn on Automatic
      </WorldActionButton>
    </div>
  )
}
