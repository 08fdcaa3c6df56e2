import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { TurnNotice } from '#shell/connection/turn-notice.tsx'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { beginInside } from '#ui/dialogs/begin-inside.ts'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import { useReturnFocus } from '#ui/dialogs/use-return-focus.ts'
import { MapImportForm } from './map-import-form.tsx'
import './map-editor.css'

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

interface MapEditorFrameProps {
  children: ReactNode
  /** Asked for by the button and by Escape; whoever shows the editor decides. */
  onClose: () => void
}

/** The whole window for one map that is being edited. */
function MapEditorFrame({ children, onClose }: MapEditorFrameProps) {
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const { remember, giveBack } = useReturnFocus()
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Content
          ref={setFrame}
          className="map-editor"
          aria-describedby={undefined}
          onOpenAutoFocus={(event) => {
            remember()
            beginInside(event)
          }}
          onCloseAutoFocus={giveBack}
          onInteractOutside={(event) => event.preventDefault()}
        >
          <header className="map-editor-head">
            <Dialog.Title className="caps">Map editor</Dialog.Title>
            <Dialog.Close className="btn btn--bare" data-dialog-cancel>
              <X className="ico" aria-hidden />
              Close editor
            </Dialog.Close>
          </header>
          <PortalContainerContext value={frame}>
            <TurnNotice />
            {children}
          </PortalContainerContext>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
