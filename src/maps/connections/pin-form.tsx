/*
 * Lets the DM choose a record of the campaign, tap a position and save both as a pin among the
 * map's connections. The draft holds the record's kind and id, the label and the visibility, while
 * the position comes from the parent as `point`. Kind and id together decide whether the record
 * has a pin already, and so whether saving adds a pin or replaces one. Submitting builds a whole
 * new connections value and hands it to the parent's `save`.
 */
import { randomId } from '#contract/cryptography.ts'
import { must } from '#model/base/refusal.ts'
import type { RecordPlacement } from '#model/records/world/connected-map.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import { pinnableRecords } from '#model/rules/maps/placed-records.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import type { ConnectionFormProps } from './connection-form.ts'
import { PlacingFields, type Visibility } from './placing-fields.tsx'

const kindNames: Record<RecordReference['kind'], string> = {
  location: 'Location',
  shop: 'Shop',
  npc: 'NPC',
  character: 'Character',
  property: 'Property',
  listing: 'Listing',
  exchange: 'Exchange',
  facility: 'Facility',
  entry: 'Journal entry',
  handout: 'Handout',
}

interface PinChoice {
  kind: RecordReference['kind']
  recordId: string
  label: string
  visibility: Visibility
}

/**
 * An empty `recordId` means that nothing is chosen yet, which `submit` refuses.
 */
const noPin: PinChoice = { kind: 'shop', recordId: '', label: '', visibility: 'party' }

/** Pins a record of the campaign to the map, or moves its pin. */
export function PinForm(props: ConnectionFormProps) {
  const { map, table, point, done, only, connected, save } = props
  const edit = useDraft<PinChoice>({
    form: `pin/${map.id}`,
    subject: 'record placement',
    // As secret as the last one.
    blank: () => ({ ...noPin, visibility: connected.placements.at(-1)?.visibility ?? 'party' }),
  })
  const { draft, change } = edit
  const { kind, recordId, label, visibility } = draft
  // Ids are compared together with the kind, so a shop and an NPC with equal ids count as two
  // records.
  const isSame = ({ record }: RecordPlacement) => record.kind === kind && record.id === recordId
  const pin = connected.placements.find(isSame)
  const records = pinnableRecords(table, kind)
  // A record that has a pin brings that pin's label and visibility into the draft, so merely
  // moving it keeps both. Without a pin the label is emptied, but the visibility chosen so far
  // stays. The lookup uses the new id, because `pin` still belongs to the one before.
  const choose = (id: string) => {
    const known = connected.placements.find(({ record }) => record.kind === kind && record.id === id)
    change({ recordId: id, label: known?.label ?? '', visibility: known?.visibility ?? visibility })
  }
  const submit = () => {
    must(point && recordId, 'Choose a record, then tap its position on the map.')
    // A moved pin keeps its id and style; a random id is drawn for a first pin.
    const { id = randomId(), style } = pin ?? {}
    // A label of nothing but spaces becomes empty and its key is left out below. The list of pins
    // can then fall back to the record's name, since `??` would keep an empty string.
    const text = label.trim()
    const placed: RecordPlacement = {
      id,
      record: { kind, id: recordId },
      x: point.x,
      y: point.y,
      visibility,
      ...(text && { label: text }),
      ...(style && { style }),
    }
    // Earlier pins of this record are dropped before the new one is added, so it has exactly one
    // afterwards. That one stands last, where the next blank draft looks for its visibility.
    return save({ ...connected, placements: [...connected.placements.filter((other) => !isSame(other)), placed] })
  }
  return (
    <section aria-label="Place an existing record">
      {!only && <h2 className="subheading">Place an existing record</h2>}
      <WorldActionForm
        label={pin ? 'Save record placement' : 'Place record on map'}
        variant="secondary"
        edit={edit}
        submit={submit}
        onDone={done}
      >
        <SelectField
          label="Record type"
          options={kindNames}
          value={kind}
          onChange={(value) => change({ kind: value, recordId: '', label: '' })}
        />
        <FormField label="Record">
          <SearchSelect
            label="Record to place"
            placeholder="Choose an existing record"
            value={recordId}
            options={records.toSorted((a, b) => compareNames(a.name, b.name))}
            onChange={choose}
          />
        </FormField>
        <TextField label="Pin label (optional)" maxLength={160} {...edit.field('label')} />
        <PlacingFields
          {...props}
          visibility={visibility}
          setVisibility={(next) => change({ visibility: next })}
          label="Pin visibility"
          hint="Moving this pin changes only the map. The record’s location, inventory and permissions stay authoritative."
          shared="Shared when the record is accessible"
          choose="Choose record position"
        />
      </WorldActionForm>
    </section>
  )
}
