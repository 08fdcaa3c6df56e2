import { z } from '../../base/schema.ts'
import { counter } from '../fields.ts'

const rollKinds = [
  'ability',
  'save',
  'skill',
  'initiative',
  'attack',
  'damage',
  'spell',
  'spellAttack',
  'death',
  'custom',
] as const

/** The most that a total typed in by hand may be, either way. */
export const largestManualTotal = 100_000

/** What a device asks to be rolled. The same key gives the same roll again, so a repeated request never rolls twice. */
export const rollRequestSchema = z.object({
  requestKey: z.string().regex(/^[A-Za-z0-9-]{16,80}$/),
  /** The sheet's revision that the roller saw. */
  revision: counter,
  kind: z.enum(rollKinds),
  /** Which ability, skill or row of a list the kind means. */
  key: z.string().max(100).optional(),
  label: z.string().max(120).optional(),
  formula: z.string().max(120).optional(),
  manual: z.boolean().optional(),
  total: z.int().min(-largestManualTotal).max(largestManualTotal).optional(),
  mode: z.enum(['normal', 'advantage', 'disadvantage']).optional(),
})

export type RollRequest = z.infer<typeof rollRequestSchema>

/** A roll as it is kept, oldest first, with the character that made it. */
export interface CharacterRoll {
  /** The request's key. */
  id: string
  /** 1 for a character's first roll, and one more for each further one. */
  seq: number
  at: number
  characterId: string
  character: string
  actor: string
  label: string
  formula: string
  count: number
  sides: number
  modifier: number
  /** One value for each die; none for a total typed in by hand. */
  dice: readonly number[]
  mode: 'normal' | 'advantage' | 'disadvantage' | 'manual'
  total: number
  source: 'device' | 'server' | 'manual'
  /** Its name and dice were typed in: they may be others than the sheet's. */
  typed?: true
  /** The DM rolled it where no player could know of it, and nobody else ever reads it. */
  secret?: true
  /** Rolled in a group that keeps its ways to itself: the characters whose players were there, and read it. */
  among?: readonly string[]
}

/** Newest first; `more` says whether older ones remain. */
export interface RollLogPage {
  rolls: readonly CharacterRoll[]
  more: boolean
}
