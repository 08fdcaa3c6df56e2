import { clamp } from '../../base/clamp.ts'
import { z } from '../../base/schema.ts'
import { between, trimmed } from '../fields.ts'
import { tokenSizeClasses } from '../world/token-size.ts'

/** Longer text about a creature or a scene. */
export const encounterNotes = z.string().max(16_000)
export const encounterId = z.string().max(120)

const hitPoints = z.number().max(1_000_000)

/** One who fights in an encounter. */
export const combatantSchema = z
  .object({
    id: encounterId.min(1),
    name: trimmed(1, 120),
    side: z.enum(['enemy', 'ally']),
    /** On which side it fights once players no longer lead it. */
    ownSide: z.enum(['enemy', 'ally']).optional(),
    /** A player's character, who stays one while a charm has them fight for the enemy. */
    isPlayed: z.boolean().optional(),
    hp: hitPoints.min(0),
    maxHp: hitPoints.min(1),
    /** What single hits took and healing gave back: from several devices, these add up, and typed numbers don't. */
    taken: hitPoints.optional(),
    ac: z.number().min(0).max(100),
    /** Null: not rolled yet. */
    initiative: between(-1000, 1000).nullable(),
    initiativeBonus: between(-100, 100),
    conditions: z.string().max(500),
    notes: encounterNotes,
    cr: z.number().min(0).max(30, 'A challenge rating (CR) can be at most 30.'),
    xp: between(0, 1_000_000),
    /** Whom the creature is credited to. */
    source: z.string().max(2000),
    /** The creature's key where it came from. */
    sourceKey: encounterId,
    size: z.enum(tokenSizeClasses).optional(),
    /**
     * What a character was called and what its sheet said when the DM last set the combatant up. What is still the same
     * nobody typed, so it goes by the character of today (`encounterOfToday`).
     */
    joinedAs: z.string().max(120).optional(),
    sheetHp: hitPoints.optional(),
    sheetMaxHp: hitPoints.optional(),
    sheetAc: z.number().optional(),
    sheetInitiative: z.number().optional(),
  })
  .refine(({ hp, maxHp }) => hp <= maxHp, 'HP cannot exceed maximum HP.')

export type Combatant = z.infer<typeof combatantSchema>

/** An enemy for the DM to fill in. */
export function newCustomEnemy(id: string): Combatant {
  return {
    id,
    name: 'Custom enemy',
    side: 'enemy',
    hp: 10,
    maxHp: 10,
    ac: 10,
    initiative: null,
    initiativeBonus: 0,
    conditions: '',
    notes: '',
    cr: 0,
    xp: 0,
    source: 'Custom content',
    sourceKey: '',
  }
}

/** Whoever is out of a book or worth experience is a creature. Other allies may be characters whom the DM typed in. */
export const isCharacter = ({ isPlayed = false, side, cr, xp, sourceKey }: Combatant) =>
  (isPlayed || side === 'ally') && sourceKey === '' && cr === 0 && xp === 0

/** Whom the party is to overcome: not their own who are charmed. */
export const isFoe = (one: Combatant) => one.side === 'enemy' && !isCharacter(one)

/** Takes a hit, or healing below 0. */
export function hurt<One extends Pick<Combatant, 'hp' | 'maxHp' | 'taken'>>(one: One, by: number): One {
  const hp = clamp(one.hp - by, 0, one.maxHp)
  return { ...one, hp, taken: (one.taken ?? 0) + one.hp - hp || undefined }
}
