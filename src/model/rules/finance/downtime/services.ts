/*
 * Moves ordered work on by the days that pass, then settles letters, which need no collecting.
 * advanceWork marks finished orders as ready and gives notices. For letters among them, the
 * status, message and notice are then written anew, so that loop has to come second.
 */
import { canonicalJson } from '../../../base/canonical-json.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { ServiceOrder } from '../../../records/places/service-order.ts'
import { readServices } from '../../../records/places/services-state.ts'
import { advanceWork } from '../../services/advance-work.ts'
import { letterHoldReason } from '../../services/letters.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** What was ordered is worked on, and letters travel. */
export const workOnServices: DowntimeStep = ({ table, finance, days, evening }) => {
  const services = readServices(table.journal.services)
  // An active order with no work days isn't advanced and doesn't by itself make this step return
  // anything.
  const isWorkedOn = ({ status, terms }: ServiceOrder) => status === 'active' && terms.workDays > 0
  if (evening || !services.orders.some(isWorkedOn)) return {}
  // Copies keep the stored orders as they were for `before`. The filter below passes on these same
  // copies, so the progress ends up in `orders`.
  const orders = services.orders.map((order) => (isWorkedOn(order) ? { ...order } : order))
  const notices = advanceWork(orders.filter(isWorkedOn), days, finance, {
    workDays: ({ terms }) => terms.workDays,
    name: workName,
    readyMessage: 'Finished; collect it where it was ordered.',
  })
  for (const notice of notices) {
    const order = orders.find(({ id }) => id === notice.orderId)
    if (order?.status !== 'ready' || !order.terms.letter) continue
    handOver(table, order)
    // Nobody fetches a letter, and one that is held hasn't arrived.
    notice.summary = `${workName(order)}: ${order.message}`
  }
  return { services: { before: canonicalJson(services), state: { ...services, orders }, notices } }
}

/**
 * The default covers a missing specialty, the `||` below an empty one. Three units of an offer
 * called Rope without a specialty read “Workshop · Rope ×3”, a single one has no count.
 */
function workName({ terms }: ServiceOrder): string {
  const { letter, specialty = 'Workshop', offer, units } = terms
  if (letter) return `Courier · Letter to ${letter.recipientName}`
  const made = offer.output.kind === 'holding' ? offer.output.name : offer.name
  return `${specialty || 'Workshop'} · ${made}${units > 1 ? ` ×${units}` : ''}`
}

/** A letter that has arrived is read, or kept for the DM where its recipient can't be found. */
function handOver(table: CampaignTable, order: ServiceOrder): void {
  // A reason to hold the letter pauses the order and becomes its message.
  const held = letterHoldReason(table, order)
  order.status = held ? 'paused' : 'completed'
  order.message =
    held || `Delivered campaign day ${order.completedDay}. In your thread with ${order.terms.letter?.recipientName}.`
}
