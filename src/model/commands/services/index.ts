import { serviceCancel } from './service-cancel.ts'
import { serviceClaim } from './service-claim.ts'
import { serviceControl } from './service-control.ts'
import { serviceOrder } from './service-order.ts'
import { serviceProvider } from './service-provider.ts'
import { serviceReview } from './service-review.ts'
import { serviceRumour } from './service-rumour.ts'

/** What the world's people do for money. */
export const serviceCommands = [
  serviceProvider,
  serviceOrder,
  serviceCancel,
  serviceReview,
  serviceControl,
  serviceClaim,
  serviceRumour,
] as const
