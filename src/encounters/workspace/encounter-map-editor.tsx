import { useSeat } from '#ledger/use-ledger.ts'
import { EncounterEditor } from './encounter-editor.tsx'
import '#shell/frame/feature-header.css'
import './workspace.css'
import './encounter-map-editor.css'

/** The tracker beside the map on which the encounter is played. */
export function EncounterMapEditor({ id }: { id: string }) {
  const { role } = useSeat()
  if (role !== 'dm') return <p>Only the DM can manage this encounter.</p>
  return (
    // It arranges itself by the room that it has here, not by the whole page's. On paper there is the map.
    <div className="screen encounter-beside-map" data-unprinted>
      <EncounterEditor id={id} onSaved={() => {}} />
    </div>
  )
}
