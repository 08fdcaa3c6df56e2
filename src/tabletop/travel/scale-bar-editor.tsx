/*
 * Lets the DM calibrate a map by stating how long the span between two handles is. The draft lives
 * in the route planner, so edits go back through planner.setScale and return as a new prop. On
 * each render the draft is checked together with the planner's aspect, and the checked scale feeds
 * both the preview sentence and the map record to be saved. A draft that fails the check blocks
 * saving and shows an error line instead of the preview. Saving and cancelling both end in
 * planner.endScale.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type MapScale, mapScaleSchema } from '#model/records/world/map-scale.ts'
import { distance } from '#model/rules/maps/distance.ts'
import { scalePercentOfWidth, toMiles } from '#model/rules/maps/measure.ts'
import { placeAnchors } from '#model/rules/places/location-anchor.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { RoutePlanner, ScaleDraft } from './use-route-planner.ts'

const units: Readonly<Record<MapScale['unit'], string>> = { mi: 'miles', km: 'kilometres', ft: 'feet' }
const oneUnit: typeof units = { mi: 'mile', km: 'kilometre', ft: 'foot' }

interface ScaleBarEditorProps {
  planner: RoutePlanner
  scale: ScaleDraft
  map: MapRecord
  table: CampaignTable
}

/** Gives a map without a grid its scale: the DM lays a bar over something whose length is known. */
export function ScaleBarEditor({ planner, scale: draft, map, table }: ScaleBarEditorProps) {
  // The aspect comes from the planner, not from the draft, so it overrides one in the draft.
  // safeParse doesn't throw: a draft that breaks the schema gives undefined here, and that one
  // value decides whether Save is enabled and which message shows.
  const scale = mapScaleSchema.safeParse({ ...draft, aspect: planner.aspect }).data
  // Sends the whole draft with the changed fields laid over it, so a new unit keeps the handles
  // and the length already entered.
  const change = (fields: Partial<ScaleDraft>) => planner.setScale({ ...draft, ...fields })
  return (
    <div className="route-part">
      <p>
        Routes need a scale. Drag the two blue handles to the ends of something whose length you know: the map&rsquo;s
        printed scale bar, or two places.
      </p>
      <WorldActionForm
        label="Save scale"
        edit={null}
        submitDisabled={!scale}
        submit={() => ({ kind: 'map-save', mapId: map.id, before: map, map: { ...map, scale } })}
        onDone={planner.endScale}
      >
        <div className="route-scale">
          <NumberField
            label="That distance is"
            min={0.1}
            max={1_000_000}
            step="any"
            value={draft.distance}
            onChange={(length) => change({ distance: length })}
          />
          <SelectField label="Unit" options={units} value={draft.unit} onChange={(unit) => change({ unit })} />
        </div>
        {scale ? (
          <p role="status" className="small hint">
            {scaleText(scale, map, table)}
          </p>
        ) : (
          <ErrorLine>Drag the handles apart and enter a distance above zero.</ErrorLine>
        )}
      </WorldActionForm>
      <Button variant="ghost" onClick={planner.endScale}>
        Cancel
      </Button>
      <p className="small hint">
        DM only. Saved on the map, so Measure uses it too. Journeys already under way keep the scale they were approved
        with. Gridded maps use their grid instead.
      </p>
    </div>
  )
}

function scaleText(scale: MapScale, map: MapRecord, { journal }: CampaignTable): string {
  const { a, b, aspect, distance: length, unit } = scale
  // Names the place under a handle, or gives undefined when no anchor is near or its location
  // isn't in the market. Horizontal gaps are multiplied by the aspect so that both axes count in
  // the same measure: at aspect 2, a gap of 0.015 across counts as 0.03 and is no match, while
  // 0.015 down is one. The first anchor within reach wins, even if a later one is nearer.
  const placeAt = (end: MapPoint) => {
    const anchor = placeAnchors(map).find(({ x, y }) => distance((x - end.x) * aspect, y - end.y) < 0.02)
    return anchor && findById(readMarket(journal.market).locations, anchor.locationId)?.name
  }
  const [from, to] = [placeAt(a), placeAt(b)]
  // Both ends need a name, since half a pair would read as a broken sentence.
  const ends = from && to ? `${from} to ${to} = ` : ''
  const share = scalePercentOfWidth(scale).toFixed(2)
  // Lengths in other units also get their miles, so 10 km reads "10 km (6.2 mi)".
  const miles = unit === 'mi' ? '' : ` (${toMiles(length, unit).toFixed(1)} mi)`
  return `${ends}${length} ${unit}${miles}, so 1 ${oneUnit[unit]} is about ${share}% of the map's width. Distances use the image's real proportions, so tall and wide maps measure the same.`
}
