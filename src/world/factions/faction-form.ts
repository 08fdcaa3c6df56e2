import { type NumberRange, readNumber } from '#model/base/money/read-number.ts'
import { cutText } from '#model/base/text.ts'
import { type Faction, maxRenown, minRenown } from '#model/records/factions/faction.ts'
import { blankFaction, type FactionFields } from '#model/rules/factions/blank-faction.ts'
import { renownText } from '#model/rules/factions/party-standing.ts'

export const factionRanges = {
  favorRate: { max: 1000 },
  renown: { min: minRenown, max: maxRenown },
  percent: { min: -90, max: 500 },
}

/** One that is ticked. What two devices tick is told apart by it, and both count. */
export interface Ticked {
  readonly id: string
}

/** What the form for a faction holds: numbers as they are typed. */
export interface FactionFormDraft {
  name: string
  description: string
  note: string
  favorRatePercent: string
  places: readonly Ticked[]
  shops: readonly Ticked[]
  tiers: readonly TierDraft[]
  overrides: readonly ShopPricesDraft[]
}

export interface TierDraft {
  id: string
  name: string
  min: string
  percent: string
}

/** By tier, what one shop charges more. Blank: as everywhere. */
export interface ShopPricesDraft {
  /** The shop's. */
  id: string
  percents: Readonly<Record<string, string>>
}

/** Null is for a new faction. */
export function factionFormDraft(faction: Faction | null): FactionFormDraft {
  const fields: FactionFields = faction ?? blankFaction()
  const { name, description, note = '', favorRatePercent, controls, tiers, priceByTier, shopPriceByTier = {} } = fields
  return {
    name,
    description,
    note,
    favorRatePercent: String(favorRatePercent),
    places: controls.locationIds.map((id) => ({ id })),
    shops: controls.shopIds.map((id) => ({ id })),
    tiers: tiers.map((tier) => ({
      ...tier,
      min: renownText(tier.min),
      percent: renownText(priceByTier[tier.id] ?? 0),
    })),
    overrides: Object.entries(shopPriceByTier).map(([id, prices]) => ({
      id,
      percents: Object.fromEntries(Object.entries(prices).map(([tier, percent]) => [tier, renownText(percent)])),
    })),
  }
}

/** The ids of what the campaign still has. */
interface Known {
  locationIds: ReadonlySet<string>
  shopIds: ReadonlySet<string>
}

/**
 * The faction that a form describes, or the sentence that tells what is wrong. Shops and places that were removed since
 * are left out: nobody could untick them any more.
 */
export function validateFactionForm(draft: FactionFormDraft, known: Known): FactionFields | string {
  const [name, note] = [draft.name.trim(), cutText(draft.note.trim(), 1000)]
  const favorRatePercent = wholeNumber(draft.favorRatePercent, factionRanges.favorRate)
  if (!name) return 'Name the faction.'
  if (favorRatePercent === undefined) return 'Choose a Favor rate from 0 to 1,000%.'

  const tiers: Faction['tiers'] = []
  const priceByTier: Faction['priceByTier'] = {}
  for (const { id, name: typed, ...numbers } of draft.tiers) {
    const tier = typed.trim()
    const min = tiers.length === 0 ? minRenown : wholeNumber(numbers.min, factionRanges.renown)
    const percent = wholeNumber(numbers.percent, factionRanges.percent)
    if (!tier) return 'Name every tier.'
    if (min === undefined) return `${tier}: choose a start from \u22121000 to 1000.`
    if (percent === undefined) return `${tier}: choose a price change from \u221290% to +500%.`
    tiers.push({ id, name: tier, min })
    priceByTier[id] = percent
  }
  if (tiers.some(({ min }, place) => min <= (tiers[place - 1]?.min ?? Number.NEGATIVE_INFINITY)))
    return 'Each tier starts above the one before it.'

  const shopPriceByTier: NonNullable<Faction['shopPriceByTier']> = {}
  for (const { id: shopId, percents } of draft.overrides.filter(({ id }) => known.shopIds.has(id))) {
    const typed = tiers.flatMap(({ id }) => (percents[id]?.trim() ? [[id, percents[id]] as const] : []))
    const prices = typed.map(([id, text]) => [id, wholeNumber(text, factionRanges.percent)] as const)
    if (prices.some(([, percent]) => percent === undefined)) return 'Shop prices run from \u221290% to +500%.'
    if (prices.length > 0) shopPriceByTier[shopId] = Object.fromEntries(prices) as Record<string, number>
  }
  return {
    name,
    description: cutText(draft.description.trim(), 1000),
    ...(note && { note }),
    tiers,
    favorRatePercent,
    controls: {
      locationIds: draft.places.flatMap(({ id }) => (known.locationIds.has(id) ? id : [])),
      shopIds: draft.shops.flatMap(({ id }) => (known.shopIds.has(id) ? id : [])),
    },
    priceByTier,
    ...(Object.keys(shopPriceByTier).length > 0 && { shopPriceByTier }),
  }
}

/** A blank field reads as 0. */
const wholeNumber = (text: string, range: NumberRange) => readNumber(text.trim() || '0', range).number
