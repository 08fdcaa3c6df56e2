/*
 * Collects the name, destination, visibility and optional entry camera of a link to another map,
 * and appends it to this map's connections. The position comes from outside as the tapped point,
 * and submitting is refused until it is there. To pick the camera on the destination itself, the
 * unfinished entrance is handed to the parent; it returns as `entranceDraft`, from which the
 * form's draft begins.
 */
import { randomId } from '#contract/cryptography.ts'
import { must } from '#model/base/refusal.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { type ConnectionFormProps, type EntranceDraft, otherMaps } from './connection-form.ts'
import { PlacingFields, type Visibility } from './placing-fields.tsx'

/**
 * The middle of the map, as x and y are shares of its width and height from 0 to 1.
 */
const wholeMap: MapCamera = { x: 0.5, y: 0.5, zoom: 1 }

const cameraFields = [
  { key: 'x', label: 'Horizontal', min: 0, max: 1 },
  { key: 'y', label: 'Vertical', min: 0, max: 1 },
  { key: 'zoom', label: 'Zoom', min: 0.1, max: 8 },
] as const

interface Entrance {
  label: string
  target: string
  visibility: Visibility
  hasEntry: boolean
  /**
   * Always filled, even while `hasEntry` is off: unticking the box and ticking it again brings the
   * same numbers back.
   */
  entry: MapCamera
}

const noEntrance: Entrance = { label: '', target: '', visibility: 'party', hasEntry: false, entry: wholeMap }

/**
 * Turns a returned entrance into form fields. A missing camera leaves the box unticked and puts
 * the whole map into the number fields.
 */
const entranceOf = ({ label, target, visibility, entry }: EntranceDraft): Entrance => ({
  label,
  target,
  visibility,
  hasEntry: entry !== undefined,
  entry: rounded(entry ?? wholeMap),
})

/** Adds a way from this map to another one. */
export function EntranceForm(props: ConnectionFormProps) {
  const { map, table, point, done, only, connected, save, entranceDraft, pickEntry } = props
  const edit = useDraft<Entrance>({
    form: `entrance/${map.id}`,
    subject: 'map entrance',
    // As secret as the last one.
    blank: () => ({ ...noEntrance, visibility: connected.links.at(-1)?.visibility ?? 'party' }),
    begun: entranceDraft && entranceOf(entranceDraft),
  })
  const { draft, change } = edit
  const { label, target, visibility, hasEntry, entry } = draft
  // Without the tick there is no `entry` key at all, so the saved link has no camera.
  const chosen = { label: label.trim(), visibility, ...(hasEntry && { entry }) }
  const submit = () => {
    // The trimmed name is tested, so one made of spaces is refused. The point is tested as an
    // object: a tap at x 0 counts.
    must(point && target && chosen.label, 'Name the entrance, choose a destination and tap its map position.')
    const link = { id: randomId(), targetMapId: target, x: point.x, y: point.y, ...chosen }
    // The command takes the connections as a whole, so the others are copied along. The new link
    // goes last, where `blank` looks for the visibility of the next one.
    return save({ ...connected, links: [...connected.links, link] })
  }
  return (
    <section aria-label="Link an entrance or another floor">
      {!only && <h2 className="subheading">Link an entrance or another floor</h2>}
      <WorldActionForm
        label="Add map entrance"
        variant="secondary"
        edit={edit}
        submit={submit}
        onDone={() => {
          // Empties the form but keeps the visibility just used, without waiting for the saved map
          // to come back as a prop.
          edit.settle({ ...noEntrance, visibility })
          done()
        }}
      >
        <TextField label="Entrance name" maxLength={160} {...edit.field('label')} />
        <FormField label="Destination map">
          <SearchSelect
            label="Entrance destination"
            {...edit.field('target')}
            options={otherMaps(table, map, 'Choose a map')}
          />
        </FormField>
        <CheckboxRow label="Use a destination entry camera" {...edit.tick('hasEntry')} />
        {pickEntry && point && target && (
          <Button
            variant="outline"
            className="justify-self-start"
            onClick={() => {
              // It goes along, and comes back with the view.
              edit.giveUp()
              // `label` comes after `chosen` and replaces the trimmed name, so the text returns
              // just as it was typed.
              pickEntry({ ...chosen, mapId: map.id, point, target, label })
            }}
          >
            Pick the entry view on the destination
          </Button>
        )}
        {hasEntry && (
          <div className="map-numbers">
            {cameraFields.map(({ key, label, ...limits }) => (
              <NumberField
                key={key}
                label={label}
                {...limits}
                step="any"
                aria-label={`Entry ${label.toLowerCase()}`}
                value={entry[key]}
                onChange={(value) => change({ entry: { ...entry, [key]: value } })}
              />
            ))}
          </div>
        )}
        <PlacingFields
          {...props}
          visibility={visibility}
          setVisibility={(next) => change({ visibility: next })}
          label="Entrance visibility"
          hint={`Visibility: ${visibility === 'dm' ? 'DM only' : 'shared when both maps are accessible'}. Entry cameras change the view; they do not move tokens.`}
          shared="Shared when the destination is accessible"
          choose="Choose entrance position"
        />
      </WorldActionForm>
    </section>
  )
}

/**
 * Shortens a camera picked by hand for the number fields; numbers typed into them aren't rounded.
 */
function rounded({ x, y, zoom }: MapCamera): MapCamera {
  // To three decimals: 0.123456 becomes 123.456, then 123, then 0.123.
  const toThree = (value: number) => Math.round(value * 1000) / 1000
  return { x: toThree(x), y: toThree(y), zoom: toThree(zoom) }
}
