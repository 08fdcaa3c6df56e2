import { useEffect, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

const ThemedDialog = dialogOnPress(async () => (await import('#ui/dialogs/themed-dialog.tsx')).ThemedDialog)

const openEvent = 'coinreckon:open-workspace-windows'

/** Asked from anywhere; the answer stands in the header. */
export function openWorkspaceWindows(): void {
  window.dispatchEvent(new Event(openEvent))
}

/** Tells how to work on several monitors. */
export function WorkspaceWindows() {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const open = () => setOpen(true)
    window.addEventListener(openEvent, open)
    return () => window.removeEventListener(openEvent, open)
  }, [])
  const isDm = useSeat().role === 'dm'
  if (!isOpen) return null
  return (
    <ThemedDialog open onOpenChange={setOpen} onClose={() => setOpen(false)} title="Tabs & windows">
      <p>
        Keep different Coinreckoner screens open side by side. Move a separate window to another monitor using your
        computer’s window controls. On a wide screen, Split view in the header shows two screens in this window instead.
      </p>
      {isDm && (
        <p className="mt-3">
          Such a window shows whatever you see. For a TV or monitor that players look at, use “Player display”: Maps →
          Map settings → Players & display.
        </p>
      )}
      <p role="status" className="small hint mt-3">
        Use the Coinreckoner website in your desktop browser for separate windows and multiple monitors. On a tablet in
        landscape (at least 1024 pixels wide), Split view in the header shows two screens side by side in this app;
        narrower screens keep their current navigation.
      </p>
    </ThemedDialog>
  )
}
