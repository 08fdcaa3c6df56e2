import { useEffect, useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ListingEditor, type ListingEditorState } from './listing-editor.tsx'
import { PropertyPurchasePanel, type PropertyPurchasePanelProps } from './property-purchase-panel.tsx'

/** A property from the register, to look at and to buy. */
export function ListingViewingDialog({
  onClose,
  ...panel
}: Omit<PropertyPurchasePanelProps, 'onLeave'> & { onClose: () => void }) {
  const [isLeaving, setLeaving] = useState(false)
  // The dialog has to know where the focus goes before it closes, or it would scroll back to what opened it.
  useEffect(() => {
    if (isLeaving) onClose()
  }, [isLeaving, onClose])
  return (
    <ThemedDialog
      open
      onOpenChange={onClose}
      title={panel.listing.name}
      {...(isLeaving && { returnFocus: '#owned-properties' })}
    >
      <PropertyPurchasePanel key={panel.listing.id} {...panel} onLeave={() => setLeaving(true)} />
    </ThemedDialog>
  )
}

interface ListingEditorDialogProps {
  /** None for a new one. */
  listing: Listing | undefined
  onClose: () => void
  onSaved: (told: ToldOutcome) => void
}

/** The DM's form for a listing, which isn't closed over what was typed there. */
export function ListingEditorDialog({ listing, onClose, onSaved }: ListingEditorDialogProps) {
  const [{ dirty, busy }, setState] = useState<ListingEditorState>({ dirty: false, busy: false })
  const close = async () => {
    if (busy) return
    const title = 'Discard your unsaved property listing or template draft?'
    if (!dirty || (await askConfirm({ title, tone: 'discard' }))) onClose()
  }
  return (
    <ThemedDialog
      open
      onOpenChange={() => void close()}
      title={listing ? 'Edit property listing' : 'Post a property deed'}
    >
      <ListingEditor listing={listing} onSaved={onSaved} onState={setState} />
    </ThemedDialog>
  )
}
