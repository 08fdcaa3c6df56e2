import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type ReactNode, useContext, useRef } from 'react'
import { clsx } from 'clsx'
import { hastyPause } from '#platform/one-press.ts'
import { beginInside } from './begin-inside.ts'
import { PortalContainerContext } from './portal-container.ts'
import { useReturnFocus } from './use-return-focus.ts'

interface ThemedDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  title: ReactNode
  children: ReactNode
  closeLabel?: string
  /** Selects what gets the focus after closing, in place of what opened the dialog. */
  returnFocus?: string
  container?: HTMLElement | null
  role?: 'dialog' | 'alertdialog'
  /** Marks a question of the application's own: it lies above every other dialog. */
  'data-themed-dialog'?: string
  'data-tone'?: string
}

/** A message lies above the dialog: pressing its Undo is no press beside the dialog, which would close it. */
const isOnMessage = ({ target }: Event) => target instanceof Element && target.closest('[data-sonner-toaster]') !== null

/** A modal dialog. Its buttons belong into a `DialogFoot`, which stays in sight. */
export function ThemedDialog(props: ThemedDialogProps) {
  const { open, onOpenChange, title, children, closeLabel = 'Close', returnFocus, container, ...marks } = props
  const around = useContext(PortalContainerContext)
  const isQuestion = marks['data-themed-dialog'] !== undefined && 'is-question'
  const { remember, giveBack } = useReturnFocus(returnFocus)
  const openedAt = useRef(0)
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal container={container ?? around}>
        <Dialog.Overlay className={clsx('modal-overlay', isQuestion)} />
        <Dialog.Content
          {...marks}
          className={clsx('modal-pop', isQuestion)}
          aria-describedby={undefined}
          onOpenAutoFocus={(event) => {
            openedAt.current = performance.now()
            remember()
            beginInside(event)
          }}
          onCloseAutoFocus={giveBack}
          onInteractOutside={(event) => {
            // Whoever pressed twice to open it, or more often, hits what lies beside it by now.
            const { timeStamp } = event.detail.originalEvent
            const isHasty = timeStamp < openedAt.current + hastyPause
            if (isHasty) openedAt.current = timeStamp
            if (isHasty || isOnMessage(event)) event.preventDefault()
          }}
        >
          <div className="modal-head">
            <Dialog.Title className="heading">{title}</Dialog.Title>
            <Dialog.Close className="btn btn--bare btn--square" aria-label={closeLabel}>
              <X className="ico" aria-hidden />
            </Dialog.Close>
          </div>
          <div className="modal-body">{children}</div>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

/** The buttons of a dialog, and what must be seen before pressing them. */
export function DialogFoot({ children }: { children: ReactNode }) {
  return <div className="modal-foot">{children}</div>
}
