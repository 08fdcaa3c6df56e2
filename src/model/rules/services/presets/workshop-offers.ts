/*
 * Works out made-to-order offers from small tables of scrolls, brews and clothes. The specialty
 * picks a table, and each row becomes an offer whose days depend on the price list, scrolls
 * excepted. For clothes and the healing potion, the value is split between the workshop's price
 * and one material, so that the two add up to the value of the finished piece.
 */
import type { ServiceComponent, ServiceOffer } from '../../../records/places/service-offer.ts'
import type { PriceList } from './preset-offers.ts'

/** The workshops that have a price list; any other one begins without offers. */
export const workshopSpecialties = ['Scribe', 'Alchemist', 'Tailor'] as const

const madeToOrder = { approved: true, review: 'auto' } as const

/**
 * Apostrophes, straight or curly, are dropped before spaces turn into hyphens: "Alchemist's Fire"
 * becomes "alchemists-fire". Providers are completed by matching these keys, so renaming a product
 * makes it count as a new offer.
 */
function keyOf(name: string): string {
  return name.toLowerCase().replaceAll(/['’]/g, '').replaceAll(' ', '-')
}

/** What goes into each piece, and what the workshop asks for it. */
function material(label: string, supplyCopper: number): ServiceComponent {
  // The quantity is one for each unit ordered, and a least worth of 0 sets no lower limit on what
  // a party brings.
  return {
    key: keyOf(label),
    label,
    materialKey: keyOf(label),
    minCopper: 0,
    quantity: 1,
    perUnit: true,
    consumed: true,
    supply: 'either',
    supplyCopper,
  }
}

const scrolls = [
  ['Bless', 1],
  ['Cure Wounds', 1],
  ['Shield', 1],
  ['Misty Step', 2],
  ['Lesser Restoration', 2],
  ['Fireball', 3],
  ['Counterspell', 3],
  ['Remove Curse', 3],
] as const

/** What scribing a spell of a level takes. */
const scribing = {
  1: { days: 1, copper: 2500 },
  2: { days: 3, copper: 10_000 },
  3: { days: 5, copper: 15_000 },
}

/**
 * Under SRD 5.2.1 a level 3 scroll costs 2 × 15000 = 30000 and takes 5 days. Under SRD 5.1 the
 * price is 0, which also withholds approval and leaves the finished scroll with a unit value of 0.
 */
function scrollOffer([spell, level]: (typeof scrolls)[number], list: PriceList): ServiceOffer {
  // The levels are literal types, so a row with a level that the scribing table lacks fails to
  // compile.
  const { days, copper } = scribing[level]
  // SRD 5.1 has no rule for scribing: the DM sets a price.
  const priceCopper = list === 'srd-5.1' ? 0 : 2 * copper
  return {
    ...madeToOrder,
    key: `scroll-${keyOf(spell)}`,
    name: `Scroll of ${spell}`,
    description: `A spell scroll of ${spell} (level ${level}).`,
    approved: priceCopper > 0,
    priceCopper,
    spellLevel: level,
    time: { kind: 'downtime-days', days, perUnit: true },
    maxUnits: 1,
    output: {
      kind: 'holding',
      name: `Spell Scroll of ${spell}`,
      unitCopper: priceCopper,
      weight: 0,
      category: 'scribe',
      notes: `Spell scroll (level ${level}): ${spell}. The DM rules how it is used.`,
    },
  }
}

const healingPotion = 'Potion of Healing'

/** With their value in copper, and their weight. */
const brews = [
  [healingPotion, 5000, 0.5],
  ['Antitoxin', 5000, 0],
  ["Alchemist's Fire", 5000, 1],
  ['Acid', 2500, 1],
  ['Holy Water', 2500, 1],
  ['Basic Poison', 10_000, 0],
] as const

/**
 * A healing potion worth 5000 is priced at 2500 plus 2500 for herbs; other brews ask their full
 * value and need no material.
 */
function brewOffer([name, value, weight]: (typeof brews)[number], list: PriceList): ServiceOffer {
  const isPotion = name === healingPotion
  // The older list makes 500 of value a day, the newer 1000, both rounded up: Acid at 2500 takes 5
  // or 3 days. The healing potion takes a single day in the newer list but follows the general
  // rule in the older.
  const days = list === 'srd-5.1' ? Math.ceil(value / 500) : isPotion ? 1 : Math.ceil(value / 1000)
  return {
    ...madeToOrder,
    key: keyOf(name),
    name,
    description: `${name}, brewed to order.`,
    priceCopper: isPotion ? value / 2 : value,
    time: { kind: 'downtime-days', days, perUnit: true },
    maxUnits: 5,
    ...(isPotion && { components: [material('Healing herbs', value / 2)] }),
    output: {
      kind: 'holding',
      name,
      unitCopper: value,
      weight,
      category: 'apothecary',
      notes: `${name}. The DM rules its effect.`,
    },
  }
}

const clothes = [
  ['Common clothes', 50, 3],
  ["Traveler's clothes", 200, 4],
  ['Costume', 500, 4],
  ['Fine clothes', 1500, 6],
] as const

/** Half of the value is cloth, which the party may bring. */
function clothesOffer([name, value, weight]: (typeof clothes)[number], list: PriceList): ServiceOffer {
  // Rounding down here and charging the remainder below keeps the sum equal to the value, even for
  // an odd one. Fine clothes at 1500 split into 750 and 750, and take 3 days in the older list or
  // 2 in the newer.
  const cloth = Math.floor(value / 2)
  return {
    ...madeToOrder,
    key: keyOf(name),
    name,
    description: `${name}, cut and sewn to fit.`,
    priceCopper: value - cloth,
    time: { kind: 'downtime-days', days: Math.ceil(value / (list === 'srd-5.1' ? 500 : 1000)), perUnit: true },
    maxUnits: 5,
    components: [material('Cloth', cloth)],
    output: {
      kind: 'holding',
      name,
      unitCopper: value,
      weight,
      category: 'clothing',
      notes: `${name}, made by a tailor.`,
    },
  }
}

/** What a workshop makes to order. */
export function workshopOffers(specialty: string | undefined, list: PriceList): ServiceOffer[] {
  // The names must match exactly, capital included; an undefined or unlisted specialty gives an
  // empty list.
  if (specialty === 'Scribe') return scrolls.map((scroll) => scrollOffer(scroll, list))
  if (specialty === 'Alchemist') return brews.map((brew) => brewOffer(brew, list))
  return specialty === 'Tailor' ? clothes.map((piece) => clothesOffer(piece, list)) : []
}
