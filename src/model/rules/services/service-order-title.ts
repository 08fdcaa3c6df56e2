/*
 * Names an order by the first part its terms hold, from route down to item, and otherwise by its
 * offer; the shop's name closes each title.
 */
import { countOf } from '../../base/text.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'

/** What an order is called in lists and in the ledger. */
export function serviceOrderTitle({ terms }: Pick<ServiceOrder, 'terms'>): string {
  const { kind, offer, route, stabling, letter, lessons, item, beneficiaries, shopName } = terms
  const at = (what: string) => `${what} · ${shopName}`
  if (route) return at(`Coach to ${route.placeName}`)
  if (stabling) return at(`Stabling · ${countOf(stabling.nights, 'night')}`)
  if (letter) return at(`Letter to ${letter.recipientName}`)
  if (lessons) return at(`Lessons · ${lessons.topic} for ${lessons.pupilName}`)
  if (item) return at(`${offer.name} · ${item.name}`)
  // Only a temple's order names the person, and without a beneficiary it falls back to the bare
  // offer.
  const patient = kind === 'temple' ? beneficiaries[0] : undefined
  return at(patient ? `${offer.name} on ${patient.name}` : offer.name)
}
