import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { createStore } from '#platform/store.ts'

interface ShownKey {
  /** Empty: it went with an earlier page. */
  key: string
  /** Of the account that it belongs to. */
  email: string
  /** A file has it. */
  isSaved?: boolean
}

const unsavedKey = anybodysKey('coinreckon.unsaved-recovery-key.v1')
const email = readValue(unsavedKey)

/**
 * A new recovery key until somebody says that it is saved: nobody can look it up again, so it outlasts the screen. Storage
 * never has it, and remembers only whose it was.
 */
export const shownKey = createStore<ShownKey | undefined>(email === null ? undefined : { key: '', email })
shownKey.subscribe(() => {
  const made = shownKey.read()
  keepValue(unsavedKey, made && !made.isSaved ? made.email : null)
})
