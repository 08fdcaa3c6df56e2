import { randomId } from '#contract/cryptography.ts'
import { anybodysKey, keepValue } from '#platform/device-values.ts'

const changeKey = anybodysKey('coinreckon.character-sheet-change.v1')
const changeEvent = 'coinreckon:character-sheet-change'
export const sheetLinksPrefix = 'coinreckon.party-sheets.v1.'

/** Tells every window of this device that sheets, or their links to an account, have to be read again. */
export function notifyCharacterSheetChange(): void {
  if (typeof window === 'undefined') return
  keepValue(changeKey, randomId())
  window.dispatchEvent(new Event(changeEvent))
}

/** Calls back on every such change, and on a link that another window wrote. */
export function onCharacterSheetChange(callback: () => void): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key === changeKey || key?.startsWith(sheetLinksPrefix)) callback()
  }
  window.addEventListener(changeEvent, callback)
  window.addEventListener('storage', onStorage)
  return () => {
    window.removeEventListener(changeEvent, callback)
    window.removeEventListener('storage', onStorage)
  }
}
