/*
 * Lets the DM choose what the display at the table shows: map, encounter, what is told of its
 * combatants, and the view of the map. No choice is kept here. Each control sends the changed
 * fields through `onChange`, and the controller merges them into the settings that come back as
 * props. Maps and the running fight are read from the ledger, while the encounters come through
 * their own hook. Whether a display is there can't be seen from props alone, so one small
 * component asks for it every second.
 */
import { useEffect, useState } from 'react'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { defaultPlayerDisplaySettings, type PlayerDisplaySettings } from '#model/records/world/player-display.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { toldCombatantName } from '#model/view/world/player-display.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { areDisplaysDriven } from './display-line.ts'
import { useDisplayEncounters } from './use-display-encounter.ts'

/**
 * Both ids travel together, so that accepting the offer is a single change. An empty id stands for
 * no map or no encounter.
 */
export type OfferedDisplay = Pick<PlayerDisplaySettings, 'mapId' | 'encounterId'>

interface PlayerDisplayDialogProps {
  settings: PlayerDisplaySettings
  /** Where the controls were opened, while the display shows something else. */
  offered: OfferedDisplay | undefined
  /** Where the campaign is played: `device`, or the room's code. */
  code: string
  /**
   * `detail` is missing as long as there is no encounter to tell of, and the choice of combatants
   * is then left out. An empty `message` shows no error line.
   */
  encounter: { detail?: EncounterDetail | undefined; message: string }
  /** Whether this window drives displays. */
  isDriving: boolean
  /**
   * A function and not a value: the answer changes without a render of the controller, so it has
   * to be asked anew each time.
   */
  isHeard: () => boolean
  /**
   * Empty strings stand for no error and are filtered out before the lines are drawn.
   */
  errors: readonly string[]
  /**
   * Takes only the fields that change. With another `mapId` or `encounterId` the controller also
   * brings back how that one was left, unless the same change sets those fields itself.
   */
  onChange: (changes: Partial<PlayerDisplaySettings>) => void
  /**
   * `true` asks for a browser tab, `false` for a window of its own.
   */
  onStart: (asTab: boolean) => void
  /**
   * Closes the controls only. The controller stays mounted, and the display goes on with the same
   * settings.
   */
  onClose: () => void
}

/** What the display at the table shows; every choice counts at once. */
export function PlayerDisplayDialog(props: PlayerDisplayDialogProps) {
  const { settings, offered, code, encounter, isDriving, isHeard, errors, onChange, onStart, onClose } = props
  const { mapId, encounterId, paused } = settings
  const { maps: all, combat } = readWorld(useLedgerValue(({ journal }) => journal.world))
  // The select and the offer below both draw on this list, so a map that players may not see can't
  // be picked or offered here.
  const maps = byName(all).filter(({ visible }) => visible)
  // The chosen encounter may be absent from this list. The select then gets one more entry for it,
  // named after its detail or simply "Encounter", since its value would otherwise match no option.
  const { encounters, note } = useDisplayEncounters(true, code)
  // Choosing the map on which the world's combat takes place chooses that encounter too, in the
  // same change. For another map the spread adds nothing, and the encounter stays as it is.
  const chooseMap = (id: string) =>
    onChange({ mapId: id, ...(combat?.mapId === id && { encounterId: combat.encounterId }) })
  // What the button is named after. On the same map the offer can only differ by its encounter;
  // otherwise it is the map that counts, even if the encounter differs as well. Once the offer is
  // taken, both ids equal the settings, this becomes false and the button goes away. An offered
  // map that is hidden from players isn't found, so there is no button for it.
  const other =
    offered &&
    (offered.mapId === mapId
      ? offered.encounterId !== encounterId && findById(encounters, offered.encounterId)
      : findById(maps, offered.mapId))
  return (
    <ThemedDialog open onOpenChange={onClose} title="Player display">
      <div className="grid gap-4">
        <p>Send a player-safe map and tracker to a TV or second screen. Keep this DM window open to control it.</p>
        <div className="flex flex-wrap gap-2">
          <Button variant="secondary" onClick={() => onStart(false)}>
            Open player window
          </Button>
          <Button variant="secondary" onClick={() => onStart(true)}>
            Open player tab
          </Button>
          <Button variant={paused ? 'primary' : 'secondary'} onClick={() => onChange({ paused: !paused })}>
            {paused ? 'Show display' : 'Blank display'}
          </Button>
          {other && (
            <Button
              variant="secondary"
              className="py-2 whitespace-normal wrap-anywhere"
              onClick={() => onChange(offered)}
            >
              Show {other.name} instead
            </Button>
          )}
        </div>
        <DisplayStatus paused={paused} isHeard={isHeard} />
        {!isDriving && <OtherDisplays />}
        <SelectField
          label="Shared map"
          hint="Only maps marked visible to players can be selected. It shows what the whole party sees: what fog and sight hide stays hidden, and so do DM-only markers and tokens."
          aria-label="Display map"
          none="No map"
          options={maps}
          value={mapId}
          onChange={chooseMap}
        />
        <SelectField
          label="Campaign encounter"
          aria-label="Display encounter"
          none="No encounter"
          options={[
            ...encounters,
            encounterId !== '' &&
              !findById(encounters, encounterId) && {
                value: encounterId,
                label: encounter.detail?.body.name ?? 'Encounter',
              },
          ]}
          value={encounterId}
          onChange={(encounterId) => onChange({ encounterId })}
        />
        {note && <p role="status">{note}</p>}
        {[encounter.message, ...errors].filter(Boolean).map((error) => (
          <ErrorLine key={error}>{error}</ErrorLine>
        ))}
        {encounter.detail && <Revealed settings={settings} encounter={encounter.detail} onChange={onChange} />}
        <Camera settings={settings} onChange={onChange} />
        <Disclosure summary="TVs, casting and what this is">
          <div className="grid gap-2">
            <p>
              For HDMI or an extended desktop, move the player window onto the TV and use its Fullscreen button. For
              wireless casting, open the player tab and choose Cast tab in your browser’s casting menu. Cast that tab
              only. Browser and TV support varies.
            </p>
            <p>
              This is a presentation window on your device, not a player sign-in or remote invitation. It stays blank
              without its controller. Controls and display content are kept in memory and reset when this DM window
              closes or changes campaign.
            </p>
          </div>
        </Disclosure>
      </div>
    </ThemedDialog>
  )
}

/** A display is there or gone within seconds, without anything else that changes here. */
function DisplayStatus({ paused, isHeard }: { paused: boolean; isHeard: () => boolean }) {
  // The number itself is never read. Raising it only makes this component render, and with that
  // ask `isHeard` again, while the rest of the dialog stays untouched.
  const [, look] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => look((turn) => turn + 1), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <p role="status" className="font-semibold">
      {paused ? 'Display blanked' : isHeard() ? 'Player display connected' : 'Waiting for player display'}
    </p>
  )
}

/** A second window of the DM's, where they prepare the next room, can't tell what the first one shows. */
function OtherDisplays() {
  // Stays false until an answer comes, and also if the question fails: the note is a hint that the
  // controls can do without.
  const [areThere, setThere] = useState(false)
  // Asked once per mounting. The dialog shows this only while its own window drives nothing, so a
  // window that stops driving asks afresh.
  useEffect(() => {
    areDisplaysDriven().then(setThere, () => undefined)
  }, [])
  return (
    areThere && (
      <p role="status">Another window of yours drives a player display: what that one shows is chosen there.</p>
    )
  )
}

/**
 * Shared by the two groups of controls below, which read the settings and report changes in the
 * same way.
 */
type ChoiceProps = Pick<PlayerDisplayDialogProps, 'settings' | 'onChange'>

/**
 * The ticked ids are the whole list of who is told of, and each tick sends that list anew. A
 * combatant who joins later has an id that isn't in it, and so stays hidden until ticked.
 */
function Revealed({ settings, encounter, onChange }: ChoiceProps & { encounter: EncounterDetail }) {
  const { combatants } = encounter.body
  // One name for each combatant, in the same order: the rows below compare by index, so neither
  // list may be sorted or filtered on its own.
  const told = useLedgerValue((table) => combatants.map((each) => toldCombatantName(table, settings, each)))
  const { tick } = inputsFor(settings, onChange)
  return (
    <fieldset>
      <legend className="label">Combatants to reveal</legend>
      <p className="small hint">New combatants stay hidden until selected. Only saved encounter changes appear.</p>
      <div className="my-2">
        <TickRows
          rows={combatants.map(({ id, name }, index) => ({
            id,
            name,
            hint:
              told &&
              told[index] !== name &&
              `Shown as “${told[index]}”, since their token on the map has another name.`,
          }))}
          ticked={settings.combatantIds}
          onTick={(ticked) => onChange({ combatantIds: ticked })}
        />
      </div>
      <CheckboxRow label="Show exact HP" {...tick('showHp')} />
      <CheckboxRow label="Show conditions" {...tick('showConditions')} />
      <CheckboxRow
        label="Show confirmed awarded loot"
        {...tick('showLoot')}
        hint="Loot appears only after Transfer loot once succeeds. Displaying it never awards or moves items or coins. Private notes, stat blocks, prices and recipient finances are excluded."
      />
    </fieldset>
  )
}

/**
 * Taken from the defaults, so that "Fit map" leads to the same zoom and position as a map that is
 * shown for the first time.
 */
const { zoom: wholeMap, panX: middleX, panY: middleY, rotation: upright } = defaultPlayerDisplaySettings
/**
 * `tilePixels` has to be part of this: above 0 it sets the size of a map with a grid, whatever the
 * screen measures, and zoom 100 alone would not fit it. Whether grid and tokens are shown isn't
 * touched.
 */
const fitted = { zoom: wholeMap, panX: middleX, panY: middleY, rotation: upright, tilePixels: 0 }

/**
 * Zoom and position belong to the map: the controller puts them away when another is chosen and
 * brings them back later. Rotation, tile size and the two ticks carry over from map to map.
 */
function Camera({ settings, onChange }: ChoiceProps) {
  const { field, tick } = inputsFor(settings, onChange)
  return (
    <div className="grid gap-3">
      <div>
        <CheckboxRow label="Show grid" {...tick('grid')} />
        <CheckboxRow label="Show shared tokens" {...tick('tokens')} />
      </div>
      <SelectField
        label="Rotation"
        aria-label="Display rotation"
        options={[0, 90, 180, 270].map((degrees) => ({ value: degrees, label: `${degrees}°` }))}
        {...field('rotation')}
      />
      <Range label="Map zoom" min={25} max={400} {...field('zoom')} />
      <Range label="Horizontal position" {...field('panX')} />
      <Range label="Vertical position" {...field('panY')} />
      <NumberField
        label="Tile size in screen pixels (0 = fit)"
        hint="For physical miniatures, measure a tile on the TV with a ruler and adjust pixel size. Keep browser zoom at 100%. Grid calibration uses the map’s saved grid and makes tiles square on both axes."
        aria-label="Tile size in screen pixels"
        max={250}
        {...field('tilePixels')}
      />
      <Button variant="secondary" className="justify-self-start" onClick={() => onChange(fitted)}>
        Fit map
      </Button>
    </div>
  )
}

interface RangeProps {
  label: string
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
}

/**
 * The default limits suit the two positions, where 0 keeps the map's middle in the middle of the
 * screen. At 50 the middle lies on the right or lower edge, at -50 on the left or upper one. The
 * zoom passes limits of its own.
 */
function Range({ label, value, onChange, min = -100, max = 100 }: RangeProps) {
  return (
    <RangeField label={label} min={min} max={max} step={1} value={value} display={`${value} %`} onChange={onChange} />
  )
}
