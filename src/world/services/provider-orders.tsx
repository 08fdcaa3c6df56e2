/*
 * Lists what was ordered from one provider, as far as the viewer may see it. The orders come from
 * the campaign journal, are narrowed to provider and viewer, and are turned round so that the last
 * stored stands first. They are then split into a visible group and a folded one, and OrderList
 * draws both in the same way, choosing a card or a plain row for each order.
 */
import { findById } from '#model/base/index-of-id.ts'
import { campaignTimeLabel } from '#model/base/campaign-time-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isOpenOrder, type ServiceOrder } from '#model/records/places/service-order.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { isLessonsOrder } from '#model/rules/training/lesson-sessions.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { LessonsCard } from '../training/lessons-card.tsx'
import { CommissionCard, isCommission } from './commission-card.tsx'

/** An inn has hundreds after a year: the older ones fold away once nothing is to come of them. */
const mostRecent = 10

interface ProviderOrdersProps {
  provider: ServiceProvider
  table: CampaignTable
  /**
   * Only read for players. With `dm` set, the orders of all purses pass the filter.
   */
  purseId: string
  dm: boolean
}

/** What was ordered from a provider: for the DM by everybody, for a player by the character at the counter. */
export function ProviderOrders({ provider, table, purseId, dm }: ProviderOrdersProps) {
  // A lessons order also shows for its pupil, even when another character's purse pays for it. The
  // ids of purses and pupils are therefore compared with the same `purseId`.
  const orders = readServices(table.journal.services)
    .orders.filter(
      (order) =>
        order.providerId === provider.id && (dm || [order.purseId, order.terms.lessons?.pupilId].includes(purseId)),
    )
    .toReversed()
  if (orders.length === 0) return null
  // `place` counts from 0 in the reversed list. With 25 orders, places 0 to 9 stay visible
  // whatever their status; place 14 stays only if it is still open and folds away otherwise.
  // `earlier` negates this same test, so an order lands in exactly one group.
  const isRecent = (order: ServiceOrder, place: number) => place < mostRecent || isOpenOrder(order)
  const earlier = orders.filter((order, place) => !isRecent(order, place))
  return (
    <section className="service-part">
      <h4 className="caps">{dm ? 'Orders' : 'Your orders here'}</h4>
      <OrderList orders={orders.filter(isRecent)} table={table} dm={dm} />
      {earlier.length > 0 && (
        <FoldSection title={`Earlier orders · ${earlier.length}`}>
          <OrderList orders={earlier} table={table} dm={dm} />
        </FoldSection>
      )}
    </section>
  )
}

interface OrderListProps extends Pick<ProviderOrdersProps, 'table' | 'dm'> {
  orders: readonly ServiceOrder[]
}

function OrderList({ orders, table, dm }: OrderListProps) {
  // Lessons get their card only after the request stage. One that is still requested fails this
  // filter, so the next line leaves it among the plain rows and it doesn't vanish from the list.
  const lessons = orders.filter(isLessonsOrder).filter(({ status }) => status !== 'requested')
  const others = orders.filter((order) => !isCommission(order) && !lessons.some(({ id }) => id === order.id))
  return (
    <>
      {orders.filter(isCommission).map((order) => (
        <CommissionCard key={order.id} order={order} table={table} dm={dm} />
      ))}
      {lessons.map((order) => (
        <LessonsCard key={order.id} order={order} table={table} />
      ))}
      {others.length > 0 && (
        <ul className="service-offers">
          {others.map((order) => (
            <OrderRow key={order.id} order={order} table={table} />
          ))}
        </ul>
      )}
    </>
  )
}

function OrderRow({ order, table }: { order: ServiceOrder; table: CampaignTable }) {
  const { status, terms, purseId, orderedDay, orderedMinute, message } = order
  const { offer, beneficiaries, priceCopper } = terms
  // Without beneficiaries this is an empty string, and the row then shows the offer's name alone,
  // with no dangling dot.
  const who = beneficiaries.map(({ name }) => name).join(', ')
  // An order can outlive its purse in the table, so a missing purse gets a general name instead of
  // breaking the row.
  const payer = findById(table.purses, purseId)?.name ?? 'A character'
  return (
    <li className="list-line">
      <div>
        <p className="name">{who ? `${offer.name} · ${who}` : offer.name}</p>
        <p className="small hint">
          <Badge>{status}</Badge> · {payer} · ordered {campaignTimeLabel(orderedDay, orderedMinute)} · {message}
        </p>
      </div>
      <Worth copper={priceCopper} ruled />
    </li>
  )
}
