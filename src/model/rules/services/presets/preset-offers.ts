/*
 * Turns fixed tables of spells, lessons, rooms and journeys into the offers of a provider kind
 * under a chosen price list. The kind selects a builder, and the list decides temple prices, inn
 * meals and workshop terms; the other kinds get the same offers under both lists. A price of 0 on
 * a temple spell means that the list has none, and such an offer starts unapproved. Workshop
 * offers come from their own module, which takes just a type from here, so the two don't depend on
 * each other at run time.
 */
import type { ServiceProviderKind } from '../../../records/places/service-kinds.ts'
import type { InnTier, ServiceComponent, ServiceOffer } from '../../../records/places/service-offer.ts'
import type { ServiceProvider } from '../../../records/places/service-provider.ts'
import { workshopOffers } from './workshop-offers.ts'

export type ServicePreset = ServiceProvider['preset']

/** A price list that offers can be taken from. */
export type PriceList = Exclude<ServicePreset, 'blank'>

/** What nearly all offers have in common. */
const plain = { description: '', approved: true, review: 'auto', output: { kind: 'record' } } as const

/**
 * The key comes from the label, so "Diamond dust" becomes "diamond-dust", while the material stays
 * "diamond" for both labels. The least worth of a stone and the provider's charge for supplying it
 * are the same amount.
 */
function diamond(label: string, copper: number): ServiceComponent {
  return {
    key: label.toLowerCase().replaceAll(' ', '-'),
    label,
    materialKey: 'diamond',
    minCopper: copper,
    quantity: 1,
    perUnit: false,
    consumed: true,
    supply: 'either',
    supplyCopper: copper,
  }
}

/** What a spell of a level costs in SRD 5.2.1. */
const spellCopper: Partial<Record<number, number>> = { 1: 5000, 2: 20_000, 3: 30_000, 5: 200_000, 7: 2_000_000 }

/** SRD 5.1 gives a price for the two lowest levels only. */
const lowSpellCopper = 5000

/**
 * The optional offer fields override the common defaults when a spell sets them. Casting minutes
 * are kept apart because an offer holds them inside its time, not at its top level.
 */
interface TempleSpell extends Partial<Pick<ServiceOffer, 'approved' | 'review' | 'components'>> {
  key: string
  name: string
  spellLevel: number
  castingMinutes?: number
  description: string
}

const templeSpells: readonly TempleSpell[] = [
  {
    key: 'cure-wounds',
    name: 'Cure Wounds',
    spellLevel: 1,
    description: 'Healing for one creature. The DM applies the hit points.',
  },
  {
    key: 'lesser-restoration',
    name: 'Lesser Restoration',
    spellLevel: 2,
    description: 'Ends one disease or one of the Blinded, Deafened, Paralyzed or Poisoned conditions, as the DM rules.',
  },
  {
    key: 'remove-curse',
    name: 'Remove Curse',
    spellLevel: 3,
    description: 'Ends curses on one creature or object, as the DM rules.',
  },
  {
    key: 'revivify',
    name: 'Revivify',
    spellLevel: 3,
    description: 'Returns a creature that died within the last minute, as the DM rules.',
    components: [diamond('Diamond', 30_000)],
  },
  {
    key: 'greater-restoration',
    name: 'Greater Restoration',
    spellLevel: 5,
    approved: false,
    description: 'Removes a reduction, curse or petrification, as the DM rules.',
    components: [diamond('Diamond dust', 10_000)],
  },
  {
    key: 'raise-dead',
    name: 'Raise Dead',
    spellLevel: 5,
    castingMinutes: 60,
    review: 'dm',
    description: 'Returns a creature dead no longer than 10 days, as the DM rules.',
    components: [diamond('Diamond', 50_000)],
  },
  {
    key: 'resurrection',
    name: 'Resurrection',
    spellLevel: 7,
    castingMinutes: 60,
    review: 'dm',
    description: 'Returns a creature dead no longer than a century, as the DM rules.',
    components: [diamond('Diamond', 100_000)],
  },
]

/**
 * The order of the spreads matters: a spell's own review replaces the default "auto", and the
 * approval and price worked out here come last so that neither earlier object can override them.
 */
function templeSpellOffer({ castingMinutes, ...spell }: TempleSpell, list: PriceList): ServiceOffer {
  const isLow = spell.spellLevel <= 2
  // Level 3 costs 30000 under SRD 5.2.1 and 0 under SRD 5.1, where levels 1 and 2 both cost 5000.
  // A level missing from the table, such as 4, falls back to 0 and so ends up unapproved.
  const priceCopper = list === 'srd-5.2.1' ? (spellCopper[spell.spellLevel] ?? 0) : isLow ? lowSpellCopper : 0
  return {
    ...plain,
    ...spell,
    approved: priceCopper > 0 && spell.approved !== false,
    priceCopper,
    time: { kind: 'instant', ...(castingMinutes && { castingMinutes }) },
  }
}

/**
 * The sage's offer, approved from the start. A temple lists a copy of it with the approval taken
 * away, so a change to the price or text here reaches both kinds.
 */
const identify: ServiceOffer = {
  ...plain,
  key: 'identify',
  name: 'Identify',
  description:
    "The sage studies one item you carry and tells you what it is. The pearl is the sage's own and isn't consumed. Recorded only.",
  priceCopper: 5000,
  spellLevel: 1,
  time: { kind: 'instant', castingMinutes: 1 },
  review: 'dm',
  target: 'held-item',
}

const subjects = [
  {
    key: 'thieves-tools',
    name: "Thieves' tools",
    category: 'profession',
    text: 'Locks and traps, taught at the bench.',
  },
  {
    key: 'language',
    name: 'A language',
    category: 'academic',
    text: 'Reading and speaking a language the teacher knows.',
  },
  {
    key: 'weapon-drills',
    name: 'Weapon drills',
    category: 'martial',
    text: 'Drills with one weapon the teacher favours.',
  },
] as const

/**
 * The short text is taken out of each subject and worked into the description, so that no stray
 * text field lands on the offer.
 */
const lessons = subjects.map(({ text, ...subject }): ServiceOffer => ({
  ...plain,
  ...subject,
  description: `${text} Recorded only: the DM decides what is learned.`,
  priceCopper: 200,
  time: { kind: 'training' },
  maxDays: 250,
}))

const letter: ServiceOffer = {
  ...plain,
  key: 'letter',
  name: 'Letter',
  description: 'A letter to someone you know, carried by rider. Priced per mile; delivered over approved downtime.',
  priceCopper: 2,
  time: { kind: 'delivery' },
}

/**
 * Exported because a new hand-made stable offer copies its time, price and feed cost from here.
 */
export const stabling: ServiceOffer = {
  ...plain,
  key: 'stabling',
  name: 'Stabling',
  description: 'A stall for each animal, by the night. Recorded only: the animals stay in your inventory.',
  priceCopper: 50,
  feedCopper: 5,
  time: { kind: 'per-night', maxNights: 30 },
}

const coach: ServiceOffer = {
  ...plain,
  key: 'coach',
  name: 'Coach',
  description:
    'Seats for the whole party on a coach route. Booking sends a journey request; the fare is charged when the DM approves departure.',
  priceCopper: 3,
  time: { kind: 'coach' },
  review: 'dm',
}

/** A room for a night and, in each list, a meal. */
const roomPrices = [
  ['Squalid', 7, 1, 3],
  ['Poor', 10, 2, 6],
  ['Modest', 50, 10, 30],
  ['Comfortable', 80, 20, 50],
  ['Wealthy', 200, 30, 80],
  ['Aristocratic', 400, 60, 200],
] as const

/**
 * The offer's own price is 0 because the cost lies in the tiers. The meal figures differ in
 * meaning: a modest room costs 50 a night in both lists, with 10 for one meal in the newer list
 * and 30 for a day's food in the older.
 */
function innStay(list: PriceList): ServiceOffer {
  const isOlder = list === 'srd-5.1'
  return {
    ...plain,
    key: 'stay',
    name: 'Rooms and meals',
    description: isOlder
      ? "A night's lodging per guest; meals are a day's food per guest (SRD 5.1)."
      : "A night's lodging per guest, and meals each day.",
    priceCopper: 0,
    time: { kind: 'per-night', maxNights: 14 },
    tiers: roomPrices.map(([name, nightCopper, meal, olderMeal]): InnTier => ({
      key: name.toLowerCase(),
      name,
      nightCopper,
      mealCopper: isOlder ? olderMeal : meal,
      offered: true,
    })),
  }
}

/** What a price list gives a new provider to offer. */
export function presetOffers(kind: ServiceProviderKind, preset: ServicePreset, specialty?: string): ServiceOffer[] {
  // Returning here also narrows the type, so the builders below receive a real price list and
  // never "blank".
  if (preset === 'blank') return []
  // Functions rather than finished arrays, so that just the builder of the requested kind runs.
  const offers: Partial<Record<ServiceProviderKind, () => readonly ServiceOffer[]>> = {
    temple: () => [...templeSpells.map((spell) => templeSpellOffer(spell, preset)), { ...identify, approved: false }],
    sage: () => [identify],
    trainer: () => lessons,
    courier: () => [letter],
    stable: () => [stabling, coach],
    inn: () => [innStay(preset)],
    workshop: () => workshopOffers(specialty, preset),
  }
  // A kind without a builder gives an empty list. The copy lets a caller reorder or extend the
  // array without touching the shared lessons, but the offers inside it may still be shared and
  // shouldn't be mutated.
  return [...(offers[kind]?.() ?? [])]
}
