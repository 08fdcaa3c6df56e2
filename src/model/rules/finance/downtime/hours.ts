import { previewDowntimeWindow } from '../../training/preview-downtime-window.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Everybody gets hours for activities of their own. */
export const grantHours: DowntimeStep = ({ table, days, evening }, { estates }) =>
  evening ? {} : { downtimeActivities: previewDowntimeWindow(table, days, estates?.workDays) }
