import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'

/**
 * What the DM edited, on top of what the provider became meanwhile: who bought a rumour always follows, and so does
 * every offer that wasn't edited.
 */
export function mergeProvider(
  base: ServiceProvider,
  mine: ServiceProvider,
  theirs: ServiceProvider,
  prefer?: 'mine' | 'theirs',
): ServiceProvider | undefined {
  const merged = mergeUnlessClashing(withIds(base), withIds(mine), withIds(theirs), prefer)
  return merged && { ...merged, offers: merged.offers.map(({ id: _id, ...offer }) => offer) }
}

/** Entries are told apart by their ids; offers have keys. */
function withIds({ offers, ...rest }: ServiceProvider) {
  return { ...rest, offers: offers.map((offer): ServiceOffer & { id: string } => ({ id: offer.key, ...offer })) }
}
