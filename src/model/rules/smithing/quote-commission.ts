import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { allDistinct } from '../../records/fields.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { type SmithDesign, type SmithOrderTerms, smithOrderTermsSchema } from '../../records/smithing/smith-order.ts'
import type { SmithMaterial, SmithPart, SmithProfile, SmithStyle } from '../../records/smithing/smith-profile.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { contributedLot } from '../items/contributed-lot.ts'
import { approvedEnchantments } from './commission.ts'
import { smithCopper, smithMultiply } from './smith-money.ts'
import { smithUnavailableReason } from './smith-unavailable-reason.ts'

export interface SmithQuote {
  terms: SmithOrderTerms
  /** Tells what the quote was made from: an order that names another one is refused. */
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

/** A part as it will be made. */
interface MadePart {
  part: SmithPart
  style: SmithStyle
  material: SmithMaterial
  holdingId: string | null
  valueCopper: number
}

/** What one design would cost and become. Nothing changes by it. */
export function quoteSmithCommission(
  table: CampaignTable,
  shopId: string,
  payerId: string,
  design: SmithDesign,
  { legacyRounding = false }: QuoteOptions = {},
): SmithQuote {
  const times = legacyRounding ? (copper: number, factor: number) => smithCopper(copper * factor) : smithMultiply
  const profile =
    readBlacksmith(table.journal.blacksmith).profiles.find((forge) => forge.shopId === shopId) ??
    refuse("The DM must configure this forge's services first.")
  const unavailable = smithUnavailableReason(table, profile, payerId)
  must(!unavailable, unavailable)
  const item =
    profile.items.find(({ key }) => key === design.itemKey) ??
    refuse('Choose a currently offered weapon or armor design.')
  must(allDistinct(design.parts.map(({ partKey }) => partKey)), 'Duplicate chosen parts.')
  must(design.parts.length === item.parts.length, 'Choose every configured component exactly once.')
  const enchantment = approvedEnchantments(profile).find(({ key }) => key === design.enchantmentKey)
  must(
    enchantment || design.enchantmentKey === null,
    'This enchantment needs a magical forge, sufficient skill and DM approval.',
  )

  const parts = item.parts.map((part): MadePart => {
    const { style, material, holdingId } = chosenFor(part, design, profile)
    if (holdingId)
      contributedLot(table, holdingId, payerId, {
        materialKey: material.materialKey,
        mismatch: 'Contribute matching materials owned by the paying account.',
        equipped: 'Unequip a material item before offering it to the smith.',
      })
    const { unitCopper, rarityMultiplier } = material
    const valueCopper = legacyRounding
      ? smithCopper(unitCopper * rarityMultiplier * part.quantity)
      : smithMultiply(smithCopper(unitCopper * part.quantity), rarityMultiplier)
    return { part, style, material, holdingId, valueCopper }
  })
  const supplied = parts.filter(({ holdingId }) => holdingId === null)
  assertInStock(profile, supplied)
  const holdings = offeredHoldings(table, parts)

  const materials = sum(parts.map(({ valueCopper }) => valueCopper))
  const smithMaterialCopper = sum(supplied.map(({ valueCopper }) => valueCopper))
  const styles = sum(parts.map(({ style }) => style.copper))
  const engraving = design.engraving.trim()
  const labour = smithCopper(item.laborCopper + styles + (engraving ? profile.engravingCopper : 0))
  const laborCopper = times(labour, profile.priceMultiplier)
  const costCopper = smithCopper(item.baseCopper + smithMaterialCopper + laborCopper + (enchantment?.copper ?? 0))
  const worth = times(smithCopper(item.baseCopper + materials + styles), profile.valueMultiplier)
  const valueCopper = smithCopper(worth + (enchantment?.valueCopper ?? 0))

  const days =
    item.laborDays +
    parts.reduce((total, { style }) => total + style.days, 0) +
    (engraving ? profile.engravingDays : 0) +
    (enchantment?.days ?? 0)
  const workDays = Math.max(1, Math.ceil(days * profile.timeMultiplier))
  must(workDays <= 3650, "Commission duration exceeds 3650 campaign days. Review the smith's work settings.")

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
    workDays,
    weight: item.weight,
    kind: item.kind,
    description: [
      item.description,
      ...parts.map(partLine),
      ...(engraving ? [`Engraving: “${engraving}”.`] : []),
      ...(enchantment ? [`Enchantment: ${enchantment.name}. ${enchantment.description}`] : []),
      `Craftsmanship: ${profile.skill}. ${profile.quality}`,
    ].join('\n'),
    materials: parts.map(({ part, material, holdingId, valueCopper: value }) => ({
      materialKey: material.materialKey,
      holdingId,
      quantity: part.quantity,
      name: material.name,
      unit: material.unit,
      rarity: material.rarity,
      valueCopper: value,
    })),
  })

  // Only what a player's copy holds as well, or their orders would never match.
  const { day, minuteOfDay = 0 } = parseFinance(table.journal.finance)
  const before = canonicalJson({
    profile: { ...profile, enchantments: profile.enchantments.filter(({ approved }) => approved) },
    maker: smith && { id: smith.id, name: smith.name, blacksmithServices: smith.blacksmithServices },
    terms,
    day,
    minute: minuteOfDay,
    payer: findById(table.purses, payerId)?.coins,
    holdings,
  })
  return { terms, before, laborCopper, smithMaterialCopper, contributedMaterialValue: materials - smithMaterialCopper }
}

function chosenFor(part: SmithPart, design: SmithDesign, { materials }: SmithProfile) {
  const choice = design.parts.find(({ partKey }) => partKey === part.key)
  const style = part.options.find(({ key }) => key === choice?.optionKey)
  const material = materials.find(({ materialKey }) => materialKey === choice?.materialKey)
  if (!choice || !style || !material || !part.materialKeys.includes(material.materialKey))
    refuse(`Choose an offered style and material for ${part.name}.`)
  return { style, material, holdingId: choice.holdingId }
}

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => smithCopper(total + amount), 0)

function unitsOf(parts: readonly MadePart[], isWanted: (part: MadePart) => boolean): number {
  return parts.reduce((units, made) => units + (isWanted(made) ? made.part.quantity : 0), 0)
}

function assertInStock({ materials }: SmithProfile, supplied: readonly MadePart[]): void {
  for (const material of materials)
    must(
      material.quantity === null || unitsOf(supplied, (made) => made.material === material) <= material.quantity,
      `The smith needs more ${material.name}. Offer your own inventory or choose another material.`,
    )
}

/** The customer's lots, each once; each must hold enough for all that is made of it. */
function offeredHoldings({ holdings }: CampaignTable, parts: readonly MadePart[]): CampaignTable['holdings'] {
  const ids = new Set(parts.flatMap(({ holdingId }) => holdingId ?? []))
  const offered = holdings.filter(({ id }) => ids.has(id)).toSorted(byId)
  for (const { id, quantity } of offered)
    must(
      unitsOf(parts, ({ holdingId }) => holdingId === id) <= quantity,
      'The offered inventory lot cannot supply all selected components.',
    )
  return offered
}

function partLine({ part, style, material }: MadePart): string {
  const { name, rarity, unit } = material
  return `${part.name}: ${style.name} in ${name} (${rarity}; ${part.quantity} ${unit}). ${style.description}`
}
