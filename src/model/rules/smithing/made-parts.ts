/*
 * Resolves a customer's design against a smith's profile and checks that the materials suffice.
 * madeParts first settles each part by itself, then adds up units over all parts, since several
 * may draw on the same stock or the same lot. A part's holdingId decides which side is charged:
 * null counts against the smith's material, an id against that lot of the customer's. broughtLots
 * answers from a design alone what is handed over, without these checks.
 */
import { must, refuse } from '../../base/refusal.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import type { SmithDesign } from '../../records/smithing/smith-order.ts'
import type {
  SmithItem,
  SmithMaterial,
  SmithPart,
  SmithProfile,
  SmithStyle,
} from '../../records/smithing/smith-profile.ts'
import { contributedLot } from '../items/contributed-lot.ts'
import type { TakenLot } from '../items/like-lots.ts'

/** A part as it will be made. */
export interface MadePart {
  part: SmithPart
  style: SmithStyle
  material: SmithMaterial
  /** What the customer brings for it; null: the smith supplies the material. */
  holdingId: string | null
}

/** The parts that a design is made of, if there is enough material for all of them. */
export function madeParts(
  table: CampaignTable,
  { materials }: SmithProfile,
  { parts }: SmithItem,
  design: SmithDesign,
  payerId: string,
): MadePart[] {
  const made = parts.map((part): MadePart => {
    const choice = design.parts.find(({ partKey }) => partKey === part.key)
    const style = part.options.find(({ key }) => key === choice?.optionKey)
    const material = materials.find(({ materialKey }) => materialKey === choice?.materialKey)
    // The last condition matters even for a material in stock: leather is no choice for a part
    // that lists only steel. The lines below use all three finds as present, so refuse must not
    // return.
    if (!choice || !style || !material || !part.materialKeys.includes(material.materialKey))
      refuse(`Choose an offered style and material for ${part.name}.`)
    const { holdingId } = choice
    // Called for its refusals alone; whether the lot is large enough for all its parts is checked
    // further down.
    if (holdingId)
      contributedLot(table, holdingId, payerId, {
        materialKey: material.materialKey,
        mismatch: 'Contribute matching materials owned by the paying account.',
        equipped: 'Unequip a material item before offering it to the smith.',
      })
    return { part, style, material, holdingId }
  })
  // A quantity of null sets no limit. If a design has four steel parts of one unit and the
  // customer brings the steel for one, 3 units count against the smith. Comparing by identity
  // works because each part's material was found in this same array.
  for (const material of materials)
    must(
      material.quantity === null ||
        unitsOf(made, (part) => part.holdingId === null && part.material === material) <= material.quantity,
      `The smith needs more ${material.name}. Offer your own inventory or choose another material.`,
    )
  // Two parts of one unit each from the same lot need 2 units, though a lot of 1 would do for
  // either.
  for (const { id, quantity } of offeredHoldings(table, made))
    must(
      unitsOf(made, ({ holdingId }) => holdingId === id) <= quantity,
      'The offered inventory lot cannot supply all selected components.',
    )
  return made
}

/** What the customer of a design hands over. */
export function broughtLots({ journal }: CampaignTable, shopId: string, { itemKey, parts }: SmithDesign): TakenLot[] {
  const profile = readBlacksmith(journal.blacksmith).profiles.find((forge) => forge.shopId === shopId)
  const item = profile?.items.find(({ key }) => key === itemKey)
  // Parts the forge no longer lists are skipped, as is everything if the shop or item isn't found.
  // A lot used for two parts appears twice, with the quantity of each.
  return parts.flatMap(({ partKey, holdingId }) => {
    const part = item?.parts.find(({ key }) => key === partKey)
    return part && holdingId ? { holdingId, quantity: part.quantity } : []
  })
}

function unitsOf(parts: readonly MadePart[], isWanted: (part: MadePart) => boolean): number {
  return parts.reduce((units, made) => units + (isWanted(made) ? made.part.quantity : 0), 0)
}

/** What the customer brings, each lot once. */
export function offeredHoldings(
  { holdings }: Pick<CampaignTable, 'holdings'>,
  parts: readonly MadePart[],
): CampaignTable['holdings'] {
  // `?? []` drops the parts whose material the smith supplies.
  const ids = new Set(parts.flatMap(({ holdingId }) => holdingId ?? []))
  return holdings.filter(({ id }) => ids.has(id)).toSorted(byId)
}
