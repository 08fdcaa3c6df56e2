/*
 * Wraps the map editor in a modal dialog with a title, a close button and the turn notice. Its own
 * element is passed down through context as the container for portals, and focus is remembered on
 * opening and given back on closing.
 */
import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import { TurnNotice } from '#shell/connection/turn-notice.tsx'
import { beginInside } from '#ui/dialogs/begin-inside.ts'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import { useReturnFocus } from '#ui/dialogs/use-return-focus.ts'
import './map-editor.css'

interface MapEditorFrameProps {
  children: ReactNode
  /** Asked for by the button and by Escape; whoever shows the editor decides. */
  onClose: () => void
}

/** The whole window for one map that is being edited. */
export function MapEditorFrame({ children, onClose }: MapEditorFrameProps) {
  // State and not a ref, so that setting the element renders again and the context gets it; until
  // then it is null.
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const { remember, giveBack } = useReturnFocus()
  // `open` is fixed, so the dialog stays until the parent stops rendering this frame. Interactions
  // outside are cancelled and don't ask to close it.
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
