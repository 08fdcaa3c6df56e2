import { isSecondKey } from '#platform/one-press.ts'

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/**
 * Where the focus of a dialog begins: at the control marked `data-autofocus`, unless a field before it has to be filled
 * in; without a mark at the first such field, or at an empty one that the dialog begins with, such as a search. What it
 * suggests is typed over. Where nothing waits to be filled in it is the dialog itself, whose title is read then: its first
 * control is "Close", which the key that opened it would press when it is pressed once more.
 */
export function beginInside(event: Event): void {
  const { target: dialog } = event
  if (!(dialog instanceof HTMLElement)) return
  event.preventDefault()
  // Its next step may lie at the dialog itself, too (`keepFocus`).
  dialog.addEventListener('keydown', walkBack)
  dialog.addEventListener('keydown', refuseSecondKey)
  const marked = dialog.querySelector('[data-autofocus]')
  const fields = dialog.querySelectorAll<Field>(
    '[data-autofocus], input:not([type="file"], [type="hidden"]), select, textarea',
  )
  const waiting = Array.from(fields).filter(
    (field, place) => field === marked || (field.value === '' && (field.required || (!marked && place === 0))),
  )
  // On a phone, the keyboard would lie over what nobody has read yet.
  const isAsked = marked !== null || !window.matchMedia('(pointer: coarse)').matches
  const begun = isAsked && waiting.find(takesFocus)
  if (begun instanceof HTMLInputElement) begun.select()
  if (!begun) dialog.focus()
}

/** Whoever pressed a key twice to get here hasn't read yet what that would answer. Their next key counts. */
export function refuseSecondKey(this: HTMLElement, event: KeyboardEvent): void {
  if (isSecondKey()) {
    event.preventDefault()
    event.stopPropagation()
  } else this.removeEventListener('keydown', refuseSecondKey)
}

/** From the dialog itself, Shift+Tab would lead out of it: like one from its first control, it leads to its last. */
function walkBack({ key, shiftKey, target, currentTarget }: KeyboardEvent): void {
  const isLeaving = key === 'Tab' && shiftKey && target === currentTarget
  if (isLeaving && currentTarget instanceof HTMLElement) currentTarget.querySelector('button')?.focus()
}

/** One that is off or folded away doesn't. Left outside, the focus could walk about behind the dialog. */
function takesFocus(field: HTMLElement): boolean {
  field.focus()
  return document.activeElement === field
}
