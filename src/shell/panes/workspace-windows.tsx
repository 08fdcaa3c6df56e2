/*
 * Opens a help dialog from anywhere: one function sends a window event, and the mounted component
 * hears it and shows the dialog until that is closed.
 */
import { useEffect, useState } from 'react'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

const WindowsHelp = dialogOnPress(async () => (await import('./windows-help.tsx')).WindowsHelp)

const openEvent = 'coinreckon:open-workspace-windows'

/** Asked from anywhere; the answer stands in the header. */
export function openWorkspaceWindows(): void {
  // With no component mounted to hear it, the event is lost.
  window.dispatchEvent(new Event(openEvent))
}

export function WorkspaceWindows() {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const open = () => setOpen(true)
    window.addEventListener(openEvent, open)
    return () => window.removeEventListener(openEvent, open)
  }, [])
  if (!isOpen) return null
  return <WindowsHelp onClose={() => setOpen(false)} />
}
