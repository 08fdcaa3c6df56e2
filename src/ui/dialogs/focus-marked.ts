/**
 * A field marked `data-autofocus` is where the user begins, unless one before it has to be filled in; what it suggests is
 * typed over. Without a mark it is the first control.
 */
export function focusMarked(event: Event): void {
  if (!(event.target instanceof Element)) return
  const marked = event.target.querySelector<HTMLElement>('[data-autofocus]')
  if (!marked) return
  const fields = event.target.querySelectorAll<HTMLInputElement | HTMLSelectElement>('[data-autofocus], [required]')
  const field = Array.from(fields).find((each) => !each.matches(':disabled') && (each === marked || each.value === ''))
  field?.focus()
  // Left outside, the focus could walk about behind the dialog.
  if (!field || document.activeElement !== field) return
  event.preventDefault()
  if (field instanceof HTMLInputElement) field.select()
}
