import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { TrainingRequest } from '../../records/finance/downtime-activities.ts'
import { characterLocationId } from '../party/character-location.ts'
import { characterPlacement, isCharacterVisible, isNpcCharacter } from '../party/character-placement.ts'

interface TrainingPair {
  trainer: Purse
  npc: Purse
  /** The sheets don't tell whether the NPC may learn from the trainer: the DM has to. */
  verify: boolean
}

interface Training extends Pick<TrainingRequest, 'trainerId' | 'npcId' | 'className'> {
  /** It happened before it was recorded: where they are now says nothing. */
  isHistorical: boolean
  /** The NPC is the teacher: nobody's level matters. */
  isLesson: boolean
}

export const chooseTrainingPair = 'Choose an available trainer and NPC.'
export const notTogether = 'Trainer and NPC must be together at the same location or aboard the same ship.'

/** Who trains with whom, or the reason why they can't. */
export function checkTrainingPair(
  table: CampaignTable,
  { trainerId, npcId, className, isHistorical, isLesson }: Training,
): TrainingPair {
  const [trainer, npc] = [trainerId, npcId].map((id) => findById(table.purses, id))
  if (!trainer || !npc || trainer.id === npc.id) return refuse(chooseTrainingPair)
  must(trainer.kind === 'character' && isNpcCharacter(table, npc), chooseTrainingPair)
  must(isCharacterVisible(table, trainer) && isCharacterVisible(table, npc), chooseTrainingPair)
  if (isHistorical) return { trainer, npc, verify: true }
  assertTogether(table, trainer, npc)
  return { trainer, npc, verify: !isLesson && !compareLevels(trainer, npc, className) }
}

function assertTogether(table: CampaignTable, trainer: Purse, npc: Purse): void {
  const places = [characterPlacement(table, trainer), characterPlacement(table, npc)] as const
  must(
    places.every(({ downtime }) => !downtime),
    "Finish or cancel the character's away activity before allocating training.",
  )
  const [one, other] = places
  const location = characterLocationId(table, trainer)
  const areTogether =
    one.shipId !== undefined || other.shipId !== undefined
      ? one.shipId === other.shipId
      : (one.inParty && other.inParty) || (Boolean(location) && location === characterLocationId(table, npc))
  must(areTogether, notTogether)
}

/** Refuses an NPC who is ahead of the trainer. Whether the sheets told all that was asked. */
function compareLevels({ sheet: one }: Purse, { sheet: other }: Purse, className: string): boolean {
  must(!one || !other || other.level <= one.level, "The NPC's character level exceeds the trainer's level.")
  if (!className) return Boolean(one && other)
  const [level, npcLevel] = [one, other].map((sheet) => classLevel(sheet?.classes ?? '', className))
  if (level === undefined || npcLevel === undefined) return false
  must(npcLevel <= level, "The NPC's class level exceeds the trainer's class level.")
  return true
}

/** "Fighter 5", "fighter level 5" and "Wizard 3 / Fighter5" all tell the level of a fighter. */
function classLevel(classes: string, className: string): number | undefined {
  const name = className.replaceAll(/[$()*+.?[\\\]^{|}/]/g, String.raw`\$&`)
  const level = new RegExp(String.raw`(?:^|\P{L})${name}\s*(?:level\s*)?(\d+)`, 'iu').exec(classes)?.[1]
  return level === undefined ? undefined : Number(level)
}
