import { estateHandover } from './estate-handover.ts'
import { estateImport } from './estate-import.ts'
import { estateJobResolution } from './estate-job-resolution.ts'
import { estateJob } from './estate-job.ts'
import { estateShipSetup } from './estate-ship-setup.ts'
import { estateSite } from './estate-site.ts'
import { estateStorage } from './estate-storage.ts'
import { estateTemplate } from './estate-template.ts'
import { estateWithdrawalReview } from './estate-withdrawal-review.ts'
import { estateLetter, estateLetterCancel, estateOrder, estatePostal } from './estate-letters.ts'
import { estateMaterial } from './estate-material.ts'
import { estateArrears, estateRent } from './estate-money.ts'
import { estateStaff } from './estate-staff.ts'
import { estateDelivery, estateShipment, estateSupplier } from './estate-supplies.ts'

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
  estateStaff,
  estateRent,
  estateArrears,
  estateSupplier,
  estateDelivery,
  estateShipment,
  estatePostal,
  estateLetter,
  estateLetterCancel,
  estateOrder,
  estateHandover,
] as const
