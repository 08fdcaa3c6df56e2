/*
 * Lists commissions in one foldable section, each with a link to the shop's services and its
 * CommissionCard. The orders come from the journal through readServices and are filtered twice: by
 * isCommission, and by the seat, where the DM sees all and others see those paid from their own
 * purses.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { CommissionCard, isCommission } from './commission-card.tsx'

/** Everything that is being made or is on its way, wherever it was ordered. */
export function CommissionRegister() {
  const table = useTable()
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  const orders = table
    ? readServices(table.journal.services).orders.filter(
        (order) => isCommission(order) && (dm || purseIds.includes(order.purseId)),
      )
    : []
  // Hides the whole section instead of showing an empty one. Testing the table as well narrows its
  // type for the cards below.
  if (!table || orders.length === 0) return null
  return (
    <FoldSection
      title="Service commission register"
      hint={countOf(orders.length, 'commission')}
      anchorId="services-register"
    >
      <p className="small hint">
        Orders keep their original workshop and terms while you travel. Only approved downtime advances work.
      </p>
      {orders.map((order) => (
        <div key={order.id} className="service-part">
          <ArrowLink href={`/shop/${encodeURIComponent(order.terms.shopId)}#services`} className="justify-self-start">
            {order.terms.shopName}
          </ArrowLink>
          <CommissionCard order={order} table={table} dm={dm} />
        </div>
      ))}
    </FoldSection>
  )
}
