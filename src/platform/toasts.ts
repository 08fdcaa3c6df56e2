import { toast } from 'sonner'
import { openReceipt, type Receipt } from './receipts.ts'

/** Says that something worked, with the way back and the receipt at hand where there are any. */
export function toastWithActions(text: string, { receipt, undo }: { receipt?: Receipt; undo?: () => void } = {}): void {
  const view = receipt && {
    label: 'View receipt',
    onClick: () => {
      openReceipt(receipt)
      // The message leaves with any press, but whoever reads the receipt may find a slip in it.
      if (undo) toastWithActions(text, { undo })
    },
  }
  if (undo) {
    toast.success(text, {
      duration: 10_000,
      action: { label: 'Undo', onClick: undo },
      ...(view && { cancel: view, className: 'toast-two-buttons' }),
    })
  } else toast.success(text, view ? { duration: 6000, action: view } : { duration: 4000 })
}
