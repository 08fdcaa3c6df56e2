/*
 * Shows where the main group is travelling and lets the DM set or clear that free position. The
 * fields appear once a point was tapped on the map; saving joins the point with the draft's
 * surroundings, while clearing sends the same kind of command with no position. Both tell the
 * command which position and place the form had before it. The content stands alone in a panel of
 * its own, or else inside a fold.
 */
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import type { PartyPosition } from '#model/records/party/party-position.ts'
import { type Surroundings, travelEnvironments, wildernessBiomes } from '#model/records/party/surroundings.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { partyStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupPlace, isPartySplit } from '#model/rules/party/party-groups.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import './connections.css'

interface PartyPositionFormProps {
  map: MapRecord
  table: CampaignTable
  /** Where the DM tapped the map. */
  point?: MapPoint | undefined
  /** Lets the DM tap the map. */
  begin: () => void
  /** Hears that the position was saved. */
  done: () => void
  /** Stands in a panel that opened for it alone. */
  bare?: boolean
}

const options = <Name extends string>(names: readonly Name[]) => names.map((name) => ({ value: name, label: name }))

/** Puts the party somewhere on the map that is no listed place. */
export function PartyPositionForm({ map, table, point, begin, done, bare = false }: PartyPositionFormProps) {
  // Both describe the main group, whichever other groups there are; either may be missing.
  const { position, locationId } = groupPlace(table, mainGroupId)
  // Whoever went aboard a ship alone is where it is, and leaves the group's place behind.
  const standpoints = partyStandpoints(table)
  // Stays empty while the main group's own place is among the standpoints. If the standpoints are
  // only two other groups, it holds the labels of those two places, and the form says that nobody
  // goes along.
  const elsewhere = standpoints.includes(mainGroupId) ? [] : standpoints.map((id) => groupPlaceLabel(table, id))
  // The fields need a value even when none is stored. A position on roads has no biome, for
  // example, so the draft holds “Forest” until the DM chooses another.
  const { environment: around = 'Roads', biome: wilds = 'Forest', description: words = '' } = position ?? {}
  // A tapped point makes the draft hold even if no field was changed, except in a bare panel.
  const edit = useDraft<Required<Surroundings> & { description: string }>({
    form: 'party-position',
    subject: 'party position',
    stored: { environment: around, biome: wilds, description: words },
    isHolding: !bare && point !== undefined,
  })
  const { environment, biome, description } = edit.draft
  // Builds the command for saving and for clearing, where `next` is null. Missing earlier values
  // are sent as null too, so that “there was none” is stated and not left out.
  const move = (next: PartyPosition | null): DeviceCommand => ({
    kind: 'party-map-position',
    before: position ?? null,
    beforeLocationId: locationId ?? null,
    position: next,
  })
  const submit = () => {
    // The fields are shown only with a point, but the check also narrows its type for the next
    // line.
    must(point, 'Tap the party’s position on the map.')
    const { x, y } = point
    const isWild = environment === 'Wilderness'
    // The draft keeps its biome when the environment changes, so it is added only for the
    // wilderness. After “Wilderness” with “Swamp”, switching to “Roads” saves no biome; switching
    // back before saving still finds the swamp.
    return move({ mapId: map.id, x, y, environment, ...(isWild && { biome }), description })
  }
  const content = (
    <div className="map-forms">
      <p>
        {position
          ? `Travelling: ${partyPositionLabel(position)}.`
          : 'Place the party anywhere, without creating or choosing a listed location.'}
      </p>
      {elsewhere.length === 0 && isPartySplit(table) && (
        <p>Moves {groupBadge(table, mainGroupId).name}; the other groups stay where they are.</p>
      )}
      {elsewhere.length > 0 && <p>Nobody goes along now. The party: {elsewhere.join(', ')}.</p>}
      {!bare && (
        <Button variant="outline" className="justify-self-start" onClick={begin}>
          Place party on map
        </Button>
      )}
      {point && (
        <WorldActionForm
          label="Save party travel position"
          variant="secondary"
          edit={edit}
          submit={submit}
          onDone={done}
        >
          <SearchSelectField
            label="Travel environment"
            {...edit.field('environment')}
            options={options(travelEnvironments)}
          />
          {environment === 'Wilderness' && (
            <SearchSelectField label="Wilderness biome" {...edit.field('biome')} options={options(wildernessBiomes)} />
          )}
          <TextField
            label="Travel description"
            hint="Located shops and property listings are unavailable while travelling. Selecting a listed party location ends free placement."
            maxLength={200}
            placeholder="Optional trail, region or custom environment"
            {...edit.field('description')}
          />
        </WorldActionForm>
      )}
      {position && <WorldActionButton input={move(null)}>Clear free party position</WorldActionButton>}
    </div>
  )
  // The panel around it already has a heading, so there is no fold, and the button that starts the
  // tapping is left out above as well.
  if (bare) return content
  return (
    <FoldSection title="Move party freely" hint={position && `Travelling: ${partyPositionLabel(position)}`}>
      {content}
    </FoldSection>
  )
}

/**
 * Missing and empty parts drop out along with their dots: “Roads” alone, or “Wilderness · Swamp ·
 * Plank road” with all three.
 */
function partyPositionLabel({ environment, biome, description }: PartyPosition): string {
  return [environment, biome, description].filter(Boolean).join(' · ')
}
