/*
 * Gives a hand-made offer its starting shape and a key that no sibling uses. General defaults come
 * first and the kind's own fields are spread over them, so a kind without an entry, such as a
 * temple, gets the defaults as they are. The stable's figures are read from the preset stabling
 * offer, which keeps the two in step.
 */
import type { ServiceProviderKind } from '../../../records/places/service-kinds.ts'
import type { ServiceOffer } from '../../../records/places/service-offer.ts'
import { stabling } from './preset-offers.ts'

const byKind: Partial<Record<ServiceProviderKind, Partial<ServiceOffer>>> = {
  inn: {
    time: { kind: 'per-night', maxNights: 14 },
    tiers: [{ key: 'room', name: 'Room', nightCopper: 50, mealCopper: 10, offered: true }],
  },
  workshop: {
    time: { kind: 'downtime-days', days: 1, perUnit: true },
    output: { kind: 'holding', name: 'New item', unitCopper: 0, weight: 0, category: 'service', notes: '' },
    maxUnits: 1,
  },
  stable: { time: stabling.time, priceCopper: stabling.priceCopper, feedCopper: stabling.feedCopper },
  courier: { time: { kind: 'delivery' }, priceCopper: 2 },
  trainer: { time: { kind: 'training' }, category: 'profession', maxDays: 250, priceCopper: 200 },
  sage: { review: 'dm', target: 'held-item' },
}

/** The first of "role-3", "role-4" … that is free, counting from the number of entries. */
export function freeKey(stem: string, entries: readonly { readonly key: string }[]): string {
  const taken = new Set(entries.map(({ key }) => key))
  // Three entries with "custom-4" among them give "custom-5". Gaps lower down aren't filled:
  // "custom-1" and "custom-3" lead to "custom-4", not "custom-2".
  let number = entries.length + 1
  while (taken.has(`${stem}-${number}`)) number += 1
  return `${stem}-${number}`
}

/** An offer that the DM fills in, of the kind's usual shape. */
export function newServiceOffer(kind: ServiceProviderKind, offers: readonly ServiceOffer[]): ServiceOffer {
  return {
    key: freeKey('custom', offers),
    name: 'New offer',
    description: '',
    approved: false,
    priceCopper: 0,
    time: { kind: 'instant' },
    review: 'auto',
    output: { kind: 'record' },
    ...byKind[kind],
  }
}
