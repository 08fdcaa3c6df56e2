import { useState } from 'react'
import { anybodysKey, keepValue, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { deviceOwners, verifiedAccountId } from '#storage/device/whose.ts'

/** Why the DM said no, the latest first: most tables hear the same few reasons. */
export interface DenyReasons {
  list: readonly string[]
  remember: (reason: string) => void
  forget: (reason: string) => void
}

/** Where earlier versions kept those of all DMs who share a device. */
const formerKey = anybodysKey('coinreckon.review.deny-reasons.v1')
const keyOf = (account = verifiedAccountId() ?? '') => ownersKey`coinreckon.review.deny-reasons.v2.${account}`
const mostKept = 6

function readReasons(): string[] {
  const stored = parseValue(readValue(keyOf()) ?? (deviceOwners().length < 2 ? readValue(formerKey) : null))
  const isReason = (entry: unknown): entry is string => typeof entry === 'string' && entry.trim() !== ''
  return Array.isArray(stored) ? stored.filter(isReason).slice(0, mostKept) : []
}

/** The reasons that this device remembers of its DM. One screen's cards share them. */
export function useDenyReasons(): DenyReasons {
  const [list, setList] = useState(readReasons)
  const keep = (reasons: readonly string[]) => {
    setList(reasons.slice(0, mostKept))
    keepValue(keyOf(), JSON.stringify(reasons.slice(0, mostKept)))
  }
  // Another window may have kept one since.
  const without = (reason: string) => readReasons().filter((known) => known !== reason)
  return {
    list,
    remember: (reason) => keep([reason, ...without(reason)]),
    forget: (reason) => keep(without(reason)),
  }
}
