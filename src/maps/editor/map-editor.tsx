import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { MapEditorFrame } from './map-editor-frame.tsx'
import { MapImportForm } from './map-import-form.tsx'

interface MapEditorProps {
  /** The map to edit; without one, a new map is brought in. */
  map?: MapRecord | undefined
  /** What the new one begins with. */
  file?: File | undefined
  table: CampaignTable
  /** Ends the editor; of a map that was saved it tells the id. */
  close: (savedId?: string) => void
}

/** Brings a map into the campaign, or changes one. */
export function MapEditor(props: MapEditorProps) {
  return (
    <MapEditorFrame onClose={() => runWithContextGuard(() => props.close())}>
      <MapImportForm {...props} />
    </MapEditorFrame>
  )
}
