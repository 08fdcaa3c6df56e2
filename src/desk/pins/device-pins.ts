import { keepValue, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { verifiedAccountId, whoseCampaign } from '#storage/device/whose.ts'
import { type DeskPin, normalizeDeskPins } from './desk-pins.ts'

const copyKey = (account: string) => ownersKey`coinreckon.account-shortcuts.v1.${account}.dm`

/** The campaign's pins from before they belonged to accounts; they hold until the account saves its first ones. */
export function olderPins(campaignId: string): DeskPin[] {
  const stored = parseValue(readValue(ownersKey`coinreckon.shortcuts.v1.${campaignId}`))
  const entries: readonly unknown[] = Array.isArray(stored) ? stored : []
  return normalizeDeskPins(
    entries.map((entry) => {
      const pin = (entry ?? {}) as Partial<DeskPin>
      return pin.destination === 'review' ? { ...pin, destination: 'bank' } : pin
    }),
    'dm',
  )
}

/** Keeps the account's pins on the device, for when the account service can't be reached. */
export function keepAccountPins(account: string, json: string): void {
  keepValue(copyKey(account), json)
}

/** The pins that this window's account had here last; none for an account that never saved any. */
export function keptAccountPins(): readonly unknown[] {
  const account = verifiedAccountId()
  const copy = account && parseValue(readValue(copyKey(account)))
  return Array.isArray(copy) ? copy : []
}

/** The pins without the account service: only for the campaign's owner, whom this window has verified before. */
export function offlinePins(campaignId: string): DeskPin[] | undefined {
  const account = verifiedAccountId()
  if (!account || whoseCampaign(campaignId) !== 'own') return undefined
  const copy = parseValue(readValue(copyKey(account)))
  return copy === undefined ? olderPins(campaignId) : normalizeDeskPins(copy, 'dm')
}
