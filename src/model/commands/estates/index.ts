import { estateImport } from './estate-import.ts'
import { estateJobResolution } from './estate-job-resolution.ts'
import { estateJob } from './estate-job.ts'
import { estateMaterial } from './estate-material.ts'
import { estateShipSetup } from './estate-ship-setup.ts'
import { estateSite } from './estate-site.ts'
import { estateStorage } from './estate-storage.ts'
import { estateTemplate } from './estate-template.ts'
import { estateWithdrawalReview } from './estate-withdrawal-review.ts'

/** How properties are run: what they can do, who works there, what is stored, built and sent. */
export const estateCommands = [
  estateImport,
  estateTemplate,
  estateMaterial,
  estateSite,
  estateShipSetup,
  estateStorage,
  estateWithdrawalReview,
  estateJob,
  estateJobResolution,
] as const
