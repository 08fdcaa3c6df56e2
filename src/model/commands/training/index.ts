import { downtimeSettings } from './downtime-settings.ts'
import { downtimeTraining } from './downtime-training.ts'
import { downtimeTrainingCancel, downtimeTrainingReview } from './downtime-training-review.ts'
import { downtimeTrainingReset, downtimeTrainingResetCategory } from './downtime-training-reset.ts'

/** What characters do with the hours that a downtime leaves them. */
export const trainingCommands = [
  downtimeSettings,
  downtimeTraining,
  downtimeTrainingReview,
  downtimeTrainingCancel,
  downtimeTrainingReset,
  downtimeTrainingResetCategory,
] as const
