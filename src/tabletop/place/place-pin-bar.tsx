/*
 * The bar with which the DM gives a record its exact pin on the current map. The tapped spot comes
 * in as `point`, while the draft holds who sees the pin and its style; saving joins the two into
 * one command. A new tap therefore moves the spot and leaves the choices alone. Nothing can be
 * saved before the first tap.
 */
import { randomId } from '#contract/cryptography.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type RecordReference, sameRecordReference } from '#model/records/world/record-reference.ts'
import { mapRecordName } from '#model/rules/maps/placed-records.ts'
import { recordLocationId } from '#model/rules/maps/record-spots.ts'
import { locationAnchor } from '#model/rules/places/location-anchor.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import './place.css'
import { pinSaveCommand, portraitPinKinds } from './record-pin.ts'

interface PlacePinBarProps {
  map: MapRecord
  table: CampaignTable
  reference: RecordReference
  /** Where the DM tapped. */
  point: MapPoint | undefined
  done: () => void
  cancel: () => void
}

/**
 * The keys are the values that are saved with the pin, the texts only what the DM reads.
 */
const visibilities = { party: 'Party can see', dm: 'DM only' }

const styles = { icon: 'Icon pin', portrait: 'Portrait pin' }

/** The DM pins a record to its exact spot, or moves its pin. */
export function PlacePinBar({ map, table, reference, point, done, cancel }: PlacePinBarProps) {
  // A pin that is already there turns "Placing" into "Moving" and supplies the starting choices.
  const pin = map.connected?.placements.find(({ record }) => sameRecordReference(record, reference))
  // A new pin starts as an icon that the party can see. One that was a portrait for the DM only
  // keeps both when it is moved, unless the DM changes them.
  const edit = useDraft({
    // Without the place that was tapped, they are worth nothing.
    form: undefined,
    subject: 'map pin',
    stored: { visibility: pin?.visibility ?? 'party', style: pin?.style ?? 'icon' },
    isHolding: point !== undefined,
  })
  const { visibility, style } = edit.draft
  const name = mapRecordName(table, reference) ?? 'This record'
  // Left undefined for a location, so the hint about a missing anchor is kept to the other kinds.
  const placeId = reference.kind === 'location' ? undefined : recordLocationId(table, reference)
  // Only brings up a hint and doesn't block saving. A record whose location isn't known gets no
  // hint either.
  const isAway = placeId !== undefined && !locationAnchor(map, table, placeId)
  // For reading only: 0.256 shows as 26%, but the full fraction is saved.
  const percent = (share: number) => `${Math.round(share * 100)}%`
  return (
    <section className="map-pin-bar" aria-label={pin ? `Moving ${name}` : `Placing ${name}`}>
      <h2 className="subheading">{pin ? `Moving ${name}` : `Placing ${name}`}</h2>
      <p role="status" className="small">
        {point
          ? `Pin at ${percent(point.x)}, ${percent(point.y)}. Tap again to adjust.`
          : 'Tap the map where it should appear, or press Enter to place at the crosshair.'}{' '}
        Map: {map.name}
      </p>
      {isAway && (
        <p className="small hint">
          This map has no anchor for {locationLabel(readMarket(table.journal.market), placeId)}. The pin still saves
          here.
        </p>
      )}
      <WorldActionForm
        label="Save pin"
        edit={edit}
        submitDisabled={point === undefined}
        submit={() => {
          // The button is disabled without a point, but the form's submit checks again, which also
          // assures the type checker that `at` is there.
          const at = point ?? refuse('Tap the map where the pin goes first.')
          return pinSaveCommand(map, reference, { ...at, visibility, style }, randomId)
        }}
        onDone={done}
      >
        <SegmentedControl label="Pin visibility" options={visibilities} {...edit.field('visibility')} />
        {portraitPinKinds.includes(reference.kind) && (
          <SegmentedControl label="Pin style" options={styles} {...edit.field('style')} />
        )}
      </WorldActionForm>
      <Button variant="ghost" onClick={cancel}>
        Cancel placing
      </Button>
      <p className="small hint">A pin changes only where the record is drawn, never where it belongs.</p>
    </section>
  )
}
