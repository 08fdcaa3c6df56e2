/*
 * Holds the two forms that turn a tapped point into something on the map. The anchor form links a
 * campaign location by saving the whole map with a new list of anchors; the marker form sends a
 * command for a single marker. Both receive the point from outside and call done after a
 * successful save, so that the caller can end the placing.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { reportCommand } from '#ledger/run.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapMarker, MapRecord } from '#model/records/world/map-record.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'

const LocationEditor = lazyPart(
  async () => (await import('#market/places/location-editor.tsx')).LocationEditor,
  'Opening the places…',
)

interface PlacingFormProps {
  map: MapRecord
  /** Where the DM tapped the map. */
  point: MapPoint
  /** Hears that it was saved. */
  done: () => void
}

/** Says which of the campaign's places lies at a point of the map. */
export function AnchorForm({ map, table, point, done }: PlacingFormProps & { table: CampaignTable }) {
  const market = readMarket(table.journal.market)
  // With no locations there is nothing to choose from, so the form starts directly in the location
  // editor.
  const isFirst = market.locations.length === 0
  const edit = useDraft({ form: undefined, subject: 'location anchor', blank: () => ({ locationId: '' }) })
  const { locationId } = edit.draft
  const choose = (id: string) => edit.change({ locationId: id })
  /** A place that isn't there yet: once it is saved, it is the one that was meant. */
  const [made, setMade] = useState(isFirst ? { id: randomId(), name: '' } : undefined)
  // Builds the save command for the form and for a newly made place alike, so both follow the same
  // rule about anchors.
  const linkTo = (id: string) => {
    must(id, 'Choose an existing location.')
    // Each place lies at one point of a map.
    const others = map.anchors.filter((anchor) => anchor.locationId !== id)
    // Linking a location again moves it. With anchors A at (1, 1) and B at (2, 2), placing A at
    // (5, 5) leaves B where it is and gives A its new point.
    const anchors = [...others, { locationId: id, x: point.x, y: point.y }]
    return { kind: 'map-save' as const, mapId: map.id, before: map, map: { ...map, anchors } }
  }
  // Runs once the new location has been saved. If saving the link then fails, the location exists
  // all the same, so it is preselected in the ordinary form and the DM can try again without
  // creating it twice.
  const linkMade = async (id: string) => {
    if (await reportCommand(linkTo(id), {})) return done()
    choose(id)
    return setMade(undefined)
  }
  // The id is drawn before the editor opens, so the link can use it as soon as the editor reports
  // a save. Closing the editor normally returns to the list, but ends the placing when the
  // campaign has no places to list.
  if (made)
    return (
      <>
        {isFirst && <p className="mb-3">The campaign has no places yet. Create the one that lies here.</p>}
        <LocationEditor
          locationId={made.id}
          newName={made.name}
          market={market}
          onClose={isFirst ? done : () => setMade(undefined)}
          onSaved={() => void linkMade(made.id)}
          onRemoved={done}
        />
      </>
    )
  return (
    <WorldActionForm
      label="Save location anchor"
      variant="secondary"
      edit={edit}
      submit={() => linkTo(locationId)}
      onDone={done}
    >
      <SearchSelectField
        label="Linked location"
        placeholder="Choose location"
        value={locationId}
        options={locationOptions(market)}
        onChange={choose}
        create={{ label: 'New location', run: (name) => setMade({ id: randomId(), name }) }}
      />
    </WorldActionForm>
  )
}

/** Marks a point of the map, for the party or for the DM alone, or changes such a marker. */
export function MarkerForm({
  map,
  point,
  done,
  marker: before,
}: PlacingFormProps & { marker?: MapMarker | undefined }) {
  // A moved marker has unsaved work even if its text is unchanged. The draft compares the text
  // fields and not the point, so it has to be told.
  const isMoved = before !== undefined && (before.x !== point.x || before.y !== point.y)
  const edit = useDraft({
    form: `marker/${map.id}/${before?.id ?? 'new'}`,
    subject: 'map marker',
    stored: before && { label: before.label, description: before.description, isHidden: before.visibility === 'dm' },
    // One trap follows the other: what comes next is as secret as the last.
    blank: () => ({ label: '', description: '', isHidden: map.markers.at(-1)?.visibility === 'dm' }),
    isHolding: isMoved,
  })
  const { label, description, isHidden } = edit.draft
  const submit = () => {
    must(label.trim(), 'Name the marker before saving it.')
    // A marker being changed keeps its id, so the command replaces it instead of adding another.
    const markerId = before?.id ?? randomId()
    const visibility = isHidden ? ('dm' as const) : ('party' as const)
    const marker = { id: markerId, label: label.trim(), description, visibility, x: point.x, y: point.y }
    // Sends null as the earlier marker when a new one is being made.
    return { kind: 'map-marker' as const, mapId: map.id, markerId, before: before ?? null, marker }
  }
  return (
    <WorldActionForm
      label="Save live marker"
      variant="secondary"
      edit={edit}
      submit={submit}
      onDone={() => {
        // Drafts of new markers are keyed by map and 'new', not by marker. The next marker on this
        // map uses the same key, so the saved text is given up before the form closes.
        edit.discard()
        done()
      }}
    >
      <TextField label="Marker name" required maxLength={160} {...edit.field('label')} />
      <LongTextField label="Details" maxLength={2000} {...edit.field('description')} />
      <CheckboxRow label="DM only" {...edit.tick('isHidden')} />
    </WorldActionForm>
  )
}
