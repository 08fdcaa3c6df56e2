import { lazy, Suspense, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapMarker, MapRecord } from '#model/records/world/map-record.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

const LocationEditor = lazy(async () => ({
  default: (await import('#market/places/location-editor.tsx')).LocationEditor,
}))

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
  // The first place of a campaign is made here, and is the one that was meant.
  const [firstId] = useState(randomId)
  const [chosenId, setLocationId] = useState<string>()
  const locationId = chosenId ?? findById(market.locations, firstId)?.id ?? ''
  const submit = () => {
    must(locationId, 'Choose an existing location.')
    // Each place lies at one point of a map.
    const others = map.anchors.filter((anchor) => anchor.locationId !== locationId)
    const anchors = [...others, { locationId, x: point.x, y: point.y }]
    return { kind: 'map-save' as const, mapId: map.id, before: map, map: { ...map, anchors } }
  }
  if (market.locations.length === 0)
    return (
      <>
        <p className="mb-3">The campaign has no places yet. Create the one that lies here.</p>
        <Suspense fallback={<p role="status">Opening the places…</p>}>
          <LocationEditor locationId={firstId} market={market} onClose={done} onSaved={() => {}} onRemoved={done} />
        </Suspense>
      </>
    )
  return (
    <WorldActionForm
      label="Save location anchor"
      draft="location anchor"
      variant="secondary"
      dirty={locationId !== ''}
      submit={submit}
      onDone={done}
    >
      <FormField label="Linked location">
        <SearchSelect
          label="Linked location"
          placeholder="Choose location"
          value={locationId}
          options={locationOptions(market)}
          onChange={setLocationId}
        />
      </FormField>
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
  const [label, setLabel] = useState(before?.label ?? '')
  const [description, setDescription] = useState(before?.description ?? '')
  const [isHidden, setHidden] = useState(before?.visibility === 'dm')
  const submit = () => {
    must(label.trim(), 'Name the marker before saving it.')
    const markerId = before?.id ?? randomId()
    const visibility = isHidden ? ('dm' as const) : ('party' as const)
    const marker = { id: markerId, label: label.trim(), description, visibility, x: point.x, y: point.y }
    return { kind: 'map-marker' as const, mapId: map.id, markerId, before: before ?? null, marker }
  }
  const isDirty = before
    ? before.label !== label ||
      before.description !== description ||
      (before.visibility === 'dm') !== isHidden ||
      before.x !== point.x ||
      before.y !== point.y
    : label !== '' || description !== ''
  return (
    <WorldActionForm
      label="Save live marker"
      draft="map marker"
      variant="secondary"
      dirty={isDirty}
      submit={submit}
      onDone={() => {
        setLabel('')
        setDescription('')
        done()
      }}
    >
      <FormField label="Marker name">
        <TextInput
          required
          maxLength={160}
          value={label}
          onChange={({ currentTarget }) => setLabel(currentTarget.value)}
        />
      </FormField>
      <FormField label="Details">
        <TextArea
          maxLength={2000}
          value={description}
          onChange={({ currentTarget }) => setDescription(currentTarget.value)}
        />
      </FormField>
      <CheckboxRow label="DM only" checked={isHidden} onChange={setHidden} />
    </WorldActionForm>
  )
}
