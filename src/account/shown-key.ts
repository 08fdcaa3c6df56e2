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
const store = createStore<ShownKey | undefined>(email === null ? undefined : { key: '', email })

/**
 * A new recovery key until somebody says that it is saved: nobody can look it up again, so it outlasts the screen. Storage
 * never has it, and remembers only whose it was. All windows show the same one: an older one would be kept in vain, and
 * whoever signs out leaves none behind.
 */
export const shownKey = {
  ...store,
  write(made: ShownKey | undefined) {
    store.write(made)
    keepValue(unsavedKey, made && !made.isSaved ? made.email : null)
    otherWindows?.postMessage(made ?? null)
  },
}

const ask = 'ask'
const otherWindows = openChannel()
if (email !== null) otherWindows?.postMessage(ask)

function openChannel(): BroadcastChannel | undefined {
  try {
    const channel = new BroadcastChannel('coinreckon.recovery-key.v1')
    channel.onmessage = ({ data }: MessageEvent<ShownKey | typeof ask | null>) => {
      const made = store.read()
      if (data !== ask) store.write(data ?? undefined)
      else if (made?.key) channel.postMessage(made)
    }
    return channel
  } catch {
    // Where the browser allows a page no storage, each window is on its own.
    return undefined
  }
}
