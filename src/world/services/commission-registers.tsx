/*
 * Shows two registers, one for smithing orders and one for service orders, from the same journal.
 * CommissionRegisters reads and filters both lists and supplies a card for each kind; Register
 * draws the section, the shop links and the rows without knowing which kind it holds.
 */
import type { ReactNode } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SmithCommissionCard } from '../forge/commission-card.tsx'
import { CommissionCard, isCommission } from './commission-card.tsx'

/** All that is being made or is on its way, wherever it was ordered; players read of their own. */
export function CommissionRegisters() {
  const table = useTable()
  const { role, purseIds } = useSeat()
  // Stands after both hooks, which must run on each render, and before anything that reads the
  // journal.
  if (!table) return null
  const dm = role === 'dm'
  // Asks for nothing but a purseId, so one test serves both kinds of order. The DM passes without
  // a look at the purses.
  const isOwn = ({ purseId }: { purseId: string }) => dm || purseIds.includes(purseId)
  // Smithing orders are filtered by owner alone, while service orders must also pass isCommission.
  const { blacksmith, services } = table.journal
  return (
    <>
      <Register
        title="Blacksmith commission register"
        terms="Orders retain their original forge and terms while you travel. Only approved downtime advances work."
        part="forge"
        orders={readBlacksmith(blacksmith).orders.filter(isOwn)}
        cardOf={(order) => <SmithCommissionCard order={order} table={table} dm={dm} />}
      />
      <Register
        title="Service commission register"
        terms="Orders keep their original workshop and terms while you travel. Only approved downtime advances work."
        part="services"
        orders={readServices(services).orders.filter((order) => isCommission(order) && isOwn(order))}
        cardOf={(order) => <CommissionCard order={order} table={table} dm={dm} />}
      />
    </>
  )
}

/**
 * The type parameter ties `cardOf` to `orders`, so a list can't be paired with the other kind's
 * card.
 */
interface RegisterProps<Order> {
  title: string
  terms: string
  /** Of the shop's page, where it was ordered. */
  part: 'forge' | 'services'
  /**
   * Expected to be filtered already: Register draws what it gets, and its count is the length of
   * this list.
   */
  orders: readonly Order[]
  cardOf: (order: Order) => ReactNode
}

function Register<Order extends { id: string; terms: { shopId: string; shopName: string } }>({
  title,
  terms,
  part,
  orders,
  cardOf,
}: RegisterProps<Order>) {
  // Each register hides by itself, so an empty forge list leaves the services register in place.
  // With orders, the part 'forge' gives the anchor "forge-register" here and the link target
  // "#forge" on the shop's page.
  if (orders.length === 0) return null
  return (
    <FoldSection title={title} hint={countOf(orders.length, 'commission')} anchorId={`${part}-register`}>
      <p className="small hint pb-2">{terms}</p>
      <ul className="forge-commissions">
        {orders.map((order) => (
          <li key={order.id}>
            <ArrowLink href={`/shop/${encodeURIComponent(order.terms.shopId)}#${part}`}>
              {order.terms.shopName}
            </ArrowLink>
            {cardOf(order)}
          </li>
        ))}
      </ul>
    </FoldSection>
  )
}
