import { questClose, questLog, questObjective, questReveal } from './play-quest.ts'
import { questLinkReward, questRenown } from './quest-rewards.ts'
import { questArchive, questDelete, questSave } from './save-quest.ts'

/** What the party knows and pursues. The DM alone changes it. */
export const questCommands = [
  questSave,
  questReveal,
  questObjective,
  questLog,
  questClose,
  questLinkReward,
  questRenown,
  questArchive,
  questDelete,
] as const
