import { toast } from 'sonner'
import { openReceipt, type Receipt } from './receipts.ts'

interface ToastActions {
  receipt?: Receipt
  undo?: () => void
  /** What suggests itself now, and why. */
  next?: { reason: string; label: string; onClick: () => void } | undefined
  /** The message that this one takes the place of. */
  id?: string | number
}

/** Says that something worked, with the way back and the receipt at hand where there are any. */
export function toastWithActions(text: string, { receipt, undo, next, id }: ToastActions = {}): void {
  const view = receipt && {
    label: 'View receipt',
    onClick: () => {
      openReceipt(receipt)
      // The message leaves with any press, but whoever reads the receipt may find a slip in it.
      if (undo) toastWithActions(text, { undo })
    },
  }
  if (next) {
    const { reason: description, ...action } = next
    toast.success(text, {
      // An older suggestion has had its time.
      id: id ?? 'next-step',
      description,
      duration: 20_000,
      action,
      ...(undo && { cancel: { label: 'Undo', onClick: undo }, className: 'toast-two-buttons' }),
    })
  } else if (undo) {
    toast.success(text, {
      id,
      duration: 10_000,
      action: { label: 'Undo', onClick: undo },
      ...(view && { cancel: view, className: 'toast-two-buttons' }),
    })
  } else toast.success(text, view ? { id, duration: 6000, action: view } : { id, duration: 4000 })
}
