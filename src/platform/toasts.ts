import type { ExternalToast, ToastT } from 'sonner'
import { aroundNames } from '#model/base/text.ts'
import { openReceipt, type Receipt } from './receipts.ts'
import { createStore } from './store.ts'

type Kind = 'success' | 'info' | 'warning' | 'error' | 'loading'
type Show = (title: ToastT['title'], options?: ExternalToast) => string | number

/** What the library offers, as far as we use it. */
interface Toasts extends Show, Record<Kind, Show> {
  /** Takes one away, or all. */
  dismiss: (id?: string | number) => unknown
  getToasts: () => readonly (Pick<ToastT, 'id'> & Partial<ToastT>)[]
}

interface EarlyToast extends Omit<ToastT, 'type'> {
  type: Kind | undefined
}

/** Messages from before there was anything to draw them: that comes after the first screen, or for the first of these. */
export const earlyToasts = createStore<readonly EarlyToast[]>([])
let library: Toasts | undefined
let lastId = 0

/** From now on the library has all messages. What it draws them into has to be there: readers tell only what joins it. */
export function handToasts(to: Toasts): void {
  library = to
  for (const { type, title, ...options } of earlyToasts.read()) (type ? to[type] : to)(title, options)
  earlyToasts.write([])
}

const showAs =
  (type?: Kind): Show =>
  (message, options = {}) => {
    const title = typeof message === 'string' ? aroundNames(message) : message
    if (library) return (type ? library[type] : library)(title, options)
    lastId += 1
    const id = options.id ?? `early-${lastId}`
    earlyToasts.write([...earlyToasts.read().filter((early) => early.id !== id), { ...options, id, type, title }])
    return id
  }

/**
 * Short messages at the window's edge. They leave with their screen, unless their `duration` is `Infinity`: whoever goes on to
 * another one tells it there, after `navigate`.
 */
export const toast: Toasts = Object.assign(showAs(), {
  success: showAs('success'),
  info: showAs('info'),
  warning: showAs('warning'),
  error: showAs('error'),
  loading: showAs('loading'),
  dismiss(id?: string | number) {
    if (library) library.dismiss(id)
    else earlyToasts.write(id === undefined ? [] : earlyToasts.read().filter((early) => early.id !== id))
  },
  getToasts: () => library?.getToasts() ?? earlyToasts.read(),
})

/** Takes away what offers a way back or a next step. What stays until it is closed may hold the only copy of a text. */
export function dismissToastsToPress(): void {
  for (const { id, action, duration } of toast.getToasts()) if (action && duration !== Infinity) toast.dismiss(id)
}

interface ToastActions {
  receipt?: Receipt
  undo?: () => void
  /** What suggests itself now, and why. */
  next?: { reason: string; label: string; onClick: () => void } | undefined
  /** The message that this one takes the place of. */
  id?: string | number
}

let suggestions = 0

/** An older suggestion has had its time. It takes a moment to leave, and a new one with its name would leave with it. */
function nextSuggestion(): string {
  toast.dismiss(`next-step-${suggestions}`)
  suggestions += 1
  return `next-step-${suggestions}`
}

/** Takes away a suggestion that was followed another way. */
export function dismissSuggestion(label: string): void {
  for (const { id, action } of toast.getToasts())
    if (action && typeof action === 'object' && 'label' in action && action.label === label) toast.dismiss(id)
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
      id: id ?? nextSuggestion(),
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
