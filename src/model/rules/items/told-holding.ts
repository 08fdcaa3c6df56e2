import { canonicalJson } from '../../base/canonical-json.ts'
import { remembered } from '../../base/remembered.ts'
import { asPlayersHave } from '../../records/who-reads.ts'
import { type Holding, holdingSchema } from '../../records/items/holding.ts'
import { type UnidentifiedCover, unidentifiedCoverSchema } from '../../records/items/unidentified-cover.ts'

/*
 * What players are told of an item. Whatever hides the truth about one asks here; which items somebody sees at all is told
 * by the view.
 */

export const defaultItemCategory = 'general'
export const unknownValueLabel = 'unknown value'

/** Whether a value is a holding whose truth players may not know. */
export function isUnidentified(holding: unknown): holding is { unidentified: UnidentifiedCover } {
  return (
    typeof holding === 'object' &&
    holding !== null &&
    'unidentified' in holding &&
    typeof holding.unidentified === 'object' &&
    holding.unidentified !== null &&
    isCover(holding.unidentified)
  )
}

const isCover = remembered((cover: object) => unidentifiedCoverSchema.safeParse(cover).success)

type Told<Field extends keyof Holding> = Pick<Holding, Field | 'unidentified'>

const playersHolding = asPlayersHave(holdingSchema)

/**
 * A holding as players see it, whoever holds it. What an unidentified one is made of or traded as would give it away: what
 * asks for that asks here, so that nobody builds with it or trades it as such goods, not even the DM.
 */
export function toldHolding(stored: Holding): Holding {
  const holding = playersHolding(stored)
  const cover = holding.unidentified
  if (!cover) return holding
  const { image: _i, commodityId: _c, materialKey: _m, valueSource: _v, requiresAttunement: _a, ...rest } = holding
  const { ids: _, ...toldCover } = cover
  const [weight, requiresAttunement] = [toldWeight(holding), toldAttunement(holding)]
  return {
    ...rest,
    name: toldName(holding),
    notes: cover.description ?? '',
    unitCopper: toldValue(holding) ?? 0,
    category: toldCategory(holding) ?? defaultItemCategory,
    unidentified: toldCover,
    ...(weight !== undefined && { weight }),
    ...(requiresAttunement !== undefined && { requiresAttunement }),
  }
}

export function toldHoldingJson(holding: Holding): string {
  return canonicalJson(toldHolding(holding))
}

export function toldName({ name, unidentified }: Told<'name'>): string {
  return unidentified?.name ?? name
}

/** What one piece is worth; nothing when players are told no value. */
export function toldValue({ unitCopper, unidentified }: Told<'unitCopper'>): number | undefined {
  return unidentified ? unidentified.value : unitCopper
}

export function toldCategory({ category, unidentified }: Told<'category'>): string | undefined {
  return unidentified ? (unidentified.category ?? defaultItemCategory) : category
}

/** What one piece weighs for everybody: a store that is full all of a sudden would tell what an item truly is. */
export function toldWeight({ weight, unidentified }: Told<'weight'>): number | undefined {
  return unidentified?.weight ?? weight
}

/** What an item asks of whoever attunes to it. */
export function toldAttunement({ requiresAttunement, unidentified }: Told<'requiresAttunement'>): string | undefined {
  return unidentified ? unidentified.requiresAttunement : requiresAttunement
}

/** Who is attuned to an item is told only to those who may read that character's sheet. */
export function withoutAttunement(holding: Holding): Holding {
  if (!holding.attuned) return holding
  const { attuned: _, ...rest } = holding
  return rest
}

export function isValueTold(holding: Told<'unitCopper'>, isDm: boolean): boolean {
  return isDm || toldValue(holding) !== undefined
}

export function unidentifiedBadge(holding: Pick<Holding, 'unidentified'>, isDm: boolean): string | undefined {
  if (!holding.unidentified) return undefined
  return isDm ? `Unidentified · players see “${holding.unidentified.name}”` : 'Unidentified'
}
