import { randomId } from '#contract/cryptography.ts'
import { isRecord } from '#model/base/is-record.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { isDiscarding } from '#platform/dialogs.ts'
import { keepValue, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { getActiveCampaign } from '../state/active-campaign.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { isPreviewing } from '../state/preview.ts'
import { roomLink } from '../state/room-link.ts'
import { signedInAccountId } from '../state/verified-account.ts'
import { readStoredSeat } from './seat.ts'

/*
 * What somebody writes in a form stays on the device until it is saved or taken back: phones end a page in the background
 * without a question. `place` says whose it is, so that nobody else who uses the device finds it.
 */

const prefix = 'coinreckon.draft.v1.'

/** Whoever has the open campaign here: its DM, a player in a room, or one whom the device was lent to; nobody in a preview. */
export function campaignDraftPlace(): string | undefined {
  const { db, isRemoved } = getActiveCampaign()
  if (isPreviewing() || isRemoved) return undefined
  const { role, purseIds, handedOver } = readStoredSeat()
  if (role === 'player' && !handedOver) {
    const { code, seatId } = roomLink()
    if (code && seatId) return `${code}/${seatId}`
  }
  if (isGuestSession()) return undefined
  return `${db}/${role === 'dm' ? 'dm' : purseIds.toSorted().join('+')}`
}

/** Whoever is signed in, for what belongs to no campaign. */
export function accountDraftPlace(id = signedInAccountId()): string | undefined {
  return id ? `account/${id}` : undefined
}

/** All that was written in a campaign whose database is removed, or with a seat that is given up: `db/`, `code/seat/`. */
export function forgetDrafts(place: string): void {
  for (const key of valueKeys(prefix + place)) keepValue(key, null)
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
}

export type DraftKeeper = ReturnType<typeof draftKeeper>

/** Keeps what is written in one form. Two windows with the same form keep a draft each. */
export function draftKeeper(place: string | undefined, form: string | undefined) {
  const start = `${prefix}${place}/${form}/`
  let ownKey: string | undefined
  /** What is to be kept, and whether it is. */
  let fields: KeptFields | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  /** What the user said may go: it isn't kept again by a form that takes a moment to close. */
  let givenUp: string | undefined
  let close = () => {}
  const closed = new Promise<void>((done) => {
    close = done
  })

  function write(): void {
    if (timer === undefined || !fields) return
    stopTimer()
    const text = fieldsText(fields)
    if (text === givenUp) return
    if (!ownKey) {
      ownKey = start + randomId()
      void claim(ownKey, closed)
    }
    keepValue(ownKey, text)
  }
  function stopTimer(): void {
    clearTimeout(timer)
    timer = undefined
  }
  function forget(): void {
    stopTimer()
    fields = undefined
    if (ownKey) keepValue(ownKey, null)
  }
  const writeWhenHidden = () => document.hidden && write()

  return {
    place,
    form,
    /** Keeps what was edited: soon, and at once when the page is hidden. */
    keep: (was: object, is: object): void => {
      if (place === undefined) return
      fields = { was: { ...was }, is: { ...is } }
      timer ??= setTimeout(write, pause)
    },
    /** It is saved, or was taken back. */
    forget,
    /** The user agreed to lose it with the screen. */
    giveUp: (): void => {
      givenUp = fields && fieldsText(fields)
      forget()
    },
    /** Takes over what an earlier page left of this form, unless another window is still at work on it. */
    find: async (): Promise<KeptFields | undefined> => {
      const keys = place === undefined ? [] : valueKeys(start).filter((key) => !key.slice(start.length).includes('/'))
      for (const key of keys) {
        if (ownKey || !(await claim(key, closed))) continue
        // Another window may have saved it while this one waited.
        const found = readFields(readValue(key))
        if (!found || ownKey) continue
        ownKey = key
        return found
      }
      return undefined
    },
    /** Writes when the page is hidden; gives the way to stop, after which others may take over what is kept. */
    open: (): (() => void) => {
      document.addEventListener('visibilitychange', writeWhenHidden)
      return () => {
        document.removeEventListener('visibilitychange', writeWhenHidden)
        if (isDiscarding()) forget()
        else write()
        close()
      }
    },
  }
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
function fieldsText({ was, is }: KeptFields): string {
  const names = [...new Set([...Object.keys(was), ...Object.keys(is)])]
  const fields = names.flatMap((name) => {
    const field = { name, was: was[name], is: is[name] }
    return !sameParts(field.was, field.is) && JSON.stringify(field).length <= longestField ? field : []
  })
  return JSON.stringify(fields)
}

function readFields(text: string | null): KeptFields | undefined {
  const fields = parseValue(text)
  if (!Array.isArray(fields) || !fields.every(isRecord) || fields.length === 0) return undefined
  const values = (side: 'was' | 'is') => Object.fromEntries(fields.map((field) => [String(field['name']), field[side]]))
  return { was: values('was'), is: values('is') }
}
