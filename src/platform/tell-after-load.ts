import { anybodysKey, keepValue, readValue } from './device-values.ts'
import { toast } from './toasts.ts'

const key = anybodysKey('coinreckon.tell-after-load.v1')

/** Leaves a message for the page that is about to load in place of this one. */
export function tellAfterLoad(text: string): void {
  keepValue(key, text, 'sessionStorage')
}

/** Tells what the page before left. It stays until it is closed. */
export function tellWhatWasLeft(): void {
  const text = readValue(key, 'sessionStorage')
  if (text === null) return
  keepValue(key, null, 'sessionStorage')
  toast.info(text, { duration: Infinity })
}
