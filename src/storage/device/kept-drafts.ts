import { randomId } from '#contract/cryptography.ts'
import { isRecord } from '#model/base/is-record.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { isDiscarding } from '#platform/dialogs.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { isSaving, settledSaves, subscribeSaves } from '#platform/saves.ts'

/*
 * What somebody writes in a form stays on the device until it is saved or taken back: phones end a page in the background
 * without a question. `place` says whose it is, so that nobody else who uses the device finds it.
 */

const prefix = 'coinreckon.draft.v1.'

/** Where texts wait that outlive their player's seat. They go with the window: nobody knows who uses the device next. */
export const windowPlaces = 'window/'
/** Where something else that is written there lies, to be kept, handed back and forgotten with the drafts. */
export const draftKey = (place: string, name: string) => ownersKey`${prefix}${place}/${name}`
const areaOf = (key: string) => (key.startsWith(prefix + windowPlaces) ? 'sessionStorage' : 'localStorage')

/**
 * All that was written in a campaign whose database is removed, or with a seat that is given up: `db/`, `code/seat/`. What
 * lies in `own` stays.
 */
export function forgetDrafts(place: string, own?: string): void {
  const isOwn = (key: string) => own !== undefined && key.startsWith(prefix + own)
  for (const key of valueKeys(prefix + place)) if (!isOwn(key)) keepValue(key, null)
}

/** A longer field would take the room that the device needs for what was done. A picture before and after fits in. */
const longestField = 250_000
/** While somebody writes, it is kept this often, in milliseconds. */
const pause = 400

type Fields = Partial<Record<string, unknown>>

/** The fields that were edited, as they were and as they are. */
export interface KeptFields {
  was: Fields
  is: Fields
  /** The page ended while something was being sent: perhaps this. */
  wasSent?: boolean
}

/** The campaign's record that a form is about, and what is written there is called. */
interface DraftTopic {
  id: string
  subject: string
  /** Why the text has no form any more. */
  why?: string
}

export type DraftKeeper = ReturnType<typeof draftKeeper>

/**
 * Keeps what is written in one form. Two windows with the same form keep a draft each. With a `topic`, it is handed back
 * once that is removed.
 */
export function draftKeeper(place: string | undefined, form: string | undefined, topic?: () => DraftTopic | undefined) {
  const start = `${prefix}${place}/${form}/`
  let ownKey: KeptKey | undefined
  /** What is to be kept, and whether it is. */
  let fields: KeptFields | undefined
  let known: { topic: DraftTopic | undefined } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  /** What the user said may go: it isn't kept again by a form that takes a moment to close. */
  let givenUp: string | undefined
  let isWaiting = false
  let wasSent = false
  let close = () => {}
  const closed = new Promise<void>((done) => {
    close = done
  })

  function write(): void {
    if (timer === undefined || !fields) return
    stopTimer()
    store(fields)
  }
  function store(written: KeptFields): void {
    if (JSON.stringify(written) === givenUp) return
    if (!ownKey) {
      ownKey = ownersKey`${start}${randomId()}`
      void claim(ownKey, closed)
    }
    keepValue(ownKey, draftText(written))
  }
  /** A phone may end the page before the answer is here, and what was sent would seem to wait. */
  function markSent(): void {
    if (!fields || place === undefined) return
    store(fields)
    // What was forgotten meanwhile, with its seat or its campaign, doesn't come back.
    void settledSaves().then(() => fields && ownKey && readValue(ownKey) !== null && store(fields))
  }
  function draftText(written: KeptFields): string {
    known ??= { topic: topic?.() }
    const marks = [...(wasSent || isSaving() ? [{ wasSent: true }] : []), ...(known.topic ? [known] : [])]
    return JSON.stringify([...editedFields(written), ...marks])
  }
  function stopTimer(): void {
    clearTimeout(timer)
    timer = undefined
  }
  function forget(): void {
    stopTimer()
    fields = undefined
    wasSent = false
    if (ownKey) keepValue(ownKey, null)
  }
  const writeWhenHidden = () => document.hidden && write()

  return {
    place,
    form,
    /** Keeps what was edited: soon, and at once when the page is hidden. */
    keep: (was: object, is: object): void => {
      if (place === undefined) return
      isWaiting = false
      fields = { was: { ...was }, is: { ...is } }
      timer ??= setTimeout(write, pause)
    },
    /** It is saved, or was taken back. */
    forget,
    /** The user agreed to lose it with the screen. */
    giveUp: (): void => {
      givenUp = fields && JSON.stringify(fields)
      forget()
    },
    /** Lets it wait on the device until the same person is back; false where not all of it can be kept. */
    wait:
      place === undefined
        ? undefined
        : () => {
            // A seat that was given up took it along, and its writer has the text.
            const isForgotten = timer === undefined && ownKey !== undefined && readValue(ownKey) === null
            stopTimer()
            if (fields && !isForgotten) store(fields)
            isWaiting =
              ownKey !== undefined &&
              fields !== undefined &&
              JSON.stringify(fields).length <= longestField &&
              readValue(ownKey) === draftText(fields)
            return isWaiting
          },
    /** Takes over what an earlier page left of this form, unless another window is still at work on it. */
    find: async (): Promise<KeptFields | undefined> => {
      const keys = () =>
        place === undefined ? [] : valueKeys(start).filter((key) => !key.slice(start.length).includes('/'))
      // Some forms go as soon as they are sent, and are there again with the refusal.
      while (keys().some((key) => onTheirWay.has(key))) await settledSaves()
      for (const key of keys()) {
        if (ownKey || !(await claim(key, closed))) continue
        // Another window may have saved it while this one waited.
        const found = readFields(readValue(key))
        if (!found || ownKey) continue
        ownKey = key
        wasSent = found.wasSent === true
        return found
      }
      return undefined
    },
    /** Writes when the page is hidden; gives the way to stop, after which others may take over what is kept. */
    open: (): (() => void) => {
      document.addEventListener('visibilitychange', writeWhenHidden)
      const stop = subscribeSaves(markSent)
      return () => {
        stop()
        document.removeEventListener('visibilitychange', writeWhenHidden)
        if (isDiscarding() && !isWaiting) forget()
        else write()
        if (ownKey && isSaving()) holdBack(ownKey)
        close()
      }
    },
  }
}

/** Forms that were left while they were being sent: whoever comes back meanwhile shall not send the same again. */
const onTheirWay = new Set<string>()

function holdBack(key: string): void {
  onTheirWay.add(key)
  void settledSaves().then(() => onTheirWay.delete(key))
}

/**
 * Holds a lock of the browser until the draft is closed, or its page ends, however that happens; false where another form
 * holds it.
 */
function claim(key: string, closed: Promise<void>): Promise<boolean> {
  // Browsers have locks on secure pages only.
  const locks = globalThis.navigator.locks as LockManager | undefined
  if (!locks) return Promise.resolve(true)
  return new Promise((tell) => {
    const hold = (lock: Lock | null) => {
      tell(lock !== null)
      return lock ? closed : undefined
    }
    locks.request(key, { ifAvailable: true }, hold).catch(() => tell(false))
  })
}

/** Field by field: one that became empty has no value, and JSON would leave it out of a record. */
function editedFields({ was, is }: KeptFields): object[] {
  const isNew = Object.keys(was).length === 0
  const names = [...new Set([...Object.keys(was), ...Object.keys(is)])]
  return names.flatMap((name) => {
    const field = { name, was: was[name], is: is[name], ...(isNew && { isNew }) }
    return !sameParts(field.was, field.is) && JSON.stringify(field).length <= longestField ? field : []
  })
}

function readFields(text: string | null): KeptFields | undefined {
  const kept = parseValue(text)
  if (!Array.isArray(kept) || !kept.every(isRecord)) return undefined
  const fields = kept.filter((field) => 'name' in field)
  if (fields.length === 0) return undefined
  const values = (side: 'was' | 'is', of = fields) =>
    Object.fromEntries(of.map((field) => [String(field['name']), field[side]]))
  // What a new record began with is what its form begins with by now.
  const stored = fields.filter((field) => !('isNew' in field))
  const wasSent = kept.some((field) => 'wasSent' in field)
  return { was: values('was', stored), is: values('is'), ...(wasSent && { wasSent }) }
}

/** Keeps a text that no form has any more: whoever wrote it may not have seen yet that it came back. */
export function keepWithoutForm(place: string, why: string, text: string): KeptKey {
  const key = ownersKey`${prefix}${place}/without-form/${randomId()}`
  const topic: DraftTopic = { id: key, subject: '', why }
  keepValue(key, JSON.stringify([...editedFields({ was: {}, is: { text } }), { topic }]), areaOf(key))
  return key
}

/** What somebody has written in this place about records of the campaign. */
export function keptTopics(place: string): (DraftTopic & { key: KeptKey })[] {
  const start = `${prefix}${place}/`
  return valueKeys(start, areaOf(start)).flatMap((key) => {
    const topic = readTopic(readValue(key, areaOf(key)))
    return topic ? { ...topic, key } : []
  })
}

function readTopic(text: string | null): DraftTopic | undefined {
  const kept = parseValue(text)
  return Array.isArray(kept) ? (kept.at(-1) as { topic?: DraftTopic } | null)?.topic : undefined
}

/** All that waits in a place, whichever page wrote it. */
export function keptDrafts(place: string): { key: KeptKey; topic: DraftTopic | undefined; fields: KeptFields }[] {
  return valueKeys(`${prefix}${place}/`).flatMap((key) => {
    const text = readValue(key)
    const fields = readFields(text)
    return fields ? { key, topic: readTopic(text), fields } : []
  })
}

/** All that anybody's forms left on this device, as text: what they name is still needed. */
export const draftTexts = (): string[] => valueKeys(prefix).map((key) => readValue(key) ?? '')

/** Takes a draft out of its form's hands, unless that is open. It stays on the device until it `end`s as no longer needed. */
export async function claimDraft(key: KeptKey) {
  let release = () => {}
  const released = new Promise<void>((done) => {
    release = done
  })
  const fields = (await claim(key, released)) ? readFields(readValue(key, areaOf(key))) : undefined
  const end = (isNeeded: boolean) => {
    if (!isNeeded) keepValue(key, null, areaOf(key))
    release()
  }
  if (fields) return { fields, end }
  release()
  return undefined
}
