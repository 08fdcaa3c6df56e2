/*
 * Shows a link-like button that opens the zones dialog at the place the given map belongs to, and
 * mounts the dialog only while it is open, so the choice made inside it starts afresh at the next
 * opening.
 */
import { useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mapPlaceKey } from '#model/rules/world/place-keys.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

const ZonesDialog = lazyPart(async () => (await import('./zones-dialog.tsx')).ZonesDialog, 'Opening zones…')

/** Opens the zones at the place that a map shows. */
export function ZonesButton({ table, mapId }: { table: CampaignTable; mapId: string }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button type="button" className="link justify-self-start" onClick={() => setOpen(true)}>
        Zones… (maps that count as one place)
      </button>
      {isOpen && <ZonesDialog table={table} open onOpenChange={setOpen} initialZone={mapPlaceKey(table, mapId)} />}
    </>
  )
}
