/** For a search that is sent: on a phone, the keyboard would lie over what it finds. */
export function hideScreenKeyboard(): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && window.matchMedia('(pointer: coarse)').matches) activeElement.blur()
}
