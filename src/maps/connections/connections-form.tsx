/*
 * Edits two fields of a map's connections, its parent map and its default purpose, and saves them
 * together with the connections that it doesn't show.
 */
import type { MapPurpose } from '#model/rules/maps/place-maps.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { type ConnectionFormProps, otherMaps } from './connection-form.ts'

const purposes: Record<MapPurpose, string> = {
  regional: 'Regional overview',
  local: 'Local / area map',
  battle: 'Battle map',
}

/**
 * An empty string stands for no choice in both fields, as the selects need a value.
 */
type Choice = { parent: string; purpose: MapPurpose | '' }

/** The map around this one, and what this one is opened for. */
export function ConnectionsForm({ map, table, connected, save, done }: ConnectionFormProps) {
  // `rest` holds everything else, such as links and placements. It has to go back into the
  // command, which takes the connections as a whole.
  const { parentMapId = '', defaultForLocation = '', ...rest } = connected
  const stored: Choice = { parent: parentMapId, purpose: defaultForLocation }
  // The map's id is in the form's name, so that each map has a draft of its own.
  const edit = useDraft({ form: `connections/${map.id}`, subject: 'map connections', stored })
  const { parent, purpose } = edit.draft
  return (
    <WorldActionForm
      label="Save map connections"
      variant="secondary"
      edit={edit}
      submit={() =>
        save({ ...rest, ...(parent && { parentMapId: parent }), ...(purpose && { defaultForLocation: purpose }) })
      }
      onDone={done}
    >
      <SearchSelectField
        label="Parent map"
        {...edit.field('parent')}
        options={otherMaps(table, map, 'No parent map')}
      />
      <SelectField
        label="Default for this location"
        hint="Defaults require a linked location in the map editor. Parent maps organize navigation; opening a map does not move the party."
        none="Choose explicitly when several maps exist"
        options={purposes}
        {...edit.field('purpose')}
      />
    </WorldActionForm>
  )
}
