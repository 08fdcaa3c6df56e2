/*
 * Shows a dialog about working with several windows, with one more paragraph for the DM. It is
 * open for as long as the caller draws it, so onClose has to make the caller stop.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

/** Tells how to work on several monitors. */
export function WindowsHelp({ onClose }: { onClose: () => void }) {
  const isDm = useSeat().role === 'dm'
  // The 1024 pixels named below are the 64rem of the split view's media query at the usual 16
  // pixels per rem; the two have to change together.
  return (
    <ThemedDialog open onOpenChange={onClose} title="Tabs & windows">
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
