/*
 * Offers two checkboxes for the quest layer, each reporting its own setting alone; the one for
 * areas also governs their names and the handles that the DM drags.
 */
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import type { QuestsOnMap } from './use-quests-on-map.ts'

/** What of the quests is drawn on the map. */
export function QuestLayerSwitches({ quests: { view, change } }: { quests: QuestsOnMap }) {
  return (
    <fieldset className="map-kinds">
      <legend className="caps hint">Quests</legend>
      <div>
        <CheckboxRow label="Quest markers" checked={view.markers} onChange={(markers) => change({ markers })} />
        <CheckboxRow label="Quest areas (circles)" checked={view.areas} onChange={(areas) => change({ areas })} />
      </div>
    </fieldset>
  )
}
