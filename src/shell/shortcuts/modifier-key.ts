/** The key of shortcuts that work everywhere: Apple's keyboards have ⌘ where others have Ctrl. */
export function modifierKey(): '⌘' | 'Ctrl' {
  return /Mac|iPhone|iPad/.test(navigator.platform || navigator.userAgent) ? '⌘' : 'Ctrl'
}
