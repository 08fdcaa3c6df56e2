/*
 * Prices one design at one forge and writes out the terms of the order, without changing the
 * table. The forge, its profile and its availability are checked first; then plannedWork turns the
 * keys of the design into the item, parts and enchantment that they stand for. priceOf, workDaysOf
 * and descriptionOf each read that same planned work, so price, duration and text can't be about
 * different choices. The terms go through their schema, and are then serialised together with the
 * customer's holdings into the text that an order is compared by.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { ceilCopper, Exact } from '../../base/money/exact.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { allDistinct } from '../../records/fields.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { type SmithDesign, type SmithOrderTerms, smithOrderTermsSchema } from '../../records/smithing/smith-order.ts'
import type { SmithEnchantment, SmithItem, SmithProfile } from '../../records/smithing/smith-profile.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { approvedEnchantments } from './commission.ts'
import { type MadePart, madeParts, offeredHoldings } from './made-parts.ts'
import { smithCopper, smithMultiply } from './smith-money.ts'
import { forgeClosed, openForgeShop, smithUnavailableReason } from './smith-unavailable-reason.ts'

export interface SmithQuote {
  terms: SmithOrderTerms
  /** Tells what the customer agrees to and hands over: an order on other terms is refused. */
  before: string
  /** Labour, styles and engraving as they are charged. */
  laborCopper: number
  /** What the smith supplies. */
  smithMaterialCopper: number
  /** What the customer brings. */
  contributedMaterialValue: number
}

interface QuoteOptions {
  /** As prices were rounded once; orders that were reviewed at such a price are still taken. */
  legacyRounding?: boolean
}

/** What one design would cost and become. Nothing changes by it. */
export function quoteSmithCommission(
  table: CampaignTable,
  shopId: string,
  payerId: string,
  design: SmithDesign,
  { legacyRounding = false }: QuoteOptions = {},
): SmithQuote {
  // Before its profile: a forge that the DM hides answers as none at all.
  must(openForgeShop(table, shopId, payerId), forgeClosed)
  const profile =
    readBlacksmith(table.journal.blacksmith).profiles.find((forge) => forge.shopId === shopId) ??
    refuse("The DM must configure this forge's services first.")
  // This asks for the open shop again and adds what concerns rest, the smith and the payer's
  // presence. An empty text means that nothing stands in the way; otherwise the same text is the
  // refusal.
  const unavailable = smithUnavailableReason(table, profile, payerId)
  must(!unavailable, unavailable)
  const work = plannedWork(table, profile, design, payerId)
  // What isn't named here goes into the quote as it is, so a new field in the result of priceOf
  // would show up in the quote as well.
  const { values, costCopper, valueCopper, ...shares } = priceOf(work, legacyRounding)

  // The check above has already found both the shop and the smith, so the optional chaining below
  // is there for the types.
  const shop = findById(table.shops, shopId)
  const smith = findById(readWorld(table.journal.world).npcs, profile.npcId)
  const terms = parseOrRefuse(smithOrderTermsSchema, {
    design,
    makerId: smith?.id,
    makerName: smith?.name,
    skill: profile.skill,
    quality: profile.quality,
    shopId,
    shopName: shop?.name,
    locationId: shop?.locationId,
    costCopper,
    valueCopper,
    workDays: workDaysOf(work),
    weight: work.item.weight,
    kind: work.item.kind,
    description: descriptionOf(work),
    materials: work.parts.map(({ part, material: { materialKey, name, unit, rarity }, holdingId }, place) => {
      // Values are matched to parts by position, so priceOf must keep the order of work.parts. A
      // holdingId of null marks material that the smith supplies.
      return { materialKey, holdingId, quantity: part.quantity, name, unit, rarity, valueCopper: values[place] }
    }),
  })

  // The offered holdings are included so that a change to them alters this text even where the
  // terms stay the same.
  const before = canonicalJson({ terms, holdings: offeredHoldings(table, work.parts) })
  return { terms, before, ...shares }
}

/** All that is to be done for one commission. */
interface PlannedWork {
  profile: SmithProfile
  item: SmithItem
  parts: MadePart[]
  /**
   * Undefined when the design asks for none; an enchantment that was asked for but isn't approved
   * never gets this far.
   */
  enchantment: SmithEnchantment | undefined
  /** Empty without one. */
  engraving: string
}

function plannedWork(table: CampaignTable, profile: SmithProfile, design: SmithDesign, payerId: string): PlannedWork {
  const item =
    profile.items.find(({ key }) => key === design.itemKey) ??
    refuse('Choose a currently offered weapon or armor design.')
  // No key twice and as many choices as components: together these cover each component once, as
  // long as the keys are the item's own, which these two lines don't look at.
  must(allDistinct(design.parts.map(({ partKey }) => partKey)), 'Duplicate chosen parts.')
  must(design.parts.length === item.parts.length, 'Choose every configured component exactly once.')
  const enchantment = approvedEnchantments(profile).find(({ key }) => key === design.enchantmentKey)
  // The search finds nothing both for null and for a key that isn't approved. Only null may go on
  // without an enchantment.
  must(
    enchantment || design.enchantmentKey === null,
    'This enchantment needs a magical forge, sufficient skill and DM approval.',
  )
  const parts = madeParts(table, profile, item, design, payerId)
  // Trimming turns an engraving of mere spaces into none, so it costs nothing, takes no days and
  // gets no line in the description.
  return { profile, item, parts, enchantment, engraving: design.engraving.trim() }
}

/**
 * Checks the range after every addition, so a total that grows too large is refused on the way. An
 * empty list gives 0.
 */
const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => smithCopper(total + amount), 0)

/** In floating point, which makes 22 of 300 × 0.07. */
const multiplyAsOnce = (...factors: number[]) => smithCopper(factors.reduce((product, factor) => product * factor))

/**
 * For a base of 100, labour 50, styles 10, engraving 5, materials of 20 from the smith and 30 from
 * the customer, a price multiplier of 2 and a value multiplier of 1.5: labour is 65 × 2 = 130, the
 * cost 100 + 20 + 130 = 250 and the value (100 + 50 + 10) × 1.5 = 240. An enchantment is added to
 * both afterwards, without a multiplier.
 */
function priceOf({ profile, item, parts, enchantment, engraving }: PlannedWork, legacyRounding: boolean) {
  const times = legacyRounding ? multiplyAsOnce : smithMultiply
  // The two ways differ in more than exactness: the old one rounds once at the end, the other
  // already after the quantity. A unit price of 3, a quantity of 1.5 and a rarity multiplier of
  // 1.5 give 6.75, so 7, the old way, but 4.5, so 5, then 7.5, so 8, the other way.
  const values = parts.map(({ part, material: { unitCopper, rarityMultiplier } }) =>
    legacyRounding
      ? multiplyAsOnce(unitCopper, rarityMultiplier, part.quantity)
      : smithMultiply(smithCopper(unitCopper * part.quantity), rarityMultiplier),
  )
  const materials = sum(values)
  const smithMaterialCopper = sum(values.filter((_, place) => parts[place]?.holdingId === null))
  const styles = sum(parts.map(({ style }) => style.copper))
  const labour = smithCopper(item.laborCopper + styles + (engraving ? profile.engravingCopper : 0))
  const laborCopper = times(labour, profile.priceMultiplier)
  // The finished item is worth all its materials, the customer's too, while labour and engraving
  // add nothing to its value.
  const worth = times(smithCopper(item.baseCopper + materials + styles), profile.valueMultiplier)
  return {
    values,
    laborCopper,
    smithMaterialCopper,
    contributedMaterialValue: materials - smithMaterialCopper,
    costCopper: smithCopper(item.baseCopper + smithMaterialCopper + laborCopper + (enchantment?.copper ?? 0)),
    valueCopper: smithCopper(worth + (enchantment?.valueCopper ?? 0)),
  }
}

const tooLong = "Commission duration exceeds 3650 campaign days. Review the smith's work settings."

/**
 * Adds up the days of item, styles, engraving and enchantment before the smith's multiplier, so
 * rounding up happens once for the whole work. Even work of no days takes one.
 */
function workDaysOf({ profile, item, parts, enchantment, engraving }: PlannedWork): number {
  const styles = parts.reduce((days, { style }) => days + style.days, 0)
  const days = item.laborDays + styles + (engraving ? profile.engravingDays : 0) + (enchantment?.days ?? 0)
  // Exact, as prices are: a tenth of 70 days is 7, not the 8 that floating point rounds up to.
  const workDays = Math.max(1, ceilCopper(Exact.of(days).times(profile.timeMultiplier), tooLong))
  // The limit applies to the rounded count: 3649.2 days become 3650 and pass, 3650.1 become 3651
  // and are refused.
  must(workDays <= 3650, tooLong)
  return workDays
}

/**
 * Joins one line for each fact and leaves out engraving and enchantment where there are none. The
 * text is part of the terms, so another wording also changes what an order is compared by.
 */
function descriptionOf({ profile, item, parts, enchantment, engraving }: PlannedWork): string {
  return [
    item.description,
    ...parts.map(({ part, style, material: { name, rarity, unit } }) => {
      return `${part.name}: ${style.name} in ${name} (${rarity}; ${part.quantity} ${unit}). ${style.description}`
    }),
    ...(engraving ? [`Engraving: “${engraving}”.`] : []),
    ...(enchantment ? [`Enchantment: ${enchantment.name}. ${enchantment.description}`] : []),
    `Craftsmanship: ${profile.skill}. ${profile.quality}`,
  ].join('\n')
}
