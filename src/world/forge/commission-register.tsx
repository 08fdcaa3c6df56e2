/*
 * Lists smith's orders from the whole campaign, each with a link to its forge and its card. The
 * seat decides which orders are listed, and the table supplies both the orders and what the cards
 * look up.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SmithCommissionCard } from './commission-card.tsx'

/** All that is being made for the party, wherever that is; players read of their own, whose forge may be far away. */
export function SmithCommissionRegister() {
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  const table = useTable()
  // The DM passes for every order. A player who holds only the purse ana sees the orders of ana
  // and none of ben's.
  const orders = readBlacksmith(table?.journal.blacksmith).orders.filter(
    ({ purseId }) => dm || purseIds.includes(purseId),
  )
  // Without a table or any order the section is left out altogether, heading included. Past this
  // line the table is known to exist, as the cards need.
  if (!table || orders.length === 0) return null
  return (
    <FoldSection
      title="Blacksmith commission register"
      hint={countOf(orders.length, 'commission')}
      anchorId="forge-register"
    >
      <p className="small hint pb-2">
        Orders retain their original forge and terms while you travel. Only approved downtime advances work.
      </p>
      <ul className="forge-commissions">
        {orders.map((order) => (
          <li key={order.id}>
            <ArrowLink href={`/shop/${encodeURIComponent(order.terms.shopId)}#forge`}>{order.terms.shopName}</ArrowLink>
            <SmithCommissionCard order={order} table={table} dm={dm} />
          </li>
        ))}
      </ul>
    </FoldSection>
  )
}
