/** Whether ⌘ takes the place of Ctrl here. */
export function isAppleDevice(): boolean {
  return /Mac|iPhone|iPad/.test(navigator.platform || navigator.userAgent)
}

export const modifierKey = () => (isAppleDevice() ? '⌘' : 'Ctrl')
