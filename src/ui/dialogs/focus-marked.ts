/** A field marked `data-autofocus` is where the user begins, and what it suggests is typed over; without one it is the first control. */
export function focusMarked(event: Event): void {
  const field = event.target instanceof Element ? event.target.querySelector<HTMLElement>('[data-autofocus]') : null
  if (!field) return
  event.preventDefault()
  field.focus()
  if (field instanceof HTMLInputElement) field.select()
}
