/*
 * Keeps the journal's settlement section in its shortest form: empty parts are left out, and a
 * section with nothing in it is removed.
 */
import type { Journal } from '../../records/journal/journal.ts'
import type { Settlements } from '../../records/places/settlements.ts'

/** Keeps the section only while it tells something. */
export function storeSettlements(journal: Journal, settlements: Settlements): void {
  const { ladder, names = {}, limits = {}, places } = settlements
  const stored: Settlements = {
    ...(ladder && { ladder }),
    ...(Object.keys(names).length > 0 && { names }),
    ...(Object.keys(limits).length > 0 && { limits }),
    places,
  }
  // `places` is always a key of `stored`, so a length of 1 means no ladder, names or limits; a
  // ladder alone keeps the section.
  if (Object.keys(stored).length === 1 && Object.keys(places).length === 0) delete journal.settlements
  else journal.settlements = stored
}

/** Forgets a place's tier; tells whether it had one. */
export function clearSettlementProfile(journal: Journal, locationId: string): boolean {
  const { settlements } = journal
  if (!settlements || !Object.hasOwn(settlements.places, locationId)) return false
  const { [locationId]: _, ...places } = settlements.places
  // Forgetting the last place can remove the whole section.
  storeSettlements(journal, { ...settlements, places })
  return true
}
